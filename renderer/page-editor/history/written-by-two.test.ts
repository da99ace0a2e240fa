// @vitest-environment jsdom
import { TextSelection } from 'prosemirror-state'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { randomOf } from '../../../shared/editor/testing'
import type { PageUndoCache } from '../core/undo-cache-port'
import type { EditorSession } from '../editor/editor-session'
import { openPage, press, type } from '../editor/testing'

beforeEach(() => {
  vi.useFakeTimers()
  // jsdom has no layout.
  Element.prototype.checkVisibility = () => false
  Element.prototype.scrollIntoView = () => {}
})
afterEach(() => {
  vi.useRealTimers()
})

const START =
  '<h1>План</h1><p>раз <strong>два</strong></p><ul><li><p>а</p></li><li><p>б</p></li></ul><table><tr><td><p>в</p></td><td><p>г</p></td></tr></table><p>конец</p>'

// Two write in one page. One of them also deletes his lines, goes back and forth, and starts anew; the
// other brings some of those lines back. TYPING_SEEDS=17 repeats a run, TYPING_SEEDS=1-1000 takes as many.
const [firstSeed = 1, lastSeed = firstSeed] = (process.env.TYPING_SEEDS ?? '1-20')
  .split('-')
  .map(Number)
const seeds = Array.from({ length: lastSeed - firstSeed + 1 }, (_, at) => firstSeed + at)

class Pair {
  mine = 0
  theirs = 0
  private session: EditorSession
  private stored: Awaited<ReturnType<PageUndoCache['loadPersisted']>> = null

  constructor(private readonly random: () => number) {
    this.session = this.open(START)
  }

  private open(value: string): EditorSession {
    const { stored } = this
    const undoCache: PageUndoCache = {
      getNoteHistory: () => undefined,
      getNoteStepLog: () => undefined,
      setNoteHistoryFromStepLog: (_log, state) => {
        this.stored = state && { kind: 'note', state }
      },
      loadPersisted: async () => stored,
      onFlush: () => () => {},
    }
    return openPage(value, { itemId: 'n_1', undoCache })
  }

  below(count: number): number {
    return Math.floor(this.random() * count)
  }

  text(): string {
    return this.session.getValue()
  }

  write(): void {
    const { state, dispatch } = this.session.view
    const { $from } = TextSelection.near(state.doc.resolve(this.below(state.doc.content.size)))
    dispatch(state.tr.setSelection(TextSelection.create(state.doc, $from.end())))
    if (this.below(2) === 0) press(this.session, 'Enter')
    type(this.session, ` м${this.mine++}_`)
  }

  // Answers the text before.
  deleteOwnLine(): string {
    const before = this.text()
    const { state, dispatch } = this.session.view
    const lines: { from: number; to: number }[] = []
    state.doc.forEach((line, from) => {
      const isOwn = /^( м\d+_)+$/.test(line.textContent)
      if (isOwn && line.isTextblock) lines.push({ from, to: from + line.nodeSize })
    })
    const line = lines[this.below(lines.length)]
    if (line) dispatch(state.tr.delete(line.from, line.to))
    return before
  }

  show(text: string): void {
    this.session.showValue(text)
  }

  writeBeside(): void {
    const blocks = this.text().split(/(?=<(?:p|ul|table)>)/)
    const at = this.below(blocks.length + 1)
    this.show(blocks.toSpliced(at, 0, `<p>и${this.theirs++}_</p>`).join(''))
  }

  go(way: 'undo' | 'redo', times = 100): void {
    for (let time = 0; time < times && this.session[way](); time++) this.check()
  }

  async restart(): Promise<void> {
    const left = this.text()
    this.end()
    this.session = this.open(left)
    await vi.advanceTimersByTimeAsync(0)
  }

  end(): void {
    this.session.destroy()
  }

  check(): void {
    this.session.view.state.doc.check()
    const text = this.text()
    const countOf = (word: string) => text.split(word).length - 1
    for (let word = 0; word < this.theirs; word++) expect(countOf(`и${word}_`)).toBe(1)
    for (let word = 0; word < this.mine; word++) expect(countOf(`м${word}_`)).toBeLessThan(2)
  }
}

const ways: ((pair: Pair) => unknown)[] = [
  pair => pair.write(),
  pair => pair.write(),
  pair => pair.write(),
  pair => pair.writeBeside(),
  pair => pair.show(pair.deleteOwnLine()),
  pair => pair.deleteOwnLine(),
  pair => pair.go('undo', 1 + pair.below(4)),
  pair => pair.go('redo', 1 + pair.below(4)),
  pair => pair.restart(),
]

it.each(seeds)('nothing is lost to an undo, nor there twice (seed %i)', async seed => {
  const pair = new Pair(randomOf(seed))
  for (let step = 0; step < 30; step++) {
    await ways[pair.below(ways.length)]?.(pair)
    pair.check()
  }
  pair.go('redo')
  const end = pair.text()
  pair.go('undo')
  pair.go('redo')
  expect(pair.text()).toBe(end)
  pair.end()
})
