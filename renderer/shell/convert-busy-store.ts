import { create } from 'zustand'

interface ConvertBusyStore {
  // Conversions that run. Meanwhile no editor takes input.
  count: number
  // How many conversions the user sees running.
  longCount: number
  begin(isLong: boolean): void
  end(isLong: boolean): void
}

export const useConvertBusyStore = create<ConvertBusyStore>(set => {
  const add = (change: 1 | -1, isLong: boolean) =>
    set(({ count, longCount }) => ({
      count: Math.max(0, count + change),
      longCount: isLong ? Math.max(0, longCount + change) : longCount,
    }))
  return { count: 0, longCount: 0, begin: isLong => add(1, isLong), end: isLong => add(-1, isLong) }
})
