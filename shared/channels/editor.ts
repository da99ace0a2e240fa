import { z } from 'zod'
import { request } from './channel'
import { MAX_SPELLING_SUGGESTIONS } from './spellcheck'

// One context menu of an editing surface: the token is good for one answer.
export interface EditorContextMenuRequest {
  token: string
  // Milliseconds since the epoch.
  expiresAt: number
  // Of the gesture, in viewport pixels.
  x: number
  y: number
  keyboardGesture: boolean
  canCut: boolean
  canCopy: boolean
  canPaste: boolean
  canSelectAll: boolean
  // '' when the word under the pointer is spelled well.
  misspelledWord: string
  // Best first.
  suggestions: string[]
}

const token = z.string().max(128)

// A press or key in an editing surface, as the bridge saw it.
const EditorMenuPressSchema = z.object({
  x: z.number(),
  y: z.number(),
  keyboardGesture: z.boolean(),
  canCut: z.boolean(),
  canCopy: z.boolean(),
  canPaste: z.boolean(),
  canSelectAll: z.boolean(),
  // The word at the point; '' when there is none, or it isn't to be checked.
  word: z.string().max(256),
})
export type EditorMenuPress = z.infer<typeof EditorMenuPressSchema>

const EditorContextActionSchema = z.discriminatedUnion('action', [
  z.object({
    token,
    action: z.literal('replaceMisspelling'),
    suggestionIndex: z
      .int()
      .min(0)
      .max(MAX_SPELLING_SUGGESTIONS - 1),
    docVersion: z.number(),
    selectionVersion: z.number(),
  }),
  z.object({ token, action: z.literal('addToDictionary') }),
  z.object({
    token,
    action: z.literal('paste'),
    snapshotHash: z.string().regex(/^[0-9a-f]{64}$/),
  }),
])
export type EditorContextAction = z.infer<typeof EditorContextActionSchema>

// Only "paste" is answered.
export type EditorContextAnswer =
  { ok: true } | { ok: false; reason: 'too-large' | 'expired' | 'mismatch' }

export const editorChannels = {
  // Sent by the bridge, which gives the answer to its own page as `editor:context-menu`.
  'editor:context-press': request(EditorMenuPressSchema).answers<EditorContextMenuRequest>(),
  'editor:context-action': request(EditorContextActionSchema).answers<
    EditorContextAnswer | undefined
  >(),
  'editor:context-dismiss': request(z.object({ token })).answers<void>(),
}

export interface EditorEvents {
  'editor:context-menu': EditorContextMenuRequest
}
