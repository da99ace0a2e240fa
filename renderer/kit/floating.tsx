/*
 * Shows lists, menus, popovers, tooltips and key caps as samples that need no backend.
 * SelectSamples holds its own choices and text, and is used twice: directly on the page and inside
 * a popover of Floating, where a list has to open from within another floating panel. Menus draws
 * its menus permanently open out of plain buttons and the shared menu classes, so nothing has to
 * be clicked to see them. Sample texts come from useSample and switch with the language of the
 * page.
 */
import {
  Braces,
  Check,
  ChevronRight,
  FileInput,
  Info,
  Minus,
  Network,
  Workflow,
} from 'lucide-react'
import { useRef, useState } from 'react'
import {
  Button,
  cn,
  FLOATING_CLASS,
  ICON_SM,
  Kbd,
  Labelled,
  MENU_CHECK_SIZE,
  MENU_DANGER_CLASS,
  MENU_HINT_CLASS,
  MENU_ITEM_CLASS,
  MENU_SELECTED_CLASS,
  MenuSeparator,
  Popover,
  SectionLabel,
  Select,
  Textarea,
  Tip,
  useAutosize,
  useT,
} from '../ui'
import { useSample } from './samples'

interface SectionProps {
  className: string
}

/**
 * Each use has its own state: a theme chosen on the page does not change the one in the popover.
 * The sixty folders make a list long enough to scroll; their values count from 0 and their labels
 * from 1, so value "0" is "Folder 1". The last Select has no options and is disabled, so its
 * handler is there to satisfy the props.
 */
export function SelectSamples({ className }: SectionProps) {
  const say = useSample()
  // Two sources of text meet here: t looks up keys of the real catalogue, such as theme.system,
  // while say carries both languages in the call.
  const t = useT()
  const [theme, setTheme] = useState('system')
  const [folder, setFolder] = useState('')
  // useState takes its argument on the first render only. Switching the language later leaves this
  // text as it was, along with whatever has been typed into it.
  const [text, setText] = useState(
    say('Успеть к ярмарке и не потерять заказы', 'Make it to the fair and keep the orders'),
  )
  // The same element must receive this ref and show this text, since the hook is given both. The
  // ref is null until the first commit, so it can't be read while rendering.
  const area = useRef<HTMLTextAreaElement>(null)
  // The height follows the text between two and six rows.
  useAutosize(area, text, { minRows: 2, maxRows: 6 })

  return (
    <section className={cn('grid w-[196px] gap-2', className)}>
      <SectionLabel density="menu" gap="flush">
        {say('Выбор из списка', 'List box')}
      </SectionLabel>
      <Select
        testId="theme"
        ariaLabel={say('Тема', 'Theme')}
        value={theme}
        onChange={setTheme}
        options={[
          {
            value: 'system',
            label: t('theme.system'),
            description: say('Сейчас светлая', 'Light right now'),
          },
          { value: 'light', label: t('theme.light') },
          { value: 'dark', label: t('theme.dark') },
        ]}
      />
      <Select
        testId="folder"
        placeholder={say('Папка проектов', 'Project folder')}
        value={folder}
        onChange={setFolder}
        options={Array.from({ length: 60 }, (_, index) => ({
          value: String(index),
          label: `${say('Папка', 'Folder')} ${index + 1}`,
        }))}
      />
      <Select value="" onChange={setFolder} options={[]} disabled placeholder="disabled" />
      <Labelled label={say('Цель', 'Goal')}>
        <Textarea ref={area} value={text} onChange={event => setText(event.target.value)} />
      </Labelled>
    </section>
  )
}

/**
 * The buttons have no handlers: they only carry looks. Forced hover and forced focus sit on
 * different items of the first menu, so both can be seen at once, which a single pointer would
 * hardly allow. The second menu shows a shortcut hint, a selected item, a disabled one and a
 * dangerous one.
 */
