/*
 * Draws a context menu into the document's body: a full-window backdrop that closes it, the panel
 * of entries above it, and at most one submenu panel above that. A key caught at the window goes
 * through handleKey, which reads the rows afresh from the DOM, picks one and stores its id; a
 * layout effect then marks that element and reports the id to the owner. Enter and Space click the
 * marked element, so keyboard and pointer end in the same handler. The open submenu decides whose
 * rows the keys move through, so openId and activeId have to change together.
 */
import { ChevronRight } from 'lucide-react'
import {
  type CSSProperties,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import type { Translate } from '../../../../shared/translate'
import { cn } from '../../cn'
import { FLOATING_CLASS, MENU_ITEM_CLASS, MenuSeparator } from '../../recipes'
import { useT } from '../../texts/translate'
import { useScreenOverlayEntry } from '../escape-stack'
import { computeContextMenuPosition, FLOATING_POPOVER_ATTR } from '../popover-position'
import type { ContextMenuPoint, EditorMenuEntry, EditorMenuItem } from './model'
import type { MenuSlot } from './surfaces'
import { useSubmenu } from './use-submenu'

export interface MenuAction {
  id: string
  suggestionIndex?: number
}

interface EditorContextMenuProps {
  point: ContextMenuPoint
  items: readonly EditorMenuEntry[]
  /**
   * Prefix of the ids of panel, rows and submenus. They are looked up across the whole document,
   * so two mounted menus must not share it.
   */
  menuId: string
  // Of the backdrop; the panels lie right above it.
  layer: number
  onAction(action: MenuAction): void
  onClose(): void
  renderSlot(slot: MenuSlot, close: () => void): ReactNode
  /**
   * Gets the element id of the marked row, or null when none is marked and when the menu unmounts.
   */
  onActiveDescendant(id: string | null): void
}

// The focus stays in the editing surface: keys are read at the window, and the
// active row is only marked.
export function EditorContextMenu({
  point,
  items,
  menuId,
  layer,
  onAction,
  onClose,
  renderSlot,
  onActiveDescendant,
}: EditorContextMenuProps) {
  const t = useT()
  const panel = useRef<HTMLDivElement>(null)
  const [activeId, setActiveId] = useState<string | null>(null)
  const submenu = useSubmenu()
  const { openId } = submenu
  const isTop = useScreenOverlayEntry(true)
  // Once true it stays so until the menu unmounts. A ref is enough, since nothing drawn depends on
  // it.
  const isWriting = useRef(false)

  const { x, y, height } = point.anchor
  const style = usePlacement(panel, () => [x, y + height])

  const reportActive = useEffectEvent(onActiveDescendant)
  // Another submenu draws other rows.
  // biome-ignore lint/correctness/useExhaustiveDependencies: openId is the reason to look again
  useLayoutEffect(() => {
    // Looked up after the commit, so a row of a submenu that has just been drawn is found. If the
    // id has no element, null is reported instead of an id that leads nowhere.
    const row = activeId === null ? null : document.getElementById(activeId)
    row?.setAttribute(ACTIVE_ATTR, '')
    row?.scrollIntoView({ block: 'nearest' })
    reportActive(row && activeId)
    return () => row?.removeAttribute(ACTIVE_ATTR)
  }, [activeId, openId])
  useEffect(() => () => reportActive(null), [])

  // Answers whether the key was the menu's.
  const handleKey = useEffectEvent((event: KeyboardEvent): boolean => {
    if (!panel.current || !isTop()) return false
    // Comes before the checks for modifiers and writing, so Escape still works after typing has
    // begun. It closes one level at a time: first the submenu, then the menu.
    if (event.key === 'Escape') {
      if (openId === null) onClose()
      else closeSubmenu()
      return true
    }
    if (event.isComposing || event.ctrlKey || event.altKey || event.metaKey) return false
    // Whoever writes on beside the open menu means the text by End and Enter, and not the last
    // row, which deletes.
    if (isWriting.current) return false

    const rows = navigableRows(panel.current, openId)
    const index = rows.findIndex(row => row.id === activeId)
    const active = rows[index]
    const parentOf = active?.dataset.submenuParent
    switch (event.key) {
      case 'ArrowDown':
        // No wrapping: with five rows, index 4 stays at 4. With no active row the index is -1,
        // which gives 0, the first row.
        return activate(rows, Math.min(index + 1, rows.length - 1))
      case 'ArrowUp':
        return activate(rows, active ? Math.max(index - 1, 0) : rows.length - 1)
      case 'Home':
        return activate(rows, 0)
      case 'End':
        return activate(rows, rows.length - 1)
      case 'ArrowRight':
        return parentOf !== undefined && enterSubmenu(parentOf)
      case 'ArrowLeft':
        return openId !== null && closeSubmenu()
      case 'Enter':
      case ' ':
        if (parentOf !== undefined) return enterSubmenu(parentOf)
        // Runs the row's own click handler, which also covers slot rows that are drawn elsewhere.
        // With no active row the key is passed on to the editing surface.
        active?.click()
        return active !== undefined
      default:
        // Printable keys have a one-character name, such as "a", while "Shift" or "Tab" are
        // longer. A letter typed while a row is marked doesn't count as writing.
        isWriting.current ||= !active && event.key.length === 1
        return false
    }
  })

  // Answers true even when there is no such row, so an arrow key in an empty menu is still
  // swallowed and doesn't move the caret.
  function activate(rows: readonly HTMLElement[], index: number): true {
    const row = rows[index]
    if (row) {
      // Slot rows may come without an id, but marking and reporting work by id. One that is
      // already there is kept.
      row.id ||= `${menuId}-row-${index}`
      setActiveId(row.id)
    }
    return true
  }

  function enterSubmenu(id: string): true {
    // The submenu starts with no row marked; the next ArrowDown then takes its first row.
    setActiveId(null)
    submenu.open(id)
    return true
  }

  function closeSubmenu(): true {
    // Must match the id given to the parent row below, so that the mark returns to the row the
    // submenu belongs to.
    setActiveId(`${menuId}-parent-${openId}`)
    submenu.open(null)
    return true
  }

  useEffect(() => {
    // At the window, so that the menu comes before everything that listens at
    // the document: a popover around the field would take Escape for itself.
    const listen = (event: KeyboardEvent) => {
      if (!handleKey(event)) return
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [])

  function clearActiveIn(submenuPanel: Element | null) {
    // Runs from the delayed close, so it asks for the current id through the updater instead of
    // using the one from an older render. A mark outside the closing submenu stays.
    setActiveId(id => (id && submenuPanel?.querySelector(`#${CSS.escape(id)}`) ? null : id))
  }

  return createPortal(
    // What closes on a press outside itself must not take the menu of its own
    // field for one.
    <div className="contents" {...{ [FLOATING_POPOVER_ATTR]: '' }}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same */}
      <div
        className="fixed inset-0"
        style={{ zIndex: layer }}
        onMouseDown={keepFocus}
        onClick={onClose}
        onContextMenu={event => {
          event.preventDefault()
          onClose()
        }}
      />
      {/* biome-ignore lint/a11y/useKeyWithMouseEvents: only the pointer's way is watched */}
      <div
        ref={panel}
        id={menuId}
        role="menu"
        tabIndex={-1}
        aria-label={t('editorMenu.ariaLabel')}
        className={cn(PANEL_CLASS, 'min-w-[200px]')}
        style={{ ...style, zIndex: layer + 1 }}
        onMouseDown={keepFocus}
        onContextMenu={event => event.preventDefault()}
        onMouseOver={event => submenu.watch(event.target as Element, clearActiveIn)}
      >
        {items.map((entry, index) => {
          switch (entry.kind) {
            case 'separator':
              // biome-ignore lint/suspicious/noArrayIndexKey: the entries never change places
              return <MenuSeparator key={index} />
            case 'slot':
              return (
                <div key={entry.slot} className="contents">
                  {renderSlot(entry.slot, onClose)}
                </div>
              )
            case 'item':
              return (
                <ItemRow key={entry.id} item={entry} menuId={menuId} t={t} onAction={onAction} />
              )
            case 'submenu':
              // The wrapper holds both the parent row and its panel, so the pointer over either
              // counts as being inside this submenu and cancels a pending close.
              return (
                <div key={entry.id} data-submenu-entry={entry.id}>
                  <button
                    type="button"
                    role="menuitem"
                    tabIndex={-1}
                    id={`${menuId}-parent-${entry.id}`}
                    data-submenu-parent={entry.id}
                    aria-haspopup="menu"
                    aria-expanded={openId === entry.id}
                    aria-controls={openId === entry.id ? `${menuId}-sub-${entry.id}` : undefined}
                    className={MENU_ITEM_CLASS}
                    onPointerEnter={event => {
                      // A finger enters and clicks at once: the click opens it.
                      if (event.pointerType !== 'touch') submenu.open(entry.id)
                    }}
                    onClick={() => submenu.open(openId === entry.id ? null : entry.id)}
                  >
                    <span className="min-w-0 flex-1 truncate">{t(entry.label.key)}</span>
                    <ChevronRight aria-hidden size={12} className="shrink-0" />
                  </button>
                  {openId === entry.id && (
                    <SubmenuPanel id={entry.id} menuId={menuId} layer={layer + 2}>
                      {entry.items.map(item => (
                        <ItemRow
                          key={item.id}
                          item={item}
                          menuId={menuId}
                          t={t}
                          onAction={onAction}
                        />
                      ))}
                    </SubmenuPanel>
                  )}
                </div>
              )
            default:
              // Fails to compile when a new kind of entry has no case here.
              return entry satisfies never
          }
        })}
      </div>
    </div>,
    document.body,
  )
}

interface ItemRowProps {
  item: EditorMenuItem
  menuId: string
  t: Translate
  onAction(action: MenuAction): void
}

function ItemRow({ item, menuId, t, onAction }: ItemRowProps) {
  const { id, label, suggestionIndex } = item
  // A missing flag counts as enabled. The row is disabled through ARIA alone, so a click on it
  // does nothing and the menu stays open; navigableRows skips it.
  const isDisabled = item.enabled === false
  const action = suggestionIndex === undefined ? { id } : { id, suggestionIndex }
  return (
    <button
      type="button"
      role="menuitem"
      tabIndex={-1}
      id={`${menuId}-item-${id}`}
      aria-disabled={isDisabled || undefined}
      className={MENU_ITEM_CLASS}
      onClick={isDisabled ? undefined : () => onAction(action)}
    >
      <span className="min-w-0 truncate">{'key' in label ? t(label.key) : label.text}</span>
    </button>
  )
}

interface SubmenuPanelProps {
  id: string
  menuId: string
  layer: number
  children: ReactNode
}

function SubmenuPanel({ id, menuId, layer, children }: SubmenuPanelProps) {
  const panel = useRef<HTMLDivElement>(null)
  const parentId = `${menuId}-parent-${id}`
  const style = usePlacement(panel, () => {
    const parent = document.getElementById(parentId)?.getBoundingClientRect()
    // Overlaps the parent row by 2 pixels, so the pointer crosses no gap: a row with right 300 and
    // top 120 asks for [298, 116].
    return parent ? [parent.right - 2, parent.top - 4] : [0, 0]
  })
  return (
    <div
      ref={panel}
      id={`${menuId}-sub-${id}`}
      role="menu"
      aria-labelledby={parentId}
      data-submenu-panel={id}
      className={cn(PANEL_CLASS, 'min-w-[170px]')}
      style={{ ...style, zIndex: layer }}
    >
      {children}
    </div>
  )
}

/**
 * The class strings below spell this name out, so both have to change together.
 */
const ACTIVE_ATTR = 'data-kbd-active'

// The mark of the active row reaches the rows of slots too.
const PANEL_CLASS = cn(
  'zelkora-menu-in fixed max-h-[calc(100vh-16px)] overflow-y-auto p-1',
  FLOATING_CLASS,
  '[&_[data-kbd-active]]:bg-hover [&_[data-kbd-active]]:text-fg',
)

/**
 * Hidden by visibility and not by display, because the element must keep its box to be measured.
 */
const HIDDEN_STYLE: CSSProperties = { top: 0, left: 0, visibility: 'hidden' }

// A panel is drawn unseen, measured, and placed before the next paint.
function usePlacement(
  panel: RefObject<HTMLElement | null>,
  point: () => [x: number, y: number],
): CSSProperties {
  const [style, setStyle] = useState(HIDDEN_STYLE)
  const place = useEffectEvent(() => {
    if (panel.current) setStyle(computeContextMenuPosition(...point(), panel.current))
  })
  // Runs once per mount, so a later change of the point doesn't move a panel that is already open.
  useLayoutEffect(() => place(), [])
  return style
}

/**
 * Cancelling the mousedown keeps the browser from moving the focus or the selection; the click
 * still follows.
 */
function keepFocus(event: { preventDefault(): void }) {
  event.preventDefault()
}

/**
 * Gives the enabled rows in document order: those of the open submenu alone, or else the main
 * panel's without any that sit in a submenu panel. The role is matched by its beginning, so
 * checkbox and radio rows count too.
 */
function navigableRows(panel: HTMLElement, openId: string | null): HTMLElement[] {
  const submenu = openId && panel.querySelector(`[data-submenu-panel="${CSS.escape(openId)}"]`)
  const rows = (submenu || panel).querySelectorAll<HTMLElement>('[role^="menuitem"]')
  return [...rows].filter(
    row =>
      !row.matches(':disabled, [aria-disabled="true"]') &&
      (submenu || !row.closest('[data-submenu-panel]')),
  )
}
