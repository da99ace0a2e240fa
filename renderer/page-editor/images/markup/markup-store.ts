import { create } from 'zustand'
import type { MarkedPicture } from './store-markup'

export interface MarkupRequest extends MarkedPicture {
  src: string
  rotation: number
  // In the page. Null: as large as it is.
  shownWidth: number | null
}

// The picture that is being changed.
export const useMarkupStore = create<{ request: MarkupRequest | null }>(() => ({ request: null }))
