/*
 * Draws the toolbar's controls for colouring letters and aligning blocks, each as a bare panel or
 * row and as a popover around it. A picked swatch goes straight to the formatting command of the
 * current mode, while an own colour is first normalized, put into state and kept for later. The
 * mode itself belongs to the caller and comes back through onMode; the panel's only state is the
 * own colours.
 */
import {
  Highlighter,
  Palette,
  Pipette,
  TextAlignCenter,
  TextAlignEnd,
  TextAlignJustify,
  TextAlignStart,
  Underline,
} from 'lucide-react'
import { useState } from 'react'
import type { MessageKey } from '../../../shared/messages'
import { Button, Popover, SegmentedControl, Tip, useT } from '../../ui'
import { setBlockAlign } from '../commands'
import { normalizeNoteColor } from '../input/default-font-size'
import {
  customMarkerCss,
  type DecorationMode,
  keepOwnColor,
  readOwnColor,
  SWATCHES,
} from './decoration-colors'
import { removeUnderline, setHighlight, setTextColor, setUnderlineColor } from './formatting'
import { OwnColorInput } from './own-color-input'
import type { ToolbarProps } from './text-menus'
import { MenuTrigger, ToolButton } from './toolbar-parts'

/**
 * Underline has a title of its own although it shares its colour with the marker. The Record type
 * makes a mode without a title a compile error.
 */
const OWN_TITLE: Record<DecorationMode, MessageKey> = {
  marker: 'noteToolbar.customMarker',
  underline: 'noteToolbar.customUnderline',
  text: 'noteToolbar.customText',
}

/**
 * The mode is controlled from outside: the panel shows what it is given and only asks for a change
 * through onMode.
 */
export interface DecorationProps extends ToolbarProps {
  mode: DecorationMode
  onMode(mode: DecorationMode): void
}

