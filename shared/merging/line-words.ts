import { endOfTag, INLINE_TAGS, nameOfTag } from '../text/html-tags'
import { KEPT_BLANKS, withKeptBlanks, withoutLastBlank } from '../text/kept-blanks'
import { wordsOf } from './changed-parts'

// The words of a line of HTML, each with the tags around it: so somebody can write in a sentence
// while another makes it bold. A word is its text, and the tags behind a NUL. Where these change
// inside of it, each further NUL is followed by the place and the tags from there on.

export function textOf(word: string): string {
  return word.slice(0, word.indexOf('\0'))
}

export function looksOf(word: string): string {
  return word.slice(word.indexOf('\0') + 1)
}

export function isPlainlySet(word: string): boolean {
  return !looksOf(word).includes('\0')
}

interface Run {
  text: string
  looks: string
}

// Null: there is more in it than words, line breaks, and marks of them.
export function readLine(html: string): string[] | null {
  // An empty line.
  if (html === '<br>') return []
  const words: string[] = []
  const open: string[] = []
  let runs: Run[] = []
  const endRuns = () => {
    for (const word of wordsIn(runs)) words.push(word)
    runs = []
  }
  for (let at = 0; at < html.length; ) {
    const start = html.indexOf('<', at)
    const end = start < 0 ? html.length : endOfTag(html, start)
    if (end < 0) return null
    const text = html.slice(at, start < 0 ? end : start)
    if (text) runs.push({ text, looks: open.join('') })
    at = end
    if (start < 0) break
    const tag = html.slice(start, end)
    if (tag === '<br>') {
      endRuns()
      words.push(`<br>\0${open.join('')}`)
    } else if (tag.startsWith('</')) open.pop()
    else if (INLINE_TAGS.has(nameOfTag(html, start) ?? '') && !isPartOfBlock(tag)) open.push(tag)
    else return null
  }
  endRuns()
  return words
}

// The title of a section, the name of a file.
function isPartOfBlock(tag: string): boolean {
  return tag.includes(' class="note-')
}

function wordsIn(runs: readonly Run[]): string[] {
  const words: string[] = []
  let [run, runStart, at] = [0, 0, 0]
  const text = runs.map(each => each.text).join('')
  for (const word of wordsOf(text)) {
    const end = at + word.length
    let looks = runs[run]?.looks ?? ''
    let whole = `${word}\0${looks}`
    while (run < runs.length && runStart + (runs[run] as Run).text.length <= end) {
      runStart += (runs[run] as Run).text.length
      run += 1
      const next = runs[run]?.looks ?? ''
      if (runStart < end && next !== looks) whole += `\0${runStart - at}${next}`
      looks = next
    }
    words.push(whole)
    at = end
  }
  return words
}

// As the editor writes it. Neighbours share the tags that they have in common.
export function writeLine(words: readonly string[]): string {
  const runs = settledBlanks(words.flatMap(runsOf))
  const texts = runs.map(({ text }) => (text === '<br>' ? null : text))
  let html = ''
  let open: string[] = []
  for (const [at, { text: words, looks }] of runs.entries()) {
    const text = texts[at] === null ? words : withKeptBlanks(words, texts[at - 1], texts[at + 1])
    const tags = tagsIn(looks)
    const differs = tags.findIndex((tag, index) => tag !== open[index])
    const shared = differs < 0 ? tags.length : differs
    html += endsOf(open.slice(shared)) + tags.slice(shared).join('') + text
    open = tags
  }
  return html + endsOf(open)
}

function runsOf(word: string): Run[] {
  const text = textOf(word)
  const [looks = '', ...more] = looksOf(word).split('\0')
  const changes = more.map(change => {
    const place = /^\d+/.exec(change)?.[0] ?? ''
    return { at: Number(place), looks: change.slice(place.length) }
  })
  return [{ at: 0, looks }, ...changes].map((change, index) => ({
    text: text.slice(change.at, changes[index]?.at),
    looks: change.looks,
  }))
}

// Where words went, or came from both, the blanks around them meet: one of them stays. Those that
// somebody wants to see stand in an element of their own.
function settledBlanks(runs: readonly Run[]): Run[] {
  const isKept = ({ looks }: Run) => looks.endsWith(KEPT_BLANKS)
  const endsLine = (run: Run | undefined) => !run || run.text === '<br>'
  const settled: Run[] = []
  for (const [at, run] of runs.entries()) {
    if (isKept(run)) {
      settled.push({ ...run, looks: run.looks.slice(0, -KEPT_BLANKS.length) })
      continue
    }
    let text = run.text.replace(/[ \t\r\n\f]+/g, ' ')
    const [before, next] = [settled.at(-1), runs[at + 1]]
    if (endsLine(before) || /[ \t\f]$/.test(before?.text ?? '')) text = text.replace(/^ /, '')
    if (next && isKept(next)) text = text.replace(/ $/, '')
    if (text) settled.push({ ...run, text })
  }
  return withoutLastBlank(settled)
}

function tagsIn(looks: string): string[] {
  const tags: string[] = []
  for (let at = 0; at < looks.length; ) {
    const end = endOfTag(looks, at)
    tags.push(looks.slice(at, end))
    at = end
  }
  return tags
}

function endsOf(tags: readonly string[]): string {
  return tags
    .toReversed()
    .map(tag => `</${nameOfTag(tag, 0)}>`)
    .join('')
}
