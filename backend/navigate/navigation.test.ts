import { beforeEach, expect, it } from 'vitest'
import { Navigation } from './navigation'

let events: [string, unknown][]
let navigation: Navigation

beforeEach(() => {
  events = []
  const context = {
    emit: (name: string, payload: unknown) => events.push([name, payload]),
    host: { window: { show: async () => {} } },
    settings: { onDevice: () => ({ uiLocale: 'ru' }) },
    log: { error: () => {} },
    store: { isLocked: false },
  } as unknown as ConstructorParameters<typeof Navigation>[0]
  navigation = new Navigation(
    context,
    ref =>
      ref.includes('/known')
        ? { item: { id: 'n_1', type: 'note' }, project: { id: 'home' } }
        : null,
    id => id === 'home',
  )
})

it('holds the newest wish until a page listens, also over a reload', async () => {
  await navigation.show({ event: 'navigate:settings', payload: {} })
  await navigation.openAddress('zelkora://home/note/known')
  expect(events).toEqual([])
  navigation.pageListens('page 1')
  expect(events).toEqual([['navigate:item', { id: 'n_1', projectId: 'home', type: 'note' }]])

  navigation.pageGone('page 1')
  await navigation.openAddress('zelkora://project/home')
  expect(events).toHaveLength(1)
  navigation.pageListens('page 2')
  expect(events[1]).toEqual(['navigate:project', { projectId: 'home' }])
})

it.each(['zelkora://home/note/gone', 'zelkora://project/gone'])(
  'says when a link leads nowhere: %s',
  async address => {
    navigation.pageListens('page')
    await navigation.openAddress(address)
    expect(events).toEqual([
      ['app:toast', { level: 'warn', message: 'Страница по ссылке не найдена' }],
    ])
  },
)
