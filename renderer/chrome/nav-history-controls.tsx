/*
 * Draws the back and forward buttons and, on demand, a menu of the whole navigation history. The
 * history store holds the entries and the current index; the buttons and the menu rows only call
 * its actions. The component itself keeps just whether the menu is open, which a right click
 * toggles and a long press sets. Pointer events on the wrapper around "back" drive the long-press
 * timer, and the button's click then asks whether that press has already been used up.
 */
import { Calendar, ChevronLeft, ChevronRight, LayoutGrid, type LucideIcon } from 'lucide-react'
import { type MouseEvent, useEffect, useRef, useState } from 'react'
import type { Translate } from '../../shared/translate'
import { TYPE_ICONS } from '../items'
import { ProjectBullet, useProjectsStore } from '../projects'
import {
  Button,
  cn,
  ICON_MD,
  ICON_SM,
  MENU_ITEM_CLASS,
  MENU_SELECTED_CLASS,
  PANEL_AUTOFOCUS_ATTR,
  Popover,
  Tip,
  useT,
} from '../ui'
import { type NavLocation, useNavHistoryStore } from '../workspace'
import { moveMenuFocus } from './menu-focus'

const LONG_PRESS_MS = 450

// On the controls. What they lead away from isn't closed by the press: it would be one more step.
export const NAV_HISTORY_ATTR = 'data-nav-history'

// Back and forward through what was shown. A right click or a long press on "back" lists
// all of it.
export function NavHistoryControls() {
  const t = useT()
  // The selectors give booleans, so a new entry redraws the controls only when one of the answers
  // flips.
  const hasEntries = useNavHistoryStore(state => state.entries.length > 0)
  const canGoBack = useNavHistoryStore(state => state.canGoBack())
  const canGoForward = useNavHistoryStore(state => state.canGoForward())
  const { back, forward } = useNavHistoryStore.getState()
  const [isOpen, setIsOpen] = useState(false)
  const longPress = useLongPress(() => setIsOpen(true))

  function toggleMenu(event: MouseEvent) {
    event.preventDefault()
    // The press that brought up the context menu may have started the timer as well. Left running,
    // it would open the menu again after this toggle had closed it.
    longPress.cancel()
    if (hasEntries) setIsOpen(!isOpen)
  }

  return (
    <Popover
      open={isOpen && hasEntries}
      onOpenChange={setIsOpen}
      label={t('nav.back')}
      contentClassName="max-h-80 min-w-[220px] max-w-80"
      // Not one button: neither of them opens the menu by a click.
      trigger={[
        // biome-ignore lint/a11y/noStaticElementInteractions: the button inside has the keys
        <span
          key="back"
          {...{ [NAV_HISTORY_ATTR]: '' }}
          className="flex"
          onContextMenu={toggleMenu}
          onPointerDown={event => event.button === 0 && hasEntries && longPress.begin()}
          onPointerUp={longPress.cancel}
          onPointerLeave={longPress.cancel}
        >
          <Tip wrapDisabled wrapClassName={DISABLED_CURSOR} content={t('nav.backTip')}>
            <Button
              size="sm"
              aria-label={t('nav.back')}
              disabled={!canGoBack}
              onClick={() => longPress.isOver() || void back()}
            >
              <ChevronLeft aria-hidden size={ICON_MD} />
            </Button>
          </Tip>
        </span>,
        <span key="forward" {...{ [NAV_HISTORY_ATTR]: '' }} className="flex">
          <Tip wrapDisabled wrapClassName={DISABLED_CURSOR} content={t('nav.forwardTip')}>
            <Button
              size="sm"
              aria-label={t('nav.forward')}
              disabled={!canGoForward}
              onClick={() => void forward()}
            >
              <ChevronRight aria-hidden size={ICON_MD} />
            </Button>
          </Tip>
        </span>,
      ]}
    >
      <HistoryMenu close={() => setIsOpen(false)} />
    </Popover>
  )
}

