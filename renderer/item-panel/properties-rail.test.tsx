// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { beforeEach, expect, it, vi } from 'vitest'
import type { TodayData } from '../../shared/items/lists'
import type { Item, Project } from '../../shared/records'
import { parseRecurrence } from '../../shared/schedule/recurrence'
import { useItemsStore } from '../items'
import { useProjectsStore, useTreeStore } from '../projects'
import { connectPage } from '../shell/testing'
import { TooltipProvider } from '../ui'
import { ChecklistControl } from './checklist/checklist-control'
import { LabelPicker } from './labels/label-picker'
import { PropertiesRail } from './properties-rail'

// React expects this flag wherever act is used, and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * Looks the item up anew at each call, so a test sees the state after its last step and not an old
 * record.
 */
const stored = (id: string) => useItemsStore.getState().items.find(item => item.id === id)
let root: Root

// Each test starts with the same three items and a root of its own. The tests unmount that root
// themselves, some of them before they check, because leaving is what stores the typed text.
beforeEach(() => {
  // Answers every call as a store that accepts the change: the item as it stands, with the changed
  // fields laid over it.
  connectPage((_channel, change) => {
    const { id, ...fields } = change as Item
    return { ...stored(id), ...fields }
  })
  const task = { type: 'task', on_board: true, status: 'todo', priority: 'low', labels: [] }
  useItemsStore.getState().setItems([
    { ...task, id: 'tea', title: 'Чай' },
    { ...task, id: 'trip', title: 'Поездка' },
    { id: 'page', type: 'note', on_board: false, labels: [{ name: 'дом', color: '#ff0000' }] },
  ] as unknown as Item[])
  root = createRoot(document.body.appendChild(document.createElement('div')))
})

/**
 * A second call renders into the same root with another id, as when the user moves from item to
 * item. Whatever the components wrongly carried over would show up then.
 */
const show = (itemId: string) =>
  act(async () =>
    root.render(
      <TooltipProvider>
        <PropertiesRail itemId={itemId} place={{ isOver: false, isOpen: true, open() {} }} />
      </TooltipProvider>,
    ),
  )

/**
 * Setting field.value directly would also update the value React remembers for the field, and the
 * input event would then look like no change. The prototype's setter goes round that.
 */
function type(field: HTMLInputElement | null, text: string) {
  return act(async () => {
    // React listens to the value's own setter.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text)
    field?.dispatchEvent(new Event('input', { bubbles: true }))
  })
}

/**
 * Finds a button or label by its exact text, so '6 янв.' does not match '⚠ 6 янв.'. If there is
 * none, the click throws and the test fails at that step.
 */
const press = (text: string) =>
  act(async () => {
    const all = [...document.querySelectorAll<HTMLElement>('button, label')]
    all.find(each => each.textContent === text)!.click()
  })

it('what was typed for the list of one task stays with it when a key leads to another', async () => {
  const field = () => document.querySelector<HTMLInputElement>('[data-checklist-add]')
  await show('tea')
  await type(field(), 'заварить')
  // Closes what was opened beside the list.
  await act(async () => document.querySelector<HTMLElement>('[aria-expanded]')?.click())
  const press = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })
  await act(async () => field()?.dispatchEvent(press))
  await show('trip')
  expect(field()?.value).toBe('')
  await act(async () => root.unmount())
  // The text was never confirmed with Enter: it must reach the task it was typed for, and the
  // other one must stay without a list.
  expect(stored('tea')?.checklist).toMatchObject([{ text: 'заварить' }])
  expect(stored('trip')?.checklist).toBeUndefined()
})

it('each line that is pasted becomes an entry with its tick, the first behind what was typed', async () => {
  await show('tea')
  const field = document.querySelector<HTMLInputElement>('[data-checklist-add]')
  await type(field, '2 ')
  // Covers Windows line ends, a blank line, a tick with and without a list dash, and a line end at
  // the close. Three entries must come of it, none of them empty.
  const clipboardData = { getData: () => 'яйца\r\n\r\n[x] молоко\r\n- [ ] хлеб\r\n' }
  const paste = new Event('paste', { bubbles: true, cancelable: true })
  await act(async () => field?.dispatchEvent(Object.assign(paste, { clipboardData })))
  expect(field?.value).toBe('')
  await act(async () => root.unmount())
  expect(stored('tea')?.checklist).toMatchObject([
    { text: '2 яйца', done: false },
    { text: 'молоко', done: true },
    { text: 'хлеб', done: false },
  ])
})

