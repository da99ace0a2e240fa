/*
 * Shows a context menu in the document body, over a layer that fills the window and closes it when
 * pressed. The entries are built from the target and then filtered by what the props allow. On
 * opening, the menu remembers the focused element, traps the focus and places itself by its
 * measured panel. A choice first gives the focus back, then runs the action; most choices close
 * the menu at once, while moves of a folder keep it open until their promise settles.
 */
import {
  type CSSProperties,
  type KeyboardEvent as ReactKeyboardEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import {
  cn,
  computeContextMenuPosition,
  FLOATING_CLASS,
  MENU_DANGER_CLASS,
  MENU_ITEM_CLASS,
  MenuSeparator,
  moveActiveIndex,
  SectionLabel,
  useFocusTrap,
  useScreenOverlayEntry,
  useT,
} from '../ui'
import {
  buildContextMenuItems,
  itemFolderMoveTargets,
  type SidebarContextActionId,
  visibleMenuItems,
} from './context-menu-items'
import type { ContextMenuEntry } from './menu-rows'
import type { FolderMoveOption, SidebarContextTarget } from './sidebar-types'

export interface SidebarContextMenuProps {
  anchor: { x: number; y: number }
  target: SidebarContextTarget
  currentFolderId?: string | null | undefined
  activeProjectCount: number
  entryHasTab?: boolean
  isOffered(id: SidebarContextActionId): boolean
  onClose(): void
  /**
   * May return a promise. It is waited for only when a folder is moved from the list or by
   * 'move-folder-dialog'; otherwise the result is dropped.
   */
  onAction(id: SidebarContextActionId, parentId?: string): unknown
}

// The menu of a row, where the pointer is.
export function SidebarContextMenu(props: SidebarContextMenuProps) {
  const { anchor, target, onClose } = props
  const t = useT()
  // The row. A dialog that an action opens gives the focus back to it, not to the menu.
  const [opener] = useState(() => document.activeElement)
  // The opener above is read during the first render, before an effect can move the focus into the
  // panel. Read later, it could be the menu itself.
  const panel = useFocusTrap<HTMLDivElement>(true)
  const [position, setPosition] = useState<CSSProperties>(UNPLACED)
  const isTop = useScreenOverlayEntry(true)

  // Needs the mounted panel to measure, hence an effect; a layout effect, because the browser
  // hasn't painted yet. A new `anchor` object places the menu again.
  useLayoutEffect(() => {
    if (panel.current) setPosition(computeContextMenuPosition(anchor.x, anchor.y, panel.current))
  }, [anchor, panel])

  // An effect event sees the `onClose` and `isTop` of the latest render, although the listener
  // below is added only once.
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    // With another overlay on top, Escape belongs to that one; otherwise one press would close
    // both.
    if (event.key !== 'Escape' || !isTop()) return
    event.preventDefault()
    event.stopImmediatePropagation()
    onClose()
  })
  useEffect(() => {
    const key = (event: KeyboardEvent) => onKey(event)
    // Listens in the capture phase, so it comes before handlers on the elements inside, and
    // stopping the event there keeps Escape from them. The removal must name the same function and
    // the same flag, or the listener would stay.
    document.addEventListener('keydown', key, true)
    return () => document.removeEventListener('keydown', key, true)
  }, [])

  function onAction(id: SidebarContextActionId, parentId?: string) {
    // Comes before the action, so that a dialog opened by it finds the row focused.
    // `preventScroll` keeps the list from jumping to that row. An opener that is null or no HTML
    // element is passed over.
    if (opener instanceof HTMLElement) opener.focus({ preventScroll: true })
    return props.onAction(id, parentId)
  }

  // The menu stays until a folder has found its place, or was refused.
  const actAndClose = (id: SidebarContextActionId, parentId?: string) =>
    Promise.resolve(onAction(id, parentId)).then(onClose, onClose)

  const items = visibleMenuItems(buildContextMenuItems(target, t), target, {
    currentFolderId: props.currentFolderId,
    activeProjectCount: props.activeProjectCount,
    entryHasTab: props.entryHasTab ?? false,
    isOffered: props.isOffered,
  })

  // In the body, no scrolling or clipping parent cuts the menu off. Layer and panel share one
  // z-index, so the panel lies on top only because it comes later. React events still bubble to
  // the component's React parents, not just to the body.
  return createPortal(
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only takes presses outside */}
      <div
        role="presentation"
        className="fixed inset-0 z-1000"
        onClick={onClose}
        onContextMenu={event => {
          // Keeps the browser's own menu away: a right press outside only closes this one.
          event.preventDefault()
          onClose()
        }}
      />
      <div
        ref={panel}
        role="menu"
        tabIndex={-1}
        className={cn(
          FLOATING_CLASS,
          'fixed z-1000 max-h-[calc(100vh-16px)] min-w-40 max-w-80 overflow-y-auto p-1',
          'zelkora-menu-in outline-none',
        )}
        style={position}
        onKeyDown={moveFocus}
      >
        {items.map(item => {
          if (item.separator) return <MenuSeparator key={item.id} />
          const id = item.id as SidebarContextActionId // separators are gone
          // The target kind matters too: for other targets the same id gives an ordinary button. A
          // null choice is passed on as undefined, since `onAction` takes the parent as an
          // optional argument.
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
                // This one stays open until the action settles, whether it succeeds or fails. The
                // others close right after the call, even if their work is still running.
                if (id === 'move-folder-dialog') return void actAndClose(id)
                onAction(id)
                onClose()
              }}
            />
          )
        })}
      </div>
    </>,
    document.body,
  )
}

// Placed before it is painted. Not hidden until then: what is hidden takes no focus.
const UNPLACED: CSSProperties = { top: 0, left: 0 }

function moveFocus(event: ReactKeyboardEvent<HTMLElement>): void {
  const rows = [...event.currentTarget.querySelectorAll('button')]
  // Gives -1 while no button has the focus, for instance when it is on the panel itself.
  const active = rows.findIndex(row => row.matches(':focus'))
  const moved = moveActiveIndex(active, event.key, rows.length)
  // A key that moves nothing keeps its default effect, so Enter still presses the focused button.
  if (moved === undefined) return
  event.preventDefault()
  rows[moved]?.focus()
}

/**
 * Laid out flat within the menu, not as a second panel. Its buttons are therefore among those that
 * `moveFocus` collects, and the arrow keys need nothing extra. A null id becomes '' as the key, so
 * at most one option may have it.
 */
export function FolderMoveSubmenu(props: {
  options: readonly FolderMoveOption[]
  onSelect(id: string | null): void
}) {
  const t = useT()
  return (
    <>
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

export function SidebarMenuButton({ item, onClick }: { item: ContextMenuEntry; onClick(): void }) {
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
