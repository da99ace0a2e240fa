// @vitest-environment jsdom
import type { Node } from 'prosemirror-model'
import { TextSelection } from 'prosemirror-state'
import { afterEach, expect, it } from 'vitest'
import { randomOf } from '../../../shared/editor/testing'
import type { EditorSession } from '../editor/editor-session'
import { openPage } from '../editor/testing'

// Whatever lines are pasted over whole others, those take their place, and each one beside them stays as it is.
let session: EditorSession | undefined
// The loop destroys its sessions itself, so this is for a run that threw half way. After a full
// pass the last session is destroyed a second time here.
afterEach(() => session?.destroy())

class Writer {
  /**
   * The number of the next word, counted over all that this writer writes. Read before and after
   * copied(), it tells which words that call wrote.
   */
  words = 0
  constructor(private readonly random: () => number) {}

  below(count: number): number {
    return Math.floor(this.random() * count)
  }

  lines(count: number, write: () => string): string {
    return Array.from({ length: count }, write).join('')
  }

  private word(): string {
    return `W${this.words++}X`
  }

  readonly kinds = {
    text: () => `<p>${this.word()}</p>`,
    heading: () => `<h2>${this.word()}</h2>`,
    task: () => `<li data-done="${this.below(2) === 0}"><span>${this.word()}</span></li>`,
    point: (): string => {
      // Taken before the inner points are written, so that the numbers rise from top to bottom.
      // One point in four gets two inner ones, half a point on average, so the nesting comes to an
      // end.
      const word = this.word()
      const inner = this.below(4) === 0 ? `<ul>${this.lines(2, this.kinds.point)}</ul>` : ''
      return `<li><p>${word}</p>${inner}</li>`
    },
  }

  /**
   * The number is how many levels are open at each end of a copied slice: one for a bare paragraph
   * or heading, two for a list and its task, three for a list, its point and the paragraph in
   * that.
   */
  readonly frames = {
    text: ['', '', 1],
    heading: ['', '', 1],
    task: ['<ul class="note-checklist">', '</ul>', 2],
    point: ['<ul>', '</ul>', 3],
  } as const

  kind(): keyof typeof this.kinds {
    return (['text', 'heading', 'task', 'point'] as const)[this.below(4)] ?? 'text'
  }

  block(): string {
    const kind = this.kind()
    const [start, end] = this.frames[kind]
    const block = start + this.lines(1 + this.below(3), this.kinds[kind]) + end
    if (this.below(6) > 0) return block
    const title = `<span class="note-section-title">${this.word()}</span>`
    return `<div class="note-section" data-collapsed="false"><div class="note-section-header">${title}</div><div class="note-section-body">${this.kinds.text()}${block}</div></div>`
  }

  // As it is copied here, also up to the next line, or elsewhere.
  copied(): string {
    const kind = this.kind()
    const [start, end, depth] = this.frames[kind]
    const lines = this.lines(1 + this.below(3), this.kinds[kind])
    const way = this.below(3)
    if (way === 0) return start + lines + end
    const next = { task: '<li><span></span></li>', point: '<li><p></p></li>' }
    const last = way === 1 ? '' : kind === 'task' || kind === 'point' ? next[kind] : '<p></p>'
    // The first closing bracket ends the outermost tag, or that of the first line where a kind has
    // no frame, so the attribute lands on the element that begins the slice.
    return (start + lines + last + end).replace('>', ` data-pm-slice="${depth} ${depth} []">`)
  }
}

function linesOf(doc: Node) {
  const lines: { text: string; looks: string; from: number; to: number }[] = []
  doc.descendants(({ type, attrs, isTextblock, textContent, content }, pos, around) => {
    if (!isTextblock) return
    const looks = `${around?.type.name} ${type.name} ${attrs.done ?? ''} ${textContent}`
    lines.push({ text: textContent, looks, from: pos + 1, to: pos + 1 + content.size })
  })
  return lines
}

it('lines pasted over whole others take their place, and change none beside them', () => {
  for (let seed = 1; seed <= 150; seed++) {
    const writer = new Writer(randomOf(seed))
    session = openPage(`<p>start</p>${writer.lines(5, () => writer.block())}<p>end</p>`, {
      itemId: null,
    })
    const { view } = session
    const page = session.getValue()
    const lines = linesOf(view.state.doc)
    const first = writer.below(lines.length - 1)
    const next = first + 1 + writer.below(Math.min(4, lines.length - 1 - first))
    // By Shift and the arrow down one selects up to the next line.
    const end = writer.below(2) === 0 ? lines[next]?.from : lines[next - 1]?.to
    const selected = TextSelection.create(view.state.doc, lines[first]?.from ?? 0, end)
    view.dispatch(view.state.tr.setSelection(selected))

    const words = writer.words
    const html = writer.copied()
    // If the counter went from 12 to 15, these are W12X, W13X and W14X, in the order in which they
    // stand in the pasted HTML.
    const pasted = Array.from({ length: writer.words - words }, (_, at) => `W${words + at}X`)
    const clipboardData = {
      getData: (type: string) => (type === 'text/html' ? html : ''),
      items: [],
    }
    const event = Object.assign(new Event('paste'), { clipboardData })
    view.pasteHTML(html, event as unknown as ClipboardEvent)

    const name = `seed ${seed}: ${html}`
    const beside = [...lines.slice(0, first), ...lines.slice(next)]
    // Copied with its end, the last one can leave an empty line.
    const now = linesOf(view.state.doc).filter(({ text }) => text !== '')
    const texts = lines.map(({ text }) => text).toSpliced(first, next - first, ...pasted)

    expect(
      now.map(({ text }) => text),
      name,
    ).toEqual(texts)
    // The order is held by the check of the texts. This one holds the parent, kind and tick of the
    // lines beside, and leaves open which form the pasted ones take.
    expect(
      now.map(({ looks }) => looks),
      name,
    ).toEqual(expect.arrayContaining(beside.map(({ looks }) => looks)))
    // A single step back has to undo the whole paste, whatever number of changes it took.
    session.undo()
    expect(session.getValue(), name).toBe(page)
    session.destroy()
  }
})
