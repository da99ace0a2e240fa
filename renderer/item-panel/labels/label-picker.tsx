/*
 * Lets the user put labels on an item and take them off, with the mouse or with keys in one text
 * field. The typed text narrows the palette to labels the item lacks and may also become a new
 * label; choosing, making and removing all end in onChange. No copy of the labels is kept, so the
 * parent has to hand the changed list back as the value for the next step to build on it. The
 * mouse and key handlers share a mark of the last press, which typing clears.
 */
import { X } from 'lucide-react'
import { type KeyboardEvent, useRef, useState } from 'react'
import { dedupLabels } from '../../../shared/projects/label-palette'
import type { Label } from '../../../shared/records'
import { paletteHasLabel, pickNextLabelColor } from '../../projects'
import { cn, MENU_ITEM_CLASS, onSingleClick, PANEL_AUTOFOCUS_ATTR, useT } from '../../ui'

export interface LabelPickerProps {
  value: readonly Label[] | undefined
  // What the item's project offers.
  palette: readonly Label[]
  /**
   * Gets the whole new list, not the one label that came or went.
   */
  onChange(labels: Label[]): void
  // A label was made here.
  onRegisterInPalette?: ((label: Label) => void) | undefined
  // Shows the item's labels, and takes them away.
  removeOnly?: boolean | undefined
}

/**
 * Caps the suggestions under an empty field. Once something is typed, all matches are listed and
 * scroll instead.
 */
const SUGGESTED = 8

