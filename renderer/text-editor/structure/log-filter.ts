import { StateEffect, StateField } from '@codemirror/state'
import { EditorView, type ViewUpdate } from '@codemirror/view'
import { create } from 'zustand'
import { analyzeLogLine, type LogLevel } from '../../../shared/code/sniffing/log'

// Which lines of a log stand out. The others are dimmed and never hidden.

export interface LogFilter {
  // In the order in which they were chosen.
  levels: readonly LogLevel[]
  query?: string
}

const EMPTY_LOG_FILTER: LogFilter = { levels: [] }

export interface CompiledLogFilter {
  levels: readonly LogLevel[]
  // Null: any line.
  match: ((line: string) => boolean) | null
  active: boolean
}

export function compileLogFilter({ levels, query = '' }: LogFilter): CompiledLogFilter {
  const match = compileLogQuery(query.trim())
  return { levels, match, active: levels.length > 0 || match !== null }
}

function compileLogQuery(query: string): CompiledLogFilter['match'] {
  if (query === '') return null
  try {
    const pattern = new RegExp(query, 'i')
    return line => pattern.test(line)
  } catch {
    const words = query.toLowerCase()
    return line => line.toLowerCase().includes(words)
  }
}

export function shouldDimLogLine(
  line: string,
  level: LogLevel | null,
  { levels, match, active }: CompiledLogFilter,
): boolean {
  if (!active) return false
  if (levels.length > 0 && (level === null || !levels.includes(level))) return true
  return match !== null && !match(line)
}

export interface LogCounts {
  shown: number
  total: number
  // Of the lines that the query finds, whatever levels are chosen.
  levels: Record<LogLevel, number>
}

export function countLogFilterMatches(lines: Iterable<string>, filter: LogFilter): LogCounts {
  const compiled = compileLogFilter(filter)
  const counts: LogCounts = { shown: 0, total: 0, levels: { error: 0, warn: 0, info: 0, debug: 0 } }
  for (const line of lines) {
    const { level } = analyzeLogLine(line)
    counts.total += 1
    if (level && (compiled.match?.(line) ?? true)) counts.levels[level] += 1
    if (!shouldDimLogLine(line, level, compiled)) counts.shown += 1
  }
  return counts
}

// The filter as an editor knows it.
const setLogFilter = StateEffect.define<LogFilter>()

export const logFilterField = StateField.define<LogFilter>({
  create: () => EMPTY_LOG_FILTER,
  update: (filter, { effects }) => effects.find(effect => effect.is(setLogFilter))?.value ?? filter,
})

export function applyLogFilter(view: EditorView, filter: LogFilter): void {
  view.dispatch({ effects: setLogFilter.of(filter) })
}

// To the next line that isn't dimmed, or back to the one before. From the last one to the first.
export function goToShownLine(view: EditorView, filter: LogFilter, direction: 1 | -1): void {
  const compiled = compileLogFilter(filter)
  if (!compiled.active) return
  const { doc, selection } = view.state
  const { lines } = doc
  let number = doc.lineAt(selection.main.head).number
  for (let passed = 0; passed < lines; passed++) {
    number = ((number - 1 + direction + lines) % lines) + 1
    const { from, text } = doc.line(number)
    if (shouldDimLogLine(text, analyzeLogLine(text).level, compiled)) continue
    const effects = EditorView.scrollIntoView(from, { y: 'center' })
    view.dispatch({ selection: { anchor: from }, effects })
    return
  }
}

export function hasFilterEffect({ transactions }: ViewUpdate): boolean {
  return transactions.some(({ effects }) => effects.some(effect => effect.is(setLogFilter)))
}

// That of the log which has the focus.
interface LogFilterStore {
  open: boolean
  // Opened by the user, who goes on in its field. A log that comes back with it is for reading.
  isAsked: boolean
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
  isAsked: false,
  filter: EMPTY_LOG_FILTER,
  setOpen: open => set({ open, isAsked: open }),
  setFilter: filter => set({ filter, open: true, isAsked: true }),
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
  restore: (filter, open) => set({ filter, open, isAsked: false }),
}))