export function Menus({ className }: SectionProps) {
  const say = useSample()
  return (
    <section className={cn('flex gap-[68px]', className)}>
      <div className="w-[252px]">
        <SectionLabel density="menu" gap="flush" className="pb-1.5">
          {say('Меню', 'Menu')}
        </SectionLabel>
        <div className={cn(FLOATING_CLASS, 'p-1')}>
          <button type="button" className={MENU_ITEM_CLASS}>
            <Braces aria-hidden size={ICON_SM} />
            {say('Блок кода', 'Code block')}
          </button>
          <button type="button" className={MENU_ITEM_CLASS} data-force="hover">
            <Workflow aria-hidden size={ICON_SM} />
            {say('Блок схемы', 'Diagram block')}
          </button>
          <button type="button" className={MENU_ITEM_CLASS}>
            <Network aria-hidden size={ICON_SM} />
            {say('Схема…', 'Diagram…')}
          </button>
          <button type="button" className={MENU_ITEM_CLASS} data-force="focus">
            <FileInput aria-hidden size={ICON_SM} />
            {say('Встроить страницу…', 'Embed a page…')}
          </button>
          <MenuSeparator />
          <button type="button" className={MENU_ITEM_CLASS}>
            <Minus aria-hidden size={ICON_SM} />
            {say('Разделитель', 'Rule')}
          </button>
          <button type="button" className={MENU_ITEM_CLASS}>
            <Info aria-hidden size={ICON_SM} />
            {say('Выноска', 'Callout')}
            <span className={MENU_HINT_CLASS}>{say('3 вида', '3 kinds')}</span>
            <ChevronRight aria-hidden size={10} />
          </button>
        </div>
      </div>
      <div className="w-[208px]">
        <SectionLabel density="menu" gap="flush" className="pb-1.5">
          {say('Меню вкладки', 'Tab menu')}
        </SectionLabel>
        <div className={cn(FLOATING_CLASS, 'p-1')}>
          <button type="button" className={MENU_ITEM_CLASS}>
            {say('Переименовать', 'Rename')}
            <span className={MENU_HINT_CLASS}>F2</span>
          </button>
          <button type="button" className={cn(MENU_ITEM_CLASS, MENU_SELECTED_CLASS)}>
            {say('Закрепить', 'Pin')}
            <Check aria-hidden size={MENU_CHECK_SIZE} className="ml-auto text-accent" />
          </button>
          <button type="button" className={MENU_ITEM_CLASS} disabled>
            {say('Разделить вправо', 'Split right')}
          </button>
          <MenuSeparator />
          <button type="button" className={cn(MENU_ITEM_CLASS, MENU_DANGER_CLASS)}>
            {say('Удалить', 'Delete')}
          </button>
        </div>
      </div>
    </section>
  )
}

/**
 * Covers a panel with plain content, a right-aligned panel with lists inside it, and three ways to
 * a tooltip. The second tip sits on a disabled button, which takes no focus or clicks, and so asks
 * for wrapDisabled. The third button has no Tip around it and carries its text in data-tip alone;
 * because that text is a JavaScript string in braces, its \n is a real line break.
 */
export function Floating({ className }: SectionProps) {
  const say = useSample()
  // The trigger below repeats these numbers as literal text, "111 · 648", so a change here has to
  // be made there too. The names are also the keys of the rows and must differ in both languages.
  const counts = [
    [say('Слова', 'Words'), 111],
    [say('Знаки', 'Characters'), 648],
  ]
  return (
    <section className={cn('grid w-[300px] justify-items-start gap-3', className)}>
      <SectionLabel density="menu" gap="flush">
        {say('Панель у кнопки', 'Panel at a button')}
      </SectionLabel>
      <Popover
        label={say('Статистика', 'Statistics')}
        trigger={
          <Button size="sm" className="text-chrome-xs" data-testid="counts">
            111 · 648
          </Button>
        }
      >
        {counts.map(([name, count]) => (
          <p key={name} className="flex justify-between gap-4 px-2 py-1 text-chrome-xs text-muted">
            {name}
            <span className="text-fg tabular-nums">{count}</span>
          </p>
        ))}
      </Popover>
      <Popover
        align="right"
        label={say('Вложенный список', 'Nested list')}
        contentClassName="w-60 p-3"
        trigger={
          <Button variant="outline" className="h-control px-2.5" data-testid="nested">
            {say('Вложенный список', 'Nested list')}
          </Button>
        }
      >
        <SelectSamples className="static w-full" />
      </Popover>
      <SectionLabel density="menu" gap="flush">
        {say('Подсказки и клавиши', 'Tooltips and keys')}
      </SectionLabel>
      <span className="flex gap-2">
        <Tip content={say('Поиск (Ctrl+K)', 'Search (Ctrl+K)')}>
          <Button variant="outline" className="h-control px-2.5" data-testid="tip">
            Tip
          </Button>
        </Tip>
        <Tip wrapDisabled content={say('Сначала выберите проект', 'Choose a project first')}>
          <Button
            variant="outline"
            className="h-control px-2.5"
            disabled
            data-testid="tip-disabled"
          >
            Tip
          </Button>
        </Tip>
        <Button
          variant="outline"
          className="h-control px-2.5"
          data-testid="dom-tip"
          data-tip={say('Первая строка\nВторая строка', 'First line\nSecond line')}
        >
          data-tip
        </Button>
      </span>
      <span className="flex gap-1">
        <Kbd>Ctrl</Kbd>
        <Kbd>Shift</Kbd>
        <Kbd>O</Kbd>
      </span>
    </section>
  )
}