const DISABLED_CURSOR = 'has-disabled:cursor-default'

function HistoryMenu({ close }: { close(): void }) {
  const t = useT()
  const entries = useNavHistoryStore(state => state.entries)
  const current = useNavHistoryStore(state => state.index)
  const projects = useProjectsStore(state => state.projects)
  // The index is attached before the order is turned, so each row keeps its place in the store:
  // entries 0, 1, 2 show as 2, 1, 0, and the top row still jumps to 2. The map also makes a new
  // array, so that reverse, which works in place, leaves the store's own alone.
  const rows = entries.map((location, index) => ({ location, index })).reverse()

  return (
    <div
      role="menu"
      tabIndex={-1}
      {...{ [PANEL_AUTOFOCUS_ATTR]: '' }}
      className="outline-none"
      onKeyDown={moveMenuFocus}
    >
      {rows.map(({ location, index }) => {
        const { scope } = location
        const Icon = iconOf(location)
        const label = locationLabel(location, t)
        // False outside a project and undefined when the project is no longer in the list. Either
        // way the row gets no bullet.
        const project =
          scope.kind === 'project' && projects.find(({ id }) => id === scope.projectId)
        return (
          <Tip key={index} side="right" content={label}>
            <button
              type="button"
              role="menuitemradio"
              aria-checked={index === current}
              className={cn(MENU_ITEM_CLASS, index === current && MENU_SELECTED_CLASS)}
              onClick={() => {
                close()
                void useNavHistoryStore.getState().jumpTo(index)
              }}
            >
              <Icon aria-hidden size={ICON_SM} />
              <span className="min-w-0 flex-1 truncate">{label}</span>
              {project && <ProjectBullet color={project.color} className="size-2" />}
            </button>
          </Tip>
        )
      })}
    </div>
  )
}

/**
 * A main view is named after the view, whatever title it carries. For an item, a missing title and
 * one of blanks such as ' ' both end as the untitled text, because the trimmed string is empty and
 * falls through the "or". A connections page wraps that name in its own phrase.
 */
function locationLabel({ container, view, title }: NavLocation, t: Translate): string {
  if (container.kind === 'main') return t(view === 'calendar' ? 'nav.calendar' : 'nav.board')
  const name = title?.trim() || t('nav.untitled')
  return container.kind === 'connections' ? t('nav.connections', { title: name }) : name
}

// By the id: the item may not be loaded any more.
function iconOf({ container, view }: NavLocation): LucideIcon {
  // Only a container other than main has an item id. A connections page shows the icon of the item
  // it belongs to, and an id with neither prefix counts as a note.
  if (container.kind === 'main') return view === 'calendar' ? Calendar : LayoutGrid
  if (container.itemId.startsWith('t_')) return TYPE_ICONS.task
  return container.itemId.startsWith('d_') ? TYPE_ICONS.diagram : TYPE_ICONS.note
}

// The click that ends a long press belongs to it.
function useLongPress(run: () => void) {
  // Refs and not state: they outlive the renders between press and release, and changing them
  // draws nothing.
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const isOver = useRef(false)
  // An unmount in the middle of a press must not leave a timer that opens the menu later.
  useEffect(() => () => clearTimeout(timer.current), [])
  return {
    begin() {
      // A long press released outside the button gets no click to clear the flag. Without this
      // reset the next short click would be swallowed.
      isOver.current = false
      timer.current = setTimeout(() => {
        isOver.current = true
        run()
      }, LONG_PRESS_MS)
    },
    // Once the timer has fired this does nothing and leaves the flag set, so the click after the
    // release is still recognised.
    cancel: () => clearTimeout(timer.current),
    isOver() {
      // Reading clears the flag, so one long press swallows one click and the next goes back as
      // usual.
      const wasOver = isOver.current
      isOver.current = false
      return wasOver
    },
  }
}
