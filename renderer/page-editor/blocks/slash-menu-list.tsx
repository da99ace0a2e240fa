/*
 * Draws the open slash menu as a floating list box in the document body and reports hovering and
 * choosing back to the editor. The menu's state lives in the slash plugin: the component reads it
 * through the session's subscription, filters the commands by the typed query and renders nothing
 * when none is left. Hovering dispatches a new selected index, which returns as a prop; choosing
 * applies the command to the view. The keyboard is handled in the plugin, so both sides must
 * filter the same commands by the same query for an index to mean the same entry.
 */
import { useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import { createPortal } from 'react-dom'
import {
  cn,
  computePopoverPositionFromRect,
  FLOATING_CLASS,
  FLOATING_POPOVER_ATTR,
  MENU_ITEM_CLASS,
  MENU_SELECTED_CLASS,
  MenuSeparator,
  type PanelPosition,
  useT,
} from '../../ui'
import type { EditorSession } from '../editor/editor-session'
import {
  applySlashCommand,
  filterSlashCommands,
  type NoteSlashCommand,
  SLASH_LIST_ID,
  setSlashSelectedIndex,
  slashOptionId,
  slashPluginKey,
} from './slash-menu'

/**
 * Commands without an entry here keep the plain label style.
 */
const LABEL_PREVIEW: Partial<Record<NoteSlashCommand['id'], string>> = {
  h1: 'text-chrome-lg font-strong',
  h2: 'text-chrome-md font-strong',
  h3: 'font-strong',
  quote: 'border-l-2 border-border-strong pl-2',
}

// To the line and to the edge of the window.
const ROOM_AROUND_PX = 12

export function SlashMenu({ session }: { session: EditorSession }) {
  const { view } = session
  // The plugin hands back the same state object when a transaction does not concern it, so those
  // updates cause no new render.
  const menu = useSyncExternalStore(session.subscribe, () => slashPluginKey.getState(view.state))
  const commands = menu ? filterSlashCommands(session.slashCommands(), menu.query) : []
  if (!menu || commands.length === 0) return null
  return createPortal(
    <SlashMenuList
      // Placed anew for another line and another length.
      key={`${menu.from} ${commands.length}`}
      caret={view.coordsAtPos(menu.to)}
      commands={commands}
      selectedIndex={menu.selectedIndex}
      grouped={menu.query === ''}
      onSelect={command => applySlashCommand(view, command)}
      onHover={index => view.dispatch(setSlashSelectedIndex(view.state.tr, index))}
    />,
    document.body,
  )
}

interface SlashMenuListProps {
  /**
   * Window coordinates, as coordsAtPos gives them; they match the fixed position of the panel.
   */
  caret: { left: number; top: number; bottom: number }
  commands: readonly NoteSlashCommand[]
  selectedIndex: number
  grouped: boolean
  onSelect(command: NoteSlashCommand): void
  onHover(index: number): void
}

function SlashMenuList(props: SlashMenuListProps) {
  const { caret, commands, selectedIndex, grouped, onSelect, onHover } = props
  const t = useT()
  const panel = useRef<HTMLDivElement>(null)
  const [place, setPlace] = useState<PanelPosition | null>(null)
  // Set when the pointer caused the next change of selectedIndex. Scrolling then would move the
  // list under the pointer and select yet another entry.
  const isByPointer = useRef(false)

  useLayoutEffect(() => {
    // The list keeps its place while its query grows.
    if (place || !panel.current) return
    const { left, top, bottom } = caret
    // What is typed stays in sight: the list ends before its line, above or below.
    const room = Math.max(top, window.innerHeight - bottom) - ROOM_AROUND_PX
    // Set on the element itself, before it is measured below. With the line from 500 to 520 in a
    // window 800 high, the larger side is 500, so the list may be 488 high.
    panel.current.style.maxHeight = `${room}px`
    // The caret is an anchor without width, so left and right are the same.
    const anchor = { left, top, bottom, right: left, width: 0 }
    setPlace(computePopoverPositionFromRect(anchor, panel.current))
  }, [caret, place])

  useEffect(() => {
    if (!isByPointer.current) {
      panel.current?.querySelectorAll('[role=option]')[selectedIndex]?.scrollIntoView({
        block: 'nearest',
      })
    }
    // Reset after each change, so that the next arrow key scrolls again.
    isByPointer.current = false
  }, [selectedIndex])

  return (
    <div
      ref={panel}
      id={SLASH_LIST_ID}
      role="listbox"
      tabIndex={-1}
      aria-label={t('slashMenu.ariaLabel')}
      {...{ [FLOATING_POPOVER_ATTR]: '' }}
      style={{ ...place, visibility: place ? 'visible' : 'hidden' }}
      className={cn(FLOATING_CLASS, 'fixed z-1000 flex w-72 flex-col p-1 text-chrome-sm')}
      // Without the focus in the text it closes, also for whoever only moves its scroll bar.
      onMouseDown={event => event.preventDefault()}
    >
      <div role="presentation" className="list-fade min-h-0 overflow-y-auto">
        {commands.map((command, index) => (
          <div key={command.id} role="presentation">
            {grouped && index > 0 && command.group !== commands[index - 1]?.group && (
              <div aria-hidden>
                <MenuSeparator />
              </div>
            )}
            <div
              id={slashOptionId(index)}
              role="option"
              tabIndex={-1}
              aria-selected={index === selectedIndex}
              className={cn(
                MENU_ITEM_CLASS,
                'h-auto min-h-7 flex-col items-stretch gap-0 py-1',
                index === selectedIndex && MENU_SELECTED_CLASS,
              )}
              onMouseMove={() => {
                // Without this the flag would be set although no index changes; the effect would
                // not run to reset it, and the next arrow key would not scroll.
                if (index === selectedIndex) return
                isByPointer.current = true
                onHover(index)
              }}
              onMouseDown={event => {
                // Keeps the focus in the text, where the command goes on working.
                event.preventDefault()
                onSelect(command)
              }}
            >
              <span className="flex items-center gap-2">
                <span className={cn('truncate', LABEL_PREVIEW[command.id])}>{command.label}</span>
                {command.id === 'hr' && (
                  <span aria-hidden className="h-px flex-1 bg-border-strong" />
                )}
              </span>
              {command.hint && (
                <span className="truncate text-chrome-xs text-subtle">{command.hint}</span>
              )}
            </div>
          </div>
        ))}
      </div>
    </div>
  )
}
