import { Trash2 } from 'lucide-react'
import {
  type KeyboardEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import type { ChecklistItem } from '../../../shared/records'
import {
  Checkbox,
  cn,
  Input,
  isFocusByKey,
  isInsideFloatingPopover,
  onSingleClick,
  PANEL_AUTOFOCUS_ATTR,
  Textarea,
  Tip,
  useLocaleTag,
  useT,
} from '../../ui'
import {
  addChecklistItem,
  addPastedLine,
  getChecklistProgress,
  toggleChecklistItem,
  updateChecklistText,
} from './checklist'

export interface ChecklistEditorProps {
  value: readonly ChecklistItem[] | undefined
  onChange(list: ChecklistItem[]): void
  onRemove(id: string): void
}

export function ChecklistEditor({ value = [], onChange, onRemove }: ChecklistEditorProps) {
  const t = useT()
  const locale = useLocaleTag()
  const [pending, setPending] = useState('')
  // The same at once: a field that goes right after it was left adds nothing twice.
  const unadded = useRef('')
  const rows = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLInputElement>(null)
  const { done, total, percent } = getChecklistProgress(value)

  function type(text: string) {
    unadded.current = text
    setPending(text)
  }

  function add() {
    const lines = unadded.current.split('\n')
    const next =
      lines.length > 1
        ? lines.reduce<ChecklistItem[]>(addPastedLine, [...value])
        : addChecklistItem(value, unadded.current)
    if (next.length === value.length) return
    type('')
    onChange(next)
  }

  // A key can close the page, or show another one. The field isn't left then, it is gone.
  const addOnRemoval = useEffectEvent(add)
  useLayoutEffect(() => () => addOnRemoval(), [])

  // The popover around it is closed by Escape before the field hears of it, and what was begun goes
  // with it. Beside the text of a page the key may close another one.
  useEffect(() => {
    const drop = ({ key, isComposing, target }: globalThis.KeyboardEvent) => {
      const isDropped = target === field.current && isInsideFloatingPopover(target)
      if (key === 'Escape' && !isComposing && isDropped) unadded.current = ''
    }
    window.addEventListener('keydown', drop, true)
    return () => window.removeEventListener('keydown', drop, true)
  }, [])

  // Who works by keys goes on at a neighbour before the row is gone, or in the field for a new one.
  function remove(index: number) {
    const boxes = rows.current?.querySelectorAll<HTMLElement>('input[type=checkbox]')
    const neighbour = boxes?.[index + 1] ?? boxes?.[index - 1]
    if (isFocusByKey) (neighbour ?? field.current)?.focus()
    const item = value[index]
    if (item) onRemove(item.id)
  }

  return (
    <div ref={rows} data-checklist className="flex flex-col gap-0.5 text-chrome-xs">
      {total > 0 && (
        <div className="pb-1 text-subtle tabular-nums">
          <div className="flex justify-between">
            <span>{t('checklist.progress', { done, total })}</span>
            <span>{(percent / 100).toLocaleString(locale, { style: 'percent' })}</span>
          </div>
          <div className="mt-1 h-[3px] overflow-hidden rounded-full bg-hover">
            <div
              className={cn('h-full', percent === 100 ? 'bg-success' : 'bg-accent')}
              style={{ width: `${percent}%` }}
            />
          </div>
        </div>
      )}
      {value.map((item, index) => (
        <ChecklistRow
          key={item.id}
          item={item}
          onToggle={() => onChange(toggleChecklistItem(value, item.id))}
          onText={text => onChange(updateChecklistText(value, item.id, text))}
          onRemove={() => remove(index)}
          onEnter={() => field.current?.focus()}
        />
      ))}
      <Input
        variant="ghost"
        inputSize="sm"
        ref={field}
        data-checklist-add
        {...{ [PANEL_AUTOFOCUS_ATTR]: '' }}
        placeholder={t('checklist.addPlaceholderCompact')}
        aria-label={t('checklist.addPlaceholderCompact')}
        value={pending}
        onChange={event => type(event.target.value)}
        onPaste={event => {
          const lines = event.clipboardData.getData('text/plain').trim()
          if (!lines.includes('\n')) return
          // The field would make one entry of them.
          event.preventDefault()
          const { value: typed, selectionStart, selectionEnd } = event.currentTarget
          unadded.current =
            typed.slice(0, selectionStart ?? 0) + lines + typed.slice(selectionEnd ?? 0)
          add()
        }}
        onKeyDown={event => {
          if (event.nativeEvent.isComposing) return
          if (event.key === 'Enter') {
            event.preventDefault()
            add()
          } else if (event.key === 'Escape' && pending !== '') {
            event.preventDefault()
            type('')
          }
        }}
        // The last entry counts without Enter too.
        onBlur={add}
      />
    </div>
  )
}

interface ChecklistRowProps {
  item: ChecklistItem
  onToggle(): void
  onText(text: string): void
  onRemove(): void
  onEnter(): void
}

function ChecklistRow({ item, onToggle, onText, onRemove, onEnter }: ChecklistRowProps) {
  const t = useT()
  // As typed: the list itself holds no blanks at the ends.
  const [typed, setTyped] = useState<string | null>(null)

  function removeByKey(event: KeyboardEvent) {
    // Who has ticked it with the mouse mends a letter elsewhere.
    if (!isFocusByKey || event.target instanceof HTMLTextAreaElement) return
    const isHeld = event.ctrlKey || event.metaKey || event.altKey || event.repeat
    if (isHeld || (event.key !== 'Delete' && event.key !== 'Backspace')) return
    event.preventDefault()
    onRemove()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to its box and button
    <div className="group flex items-start gap-1.5" onKeyDown={removeByKey}>
      <Checkbox aria-label={item.text} className="mt-1.5" checked={item.done} onChange={onToggle} />
      <Textarea
        variant="ghost"
        inputSize="sm"
        rows={1}
        aria-label={item.text}
        className={cn(
          'field-sizing-content min-w-0 grow resize-none pr-1',
          item.done && 'text-subtle line-through',
        )}
        value={typed ?? item.text}
        onChange={event => {
          const text = event.target.value.replace(/\s*\n\s*/g, ' ')
          setTyped(text)
          onText(text)
        }}
        onKeyDown={event => {
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
          event.preventDefault()
          // What is typed next is an entry of its own.
          onEnter()
        }}
        onBlur={() => setTyped(null)}
      />
      <Tip content={t('checklist.deleteItem')}>
        <button
          type="button"
          aria-label={t('checklist.deleteItem')}
          className="-mr-1 -ml-1.5 mt-1 rounded-sm p-1 text-subtle opacity-0 hover:text-danger focus-visible:opacity-100 group-hover:opacity-100 group-focus-within:opacity-100"
          onClick={onSingleClick(onRemove)}
        >
          <Trash2 aria-hidden size={12} />
        </button>
      </Tip>
    </div>
  )
}
