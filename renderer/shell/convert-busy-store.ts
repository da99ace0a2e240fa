import { create } from 'zustand'

interface ConvertBusyStore {
  // Conversions that run.
  count: number
  begin(): void
  end(): void
}

// While pages are converted the window takes no input.
export const useConvertBusyStore = create<ConvertBusyStore>(set => ({
  count: 0,
  begin: () => set(({ count }) => ({ count: count + 1 })),
  end: () => set(({ count }) => ({ count: Math.max(0, count - 1) })),
}))
