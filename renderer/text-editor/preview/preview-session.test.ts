// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { NO_QUERY, PreviewSession } from './preview-session'

// The frame's side is played here: what it is told, and what it answers.
type Told = Record<string, unknown>

let text = '<p>one</p>'
let changed = () => {}
let told: Told[] = []
let session: PreviewSession
const results: unknown[] = []
const place = document.body
const frame = () => place.querySelector('iframe')

beforeEach(() => {
  vi.useFakeTimers()
  text = '<p>one</p>'
  told = []
  results.length = 0
  session = new PreviewSession(place, {
    title: 'Preview',
    mode: 'html',
    ground: 'plain',
    source: {
      text: () => text,
      length: () => text.length,
      onChange(listener) {
        changed = listener
        return () => {}
      },
    },
    followedOffset: () => null,
    onSearchResult: result => results.push(result),
    onView() {},
    onKey() {},
    onHotkey() {},
    onInteract() {},
    onSvg() {},
  })
})
afterEach(() => {
  session.destroy()
  vi.useRealTimers()
})

/**
 * Lets time go by, then puts the stub on the window of the frame that now shows. A newly loaded
 * document comes in a new iframe with its own window, so after each load a pass is needed before
 * the test can hear what is told to it.
 */
async function pass(ms: number) {
  await vi.advanceTimersByTimeAsync(ms)
  const page = frame()?.contentWindow
  if (page) page.postMessage = (message: Told) => void told.push(message)
}
const generation = () => /data-gen="([^"]+)"/.exec(frame()?.srcdoc ?? '')?.[1] ?? ''
/**
 * The session drops a message whose source is not its frame's window, or whose gen is not the
 * current one. Both can be replaced here, since fields is spread last, to play another window or
 * an old document.
 */
const say = (type: string, fields: Told = {}, source: unknown = frame()?.contentWindow) => {
  const data = { type: `zelkora:preview-${type}`, gen: generation(), ...fields }
  const event = new MessageEvent('message', { data })
  Object.defineProperty(event, 'source', { value: source })
  window.dispatchEvent(event)
}
/**
 * Removes the messages it returns, so a second take of the same type sees only what came since.
 */
const take = (type: string) => {
  const taken = told.filter(message => message.type === `zelkora:preview-${type}`)
  told = told.filter(message => !taken.includes(message))
  return taken
}
// Works through all that was told, as the frame does.
const answer = () => {
  // The session waits for the result of its latest search, so an earlier seq would not end that
  // wait.
  const seq = take('search').at(-1)?.seq
  say('search-result', { seq, count: 2, capped: false, activeIndex: -1 })
}
function write(next: string) {
  text = next
  changed()
}

it('takes in new text while one writes, at most five times a second', async () => {
  await pass(0)
  expect(frame()?.srcdoc).toContain('<p>one</p>')
  say('search-ready')
  write('<p>two</p>')
  // The first write set a timer of 200 ms and the second does not restart it: nothing is told at
  // 150 ms, and at 200 ms only the newest text goes out.
  await pass(150)
  write('<p>three</p>')
  expect(take('update')).toEqual([])
  await pass(50)
  expect(take('update')).toMatchObject([{ html: '<p>three</p>', gen: generation() }])
  // The frame is still busy with it.
  write('<p>four</p>')
  await pass(1000)
  expect(take('update')).toEqual([])
  answer()
  // After the answer the session pauses for at least as long as the refresh took, waiting
  // included. That was about 1000 ms, which 1200 covers.
  await pass(1200)
  expect(take('update')).toMatchObject([{ html: '<p>four</p>' }])
})

it('says again what a new document lacks, and hears no other one', async () => {
  text = '<body>one'
  await pass(0)
  const old = generation()
  say('search-ready')
  session.search({ ...NO_QUERY, query: 'o', active: { kind: 'index', index: 1 }, scroll: true })
  session.spy(true)
  write('<body>two')
  await pass(200)
  expect(frame()?.srcdoc).toContain('two')
  expect(generation()).not.toBe(old)
  told = []
  say('search-ready', { gen: old })
  say('search-ready', {}, window)
  expect(told).toEqual([])
  say('search-ready')
  const [search] = take('search')
  expect(search).toMatchObject({ query: 'o', scroll: true, gen: generation() })
  expect(take('spy')).toMatchObject([{ enabled: true }])

  const result = { count: 1, capped: false, activeIndex: 0 }
  // Greeting the new document repeated the search under a higher seq, so one less belongs to the
  // search made before the load.
  say('search-result', { ...result, seq: Number(search?.seq) - 1 })
  expect(results).toEqual([])
  say('search-result', { ...result, seq: search?.seq })
  expect(results).toHaveLength(1)
})

it('begins a new document where the last one was scrolled to', async () => {
  text = '<body>one'
  await pass(0)
  say('search-ready')
  expect(take('place')).toEqual([])
  say('place', { top: 400 })
  write('<body>two')
  await pass(200)
  told = []
  say('search-ready')
  expect(take('place')).toMatchObject([{ top: 400, gen: generation() }])
})

it('brings what was written while a document loaded', async () => {
  await pass(0)
  write('<p>two</p>')
  // The timer fires at 200 ms, but a refresh gives way while a document is still loading. The text
  // goes out only when search-ready makes the session compare it with what is shown.
  await pass(500)
  expect(take('update')).toEqual([])
  say('search-ready')
  await pass(0)
  expect(take('update')).toMatchObject([{ html: '<p>two</p>' }])
})
