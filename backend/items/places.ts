import { isValidOrderKey, keyAfter } from '../../shared/board/order-keys'
import type { Store } from '../store/store'

// The key for a newcomer at the end of a project's tree or of one of its folders.
export function lastSidebarRank(store: Store, projectId: string, folderId: string | null): string {
  return rankAfterLast(
    store.all<{ rank: string }>(
      `SELECT sidebar_rank AS rank FROM items
       WHERE project_id = ? AND sidebar_folder_id IS ? AND on_board = 0 AND deleted_at IS NULL
       ORDER BY sidebar_rank DESC LIMIT 20`,
      projectId,
      folderId,
    ),
  )
}

// The key for a card that goes behind the last one of its project in a column.
export function lastBoardRank(store: Store, projectId: string, status: string): string {
  return rankAfterLast(
    store.all<{ rank: string }>(
      `SELECT board_rank AS rank FROM items
       WHERE project_id = ? AND on_board = 1 AND status = ? AND board_rank IS NOT NULL
         AND deleted_at IS NULL
       ORDER BY board_rank DESC LIMIT 20`,
      projectId,
      status,
    ),
  )
}

// Ranks come from elsewhere too, and an unreadable one names no place.
function rankAfterLast(highestFirst: { rank: string }[]): string {
  return keyAfter(highestFirst.find(({ rank }) => isValidOrderKey(rank))?.rank ?? null)
}
