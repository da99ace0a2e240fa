// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import {
  parseDiagramItemBody,
  serializeExcalidrawDiagramBody,
} from '../../../shared/pages/diagram-body'
import { itemById, itemOperations, useItemsStore } from '../../items'
import { connectPage } from '../../shell/testing'
import { useEditorStore } from '../editor-store'
import { isLockGated } from '../item-lock-store'
import { openDiagramEditor, openItemInBackgroundTab, openNoteEditor } from '../open/open-item'
import { syncOpenTabsFromRefetch } from '../open-tabs-sync'
import { type PaneId, splitView } from '../panes'
import type { WorkspaceTab } from '../tab-record'
import { useWorkspaceChromeStore } from './chrome-store'
import { cancelPendingClose, requestCloseTab, requestCloseTabs } from './close-tabs'
import { runExitFlush } from './exit-flush'
import { connectWorkspace, installEditorWorkspace } from './install'
import { registerPaneApi } from './pane-registry'
import { switchToTab } from './switch-tabs'
import { changeTabTitle } from './tab-titles'

// Somebody types without a pause into several pages, while everything around fails at
// random. Whatever a tab calls saved must be in the store, and in the end every word is.
// A seed repeats its run: TYPING_SEEDS=17 for one, TYPING_SEEDS=1-100 for many.
const [firstSeed = 1, lastSeed = firstSeed] = (process.env.TYPING_SEEDS ?? '1-3')
  .split('-')
  .map(Number)
/**
 * For "17" there is no second part, so the last seed equals the first and the list is [17]. "1-3"
 * gives [1, 2, 3].
 */
const seeds = Array.from({ length: lastSeed - firstSeed + 1 }, (_, index) => firstSeed + index)

/**
 * What the user believes to have written, kept apart from tabs and store and changed only by the
 * gestures. Both are measured against it. A page is renamed either in its tab or from outside,
 * never both, so it is known which title must win.
 */
interface WrittenPage {
  id: string
  type: 'note' | 'diagram'
  title: string
  text: string
  isRenamedHere: boolean
}

const editor = useEditorStore.getState
let backend: TestBackend
let stops: (() => void)[]