export function DecorationPanel({ session: { view }, mode, onMode }: DecorationProps) {
  const t = useT()
  // Read from storage once, when the panel mounts; later picks update this copy and the storage
  // together. There is no entry for underline, since it uses the marker's.
  const [own, setOwn] = useState(() => ({
    marker: readOwnColor('marker'),
    text: readOwnColor('text'),
  }))
  // Has to pair the modes the same way as the storage lookup in decoration-colors, or the panel
  // would show one colour and keep another.
  const ownColor = mode === 'text' ? own.text : own.marker

  // An empty css takes the mark off for marker and text, but for underline it leaves a line
  // without a colour of its own. Swatches pass no gesture, so their transactions carry no gesture
  // meta; only own colours are grouped for undo.
  const apply = (css: string, gesture?: string) => {
    if (mode === 'marker') setHighlight(view, css, gesture)
    else if (mode === 'underline') setUnderlineColor(view, css, gesture)
    else setTextColor(view, css, gesture)
  }
  // Underline needs its own command here, because apply('') would add a plain underline instead of
  // removing it.
  const clear = () => (mode === 'underline' ? removeUnderline(view) : apply(''))
  // Input that does not normalize stops here, before state, storage or the page is touched, so the
  // last good colour stays.
  const applyOwn = (input: string, gesture: string) => {
    const color = normalizeNoteColor(input)
    if (!color) return
    // Built on the latest state, so quick picks in a row do not overwrite the other colour with an
    // old value. A pick in underline mode lands in marker too, and shows up there after a switch
    // of mode.
    setOwn(now => (mode === 'text' ? { ...now, text: color } : { ...now, marker: color }))
    keepOwnColor(mode, color)
    // State and storage hold the opaque colour, which customMarkerCss can cut up and the swatch
    // can show; only the page gets the see-through one. Underline and text take the colour as it
    // is.
    apply(mode === 'marker' ? customMarkerCss(color) : color, gesture)
  }

  // The default text swatch has an empty css: its preview then sets no colour and inherits one,
  // and a click on it does the same as the clear button in text mode.
  return (
    <div className="flex flex-col gap-2 p-1">
      <div className="flex items-center justify-between gap-3">
        <SegmentedControl<DecorationMode>
          ariaLabel={t('noteToolbar.decorationMode')}
          value={mode}
          onChange={onMode}
          items={[
            {
              id: 'marker',
              tip: t('noteToolbar.modeMarker'),
              ariaLabel: t('noteToolbar.modeMarker'),
              icon: <Highlighter size={14} />,
            },
            {
              id: 'underline',
              tip: t('noteToolbar.modeUnderline'),
              ariaLabel: t('noteToolbar.modeUnderline'),
              icon: <Underline size={14} />,
            },
            {
              id: 'text',
              tip: t('noteToolbar.modeTextColor'),
              ariaLabel: t('noteToolbar.modeTextColor'),
              icon: <span className="text-danger">A</span>,
            },
          ]}
        />
        <Tip content={t('noteToolbar.clearDecoration')}>
          <Button size="xs" onClick={clear}>
            {t('noteToolbar.clearDecorationShort')}
          </Button>
        </Tip>
      </div>
      <div className="flex items-center gap-1">
        {SWATCHES[mode].map(({ tip, css }) => (
          <Tip key={tip} content={t(tip)}>
            <button
              type="button"
              aria-label={t(tip)}
              className="grid size-6 place-items-center rounded-sm text-chrome-md hover:bg-hover"
              onClick={() => apply(css)}
            >
              <span
                aria-hidden
                className="grid size-4 place-items-center rounded-xs"
                style={
                  mode === 'marker'
                    ? { background: css }
                    : mode === 'text'
                      ? { color: css || undefined }
                      : { borderBottom: `2px solid ${css}` }
                }
              >
                {mode !== 'marker' && 'A'}
              </span>
            </button>
          </Tip>
        ))}
        <Tip content={`${t(OWN_TITLE[mode])} (${ownColor})`}>
          {/* biome-ignore lint/a11y/noLabelWithoutControl: the field is inside */}
          <label
            className="relative grid size-6 cursor-pointer place-items-center rounded-sm hover:bg-hover"
            onMouseDown={event => event.stopPropagation()}
          >
            <span
              aria-hidden
              className="grid size-4 place-items-center rounded-full text-on-solid"
              style={{ background: ownColor }}
            >
              <Pipette size={10} />
            </span>
            <OwnColorInput value={ownColor} label={t(OWN_TITLE[mode])} onPick={applyOwn} />
          </label>
        </Tip>
      </div>
    </div>
  )
}

export function DecorationMenu(props: DecorationProps) {
  const t = useT()
  return (
    <Popover
      label={t('noteToolbar.decoration')}
      trigger={
        <MenuTrigger>
          <Palette aria-hidden size={16} />
        </MenuTrigger>
      }
    >
      <DecorationPanel {...props} />
    </Popover>
  )
}

/**
 * The const assertion keeps align and label as literal types, so they can be checked where they
 * are passed on; without it both would widen to string.
 */
const ALIGNMENTS = [
  { align: 'left', label: 'noteToolbar.alignLeft', icon: TextAlignStart },
  { align: 'center', label: 'noteToolbar.alignCenter', icon: TextAlignCenter },
  { align: 'right', label: 'noteToolbar.alignRight', icon: TextAlignEnd },
  { align: 'justify', label: 'noteToolbar.alignJustify', icon: TextAlignJustify },
] as const

/**
 * The view is taken from the session at the click, not while rendering. The buttons do not show
 * which alignment the block has now.
 */
export function AlignButtons({ session }: ToolbarProps) {
  const t = useT()
  return (
    <div className="flex">
      {ALIGNMENTS.map(({ align, label, icon }) => (
        <ToolButton
          key={align}
          icon={icon}
          label={t(label)}
          onClick={() => setBlockAlign(session.view, align)}
        />
      ))}
    </div>
  )
}

/**
 * The trigger keeps the same icon whatever alignment is in force.
 */
export function AlignMenu(props: ToolbarProps) {
  const t = useT()
  return (
    <Popover
      label={t('noteToolbar.align')}
      trigger={
        <MenuTrigger>
          <TextAlignStart aria-hidden size={16} />
        </MenuTrigger>
      }
    >
      <AlignButtons {...props} />
    </Popover>
  )
}
