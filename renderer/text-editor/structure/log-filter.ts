import { create } from 'zustand'
import type { LogLevel } from '../../../shared/code/sniffing/log'

// Which lines of a log stand out.
export interface LogFilter {
  // In the order in which they were chosen.
  levels: readonly LogLevel[]
  query?: string
}

export const EMPTY_LOG_FILTER: LogFilter = { levels: [] }

export function isLogFilterActive({ levels, query = '' }: LogFilter): boolean {
  return levels.length > 0 || query.trim() !== ''
}

interface LogFilterStore {
  open: boolean
  filter: LogFilter
  setOpen(open: boolean): void
  setFilter(filter: LogFilter): void
  toggleLevel(level: LogLevel): void
  setQuery(query: string): void
  reset(): void
  restore(filter: LogFilter, open: boolean): void
}

export const useLogFilterStore = create<LogFilterStore>(set => ({
  open: false,
  filter: EMPTY_LOG_FILTER,
  setOpen: open => set({ open }),
  setFilter: filter => set({ filter, open: true }),
  toggleLevel: level =>
    set(({ filter }) => ({
      filter: {
        ...filter,
        levels: filter.levels.includes(level)
          ? filter.levels.filter(other => other !== level)
          : [...filter.levels, level],
      },
    })),
  setQuery: query => set(({ filter }) => ({ filter: { ...filter, query } })),
  reset: () => set({ open: false, filter: EMPTY_LOG_FILTER }),
  restore: (filter, open) => set({ filter, open }),
}))
