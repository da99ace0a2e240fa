/*
 * Measures what a body would become after an insertion, and warns the user when that is over the
 * limit for edited text.
 */
import { MAX_EDIT_TEXT_BYTES } from '../../shared/limits'
import { utf8ByteLength } from '../../shared/text/utf8'
import { translateCached, useToastStore } from '../ui'

function plainBodyMassMutationExceedsCap(
  currentBody: string,
  insert: string,
  replacedSelection = '',
): boolean {
  // Counted in UTF-8 bytes, where a Cyrillic letter takes two. The replaced selection is taken
  // off, and a body of exactly the limit still passes.
  const size =
    utf8ByteLength(currentBody) - utf8ByteLength(replacedSelection) + utf8ByteLength(insert)
  return size > MAX_EDIT_TEXT_BYTES
}

export function pushBodyOverCapToast(): void {
  useToastStore.getState().push(translateCached('codePage.pasteTooLarge'), 'warn')
}

// True: the user was told, and the edit is to be dropped.
export function refuseIfBodyOverCap(
  currentBody: string,
  insert: string,
  replacedSelection = '',
): boolean {
  const isOver = plainBodyMassMutationExceedsCap(currentBody, insert, replacedSelection)
  if (isOver) pushBodyOverCapToast()
  return isOver
}
