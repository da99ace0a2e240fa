import { useLayoutEffect, useRef } from 'react'
import { moveComposerDraft, useAppStore } from '../../shell'
import { boardCommands, useBoardStore } from '../board-store'
import { useBoard } from '../use-board-view-model'

export function cardDraftKey(boardScopeKey: string, columnId: string): string {
  return `board-add:${boardScopeKey}:${columnId}`
}

// Another window or device can remove a column while somebody types a task for it. He goes on in the
// first one, where its cards go too. So he does when he chooses another board.
export function useCardDraftsOfGoneColumns(): void {
  const { boardScopeKey, columnIds, firstColumnId } = useBoard()
  const spaceId = useAppStore(state => state.kanbanScope?.spaceId)
  const last = useRef({ boardScopeKey, columnIds, spaceId })
  useLayoutEffect(() => {
    const before = last.current
    last.current = { boardScopeKey, columnIds, spaceId }
    const { typingIn } = useBoardStore.getState()
    const move = (id: string, to: string) => {
      moveComposerDraft(cardDraftKey(before.boardScopeKey, id), cardDraftKey(boardScopeKey, to))
      if (typingIn === id) boardCommands.typeIn(to)
    }
    // Another board has other columns, and drafts of its own.
    if (before.boardScopeKey !== boardScopeKey || before.spaceId !== spaceId) {
      if (typingIn) move(typingIn, columnIds.includes(typingIn) ? typingIn : firstColumnId)
      return
    }
    for (const id of before.columnIds) if (!columnIds.includes(id)) move(id, firstColumnId)
  }, [boardScopeKey, columnIds, firstColumnId, spaceId])
}
