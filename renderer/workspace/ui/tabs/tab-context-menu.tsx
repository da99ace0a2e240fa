/*
 * Draws the entries it is given as a menu at a point, in a portal on the document's body, so that
 * no box around the tab bar clips it. It decides nothing about the entries: their order, lines and
 * disabled state come with the items.
 */
import { Fragment } from 'react'
import { createPortal } from 'react-dom'
import { cn, MENU_DANGER_CLASS, MENU_ITEM_CLASS, MenuSeparator, PointMenu } from '../../../ui'
import type { TabMenuItem, TabMenuRequest } from './tab-menu-items'

export interface WorkspaceTabContextMenuProps {
  open: boolean
  anchor: TabMenuRequest['anchor'] | null
  items: readonly TabMenuItem[]
  onClose(): void
  // Of a pane's header it lies over what a pane shows while a tab is dragged.
  layer: 'shell' | 'root'
}

/**
 * Handed to PointMenu as they stand. Both numbers of the shell pair lie above those of the root
 * pair.
 */
const LAYERS = { shell: [90, 91], root: [30, 40] } as const

export function WorkspaceTabContextMenu(props: WorkspaceTabContextMenuProps) {
  const { open, anchor, items, onClose, layer } = props
  if (!open || !anchor) return null
  return createPortal(
    <PointMenu
      anchor={anchor}
      layers={LAYERS[layer]}
      backdropMark="data-tab-menu-overlay"
      onClose={onClose}
    >
      {items.map(item => (
        <Fragment key={item.id}>
          {item.separatorBefore && <MenuSeparator />}
          <button
            type="button"
            role="menuitem"
            disabled={item.disabled}
            className={cn(MENU_ITEM_CLASS, item.danger && MENU_DANGER_CLASS)}
            onClick={() => {
              // The action comes first, then the menu is told to close, whichever entry was
              // chosen.
              item.onSelect()
              onClose()
            }}
          >
            {item.label}
          </button>
        </Fragment>
      ))}
    </PointMenu>,
    document.body,
  )
}
