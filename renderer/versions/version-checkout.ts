import { create } from 'zustand'
import type { Item } from '../../shared/records'
import { flushPendingEditorSaves } from '../shell'
import { invoke, translateCached, useToastStore } from '../ui'
import { giveVersion, replaceSaved, tabOf, useEditorStore } from '../workspace'

// Grows when the versions of some item have changed in a way that no event tells of. Whoever
// shows versions reads them again then.
export const useVersionEpochStore = create(() => ({ epoch: 0 }))

export function bumpVersionEpoch(): void {
  useVersionEpochStore.setState(({ epoch }) => ({ epoch: epoch + 1 }))
}

// Another version takes the place of an open page's text. `findVersion` is asked when all that
// stands on the screen is stored, since the page may have got a new version by it. Null: nothing
// has changed, and the user knows why.
export function checkoutVersion(
  itemId: string,
  findVersion: () => Promise<string | null>,
  goneOnFrom?: string,
): Promise<Item | null> {
  return replaceStored(itemId, async () => {
    const id = await findVersion()
    return id === null ? null : invoke('versions:activate', { id, gone_on_from: goneOnFrom })
  })
}

// `request` gives an open page another text: first, all that stands on the screen is stored, up to
// the last letter. Where that fails it isn't asked, and the user is told.
export async function replaceStored(
  itemId: string,
  request: () => Promise<Item | null>,
): Promise<Item | null> {
  const isStored = await flushPendingEditorSaves().catch(error => {
    console.error('[откат версии] досейв отклонился:', error)
    return false
  })
  if (!isStored) {
    useToastStore.getState().push(translateCached('versionCheckout.blockedUnsaved'), 'error')
    return null
  }
  const item = await replaceSaved(
    itemId,
    'versionCheckout.blockedUnsaved',
    async () => {
      const before = tabOf(useEditorStore.getState(), itemId)?.body ?? ''
      const answer = await request()
      if (answer) giveVersion(itemId, before, answer.body ?? '')
      return answer
    },
    answer => answer,
  )
  bumpVersionEpoch()
  return item
}
