import { expect, it } from 'vitest'
import { ActionSchema, ChatRequestSchema } from './schemas'

const update = (fields: unknown) => ({ action: 'update_item', id: 'n_1', fields })
const ids = (count: number) => Array.from({ length: count }, (_, index) => `n_${index}`)

it('reads an action of an earlier version', () => {
  const action = { action: 'create_item', type: 'meeting', title: 'Plan', diagram_kind: 'flow' }
  expect(ActionSchema.parse(action)).toStrictEqual({
    action: 'create_item',
    type: 'note',
    title: 'Plan',
  })
})

it('lets an update empty a body', () => {
  expect(ActionSchema.parse(update({ body: null }))).toStrictEqual(update({ body: null }))
})

it.each([
  ['an unknown type', { action: 'create_item', type: 'epic', title: 'Plan' }],
  ['an unknown field', update({ title: 'Plan', project_id: 'p' })],
  ['an update beside the item', { ...update({ title: 'Plan' }), project_id: 'p' }],
  ['an unknown action', { action: 'delete_item', id: 'n_1' }],
])('refuses %s', (_name, action) => {
  expect(ActionSchema.safeParse(action).success).toBe(false)
})

it.each([
  [ActionSchema, update({}), 'пустой патч — карточке «Изменить» нечего менять'],
  [ChatRequestSchema, { message: 'x'.repeat(1_001_001) }, 'сообщение чата длиннее допустимого'],
  [
    ChatRequestSchema,
    { message: '', pinnedItemIds: ids(101) },
    'закреплённых элементов больше 100',
  ],
  [
    ChatRequestSchema,
    { message: '', pinnedItemIds: ['n_1', 'n_1'] },
    'повтор закреплённого элемента',
  ],
])('says why it refuses %#', (schema, payload, message) => {
  expect(schema.safeParse(payload).error?.issues.map(issue => issue.message)).toEqual([message])
})

it('takes the largest request', () => {
  const request = { message: 'x'.repeat(1_001_000), pinnedItemIds: ids(100) }
  expect(ChatRequestSchema.safeParse(request).success).toBe(true)
})