it('an entry that was begun on a card goes with the Escape that closes its list', async () => {
  const onChange = vi.fn()
  // One mock stands for both callbacks, so the check at the end rules out a change as well as a
  // removal.
  await act(async () =>
    root.render(<ChecklistControl value={[]} onChange={onChange} onRemove={onChange} />),
  )
  await act(async () => document.querySelector('button')?.click())
  const field = document.querySelector<HTMLInputElement>('[data-checklist-add]')
  await act(async () => field?.focus())
  await type(field, 'зава')
  const press = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })
  await act(async () => field?.dispatchEvent(press))
  await act(async () => root.unmount())
  expect(onChange).not.toHaveBeenCalled()
})

it('Enter ends an entry of the list, and what is typed next is another one', async () => {
  const value = [{ id: 'one', text: 'заварить', done: false }]
  await act(async () =>
    root.render(
      <TooltipProvider>
        <ChecklistControl value={value} onChange={vi.fn()} onRemove={vi.fn()} />
      </TooltipProvider>,
    ),
  )
  await act(async () => document.querySelector('button')?.click())
  const entry = document.querySelector('textarea')
  await act(async () => entry?.focus())
  const press = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })
  await act(async () => entry?.dispatchEvent(press))
  // The focus has to land in the field for adding, or the next letters would go on in the entry
  // just ended.
  expect(document.activeElement?.hasAttribute('data-checklist-add')).toBe(true)
  await act(async () => root.unmount())
})

it('the field for labels takes one away at each press, and stays when the last is gone', async () => {
  const field = () => document.querySelector<HTMLInputElement>('[data-testid=label-picker-input]')
  const backspace = (repeat: boolean) =>
    act(async () => {
      const press = new KeyboardEvent('keydown', { key: 'Backspace', repeat, bubbles: true })
      field()?.dispatchEvent(press)
    })
  await show('page')
  await act(async () => field()?.focus())
  // Held to delete what was typed.
  await backspace(true)
  // The field is empty here, so a press that isn't a repeat would have taken the label. The same
  // key without repeat does so next.
  expect(stored('page')?.labels).toHaveLength(1)
  await backspace(false)
  expect(stored('page')?.labels).toEqual([])
  expect(document.activeElement).toBe(field())
  await act(async () => root.unmount())
})

it('who chooses a label with the mouse changes no other one by the next key', async () => {
  const onChange = vi.fn()
  const [home, urgent] = ['дом', 'срочно'].map(name => ({ name, color: '#ff0000' }))
  await act(async () =>
    root.render(<LabelPicker value={[home!]} palette={[urgent!]} onChange={onChange} />),
  )
  const field = document.querySelector('input')
  const press = (key: string) =>
    act(async () => field?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })))
  // The first button removes the label the item has; the last one is the suggestion from the
  // palette.
  const choice = [...document.querySelectorAll('button')].at(-1)
  // Just the press is sent, without a click, so the mock stays uncalled unless one of the keys
  // acts. Enter would otherwise add the suggestion, and Backspace would remove the label already
  // there.
  await act(async () => choice?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true })))
  await press('Enter')
  await press('Backspace')
  expect(onChange).not.toHaveBeenCalled()
  // Typing lifts the block, and Enter then takes the palette's label with its colour instead of
  // making a new one.
  await type(field, 'срочно')
  await press('Enter')
  expect(onChange).toHaveBeenCalledWith([home, urgent])
  await act(async () => root.unmount())
})

it('projects of one name are told apart by their spaces', async () => {
  const folders = [{ id: 'cafe', name: 'Кафе', sort_order: 0 }]
  useTreeStore.setState({ tree: { folders } as TodayData })
  const projects = [
    { id: 'a', name: 'Сайт', folder_id: 'cafe' },
    { id: 'b', name: 'Сайт' },
    { id: 'c', name: 'Сад' },
  ]
  useProjectsStore.getState().setProjects(projects as Project[])
  await show('tea')
  await act(async () => document.querySelector('button')?.click())
  const rows = document.querySelectorAll('[data-floating-popover] button')
  // The two of the same name get the folder's name or, without a folder, that of the main space.
  // The third is unique and stays bare.
  expect([...rows].map(row => row.textContent)).toEqual(['Сайт · Кафе', 'Сайт · Основной', 'Сад'])
  await act(async () => root.unmount())
})

