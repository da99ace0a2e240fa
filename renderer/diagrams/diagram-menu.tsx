/*
 * Draws the rows and the background picker that act on one diagram's canvas. The commands
 * registered for the item are looked up once per render; a row calls its command by name, and the
 * picker gets the same commands spread as props. A colour goes two ways at once: into local state
 * for the swatches, and through background.set to the canvas.
 */
import { Pipette } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { MessageKey } from '../../shared/messages'
import { cn, ICON_SM, MENU_ITEM_CLASS, MenuSeparator, useT } from '../ui'
import type { ItemMenuProps } from '../workspace'
import { type CanvasCommands, canvasCommandsOf } from './canvas-commands'

/**
 * In lower case, since the picker lowers the current colour before it compares.
 */
const BACKGROUNDS = ['#ffffff', '#f8f9fa', '#f5faff', '#fffce8', '#fdf8f6']

/**
 * Keeps the names of commands that can be called with no arguments. A row can't name background,
 * which is an object, so a wrong entry in the tables below fails to compile.
 */
type Command = {
  [Name in keyof CanvasCommands]: CanvasCommands[Name] extends () => void ? Name : never
}[keyof CanvasCommands]

interface Row {
  label: MessageKey
  command: Command
}

const FILE_ROWS: readonly Row[] = [
  { label: 'docActions.copyPng', command: 'copyPng' },
  { label: 'docActions.exportSvg', command: 'exportSvg' },
  { label: 'docActions.exportPng', command: 'exportPng' },
  { label: 'docActions.exportExcalidraw', command: 'exportScene' },
  { label: 'docActions.importExcalidraw', command: 'importScene' },
]
const CLEAR: Row = { label: 'docActions.clearCanvas', command: 'clear' }
const SEARCH: Row = { label: 'docActions.canvasSearch', command: 'search' }

// What the menu of a page offers for a diagram alone. A canvas that is still loading has none.
export function DiagramMenu({ itemId, close }: ItemMenuProps) {
  const t = useT()
  const commands = canvasCommandsOf(itemId)
  if (!commands) return null
  const row = ({ label, command }: Row) => (
    <button
      key={command}
      type="button"
      className={MENU_ITEM_CLASS}
      onClick={() => {
        close()
        commands[command]()
      }}
    >
      {t(label)}
    </button>
  )
  return (
    <>
      {FILE_ROWS.map(row)}
      <MenuSeparator />
      {row(CLEAR)}
      <BackgroundPicker {...commands} close={close} />
      {row(SEARCH)}
      <MenuSeparator />
    </>
  )
}

function BackgroundPicker({
  background,
  focus,
  close,
}: Pick<CanvasCommands, 'background' | 'focus'> & Pick<ItemMenuProps, 'close'>) {
  const t = useT()
  // React calls read once, on mount. A background changed elsewhere while the picker is open
  // doesn't reach this state.
  const [color, setColor] = useState(background.read)
  // A ref, because the cleanup below must see the latest value and nothing on screen depends on
  // it.
  const hasChosen = useRef(false)
  // The colour input sends 'tick' for each change and 'commit' on blur; a swatch commits straight
  // away.
  const choose = (next: string, phase: 'tick' | 'commit') => {
    hasChosen.current = true
    setColor(next)
    background.set(next, phase)
  }
  // All the work is in the cleanup, so it runs when the menu goes, but also whenever background or
  // focus gets a new identity.
  useEffect(
    () => () => {
      // A colour that was being looked for when the menu closed is chosen.
      background.set(background.read(), 'commit')
      // The next key may take it back. The menu has left the keyboard to its button.
      const { activeElement } = document
      // Only after a choice, and only if the focus rests on the body or a button: a text field
      // that has taken it meanwhile keeps it.
      if (hasChosen.current && activeElement?.matches('body, button')) focus()
    },
    [background, focus],
  )

  // '#FFFFFF' counts as the first swatch; '#123456' is in none, so the pipette takes that colour
  // as its fill.
  const isOwn = !BACKGROUNDS.includes(color.toLowerCase())
  return (
    <fieldset
      className="flex items-center gap-1 px-2 py-1"
      aria-label={t('docActions.canvasBackground')}
    >
      <span className="mr-auto pr-2 text-chrome-xs">{t('docActions.canvasBackground')}</span>
      {BACKGROUNDS.map(pick => (
        <button
          key={pick}
          type="button"
          aria-label={pick}
          aria-pressed={pick === color.toLowerCase()}
          className={SWATCH_CLASS}
          style={{ background: pick }}
          onClick={() => {
            choose(pick, 'commit')
            close()
          }}
        />
      ))}
      <label
        title={t('docActions.customCanvasBackground')}
        className={cn(SWATCH_CLASS, 'relative grid cursor-pointer place-items-center')}
        style={isOwn ? { background: color } : undefined}
        data-pressed={isOwn || undefined}
      >
        <Pipette aria-hidden size={ICON_SM} />
        <input
          type="color"
          aria-label={t('docActions.customCanvasBackground')}
          className="absolute inset-0 size-full cursor-pointer opacity-0"
          value={color}
          onChange={event => choose(event.target.value, 'tick')}
          onBlur={event => choose(event.target.value, 'commit')}
        />
      </label>
    </fieldset>
  )
}

const SWATCH_CLASS =
  'size-5 shrink-0 rounded-sm border border-border-control aria-pressed:outline-2 aria-pressed:outline-accent aria-pressed:outline-offset-1'
