/*
 * Works out the entries of a tab's context menu from the bar's tabs and the callbacks at hand. An
 * optional callback that is missing takes its entry away, save for closing several tabs, where the
 * entries stay and are disabled. The list is built from top to bottom, and the early entries look
 * at its length to know whether a line belongs above them.
 */
import type { Translate } from '../../../../shared/translate'
import type { WorkspaceTabBarProps } from './tab-bar-props'

export interface TabMenuItem {
  id: string
  label: string
  onSelect(): void
  separatorBefore?: boolean
  disabled?: boolean
  danger?: boolean
}

export interface TabMenuRequest {
  // Where the pointer was.
  anchor: { x: number; y: number }
  itemId: string
  // The tab's place in its bar.
  index: number
}

export interface TabMenuContext
  extends Pick<
    WorkspaceTabBarProps,
    'tabs' | 'onCloseTab' | 'onCloseTabs' | 'onCopyTabLink' | 'onSplitTabToSide' | 'onTogglePin'
  > {
  menu: TabMenuRequest
  onRename(itemId: string): void
  /**
   * Without it the menu has no delete entry.
   */
  onDelete?: (() => void) | undefined
}

export function buildTabContextMenuItems(context: TabMenuContext, t: Translate): TabMenuItem[] {
  const { menu, tabs, onCloseTabs, onCopyTabLink, onDelete, onSplitTabToSide, onTogglePin } =
    context
  const { itemId, index } = menu
  const isPinned = tabs.find(tab => tab.itemId === itemId)?.pinned

  const items: TabMenuItem[] = []
  // Pinned tabs get no rename entry.
  if (!isPinned) {
    items.push({
      id: 'rename',
      label: t('tabBar.rename'),
      onSelect: () => context.onRename(itemId),
    })
  }
  // The length is read before the push. At a pinned tab this entry is the first, and so has no
  // line above it.
  if (onTogglePin) {
    items.push({
      id: 'pin',
      label: t(isPinned ? 'tabBar.unpin' : 'tabBar.pin'),
      separatorBefore: items.length > 0,
      onSelect: () => onTogglePin(itemId),
    })
  }
  if (onCopyTabLink) {
    items.push({
      id: 'copy-link',
      label: t('tabBar.copyLink'),
      separatorBefore: items.length > 0,
      onSelect: () => onCopyTabLink(itemId),
    })
  }
  // The line stands above the first of the two alone, which keeps them together as a group.
  if (onSplitTabToSide) {
    items.push(
      {
        id: 'split-right',
        label: t('tabBar.splitRight'),
        separatorBefore: items.length > 0,
        onSelect: () => onSplitTabToSide(itemId, 'vertical'),
      },
      {
        id: 'split-down',
        label: t('tabBar.splitDown'),
        onSelect: () => onSplitTabToSide(itemId, 'horizontal'),
      },
    )
  }
  items.push({
    id: 'close',
    label: t('tabBar.close'),
    separatorBefore: true,
    onSelect: () => context.onCloseTab(itemId),
  })

  // Pinned tabs close one by one only.
  const closing = (id: string, label: string, candidates: TabMenuContext['tabs']): TabMenuItem => {
    // In a bar of a pinned a, then b, c and d, with the menu at c (index 2), "left" looks at a and
    // b and closes b.
    const ids = candidates.filter(tab => !tab.pinned).map(tab => tab.itemId)
    // With nothing to close the entry stays in its place, but disabled.
    const disabled = !onCloseTabs || ids.length === 0
    // The menu's tab goes along as the pivot, even if it is pinned and so not among the ids.
    return { id, label, disabled, onSelect: () => onCloseTabs?.(ids, itemId) }
  }
  // Others are told by id, left and right by the index in the request, which must therefore belong
  // to this same list of tabs.
  const others = tabs.filter(tab => tab.itemId !== itemId)
  items.push(
    closing('others', t('tabBar.closeOthers'), others),
    closing('left', t('tabBar.closeLeft'), tabs.slice(0, index)),
    closing('right', t('tabBar.closeRight'), tabs.slice(index + 1)),
    { ...closing('all', t('tabBar.closeAll'), tabs), separatorBefore: true },
  )
  if (onDelete) {
    items.push({
      id: 'delete',
      label: t('tabBar.delete'),
      separatorBefore: true,
      danger: true,
      onSelect: onDelete,
    })
  }
  return items
}
