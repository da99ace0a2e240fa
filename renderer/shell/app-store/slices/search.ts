/*
 * Keeps whether the search is open; the toggle works from the current state, so repeated calls
 * alternate.
 */
import type { Slice } from '../slice'

export interface SearchSlice {
  searchOpen: boolean

  setSearchOpen(open: boolean): void
  toggleSearchOpen(): void
}

export const searchSlice: Slice<SearchSlice> = set => ({
  searchOpen: false,

  setSearchOpen: searchOpen => set({ searchOpen }),
  toggleSearchOpen: () => set(state => ({ searchOpen: !state.searchOpen })),
})
