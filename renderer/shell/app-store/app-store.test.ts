// @vitest-environment jsdom
import { describe, expect, it } from 'vitest'
import { usePickerStore } from '../../projects'
import { useConfirmStore } from '../confirm-store'
import { places } from '../places'
import { useAppStore } from './app-store'
import { migrateLayout } from './layout'
import { pushConnectionsFocus } from './slices/connections'
import { decideSidebarForWidth } from './slices/sidebar'

const app = useAppStore.getState
/**
 * Reads back what persist wrote, under the key that the app's own window uses.
 */
const stored = () => JSON.parse(places.getItem('zelkora-layout')!)

describe('the sidebar', () => {
  it('folds in a narrow window and comes back, unless the user decided otherwise', () => {
    // 1300 makes the class wide, so 1000 crosses the line at 1100 and folds the open sidebar.
    app().syncSidebarToWindowWidth(1300)
    app().syncSidebarToWindowWidth(1000)
    expect(app().sidebarOpen).toBe(false)
    // The stored value stays true while the sidebar is folded, because persistedSidebarOpen counts
    // an automatic fold as open.
    expect(stored()).toMatchObject({ version: 1, state: { sidebarOpen: true } })
    app().syncSidebarToWindowWidth(1200)
    expect(app().sidebarOpen).toBe(true)

    // A toggle clears sidebarAutoCollapsed, so 1000 finds nothing open to fold and 1200 nothing to
    // open again.
    app().toggleSidebar()
    app().syncSidebarToWindowWidth(1000)
    app().syncSidebarToWindowWidth(1200)
    expect(app().sidebarOpen).toBe(false)
    expect(stored().state.sidebarOpen).toBe(false)
  })

  it.each([true, false])('stays folded when a narrow window unlocks its store: %s', isWanted => {
    app().syncSidebarToWindowWidth(1300)
    useAppStore.setState({ sidebarOpen: true })
    app().syncSidebarToWindowWidth(1000)
    const state = { sidebarOpen: isWanted }
    // Written after the resize, since each change of the store writes the layout anew and would
    // replace this value. The merge then keeps the sidebar folded and carries isWanted in
    // sidebarAutoCollapsed until 1200 applies it.
    places.setItem('zelkora-layout', JSON.stringify({ version: 1, state }))
    useAppStore.persist.rehydrate()
    expect(app().sidebarOpen).toBe(false)
    app().syncSidebarToWindowWidth(1200)
    expect(app().sidebarOpen).toBe(isWanted)
  })

  it('is left alone while the window stays on its side of the line', () => {
    const narrow = {
      sidebarOpen: true,
      sidebarAutoCollapsed: false,
      sidebarAutoWidthClass: 'narrow',
    }
    expect(
      decideSidebarForWidth(narrow as Parameters<typeof decideSidebarForWidth>[0], 900),
    ).toBeNull()
  })
})

// Only 360 from before version 1 becomes the default, here 440; the same width stored by version 1
// stands.
it.each([
  [0, 360, 440],
  [0, 500, 500],
  [1, 360, 360],
])('reads a layout of version %i with an item panel of %i as %i', (version, width, result) => {
  expect(migrateLayout({ itemPanelWidth: width }, version).itemPanelWidth).toBe(result)
})

it('never shows a new space with the projects of the old one', () => {
  app().setActiveSpaceId('home')
  useAppStore.setState({ activeSpaceProjectIds: new Set(['p']) })
  // The same id again returns the state as it is, so the set of projects survives.
  app().setActiveSpaceId('home')
  expect(app().activeSpaceProjectIds).not.toBeNull()
  app().setActiveSpaceId('work')
  expect(app().activeSpaceProjectIds).toBeNull()
})

// In a b c, b has index 1, so the first two stay; d isn't found and goes to the end.
it.each([
  ['b', 'a b'],
  ['c', 'a b c'],
  ['d', 'a b c d'],
])('leads the connections to %s over %s', (id, path) => {
  expect(pushConnectionsFocus(['a', 'b', 'c'], id).join(' ')).toBe(path)
})

it('answers every question once, an overtaken one with null', async () => {
  const { ask, resolve } = useConfirmStore.getState()
  const first = ask({ title: 'Первый', message: '' })
  const second = ask({ title: 'Второй', message: '' })
  expect(await first).toBeNull()
  // The first answer settles the second question; the false after it changes nothing.
  resolve(true)
  resolve(false)
  expect(await second).toBe(true)

  const { openPicker, pick, closePicker } = usePickerStore.getState()
  const request = { itemType: 'note', allowedProjectIds: null, workspaceFolderId: null } as const
  const overtaken = openPicker(request)
  const picked = openPicker(request)
  expect(await overtaken).toBeNull()
  pick('p1')
  // Closing after a pick must not turn the picked project into null.
  closePicker()
  expect(await picked).toEqual({ projectId: 'p1', switchScope: false })
  expect(usePickerStore.getState().open).toBe(false)
})
