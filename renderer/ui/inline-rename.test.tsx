// @vitest-environment jsdom
import { act, useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { InlineRename } from './inline-rename'
import { useToastStore } from './overlays/toasts/toast-store'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

let root: Root
let outcome: string[]
let store: (name: string) => Promise<void>

// As a row does it: the name stays a field until it is stored or given up.
function Row({ name }: { name: string }) {
  const [isEditing, setIsEditing] = useState(true)
  const [editingOf] = useState({})
  return (
    <InlineRename
      value={name}
      editing={isEditing}
      editingOf={editingOf}
      onCommit={async newName => {
        outcome.push(newName)
        await store(newName)
        setIsEditing(false)
      }}
      onCancel={() => {
        outcome.push('(cancelled)')
        setIsEditing(false)
      }}
    />
  )
}

beforeEach(async () => {
  outcome = []
  useToastStore.setState({ toasts: [] })
  store = async () => {}
  const host = document.body.appendChild(document.createElement('div'))
  root = createRoot(host)
  await act(async () => root.render(<Row name="План" />))
})

afterEach(async () => {
  await act(async () => root.unmount())
  document.body.replaceChildren()
})

const field = () => document.querySelector('input')

async function type(text: string) {
  const input = field()!
  await act(async () => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(input, text)
    input.dispatchEvent(new Event('input', { bubbles: true }))
  })
}
const press = (key: string) =>
  act(async () => {
    field()!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  })
const pressOutside = () =>
  act(async () => {
    document.body.dispatchEvent(new Event('pointerdown', { bubbles: true }))
    field()?.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  })
const remove = () => act(async () => root.render(null))

it.each([
  ['Enter stores the trimmed name', '  Смета ', () => press('Enter'), ['Смета']],
  ['a press outside stores it once', 'Смета', pressOutside, ['Смета']],
  ['a row that goes away stores it', 'Смета', remove, ['Смета']],
  ['Escape gives it up', 'Смета', () => press('Escape'), ['(cancelled)']],
  ['the same name is no change', ' План ', () => press('Enter'), ['(cancelled)']],
  ['an empty name is dropped outside', ' ', pressOutside, ['(cancelled)']],
  ['an empty name is no name for a row that goes away', ' ', remove, []],
])('%s', async (_name, text, end, expected) => {
  await type(text)
  await end()
  expect(outcome).toEqual(expected)
  expect(field()).toBeNull()
})

it('Enter tells what is wrong and keeps the field', async () => {
  await type('я'.repeat(121))
  await press('Enter')
  expect(document.body.textContent).toContain('120')
  expect(outcome).toEqual([])
  await type('Смета')
  expect(document.body.textContent).not.toContain('120')
})

it('keeps in sight what is too long for a name, also when it is left', async () => {
  const sentence = 'Когда я была маленькой, мы жили в деревне. '.repeat(4)
  await type(sentence)
  await pressOutside()
  expect(field()!.value).toBe(sentence)
  expect(document.body.textContent).toContain('120')
  expect(outcome).toEqual([])
})

it.each([
  ['a row that goes away', remove],
  ['Escape', () => press('Escape')],
])('%s leaves what is too long for a name to be copied', async (_name, end) => {
  const copied = vi.fn(async () => {})
  vi.stubGlobal('navigator', { clipboard: { writeText: copied } })
  const sentence = 'Когда я была маленькой, мы жили в деревне. '.repeat(4).trim()
  await type(sentence)
  await end()
  const [offer] = useToastStore.getState().toasts
  expect(offer?.message).toContain(sentence)
  await act(async () => offer?.actions?.[0]?.onClick())
  expect(copied).toHaveBeenCalledWith(sentence)
  expect(useToastStore.getState().toasts).not.toContain(offer)
})

it('a name from elsewhere may be longer, and is left as it is', async () => {
  await act(async () => root.render(<Row name={'я'.repeat(200)} />))
  await pressOutside()
  expect(outcome).toEqual(['(cancelled)'])
})

it('can be tried again when storing has failed', async () => {
  store = async () => {
    throw new Error('offline')
  }
  await type('Смета')
  await press('Enter')
  expect(field()!.value).toBe('Смета')
  expect(document.activeElement).toBe(field())
  await pressOutside()
  expect(outcome).toEqual(['Смета'])
  store = async () => {}
  await press('Enter')
  expect(outcome).toEqual(['Смета', 'Смета'])
  expect(field()).toBeNull()
})

it('keeps what is being typed when the name changes elsewhere', async () => {
  await type('Смета на')
  await act(async () => root.render(<Row name="План переезда" />))
  expect(field()!.value).toBe('Смета на')
})
