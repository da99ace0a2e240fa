/*
 * Renders sample buttons, fields and switches in fixed states side by side, so that their looks
 * can be compared without touching them. Each exported section takes its place on the page through
 * className and its texts from useSample, which follows the chosen language. States that normally
 * need a pointer or the keyboard are set with data-force, which has an effect once
 * installForcedStates has rewritten the style rules. Buttons and Fields keep no state of their
 * own, while Switches holds a view and a boolean so that its controls respond.
 */
import { Archive, List, MessageCircle, SquareKanban } from 'lucide-react'
import { useState } from 'react'
import {
  Button,
  type ButtonProps,
  Checkbox,
  cn,
  ICON_MD,
  ICON_SM,
  Input,
  SectionLabel,
  SegmentedControl,
  Switch,
} from '../ui'
import { useSample } from './samples'

interface SectionProps {
  className: string
}

export function Buttons({ className }: SectionProps) {
  const say = useSample()
  // One grid row per entry, in this order. The variant doubles as the row's caption, shortened for
  // the narrow first column: destructiveOutline becomes "…outline", while destructive has no
  // capital O after it and stays whole.
  const rows: [NonNullable<ButtonProps['variant']>, string][] = [
    ['primary', say('Создать', 'Create')],
    ['destructive', say('Удалить', 'Delete')],
    ['destructiveOutline', say('Очистить', 'Clear')],
    ['outline', say('Изменить', 'Change')],
    ['ghost', say('Отмена', 'Cancel')],
    ['text', say('Повторить', 'Retry')],
  ]
  // One column per entry, so a new state also needs the repeat(5,80px) below raised. The ids go
  // into data-force; rest and disabled have no mark in forced-states.ts, so there the first shows
  // the plain look and the second works through the disabled prop.
  const states = [
    ['rest', say('Покой', 'Rest')],
    ['hover', say('Указатель', 'Pointer')],
    ['active', say('Нажатие', 'Press')],
    ['focus', say('Фокус', 'Focus')],
    ['disabled', say('Недоступна', 'Disabled')],
  ] as const

  // The empty span fills the corner above the captions. After it each row gives six cells, a
  // caption and five buttons, and the grid wraps them by count alone: one cell more or less would
  // shift everything after it.
  return (
    <section
      className={cn(
        'grid grid-cols-[78px_repeat(5,80px)] items-center gap-x-2 gap-y-2.5',
        className,
      )}
    >
      <span />
      {states.map(([state, name]) => (
        <SectionLabel key={state} density="menu" gap="flush">
          {name}
        </SectionLabel>
      ))}
      {rows.map(([variant, text]) => [
        <code key={variant} className="truncate text-compact text-subtle">
          {variant.replace('destructiveO', '…o')}
        </code>,
        ...states.map(([state]) => (
          <Button
            key={`${variant}-${state}`}
            variant={variant}
            data-force={state}
            disabled={state === 'disabled'}
            className="h-control text-chrome-xs"
          >
            {text}
          </Button>
        )),
      ])}
    </section>
  )
}

export function Fields({ className }: SectionProps) {
  const say = useSample()
  // These three texts also serve as keys below. React reads defaultValue at mount only, so a
  // change of language has to change the key to remount the field with the new text; anything
  // typed there is lost. The "!" keeps the second use of a text, "urgent!" beside "urgent", from
  // being a duplicate key.
  const catalogue = say('Весенний каталог', 'Spring catalogue')
  const urgent = say('срочно', 'urgent')
  const plan = say('План переезда', 'Moving plan')
  return (
    <section
      className={cn('grid grid-cols-[repeat(3,176px)] items-center gap-x-3 gap-y-2', className)}
    >
      <SectionLabel density="menu" gap="flush">
        {say('Поле формы', 'Form field')}
      </SectionLabel>
      <SectionLabel density="menu" gap="flush">
        {say('Поле в строке', 'Field in a row')}
      </SectionLabel>
      <SectionLabel density="menu" gap="flush">
        {say('Поле в тексте', 'Field in text')}
      </SectionLabel>
      <Input placeholder={say('Название', 'Name')} />
      <Input variant="subtle" placeholder={say('Найти метку…', 'Find a label…')} />
      <Input variant="ghost" placeholder={say('Без названия', 'Untitled')} />
      <Input key={catalogue} defaultValue={catalogue} data-force="focus" />
      <Input key={urgent} variant="subtle" defaultValue={urgent} data-force="focus" />
      <Input key={plan} variant="ghost" defaultValue={plan} data-force="focus" />
      <Input key={`${catalogue}!`} defaultValue={catalogue} aria-invalid />
      <Input key={`${urgent}!`} variant="subtle" defaultValue={urgent} aria-invalid />
      <Input key={`${plan}!`} variant="ghost" defaultValue={plan} />
      <Input value={catalogue} disabled />
      <Input variant="subtle" inputSize="sm" defaultValue="sm, 28 px" />
      <Input variant="subtle" inputSize="xs" defaultValue="xs, 24 px" />
    </section>
  )
}

export function Switches({ className }: SectionProps) {
  const say = useSample()
  // 'archive' belongs to the type because the items include it, though that item is disabled.
  const [view, setView] = useState<'board' | 'list' | 'archive'>('board')
  // Two switches share this value and stay opposite. With true, the first shows off; turning it on
  // calls its handler with true, which stores false, so the first now shows on and the second off.
  const [isOn, setIsOn] = useState(true)
  // In the last group undefined leaves aria-pressed out altogether, which makes a plain button,
  // while true makes a pressed toggle. String() turns the two into distinct keys.
  return (
    <section className={cn('flex items-center gap-3', className)}>
      <SegmentedControl
        ariaLabel={say('Вид', 'View')}
        value={view}
        onChange={setView}
        items={[
          {
            id: 'board',
            label: say('Доска', 'Board'),
            icon: <SquareKanban aria-hidden size={ICON_SM} />,
            tip: say('Колонки по статусам', 'Columns by status'),
          },
          { id: 'list', label: say('Список', 'List'), icon: <List aria-hidden size={ICON_SM} /> },
          {
            id: 'archive',
            icon: <Archive aria-hidden size={ICON_SM} />,
            ariaLabel: say('Архив', 'Archive'),
            tip: say('Архив пуст', 'The archive is empty'),
            disabled: true,
          },
        ]}
      />
      <span className="ml-3 flex gap-2.5">
        <Checkbox aria-label="off" />
        <Checkbox aria-label="on" defaultChecked />
        <Checkbox aria-label="focused" defaultChecked data-force="focus" />
        <Checkbox aria-label="disabled" defaultChecked disabled />
      </span>
      <span className="ml-3 flex gap-2">
        <Switch aria-label="off" checked={!isOn} onCheckedChange={on => setIsOn(!on)} />
        <Switch aria-label="on" checked={isOn} onCheckedChange={setIsOn} />
        <Switch aria-label="disabled" checked disabled onCheckedChange={setIsOn} />
      </span>
      <span className="ml-3 flex gap-0.5">
        {[undefined, true].map(pressed => (
          <Button key={String(pressed)} size="sm" aria-label="chat" aria-pressed={pressed}>
            <MessageCircle aria-hidden size={ICON_MD} />
          </Button>
        ))}
        <Button size="sm" aria-label="chat" disabled>
          <MessageCircle aria-hidden size={ICON_MD} />
        </Button>
      </span>
    </section>
  )
}