beforeEach(() => {
  // Comes before all else, so that pauses, delays and retries run on a clock that the test moves
  // by hand.
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  backend = startTestBackend()
  useItemsStore.setState({ items: [] })
  stops = []
  connectWorkspace()
})
afterEach(async () => {
  editor().closeAllTabs()
  for (const stop of stops) stop()
  await backend.close()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it.each(seeds)('no word is lost in run %i', async seed => {
  // Gestures, pauses and network draw from this one sequence. One more call of `random` anywhere
  // changes everything that follows it, and a seed noted earlier then stands for another run.
  const random = randomFrom(seed)
  const chance = (share: number) => random() < share
  const pick = <Entry>(list: readonly Entry[]) => list[Math.floor(random() * list.length)]!
  const network = createNetwork(random)
  stops.push(installEditorWorkspace())
  const other = backend.invoke('projects:create', { name: 'Другой' })
  // Pages 0 to 2 are notes, 3 and 4 diagrams. 0, 2 and 4 are renamed here, 1 and 3 from outside.
  const pages = Array.from({ length: 5 }, (_, index): WrittenPage => {
    const type = index < 3 ? 'note' : 'diagram'
    const fields = { type, title: `Страница ${index}` } as const
    const { id, title, body } = backend.invoke('items:create', {
      ...fields,
      project_id: backend.projectId,
      prepend_note_date: false,
    })
    return { id, type, title, text: body ?? '', isRenamedHere: index % 2 === 0 }
  })
  const pageOf = (id: string) => pages.find(page => page.id === id)!
  const panes = [createPane('primary'), createPane('secondary')]

  // Collected, not thrown: an error thrown in a store listener would land in the gesture that
  // changed the store, and there it is swallowed.
  const lies: string[] = []
  const checkSaved = (tab: WorkspaceTab) => {
    // Only a tab that is loaded, clean and without a failed save claims anything. Its text and the
    // stored one must then both equal what was typed.
    if (tab.dirty || tab.saveFailed || tab.loading) return
    const { text } = pageOf(tab.itemId)
    if (tab.body !== text) lies.push(`a clean tab shows "${tab.body}" instead of "${text}"`)
    const stored = storedBody(tab.itemId)
    if (stored !== text) lies.push(`the store has "${stored}" instead of "${text}"`)
  }
  // Catches the very moment in which a tab turns clean. By the end of the step it may be dirty
  // again, and the false claim would go unseen.
  stops.push(
    useEditorStore.subscribe((state, before) => {
      for (const tab of state.tabs) {
        const last = before.tabs.find(each => each.itemId === tab.itemId)
        if (last?.dirty && !tab.dirty) checkSaved(tab)
      }
    }),
  )

  const open = (options?: { beside: boolean }) => {
    const { id, type } = pick(pages)
    return type === 'diagram' ? openDiagramEditor(id, options) : openNoteEditor(id, options)
  }
  let words = 0
  const type = () => {
    const pane = pick(panes.filter(each => each.shownId()))
    const id = pane?.shownId()
    // With no page in sight a page is opened and no word is counted. The number in each word makes
    // it unique, so a lost or doubled one shows.
    if (!id) return open()
    words += 1
    const page = pageOf(id)
    if (pane.text() !== page.text) lies.push(`the editor shows "${pane.text()}"`)
    page.text = withWord(page, `слово${words} `)
    pane.type(page.text)
  }
  const anyTab = () => pick(editor().tabs)?.itemId
  const setLocked = (id: string, locked: boolean) => {
    // Goes past the channels straight into the database, which tells nobody. The update that
    // follows lets the pages hear of it.
    backend.store.run('UPDATE items SET locked = ? WHERE id = ?', locked ? 1 : 0, id)
    // Changes something that the pages are told of.
    backend.invoke('items:update', { id, priority: locked ? 'high' : 'low' })
  }
  // The weights add up to 95, so about 63 of 100 steps type a word. Unlocking is three times as
  // likely as locking, or soon nothing could be typed any more.
  const gestures: [weight: number, gesture: () => unknown][] = [
    [60, type],
    [6, () => open({ beside: chance(0.2) })],
    [
      3,
      () => {
        const { id, type } = pick(pages)
        return openItemInBackgroundTab(id, type)
      },
    ],
    [6, () => anyTab() && switchToTab(anyTab()!)],
    [4, () => anyTab() && requestCloseTab(anyTab()!)],
    [1, () => requestCloseTabs(editor().tabs.map(tab => tab.itemId))],
    [
      3,
      () => {
        const page = pageOf(anyTab() ?? pages[0]!.id)
        if (!page.isRenamedHere || !editor().tabs.some(tab => tab.itemId === page.id)) return
        page.title = `Имя ${random()}`
        changeTabTitle(page.id, page.title)
      },
    ],
    [
      3,
      () => {
        const page = pick(pages)
        if (page.isRenamedHere) return
        page.title = `Чужое имя ${random()}`
        backend.invoke('items:update', { id: page.id, title: page.title })
      },
    ],
    [
      2,
      () => {
        const project_id = pick([backend.projectId, other.id])
        backend.invoke('items:update', { id: pick(pages).id, project_id })
      },
    ],
    [1, () => setLocked(pick(pages).id, true)],
    [3, () => setLocked(pick(pages).id, false)],
    [1, () => network.drop(random() * 25_000)],
    [1, () => network.refuse(random() * 25_000)],
    [1, () => pick(panes).breakFor(random() * 5000)],
  ]
  // Each gesture lies in the bag as often as its weight says, so an even pick from it follows the
  // weights.
  const bag = gestures.flatMap(([weight, gesture]) => Array<typeof gesture>(weight).fill(gesture))

  network.reconnect()
  await vi.advanceTimersByTimeAsync(1000)
  for (let step = 0; step < 600; step++) {
    // Some are refused, and the user sees why. Nobody waits for them.
    void (async () => pick(bag)())().catch(() => {})
    // A usual pause is below 250 ms, less than the 300 ms after which a pane hands its text over.
    // So words pile up in the editor while other gestures happen. Two pauses in a hundred may last
    // up to 20 seconds, which gives slower timers their turn.
    await vi.advanceTimersByTimeAsync(chance(0.02) ? random() * 20_000 : random() * 250)
    // The user never gives up a text.
    if (useWorkspaceChromeStore.getState().confirmClose) cancelPendingClose()
    editor().tabs.forEach(checkSaved)
    expect(lies).toEqual([])
  }

  // From here on nothing fails any more: connection, editors and locks are all put right, and
  // whatever is still unsaved has to get through by itself.
  network.heal()
  for (const pane of panes) pane.breakFor(0)
  for (const page of pages) setLocked(page.id, false)
  if (seed % 2 === 0) {
    // The window is closed while the last word is being typed.
    await vi.advanceTimersByTimeAsync(10_000)
    // The word is still only in the editor when the exit begins, as its 300 ms haven't passed. The
    // exit has to fetch it from the pane, store it, and answer true exactly once.
    type()
    const answer = vi.fn()
    void runExitFlush(answer)
    await vi.advanceTimersByTimeAsync(5000)
    expect(answer).toHaveBeenCalledExactlyOnceWith(true)
  } else await vi.advanceTimersByTimeAsync(20_000)
  // A run in which hardly anything was typed would pass without proving anything.
  expect(words).toBeGreaterThan(100)
  for (const page of pages) {
    expect(storedBody(page.id)).toBe(page.text)
    expect(backend.invoke('items:get', { id: page.id })?.title).toBe(page.title)
  }
})

// A diagram gets a stroke for each word.
function withWord({ type, text }: WrittenPage, word: string): string {
  if (type === 'note') return text + word
  const scene = parseDiagramItemBody(text)
  if (scene.kind === 'legacy') throw new Error(`No scene: ${text}`)
  const elements = [...scene.payload.elements, { id: word, type: 'line' }]
  return serializeExcalidrawDiagramBody({ ...scene.payload, elements })
}

/**
 * Asks the database directly, so the check neither waits for the network nor fails with it. A row
 * must exist, which holds as no gesture deletes a page.
 */
function storedBody(id: string): string {
  const row = backend.store.get('SELECT body FROM item_bodies WHERE item_id = ?', id)
  return (row as { body: string }).body
}

// A pane with a live editor. It tells at once that something was typed, and hands the text
// over when the user pauses, or when it is asked to.
function createPane(paneId: PaneId) {
  let shown: { id: string; text: string } | null = null
  let isPending = false
  let timer: ReturnType<typeof setTimeout> | undefined
  let brokenUntil = 0

  const handOver = () => {
    clearTimeout(timer)
    if (!shown || !isPending) return
    // Lowered before the store is told: `updateTabBody` calls `draw` at once, and on a change of
    // page that would come back here with the same text.
    isPending = false
    editor().updateTabBody(shown.id, shown.text)
  }
  const flushToStore = () => {
    // Only being asked fails in a broken editor, and only while there is something to hand over.
    // The timer calls `handOver` itself and still gets through.
    if (isPending && Date.now() < brokenUntil) throw new Error('Редактор не читается')
    handOver()
  }
  const draw = () => {
    const { activeTabId, tabs } = splitView(editor())[paneId]
    const tab = tabs.find(each => each.itemId === activeTabId)
    const isLocked = itemById(useItemsStore.getState().items, activeTabId)?.locked
    const isShown = tab && !tab.loading && !isLockGated(tab.itemId, isLocked)
    // The page leaves the pane, because another one is in front, or it is locked, loading or
    // closed. What was typed goes to its tab first, as it is lost once `shown` is replaced.
    if (shown && (!isShown || shown.id !== tab.itemId)) {
      handOver()
      shown = null
    }
    // Takes over what the tab got from the store, but never while typed text waits here, which
    // would be overwritten.
    if (isShown && !isPending) shown = { id: tab.itemId, text: tab.body }
  }
  registerPaneApi(paneId, { flushToStore })
  // Both stores matter: the tabs say which page is in front, the items whether it is locked.
  stops.push(useEditorStore.subscribe(draw), useItemsStore.subscribe(draw), () => {
    clearTimeout(timer)
    registerPaneApi(paneId, null)
  })
  return {
    shownId: () => shown?.id,
    text: () => shown?.text,
    breakFor(ms: number) {
      brokenUntil = Date.now() + ms
    },
    type(text: string) {
      if (!shown) return
      shown.text = text
      clearTimeout(timer)
      timer = setTimeout(handOver, 300)
      if (isPending) return
      // Set before the tab is marked, since marking calls `draw`, which would otherwise put the
      // tab's old body over the new word. Further words find it set and only restart the timer.
      isPending = true
      editor().markTabPendingEdit(shown.id)
    },
  }
}

// The way to the backend. Requests are carried out in the order in which they left; what
// was on its way when the connection drops is refused, carried out or not.
function createNetwork(random: () => number) {
  // The `reject` of a request stands for the request itself. As long as it is in here, nobody has
  // been answered.
  const onTheWay = new Set<(error: Error) => void>()
  let unsent: (() => void)[] = []
  let isDown = false
  let isHealthy = false
  let refusesUntil = 0
  let lastArrival = 0

  const page = connectPage(
    (channel, payload) =>
      new Promise((resolve, reject) => {
        onTheWay.add(reject)
        const send = () => {
          const delay = !isHealthy && random() < 0.02 ? random() * 8000 : random() * 30
          // No request arrives before an earlier one. If one sent at 0 takes 8000 ms and the next,
          // sent at 10, only 30, the second waits until 8000 as well.
          lastArrival = Math.max(lastArrival, Date.now() + delay)
          setTimeout(arrive, lastArrival - Date.now())
        }
        const arrive = () => {
          // Lost before it arrived, so it isn't carried out. If the connection drops after this
          // point, the write is in the store although the page hears of a failure.
          if (!onTheWay.has(reject)) return
          backend.clock.now = new Date()
          const settle = carryOut(channel, payload)
          const delay = !isHealthy && random() < 0.05 ? random() * 3000 : random() * 20
          // The answer travels apart from the deed. `delete` answers false if the connection was
          // lost meanwhile, and then the request has been refused already.
          setTimeout(() => onTheWay.delete(reject) && settle(resolve, reject), delay)
        }
        if (isDown) unsent.push(send)
        else send()
      }),
  )
  const carryOut = (channel: string, payload: unknown) => {
    type Settle = (resolve: (answer: unknown) => void, reject: (error: unknown) => void) => void
    const isWrite = channel === 'items:update'
    // Refuses nothing but updates of items, so reading goes on while the disk is "full".
    if (isWrite && !isHealthy && (Date.now() < refusesUntil || random() < 0.03)) {
      return ((_, reject) => reject(new Error('Диск полон'))) satisfies Settle
    }
    try {
      const answer = backend.request(channel, structuredClone(payload))
      return (resolve => resolve(answer)) satisfies Settle
    } catch (error) {
      return ((_, reject) => reject(error)) satisfies Settle
    }
  }
  const loseAll = () => {
    for (const reject of onTheWay) reject(new Error('Связь прервалась'))
    onTheWay.clear()
    unsent = []
  }
  const tellOfChange = (payload: { projectId?: string }) => {
    page.listeners.get('items:changed')?.(payload as never)
    // A failed read is let go: the next change, or the next connection, reads again.
    itemOperations.fetchItems().then(syncOpenTabsFromRefetch, () => {})
  }
  const reconnect = () => {
    isDown = false
    // What waited leaves first, in its old order, and the list is read after it. Changes made
    // during the outage were told to nobody, hence the general notice without a project.
    for (const send of unsent.splice(0)) send()
    tellOfChange({})
  }
  backend.backend.onEvent((name, payload) => {
    if (name === 'items:changed' && !isDown) tellOfChange(payload as { projectId?: string })
  })
  // Requests made during an outage are refused within a second, unless the connection is back
  // before that and they are sent after all.
  const unreachable = setInterval(() => isDown && loseAll(), 1000)
  stops.push(() => clearInterval(unreachable))

  return {
    reconnect,
    drop(ms: number) {
      if (isDown) return
      isDown = true
      loseAll()
      setTimeout(reconnect, ms)
    },
    refuse(ms: number) {
      refusesUntil = Date.now() + ms
    },
    heal() {
      isHealthy = true
      reconnect()
    },
  }
}

function randomFrom(seed: number): () => number {
  let state = seed * 0x9e3779b9
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    // Made unsigned before it is divided, so the result is at least 0 and always below 1. `pick`
    // relies on that: an index can't reach the length of its list.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}
