// @vitest-environment jsdom
import { act, type ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../../backend/testing'
import { useItemsStore, usePageActionsStore } from '../../../items'
import { useProjectsStore } from '../../../projects'
import { useAppStore } from '../../../shell'
import { connectPage } from '../../../shell/testing'
import { TooltipProvider } from '../../../ui'
import { useEditorStore } from '../../editor-store'
import { useWorkspaceChromeStore } from '../../save/chrome-store'
import { registerPaneApi } from '../../save/pane-registry'
import { useWorkspaceDoubleClickNewEditorTab } from './double-click-create'
import { WorkspaceTabBar } from './tab-bar'
import { TAB_DRAG_MIME, TAB_REORDER_MIME } from './tab-drag'
import { NAV_CONTROLS_RESERVE_PX } from './tab-overflow'
import { findTabs } from './tab-switcher'
import { TitlebarTabStrip } from './titlebar-tab-strip'

// React's act expects this flag in the global scope and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// jsdom doesn't implement this method, so a call of it would throw.
Element.prototype.scrollIntoView = () => {}
// Without layout jsdom gives an empty list, which would make every element look hidden to code
// that asks for its rects.
Element.prototype.getClientRects = () => [new DOMRect()] as unknown as DOMRectList

const TAB_WIDTH = 100
// The browser's layout: tabs side by side in a strip of this width.
const layout = { stripWidth: 1000, resize: () => {} }
/**
 * Looked up anew on each call, in document order, so the measures below follow the tabs that are
 * drawn at that moment.
 */
const allTabs = () => [...document.querySelectorAll<HTMLElement>('[data-workspace-tab]')]
const tabsWidth = () => allTabs().length * TAB_WIDTH
// jsdom has no ResizeObserver. This one never fires by itself: a test sets the width and calls
// layout.resize. Only the callback of the observer made last is kept.
vi.stubGlobal(
  'ResizeObserver',
  class {
    constructor(resize: () => void) {
      layout.resize = resize
    }
    observe() {}
    disconnect() {}
  },
)
/**
 * The getter goes on the prototype, so each HTML element answers with the same number, whichever
 * one the code measures.
 */
const measure = (name: string, read: (element: HTMLElement) => number) =>
  Object.defineProperty(HTMLElement.prototype, name, {
    configurable: true,
    get(this: HTMLElement) {
      return read(this)
    },
  })
measure('clientWidth', () => layout.stripWidth)
// As in a browser, never less than the visible width: four tabs give 400 in a strip of 240, but
// 1000 in one of 1000.
measure('scrollWidth', () => Math.max(layout.stripWidth, tabsWidth()))
// What the tabs leave free: four tabs in a strip of 1000 leave 600, in one of 240 nothing.
measure('offsetWidth', () => Math.max(0, layout.stripWidth - tabsWidth()))
// The tab at index 2 spans 200 to 300. Whatever isn't a tab gets the box of the strip. Scrolling
// doesn't shift these boxes.
Element.prototype.getBoundingClientRect = function () {
  const place = allTabs().indexOf(this as HTMLElement)
  if (place < 0) return new DOMRect(0, 0, layout.stripWidth, 30)
  return new DOMRect(place * TAB_WIDTH, 0, TAB_WIDTH, 30)
}

/**
 * The getter itself and not a snapshot: each editor() call reads the state as it is then.
 */
const editor = useEditorStore.getState
let backend: TestBackend
let page: ReturnType<typeof connectPage>
let root: Root

// The page is connected to the backend before a test draws anything. All listed projects go into
// the active space, because the strip filters its tabs by those project ids.
beforeEach(() => {
  layout.stripWidth = 1000
  backend = startTestBackend()
  page = connectPage((channel, payload) => backend.request(channel, payload))
  const projects = backend.invoke('projects:list')
  useProjectsStore.getState().setProjects(projects)
  useAppStore.setState({ activeSpaceProjectIds: new Set(projects.map(({ id }) => id)) })
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
// The stores outlive a test, so each one has to leave them as it found them. The tree is unmounted
// first, so that no component reacts while they are emptied.
afterEach(async () => {
  await act(async () => root.unmount())
  document.body.replaceChildren()
  editor().closeAllTabs()
  useEditorStore.setState({ editorMinimized: false })
  useItemsStore.setState({ items: [] })
  await backend.close()
})

/**
 * The pages are real items of the test backend. They open in the given order and the last one ends
 * up active.
 */
function openPages(...titles: string[]) {
  const { projectId } = backend
  const items = titles.map(title =>
    backend.invoke('items:create', { type: 'note', project_id: projectId, title, body: '' }),
  )
  useItemsStore.setState({ items })
  for (const item of items) editor().openTabFromItem(item)
}

/**
 * The default stands in only for undefined: draw(null) takes the bar away and so unmounts an open
 * field.
 */
async function draw(bar: ReactNode = <TitlebarTabStrip />) {
  await act(async () => root.render(<TooltipProvider>{bar}</TooltipProvider>))
}

/**
 * A hook runs only inside a component, so this one hands its function out to the test.
 */
function DoubleClicks({ hand }: { hand(create: () => Promise<void>): void }) {
  hand(useWorkspaceDoubleClickNewEditorTab())
  return null
}

const titles = () => editor().tabs.map(tab => tab.title)
/**
 * Finds a tab by its present title. After a rename the old title gives an empty id, which matches
 * no tab.
 */
const tabId = (title: string) => editor().tabs.find(tab => tab.title === title)?.itemId ?? ''
const tab = (title: string) => document.querySelector(`[data-tab-id="${tabId(title)}"]`)!
const active = () => editor().tabs.find(each => each.itemId === editor().activeTabId)?.title
const field = () => document.querySelector<HTMLInputElement>('.tab-input')

/**
 * The events bubble, since React listens at the root. A key among the fields makes it a keyboard
 * event. The event is returned so that a test can see whether its default was prevented. Unless a
 * test sets detail, it is 0, as for a click by keyboard.
 */
async function fire(target: Element, type: string, fields: MouseEventInit & { key?: string } = {}) {
  const init = { bubbles: true, cancelable: true, ...fields }
  const event = fields.key ? new KeyboardEvent(type, init) : new MouseEvent(type, init)
  await act(async () => void target.dispatchEvent(event))
  return event
}

async function type(text: string) {
  const input = field()!
  // React puts a value setter of its own on the input to remember what it last saw. Setting
  // through the prototype goes past it; otherwise the input event would look like no change and
  // onChange wouldn't run.
  const set = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set
  await act(async () => {
    set?.call(input, text)
    input.dispatchEvent(new Event('input', { bubbles: true }))
  })
}

// What is dragged, as the browser hands it from one element to the next.
function dragged() {
  const texts = new Map<string, string>()
  // Stands in for the browser's DataTransfer. The types come in the order in which they were set,
  // and a later test compares that order.
  const dataTransfer = {
    get types() {
      return [...texts.keys()]
    },
    setData: (mime: string, text: string) => texts.set(mime, text),
    getData: (mime: string) => texts.get(mime) ?? '',
  }
  return {
    dataTransfer,
    async on(target: Element, type: string, clientX = 0) {
      const event = new MouseEvent(type, { bubbles: true, cancelable: true, clientX })
      // A mouse event carries clientX but no dataTransfer, so the object is attached to it. All
      // events of one dragged() share the same one.
      Object.defineProperty(event, 'dataTransfer', { value: dataTransfer })
      await act(async () => void target.dispatchEvent(event))
      return event
    },
  }
}

describe('a tab', () => {
  it('closes by its button or the middle one, without coming to the front', async () => {
    openPages('a', 'b', 'c')
    await draw()
    // The page opened last, c, is active and has to stay so while a closes.
    await fire(tab('a').querySelector('[data-tab-close]')!, 'click')
    expect([titles(), active()]).toEqual([['b', 'c'], 'c'])

    // Once pinned, b ignores the middle button, while the unpinned c still closes by it.
    await act(async () => editor().toggleTabPin(tabId('b')))
    await fire(tab('b'), 'auxclick', { button: 1 })
    expect(titles()).toEqual(['b', 'c'])
    await fire(tab('c'), 'auxclick', { button: 1 })
    expect(titles()).toEqual(['b'])
  })

  // The endings are functions because the field they act on exists only after the double-click.
  it.each([
    ['Enter takes it over', () => fire(field()!, 'keydown', { key: 'Enter' }), 'Новое имя'],
    ['leaving the field takes it over', () => act(async () => field()?.blur()), 'Новое имя'],
    ['Escape keeps the old one', () => fire(field()!, 'keydown', { key: 'Escape' }), 'a'],
    ['a bar that goes away takes it over', () => draw(null), 'Новое имя'],
  ])('is renamed in place: %s', async (_name, finish, expected) => {
    openPages('a', 'b')
    await draw()
    await fire(tab('a'), 'dblclick')
    // No click came before the double-click and b was active, so asking for the rename is itself
    // what brings the tab to the front.
    expect(active()).toBe('a')
    await type('  Новое имя ')
    // Nothing that ends the program takes it away.
    expect(titles()).toEqual(['Новое имя', 'b'])
    await finish()
    expect(titles()).toEqual([expected, 'b'])
    expect(field()).toBeNull()
  })

  it('keeps the title that it got elsewhere while its field stood open', async () => {
    openPages('a')
    await draw()
    await fire(tab('a'), 'dblclick')
    // The field is open but nothing was typed in it, so leaving it must not write the old title
    // back over the new one.
    await act(async () => editor().updateTabTitle(tabId('a'), 'Смета'))
    await act(async () => field()?.blur())
    expect(titles()).toEqual(['Смета'])
  })

  it('is renamed when another part of the window asks for it, unless it is pinned', async () => {
    openPages('a', 'b')
    await draw()
    // The request goes through a store and not through the tab, as it would from another part of
    // the window.
    await act(async () => usePageActionsStore.getState().requestRename(tabId('a')))
    expect(field()?.value).toBe('a')
    await fire(field()!, 'keydown', { key: 'Escape' })

    await act(async () => editor().toggleTabPin(tabId('b')))
    await act(async () => usePageActionsStore.getState().requestRename(tabId('b')))
    expect(field()).toBeNull()
    // The request is used up even though the pinned tab refused it. Left in the store, it could
    // open the field later.
    expect(usePageActionsStore.getState().renameItemId).toBeNull()
  })

  it('brings a parked editor back and gives it the keys, though it was the active one', async () => {
    openPages('a')
    const focus = vi.fn()
    registerPaneApi(editor().focusedPane, { flushToStore() {}, focus })
    await act(async () => editor().minimizeEditor())
    await draw()
    // The tab is still the active one in the store, but the strip marks none while the editor is
    // parked. That is why the click counts as an activation.
    expect(document.querySelector('[data-tab-active]')).toBeNull()
    await fire(tab('a'), 'click')
    expect(editor().editorMinimized).toBe(false)
    expect(document.querySelector('[data-tab-active]')).toBe(tab('a'))
    expect(focus).toHaveBeenCalledOnce()
    registerPaneApi(editor().focusedPane, null)
  })
})

describe('dragging', () => {
  // The tabs span 0 to 100, 100 to 200 and 200 to 300. So 120 is in the left half of b, 290 in the
  // right half of c and 10 in the left half of a.
  it.each([
    ['before the tab whose left half it is over', 120, ['a', 'c', 'b']],
    ['behind the last one', 290, ['a', 'b', 'c']],
    ['to the front', 10, ['c', 'a', 'b']],
  ])('puts a tab %s', async (_name, clientX, expected) => {
    openPages('a', 'b', 'c')
    await draw()
    const drag = dragged()
    await drag.on(tab('c'), 'dragstart')
    // Each event goes to a, whatever the case: the place must follow from the pointer's position
    // and not from the element that was hit.
    await drag.on(tab('a'), 'dragover', clientX)
    await drag.on(tab('a'), 'drop', clientX)
    expect(titles()).toEqual(expected)
    expect(document.querySelector('[data-tab-drop-indicator]')).toBeNull()
  })

  it('takes no tab of another bar, and nothing else', async () => {
    openPages('a', 'b')
    await draw()
    const foreign = dragged()
    // The type is the right one, but the id belongs to no tab of this bar.
    foreign.dataTransfer.setData(TAB_REORDER_MIME, 'n_other')
    await foreign.on(tab('b'), 'drop')
    expect(titles()).toEqual(['a', 'b'])
    const file = dragged()
    file.dataTransfer.setData('Files', '')
    // A dragover whose default isn't prevented tells the browser that nothing can be dropped here.
    expect((await file.on(tab('b'), 'dragover')).defaultPrevented).toBe(false)
  })

  // Dropped at the edge of the pane, the tab moves to a bar of its own, and its element
  // is gone before the browser could say that the drag is over.
  it('ends also when its tab leaves the bar', async () => {
    openPages('a', 'b', 'c')
    await draw()
    const isDragged = () => useWorkspaceChromeStore.getState().tabDragActive
    await dragged().on(tab('a'), 'dragstart')
    expect(isDragged()).toBe(true)
    // No dragend is fired, so the flag has to be cleared by the tab's going away.
    await act(async () => editor().splitTabToOrientation(tabId('a'), 'vertical'))
    expect(isDragged()).toBe(false)
  })

  it('moves every tab of a pane but the active one to the other pane', async () => {
    openPages('a', 'b')
    const ignore = () => {}
    await draw(
      <WorkspaceTabBar
        tabs={editor().tabs}
        activeTabId={tabId('b')}
        emptyZoneTitle=""
        onActivate={ignore}
        onCloseTab={ignore}
        onEmptyZoneDoubleClick={ignore}
        draggableTabs
        reorderableTabs
      />,
    )
    const [a, b] = [dragged(), dragged()]
    await a.on(tab('a'), 'dragstart')
    await b.on(tab('b'), 'dragstart')
    // The first type is for reordering within the bar, the second for moving to another pane. The
    // active tab carries only the first.
    expect(a.dataTransfer.types).toEqual([TAB_REORDER_MIME, TAB_DRAG_MIME])
    expect(b.dataTransfer.types).toEqual([TAB_REORDER_MIME])
  })
})

it('lists the tabs that do not fit, and takes the create menu back only with room to spare', async () => {
  openPages('a', 'b', 'c', 'd')
  await draw()
  // Sets the width first and then reports it, as an observer is called after the layout has
  // changed.
  const resize = (width: number) =>
    act(async () => {
      layout.stripWidth = width
      layout.resize()
    })
  const isDocked = () => document.querySelector('[data-titlebar-after-tabs]') !== null
  expect([isDocked(), document.querySelector('[data-tab-overflow]')]).toEqual([true, null])

  // The third tab shows by less than half.
  await resize(240)
  // In 240 pixels a and b fit. The tab c begins at 200 and shows 40 of its 100, so it counts as
  // hidden along with d.
  expect(document.querySelector('[data-tab-overflow-count]')?.textContent).toBe('2')
  expect(isDocked()).toBe(false)
  // The four tabs take 400 and fit again, but one pixel of the reserve is missing, so the menu
  // stays away. With the whole reserve it returns.
  await resize(tabsWidth() + NAV_CONTROLS_RESERVE_PX - 1)
  expect([isDocked(), document.querySelector('[data-tab-overflow]')]).toEqual([false, null])
  await resize(tabsWidth() + NAV_CONTROLS_RESERVE_PX)
  expect(isDocked()).toBe(true)
})

it('keeps the active tab in sight while the window gets narrower', async () => {
  openPages('a', 'b', 'c', 'd')
  // Behind the last one the strip ends.
  editor().setActiveTab(editor().tabs[2]?.itemId ?? '')
  layout.stripWidth = 240
  await draw()
  const strip = document.querySelector('.tab-strip')!
  // Scrolled back by hand, so that the result comes from the narrowing alone. The active tab ends
  // at 300 and the strip is 200 wide, which asks for 100; the other 20 keep it off the edge.
  strip.scrollLeft = 0
  await act(async () => {
    layout.stripWidth = 200
    layout.resize()
  })
  // Clear of the edge, which fades.
  expect(strip.scrollLeft).toBe(120)
})

// Case doesn't matter, and letters that are spread out can match too. In the last case the title
// with the whole word comes before the one where its letters are only scattered in order, and the
// blank at the end of the query does no harm.
it.each([
  ['ab', ['A big plan', 'Bay'], ['A big plan']],
  ['п ПЕР', ['План', 'План переезда'], ['План переезда']],
  ['пплан', ['План'], []],
  [
    'чай ',
    ['Черновик статьи: край', 'Кофе', 'Зелёный чай'],
    ['Зелёный чай', 'Черновик статьи: край'],
  ],
])('the switcher finds by "%s", best first', (query, titles, expected) => {
  const tabs = titles.map(title => ({ title }))
  expect(findTabs(tabs, query).map(({ title }) => title)).toEqual(expected)
})

it('a flurry of double-clicks beside the tabs makes one page', async () => {
  let create = async () => {}
  await draw(
    <DoubleClicks
      hand={own => {
        create = own
      }}
    />,
  )
  // The three calls start before the first one has been answered, so only one request may go out.
  await act(() => Promise.all([create(), create(), create()]))
  expect(page.sent.filter(({ channel }) => channel === 'items:create')).toHaveLength(1)
  // The block lasts only as long as the creation: a later call makes a second page.
  await act(() => create())
  expect(page.sent.filter(({ channel }) => channel === 'items:create')).toHaveLength(2)
})

describe('the create menu', () => {
  // Finds a button by its label or by its exact text. If there is none, the click does nothing and
  // the expectation after it fails.
  const button = (name: string) =>
    [...document.querySelectorAll('button')].find(
      each => each.getAttribute('aria-label') === name || each.textContent === name,
    )
  const click = (name: string) => act(async () => button(name)?.click())

  it('makes a page from a template', async () => {
    backend.invoke('templates:save', { name: 'Протокол', body: '<p>Повестка</p>' })
    await draw()
    await click('Создать…')
    await click('Протокол')
    // The test makes just this one page, so the first item listed is taken for it.
    const [created] = backend.invoke('items:list')
    expect(backend.invoke('items:get', { id: created!.id })?.body).toBe('<p>Повестка</p>')
  })

  it('leads to the templates also when they can not be listed, where they load again', async () => {
    backend.invoke('templates:save', { name: 'Протокол', body: '<p></p>' })
    // Requests on this channel fail until the set is cleared, so the menu opens without its list
    // of templates.
    page.failing.add('templates:list')
    await draw()
    await click('Создать…')
    await click('Управление шаблонами…')
    expect(document.querySelector('[role=dialog]')?.textContent).toContain('Не удалось загрузить')
    // Cleared before the retry, which then has to bring the saved template into the dialog.
    page.failing.clear()
    await click('Повторить')
    expect(button('Удалить шаблон Протокол')).toBeDefined()
  })
})
