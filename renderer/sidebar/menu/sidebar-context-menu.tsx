/*
 * Draws the context menu of a sidebar row and passes the chosen command on to its owner. The rows
 * are worked out anew with each render from the target and the counts in the props. A click first
 * returns the focus to the element that had it, then runs the action, then closes the menu, at
 * once or when the action has settled. Folder targets are listed inside the menu itself, as a
 * labelled section in place of a single row.
 */
import { useState } from 'react'
import { createPortal } from 'react-dom'
import type { FolderMoveOption } from '../../projects'
import {
  type ContextMenuEntry,
  cn,
  MENU_DANGER_CLASS,
  MENU_ITEM_CLASS,
  MenuSeparator,
  PointMenu,
  SectionLabel,
  useT,
} from '../../ui'
import type { SidebarContextTarget } from '../sidebar-types'
import {
  buildContextMenuItems,
  itemFolderMoveTargets,
  type SidebarContextActionId,
  visibleMenuItems,
} from './context-menu-items'

export interface SidebarContextMenuProps {
  anchor: { x: number; y: number }
  target: SidebarContextTarget
  currentFolderId?: string | null | undefined
  activeProjectCount: number
  spaceProjectCount: number
  entryHasTab?: boolean
  isOffered(id: SidebarContextActionId): boolean
  onClose(): void
  /**
   * May return a promise, which the moves of folders wait for. No `parentId` means the project's
   * root.
   */
  onAction(id: SidebarContextActionId, parentId?: string): unknown
}

// The menu of a row, where the pointer is.
export function SidebarContextMenu(props: SidebarContextMenuProps) {
  const { anchor, target, onClose } = props
  // The element is read in the state's initializer, thus once, on the first render, before the
  // menu can take the focus.
  const t = useT()
  // The row. A dialog that an action opens gives the focus back to it, not to the menu.
  const [opener] = useState(() => document.activeElement)

  function onAction(id: SidebarContextActionId, parentId?: string) {
    // `activeElement` can be null or something other than an HTML element. `preventScroll` keeps
    // the tree from jumping to the row.
    if (opener instanceof HTMLElement) opener.focus({ preventScroll: true })
    return props.onAction(id, parentId)
  }

  // The menu stays until a folder has found its place, or was refused.
  const actAndClose = (id: SidebarContextActionId, parentId?: string) =>
    Promise.resolve(onAction(id, parentId)).then(onClose, onClose)

  const items = visibleMenuItems(buildContextMenuItems(target, t), target, {
    currentFolderId: props.currentFolderId,
    activeProjectCount: props.activeProjectCount,
    spaceProjectCount: props.spaceProjectCount,
    entryHasTab: props.entryHasTab ?? false,
    isOffered: props.isOffered,
  })

  // Rendered into the body, so the scrolling tree doesn't clip it.
  return createPortal(
    <PointMenu anchor={anchor} layers={[1000, 1000]} className="max-w-80" onClose={onClose}>
      {items.map(item => {
        if (item.separator) return <MenuSeparator key={item.id} />
        const id = item.id as SidebarContextActionId // separators are gone
        // The root's option has a null id. It is passed on as undefined, because `onAction` takes
        // an optional string, and the resolver turns that back into null.
        if (id === 'move-folder' && target.kind === 'project-item-folder') {
          return (
            <FolderMoveSubmenu
              key={id}
              options={itemFolderMoveTargets(target, t)}
              onSelect={parentId => actAndClose(id, parentId ?? undefined)}
            />
          )
        }
        return (
          <SidebarMenuButton
            key={id}
            item={item}
            onClick={() => {
              // Closes on success and on failure alike, once the promise has settled. The other
              // actions below aren't waited for.
              if (id === 'move-folder-dialog') return void actAndClose(id)
              onAction(id)
              onClose()
            }}
          />
        )
      })}
    </PointMenu>,
    document.body,
  )
}

/**
 * Stands between two separators of its own, since it takes the place of one row in the middle of a
 * group.
 */
function FolderMoveSubmenu(props: {
  options: readonly FolderMoveOption[]
  onSelect(id: string | null): void
}) {
  // An empty string serves as key and item id for the root, whose own id is null; `onSelect` still
  // gets the null.
  const t = useT()
  return (
    <>
      <MenuSeparator />
      <SectionLabel density="menu" className="px-2">
        {t('ctxMenu.moveToFolder')}
      </SectionLabel>
      {props.options.map(option => (
        <SidebarMenuButton
          key={option.id ?? ''}
          item={{ id: option.id ?? '', label: option.label }}
          onClick={() => props.onSelect(option.id)}
        />
      ))}
      <MenuSeparator />
    </>
  )
}

/**
 * `danger` only changes the look. Asking before a deletion is up to the action.
 */
function SidebarMenuButton({ item, onClick }: { item: ContextMenuEntry; onClick(): void }) {
  return (
    <button
      type="button"
      role="menuitem"
      className={cn(MENU_ITEM_CLASS, item.danger && MENU_DANGER_CLASS)}
      onClick={onClick}
    >
      <span className="truncate">{item.label}</span>
    </button>
  )
}
