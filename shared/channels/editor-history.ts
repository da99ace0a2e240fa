/*
 * Defines the requests that read, store and clear one item's editing history. Its state is either
 * a note's stack of entries with a pointer or the text of a code document, and `kind` tells which
 * schema applies.
 */
import { z } from 'zod'
import { EDITOR_HISTORY_STATE_LIMIT } from '../limits'
import { CappedItemId } from '../payload-caps'
import { request } from './channel'

const ofItem = z.object({ itemId: CappedItemId })

// Beside these, states may carry further fields, which are kept.
const noteState = z.looseObject({
  stack: z
    .array(
      z.looseObject({
        html: z.string(),
        selection: z.looseObject({ anchor: z.number(), head: z.number() }).nullable(),
        coalesceKey: z.string().optional(),
      }),
    )
    .max(50),
  pointer: z.int().min(0).max(49),
})
const codeState = z.looseObject({ doc: z.string() })

export type EditorHistory =
  | { kind: 'note'; state: z.infer<typeof noteState> }
  | { kind: 'code'; state: z.infer<typeof codeState> }

/**
 * The length limit counts the state as JSON, without `itemId` and `kind`. Further fields and
 * escapes count too: a line break in `doc` takes two characters.
 */
export const editorHistoryChannels = {
  'editorHistory:get': request(ofItem).answers<EditorHistory | null>(),
  'editorHistory:set': request(
    z
      .discriminatedUnion('kind', [
        ofItem.extend({ kind: z.literal('note'), state: noteState }),
        ofItem.extend({ kind: z.literal('code'), state: codeState }),
      ])
      .refine(
        ({ state }) => JSON.stringify(state).length <= EDITOR_HISTORY_STATE_LIMIT,
        'история правок длиннее допустимого',
      ),
  ).answers<void>(),
  'editorHistory:clear': request(ofItem).answers<void>(),
}
