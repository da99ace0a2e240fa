import type { Item } from '../../shared/records'

// In code points: the longest title that a question quotes whole.
const DELETE_CONFIRM_TITLE_MAX = 60

export type DeleteConfirmTarget = Pick<Item, 'type' | 'title' | 'on_board'>

// Part of the message keys: "workspace.deletePageTitle".
export type DeleteTargetKind = 'Page' | 'Task' | 'Diagram'

export function deleteTargetKind(
  target: Pick<DeleteConfirmTarget, 'type' | 'on_board'> | null | undefined,
): DeleteTargetKind {
  if (target?.type === 'diagram') return 'Diagram'
  return target?.on_board ? 'Task' : 'Page'
}

export function clampTitle(title: string): string {
  const points = [...title.slice(0, 2 * DELETE_CONFIRM_TITLE_MAX + 1)]
  if (points.length <= DELETE_CONFIRM_TITLE_MAX) return title
  return `${points.slice(0, DELETE_CONFIRM_TITLE_MAX - 1).join('')}…`
}