it('what repeats is due when it comes next, as on its card, and what ends it begins there', async () => {
  // Just the date is faked; timers run as usual, so waiting steps still finish.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-07T12:00') })
  const series = { due_date: '2020-01-06', all_day: true, recurrence: 'weekly' }
  useItemsStore.getState().updateLocal({ ...stored('tea'), ...series } as Item)
  await show('tea')
  // The series began on Monday, 6 January 2020, and today is Saturday, 7 March 2026, so the next
  // day it falls on is Monday the 9th.
  await press('9 мар.')
  await press('Настроить')
  await press('После N раз')
  // 322 weeks have been.
  expect(parseRecurrence(stored('tea')?.recurrence)?.end).toEqual({ type: 'count', count: 332 })
  await press('До даты')
  expect(parseRecurrence(stored('tea')?.recurrence)?.end).toEqual({
    type: 'until',
    date: '2026-03-09',
  })
  await press('Повторять')
  // Once it no longer repeats, the item keeps the day that was shown, not the first day of the
  // series from 2020.
  expect(stored('tea')).toMatchObject({ due_date: '2026-03-09', recurrence: null })
  await act(async () => root.unmount())
  vi.useRealTimers()
})

it('the last day is typed on while an older one comes back from the store', async () => {
  const recurrence = JSON.stringify({ freq: 'daily', end: { type: 'until', date: '2030-01-31' } })
  const series = { ...stored('tea'), due_date: '2030-01-06', all_day: true, recurrence } as Item
  useItemsStore.getState().updateLocal(series)
  await show('tea')
  await press('6 янв.')
  const lastDay = document.querySelector<HTMLInputElement>('[type=date]')
  // Between two keys there is no date.
  await type(lastDay, '')
  // Brings back the record with the old last day while the field is empty. The field must not be
  // filled from it under the user's hands.
  await act(async () => useItemsStore.getState().updateLocal(series))
  expect(lastDay?.value).toBe('')
  await type(lastDay, '2030-02-03')
  expect(parseRecurrence(stored('tea')?.recurrence)?.end).toMatchObject({ date: '2030-02-03' })
  // With a short year.
  await type(lastDay, '0031-02-03')
  // The year 0031 is what a date field holds while, or after, two digits are typed; it is taken as
  // 2031.
  expect(parseRecurrence(stored('tea')?.recurrence)?.end).toMatchObject({ date: '2031-02-03' })
  await act(async () => root.unmount())
})

it('what was made to repeat by mistake keeps its days', async () => {
  const days = { due_date: '2020-01-06', due_end_date: '2020-01-08', all_day: true }
  useItemsStore.getState().updateLocal({ ...stored('trip'), ...days } as Item)
  await show('trip')
  // The sign stands before days that have passed. No clock is faked here, as 2020 is over on any
  // real one.
  await press('⚠ 6 янв. – 8 янв.')
  await press('Повторять')
  expect(stored('trip')?.recurrence).toContain('weekly')
  await press('Повторять')
  // Repeating and back again must restore the end day as well, not just the first.
  expect(stored('trip')).toMatchObject({ ...days, recurrence: null })
  await act(async () => root.unmount())
})

it('keeps all of them, too, when the mistake is seen later', async () => {
  // Three days before the first date, so the button carries no warning sign.
  vi.useFakeTimers({ now: new Date('2020-01-03T12:00'), toFake: ['Date'] })
  const days = { due_date: '2020-01-06', due_end_date: '2020-01-08', all_day: true }
  useItemsStore.getState().updateLocal({ ...stored('trip'), ...days, recurrence: null } as Item)
  await show('trip')
  await press('6 янв. – 8 янв.')
  await press('Повторять')
  // Going to another item and back shows that the way back outlives the change of item in the
  // panel.
  await show('tea')
  await show('trip')
  // While it repeats, the button names the first day alone; the end day has to come back from what
  // was remembered.
  await press('6 янв.')
  await press('Повторять')
  expect(stored('trip')).toMatchObject({ ...days, recurrence: null })
  await act(async () => root.unmount())
  vi.useRealTimers()
})

it('what got another day while it repeated by mistake stays on that one', async () => {
  vi.useFakeTimers({ now: new Date('2020-03-04T12:00'), toFake: ['Date'] })
  const day = { due_date: '2020-01-06', all_day: true }
  useItemsStore.getState().updateLocal({ ...stored('trip'), ...day } as Item)
  await show('trip')
  await press('⚠ 6 янв.')
  await press('Повторять')
  await press('Завтра')
  await press('Повторять')
  // Today is 4 March, so the choice of tomorrow gives the 5th. That later choice wins over the
  // remembered 6 January.
  expect(stored('trip')).toMatchObject({ due_date: '2020-03-05', recurrence: null })
  await act(async () => root.unmount())
  vi.useRealTimers()
})
