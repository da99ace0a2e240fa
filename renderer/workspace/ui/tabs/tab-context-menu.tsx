import {
  type CSSProperties,
  Fragment,
  type KeyboardEvent,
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
  useFocusTrap,
  useScreenOverlayEntry,
} from '../../../ui'
import type { TabMenuItem, TabMenuRequest } from './tab-menu-items'

export interface WorkspaceTabContextMenuProps {
  open: boolean
  anchor: TabMenuRequest['anchor'] | null
  items: readonly TabMenuItem[]
  onClose(): void
  // Of a pane's header it lies over what a pane shows while a tab is dragged.
  layer: 'shell' | 'root'
}

export function WorkspaceTabContextMenu({ open, anchor, ...menu }: WorkspaceTabContextMenuProps) {
  return open && anchor && createPortal(<TabMenu anchor={anchor} {...menu} />, document.body)
}

type TabMenuProps = Omit<WorkspaceTabContextMenuProps, 'open' | 'anchor'> & {
  anchor: TabMenuRequest['anchor']
}

function TabMenu({ anchor, items, onClose, layer }: TabMenuProps) {
  const panel = useFocusTrap<HTMLDivElement>(true)
  const isTop = useScreenOverlayEntry(true)
  const [style, setStyle] = useState<CSSProperties>({ top: 0, left: 0 })
  const level = layer === 'shell' ? 90 : 30

  // Measured and placed before the first paint. Not hidden until then: what is hidden takes
  // no focus.
  useLayoutEffect(() => {
    if (panel.current) setStyle(computeContextMenuPosition(anchor.x, anchor.y, panel.current))
  }, [anchor.x, anchor.y, panel])

  const onKey = useEffectEvent((event: globalThis.KeyboardEvent) => {
    if (event.key !== 'Escape' || !isTop()) return
    event.preventDefault()
    event.stopImmediatePropagation()
    onClose()
  })
  useEffect(() => {
    const listen = (event: globalThis.KeyboardEvent) => onKey(event)
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [])

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same */}
      <div
        data-tab-menu-overlay
        className="fixed inset-0"
        style={{ zIndex: level }}
        onClick={onClose}
        onContextMenu={event => {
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
          'zelkora-menu-in fixed max-h-[calc(100vh-16px)] min-w-[160px] overflow-y-auto p-1 outline-none',
        )}
        style={{ ...style, zIndex: layer === 'shell' ? 91 : 40 }}
        onContextMenu={event => event.preventDefault()}
        onKeyDown={moveFocus}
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
                item.onSelect()
                onClose()
              }}
            >
              {item.label}
            </button>
          </Fragment>
        ))}
      </div>
    </>
  )
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('button:not(:disabled)')]
  const active = rows.findIndex(row => row.matches(':focus'))
  const moved = moveActiveIndex(active, event.key, rows.length)
  if (moved === undefined) return
  event.preventDefault()
  rows[moved]?.focus()
}
