import { useLayoutEffect, useRef } from 'react'
import { moveComposerDraft } from '../../shell'
import { boardCommands, useBoardStore } from '../board-store'
import { useBoard } from '../use-board-view-model'

export function cardDraftKey(draftScope: string, columnId: string): string {
  return `board-add:${draftScope}:${columnId}`
}

// Another window or device can remove a column while somebody types a task for it. He goes on in the
// first one, where its cards go too. What was begun on another board waits there.
export function useCardDraftsOfGoneColumns(): void {
  const { draftScope, columnIds, firstColumnId } = useBoard()
  const last = useRef({ draftScope, columnIds })
  useLayoutEffect(() => {
    const before = last.current
    last.current = { draftScope, columnIds }
    if (before.draftScope !== draftScope) return boardCommands.typeIn(null)
    for (const id of before.columnIds) {
      if (columnIds.includes(id)) continue
      moveComposerDraft(cardDraftKey(draftScope, id), cardDraftKey(draftScope, firstColumnId))
      if (useBoardStore.getState().typingIn === id) boardCommands.typeIn(firstColumnId)
    }
  }, [draftScope, columnIds, firstColumnId])
}
