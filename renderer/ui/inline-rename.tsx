import {
  type KeyboardEvent,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { cn } from './cn'
import { Input } from './controls'
import { CutText } from './cut-text'
import { offerCopy } from './former-name'
import { ESC_OWNER_ATTR } from './overlays/escape-stack'
import { FLOATING_POPOVER_ATTR } from './overlays/popover-position'
import { type RenameResult, renameErrorText, validateRename } from './rename-rules'
import { useT } from './texts/translate'

export interface InlineRenameProps {
  value: string
  // Shown in place of the value while it isn't edited.
  displayValue?: string
  editing: boolean
  // The same for as long as it is edited. Where its row is drawn anew, as below another folder, the new field
  // goes on with what was typed.
  editingOf?: object | null
  onStartEdit?(): void
  // With the trimmed name. When its promise rejects, the field can be used again.
  onCommit(name: string, formerName: string): unknown
  onCancel(): void
  placeholder?: string
  className?: string
  inputClassName?: string
  ariaLabel?: string
  // Shown under the pointer while the name isn't cut off.
  tip?: string | undefined
  disabled?: boolean
  maxLength?: number
}

// Marks a field that is there for as long as it has the keyboard.
export const GOES_WHEN_LEFT_ATTR = 'data-goes-when-left'

// A name that becomes a field where it stands. The owner ends the editing when it is told of
// the new name, or that there is none.
export function InlineRename(props: InlineRenameProps) {
  const { value, displayValue = value, editing, onStartEdit, disabled = false } = props
  if (editing) return <RenameField {...props} />
  return (
    <CutText
      className={props.className}
      tip={props.tip}
      onDoubleClick={event => {
        if (disabled) return
        event.stopPropagation()
        onStartEdit?.()
      }}
    >
      {displayValue}
    </CutText>
  )
}

const FIELD = 'input, textarea, [contenteditable]'
const fields = new WeakMap<object, HTMLInputElement>()

function RenameField(props: InlineRenameProps) {
  const { value, editingOf, onCommit, onCancel, maxLength, disabled, placeholder } = props
  const t = useT()
  const errorId = useId()
  const input = useRef<HTMLInputElement>(null)
  // Still stands in the page while this one is made.
  const [former] = useState(() => editingOf && fields.get(editingOf))
  const [draft, setDraft] = useState(former?.value ?? value)
  const [startValue, setStartValue] = useState(value)
  const [error, setError] = useState<Extract<RenameResult, { ok: false }> | null>(null)
  // Only the first end counts: a press outside is followed by the loss of the focus.
  const isFinished = useRef(false)
  // The name that could not be stored. Enter tries it again, and not each press elsewhere.
  const refused = useRef<string>(null)

  // Renamed elsewhere meanwhile: what was typed here stays.
  if (startValue !== value) {
    setStartValue(value)
    if (draft === startValue) setDraft(value)
  }

  function commit(name: string) {
    isFinished.current = true
    Promise.resolve(onCommit(name, value)).catch(() => {
      isFinished.current = false
      refused.current = name
      // Unless the user writes elsewhere by now.
      if (!document.activeElement?.matches(FIELD)) input.current?.focus()
    })
  }

  // A name from elsewhere can be longer than one that is typed here.
  function check(): RenameResult {
    const former = value.trim()
    const isSame = former !== '' && draft.trim() === former
    return isSame ? { ok: true, value: former } : validateRename(draft, maxLength)
  }

  function newName(): string | null {
    const result = check()
    return result.ok && result.value !== value.trim() ? result.value : null
  }

  function finish() {
    const name = newName()
    if (name !== null) return commit(name)
    isFinished.current = true
    onCancel()
  }
  // Whoever types that much hardly meant the name, and it is nowhere else.
  function findTooLong() {
    const result = check()
    return !result.ok && result.errorKey === 'rename.tooLong' ? result : null
  }
  function leave() {
    if (isFinished.current) return
    const tooLong = findTooLong()
    if (tooLong) setError(tooLong)
    else if (refused.current === null || newName() !== refused.current) finish()
  }
  const onPressOutside = useEffectEvent(leave)
  const keepOnRemoval = useEffectEvent(() => {
    const name = isFinished.current ? null : newName()
    if (name !== null) commit(name)
    else if (findTooLong()) offerCopy(draft)
  })

  useEffect(() => {
    const press = ({ target }: PointerEvent) => {
      const field = input.current
      const panel = target instanceof Element && target.closest(`[${FLOATING_POPOVER_ATTR}]`)
      // The field's own menu leaves it the focus. What takes the focus ends the editing too.
      const isInMenu = panel && !panel.contains(field)
      if (target !== field && !isInMenu) onPressOutside()
    }
    // Before the field loses the focus, and before what was pressed reacts.
    document.addEventListener('pointerdown', press, true)
    return () => document.removeEventListener('pointerdown', press, true)
  }, [])
  // At once: the first letters may be on their way.
  useLayoutEffect(() => {
    const field = input.current
    field?.select()
    if (former) field?.setSelectionRange(former.selectionStart, former.selectionEnd)
    if (!field || !editingOf) return () => keepOnRemoval()
    fields.set(editingOf, field)
    // The next field comes right after this one has gone.
    return () => queueMicrotask(() => fields.get(editingOf) === field && keepOnRemoval())
  }, [former, editingOf])

  function onKeyDown(event: KeyboardEvent) {
    // Of an input method: its Enter and Escape are not ours.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') {
      event.preventDefault()
      event.stopPropagation()
      isFinished.current = true
      onCancel()
    } else if (event.key === 'Enter') {
      event.preventDefault()
      event.stopPropagation()
      if (isFinished.current) return
      const result = check()
      if (!result.ok) return setError(result)
      finish()
    }
  }

  return (
    <span className="flex min-w-0 flex-1 flex-col">
      <Input
        ref={input}
        inputSize="xs"
        className={cn(
          '-mx-1 h-[22px] w-auto px-[3px] font-text text-chrome-sm',
          props.inputClassName,
        )}
        {...{ [ESC_OWNER_ATTR]: '', [GOES_WHEN_LEFT_ATTR]: '' }}
        value={draft}
        maxLength={maxLength}
        disabled={disabled}
        placeholder={placeholder}
        aria-label={props.ariaLabel ?? t('rename.aria')}
        aria-invalid={error !== null || undefined}
        aria-describedby={error ? errorId : undefined}
        onChange={event => {
          setDraft(event.target.value)
          setError(null)
        }}
        onKeyDown={onKeyDown}
        onBlur={leave}
        // The row would be dragged, opened or chosen.
        onPointerDown={event => event.stopPropagation()}
        onClick={event => event.stopPropagation()}
        onDoubleClick={event => event.stopPropagation()}
      />
      {error && (
        <span id={errorId} role="alert" className="text-[11px]/[14px] text-danger">
          {renameErrorText(error, t)}
        </span>
      )}
    </span>
  )
}