export function LabelPicker(props: LabelPickerProps) {
  const { value = [], palette, onChange, onRegisterInPalette, removeOnly } = props
  const t = useT()
  const [query, setQuery] = useState('')
  // A ref and not state, as it is read in the key handler alone and must not cause a render.
  const isPressed = useRef(false)
  const name = query.trim()
  const wanted = name.toLowerCase()
  // With an empty field the wanted text is '', which every name includes, so whatever the item
  // still lacks is offered.
  const offered = palette.filter(
    label => !paletteHasLabel(value, label.name) && label.name.toLowerCase().includes(wanted),
  )
  // The item's own labels are asked too, since one of them may be absent from the palette.
  const isNew = name !== '' && !paletteHasLabel(palette, name) && !paletteHasLabel(value, name)

  // Removes or adds, told apart by length: if the filter dropped a label of this name, whatever
  // its case, the shorter list is the result. With 'Home' on the item, toggling 'home' gives a
  // list without it.
  function toggle(label: Label) {
    setQuery('')
    const others = value.filter(each => each.name.toLowerCase() !== label.name.toLowerCase())
    onChange(others.length < value.length ? others : dedupLabels([...value, label]))
  }

  function create() {
    if (name === '') return
    // The palette comes first, so its spelling and colour win over those on the item. A name
    // already known goes through toggle and makes no second label.
    const known = [...palette, ...value].find(label => label.name.toLowerCase() === wanted)
    if (known) return toggle(known)
    const label = { name, color: pickNextLabelColor([...palette, ...value]) }
    onRegisterInPalette?.(label)
    setQuery('')
    onChange(dedupLabels([...value, label]))
  }

  function onKeyDown(event: KeyboardEvent) {
    // While an input method is composing, Enter and Escape belong to it and must not choose or
    // clear here.
    if (event.nativeEvent.isComposing) return
    // Who has just chosen with the mouse means a text by these keys, and no other label.
    const isStray = isPressed.current && query === ''
    if (event.key === 'Enter') {
      event.preventDefault()
      if (event.repeat || isStray) return
      // An empty name is not new, so Enter in an empty field takes the first suggestion. A name
      // that counts as new is made, even while longer names containing it are offered.
      if (offered[0] && !isNew) toggle(offered[0])
      else create()
    } else if (event.key === 'Escape' && query !== '') {
      event.preventDefault()
      setQuery('')
    } else if (event.key === 'Backspace' && !event.repeat && !isStray && query === '') {
      // The untrimmed text is checked, so a typed space is deleted before any label goes. A held
      // key is ignored, or clearing the text would run on into the labels.
      if (value.length > 0) onChange(value.slice(0, -1))
    }
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the focus in the field
    <div
      className="flex flex-col gap-1.5"
      // Whoever chooses one goes on where he writes.
      onMouseDown={event => {
        isPressed.current = !(event.target instanceof HTMLInputElement)
        // Without this the press would move the focus from the field to the button.
        if (isPressed.current) event.preventDefault()
      }}
    >
      <div className="flex flex-wrap items-center gap-1">
        {value.map(label => (
          <LabelPill key={label.name} label={label}>
            <button
              type="button"
              aria-label={t('labelPicker.removeLabel', { name: label.name })}
              className="rounded-sm text-subtle hover:text-fg"
              onClick={onSingleClick(() => toggle(label))}
            >
              <X aria-hidden size={10} />
            </button>
          </LabelPill>
        ))}
        {!removeOnly && (
          <input
            {...{ [PANEL_AUTOFOCUS_ATTR]: '' }}
            data-testid="label-picker-input"
            autoComplete="off"
            className="h-control-sm min-w-16 grow bg-transparent text-chrome-xs outline-none placeholder:text-subtle"
            aria-label={t('labelPicker.searchOrCreate')}
            placeholder={t(value.length > 0 ? 'labelPicker.new' : 'labelPicker.searchOrCreate')}
            value={query}
            onChange={event => {
              isPressed.current = false
              setQuery(event.target.value)
            }}
            onKeyDown={onKeyDown}
          />
        )}
      </div>
      {!removeOnly && name === '' && offered.length > 0 && (
        <div className="flex flex-wrap gap-1">
          {offered.slice(0, SUGGESTED).map(label => (
            <button
              key={label.name}
              type="button"
              className="flex h-[20px] min-w-0 items-center gap-1 rounded-sm border border-surface-border px-1.5 text-compact text-muted hover:border-border-control hover:text-fg"
              onClick={() => toggle(label)}
            >
              <Dot color={label.color} />
              <span className="truncate">{label.name}</span>
            </button>
          ))}
        </div>
      )}
      {!removeOnly && name !== '' && (offered.length > 0 || isNew) && (
        <div className="max-h-36 overflow-y-auto">
          {offered.map(label => (
            <button
              key={label.name}
              type="button"
              className={MENU_ITEM_CLASS}
              onClick={() => toggle(label)}
            >
              <Dot color={label.color} />
              <span className="truncate">{label.name}</span>
            </button>
          ))}
          {isNew && (
            <button type="button" className={MENU_ITEM_CLASS} onClick={create}>
              <span className="truncate">{t('labelPicker.create', { name })}</span>
            </button>
          )}
        </div>
      )}
    </div>
  )
}

// The colour is the user's own and may be any text: it is only ever set as a colour.
export function LabelPill({ label, children }: { label: Label; children?: React.ReactNode }) {
  return (
    <span
      className={cn(
        'flex h-[18px] min-w-0 max-w-full items-center gap-1 rounded-sm px-1.5 text-compact text-muted',
        'bg-[color-mix(in_srgb,var(--own)_16%,transparent)] shadow-[inset_0_0_0_1px_color-mix(in_srgb,var(--own)_33%,transparent)]',
      )}
      style={{ '--own': ownColor(label.color) } as React.CSSProperties}
    >
      <Dot color={label.color} />
      <span className="truncate">{label.name}</span>
      {children}
    </span>
  )
}

function Dot({ color }: { color: string }) {
  return (
    <span
      aria-hidden
      className="size-1.5 shrink-0 rounded-full"
      style={{ backgroundColor: color }}
    />
  )
}

/**
 * The pill puts this text into color-mix through a custom property, which accepts nearly anything,
 * so just # and six hex digits pass. '#ff0000' stays as it is; 'red' and '#f00' become
 * currentColor.
 */
function ownColor(color: string): string {
  return /^#[\da-f]{6}$/i.test(color) ? color : 'currentColor'
}
