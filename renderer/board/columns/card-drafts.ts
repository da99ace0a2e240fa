import { useLayoutEffect, useRef } from 'react'
import { moveComposerDraft, useAppStore } from '../../shell'
import { boardCommands, useBoardStore } from '../board-store'
import { useBoard } from '../use-board-view-model'

export function cardDraftKey(boardScopeKey: string, columnId: string): string {
  return `board-add:${boardScopeKey}:${columnId}`
}

// Another window or device can remove a column while somebody types a task for it. He goes on in the
// first one, where its cards go too.
export function useCardDraftsOfGoneColumns(): void {
  const { boardScopeKey, columnIds, firstColumnId } = useBoard()
  const spaceId = useAppStore(state => state.kanbanScope?.spaceId)
  const last = useRef({ boardScopeKey, columnIds, spaceId })
  useLayoutEffect(() => {
    const before = last.current
    last.current = { boardScopeKey, columnIds, spaceId }
    // Another board has other columns.
    if (before.boardScopeKey !== boardScopeKey || before.spaceId !== spaceId) return
    for (const id of before.columnIds) {
      if (columnIds.includes(id)) continue
      moveComposerDraft(cardDraftKey(boardScopeKey, id), cardDraftKey(boardScopeKey, firstColumnId))
      if (useBoardStore.getState().typingIn === id) boardCommands.typeIn(firstColumnId)
    }
  }, [boardScopeKey, columnIds, firstColumnId, spaceId])
}
