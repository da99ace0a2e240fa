/*
 * Checks where and when a wish to show something reaches a page. The context is a stub whose
 * `emit` records each event in `events` and the page it was meant for in `told`, at the same
 * index. Wishes come in through `show` and `openAddress`, and `pageListens` and `pageGone` play
 * the pages that come and go.
 */
import { beforeEach, expect, it } from 'vitest'
import { Navigation } from './navigation'

let events: [string, unknown][]
let told: (string | undefined)[]
let navigation: Navigation

beforeEach(() => {
  events = []
  told = []
  const context = {
    emit(name: string, payload: unknown, pageId?: string) {
      events.push([name, payload])
      told.push(pageId)
    },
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
  // Both wishes came before any page. Only the second is told, because a new wish replaces the
  // waiting one.
  navigation.pageListens({ id: 'page 1' })
  expect(events).toEqual([['navigate:item', { id: 'n_1', projectId: 'home', type: 'note' }]])

  navigation.pageGone('page 1')
  await navigation.openAddress('zelkora://project/home')
  // The only page has gone, so the count stays at one and the wish waits for page 2.
  expect(events).toHaveLength(1)
  navigation.pageListens({ id: 'page 2' })
  expect(events[1]).toEqual(['navigate:project', { projectId: 'home' }])
})

it('leads the program’s own window, and another browser only where there is none', async () => {
  // A page with a `tab` belongs to another browser and doesn't become the own window, hence the
  // first undefined in `told`.
  navigation.pageListens({ id: 'other', tab: 'tab' })
  await navigation.openAddress('zelkora://project/home')
  navigation.pageListens({ id: 'own' })
  // A browser that comes later doesn't take the place of the own window.
  navigation.pageListens({ id: 'third', tab: 'tab 2' })
  await navigation.openAddress('zelkora://project/home')
  navigation.pageGone('own')
  await navigation.openAddress('zelkora://project/home')
  expect(told).toEqual([undefined, 'own', undefined])
})

it.each(['zelkora://home/note/gone', 'zelkora://project/gone'])(
  'says when a link leads nowhere: %s',
  async address => {
    navigation.pageListens({ id: 'page' })
    await navigation.openAddress(address)
    // The toast is the only event: no wish is left that could navigate. Its text is Russian
    // because the stub's locale is `ru`.
    expect(events).toEqual([
      ['app:toast', { level: 'warn', message: 'Страница по ссылке не найдена' }],
    ])
  },
)
