import type { ItemType } from '../../shared/records'

// By these attributes menus and panels find the item under the pointer, whoever shows it.

export const BOARD_ITEM_ID_ATTR = 'data-board-item-id'

export function boardItemAttrs(id: string) {
  return { [BOARD_ITEM_ID_ATTR]: id }
}

export function resolveBoardItemIdAtTarget(target: EventTarget | null): string | null {
  if (!(target instanceof Element)) return null
  return target.closest(`[${BOARD_ITEM_ID_ATTR}]`)?.getAttribute(BOARD_ITEM_ID_ATTR) || null
}

export function openItemSidebarAttrs(entry: {
  id: string
  projectId: string
  title: string
  itemType: ItemType
}) {
  return {
    'data-open-item': entry.id,
    'data-open-item-project': entry.projectId,
    'data-open-item-title': entry.title,
    'data-open-item-type': entry.itemType,
  }
}
