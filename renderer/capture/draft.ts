import { z } from 'zod'

// What is not saved yet, as it survives the end of the window and of the program.
const DraftSchema = z.object({ text: z.string(), leftOver: z.string().nullable() })
export type Draft = z.infer<typeof DraftSchema>

export function readDraft(): Draft {
  try {
    return DraftSchema.parse(JSON.parse(localStorage.getItem(KEY) ?? ''))
  } catch {
    return { text: '', leftOver: null }
  }
}

export function keepDraft(draft: Draft): void {
  try {
    if (draft.text === '' && draft.leftOver === null) localStorage.removeItem(KEY)
    else localStorage.setItem(KEY, JSON.stringify(draft))
  } catch {
    // Too long to be kept: it still stands in the window.
  }
}

const KEY = 'zelkora:capture-draft'
