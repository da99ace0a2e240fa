import { decodeHTMLStrict } from 'entities'
import { Lexer, type Token } from 'marked'
import { Mark, type Node } from 'prosemirror-model'
import { hideFormulaLines, hideFormulas } from './formulas'

// The text of a block in runs of equal marks, with no mark where Markdown could not read it.

export interface Run {
  // None: a line break.
  text: string | null
  marks: readonly Mark[]
}

// The nesting in Markdown: a link can hold everything else, and code nothing.
const order = new Map(
  ['link', 'bold', 'italic', 'strike', 'underline', 'highlight'].map((name, index) => [
    name,
    index,
  ]),
)
export const byOrder = (a: Mark, b: Mark) =>
  (order.get(a.type.name) ?? 0) - (order.get(b.type.name) ?? 0)

const WRITTEN_WITH_SIGNS: ReadonlySet<string> = new Set(['bold', 'italic', 'strike'])

export function runsOf(
  block: Node,
  isWritten: (mark: Mark, text: string) => boolean,
  isInTable: boolean,
): Run[] {
  const runs = block.children.map(child => ({
    text: child.text ?? null,
    marks: child.marks.filter(
      mark => mark.type.name === 'code' || isWritten(mark, child.text ?? ''),
    ),
  }))
  return settled(/\$|\\[([]/.test(block.textContent) ? withHiddenFormulas(runs, isInTable) : runs)
}

// In one with marks their signs would be text, and no cell can hold "\|" as it is.
function withHiddenFormulas(runs: readonly Run[], isInTable: boolean): Run[] {
  const starts: number[] = []
  let whole = ''
  for (const { text } of runs) {
    starts.push(whole.length)
    whole += text ?? '\n'
  }
  const isPlain = (formula: string, start: number) => {
    const inside = runs.filter(
      ({ text }, index) =>
        text !== null &&
        (starts[index] ?? 0) < start + formula.length &&
        (starts[index] ?? 0) + text.length > start,
    )
    return (
      inside.every(({ marks }) => Mark.sameSet(marks, inside[0]?.marks ?? [])) &&
      !(isInTable && formula.includes('\\|'))
    )
  }
  const hidden = hideFormulas(hideFormulaLines(whole, isPlain), isPlain)
  return runs.map(({ text, marks }, index) => {
    const start = starts[index] ?? 0
    return { text: text === null ? null : hidden.slice(start, start + text.length), marks }
  })
}

export function linkOf(run: Run | undefined): Mark | undefined {
  return run?.marks.find(mark => mark.type.name === 'link')
}

export function isCodeRun({ marks }: Run): boolean {
  return marks.some(mark => mark.type.name === 'code')
}

function hasSigns({ marks }: Run): boolean {
  return marks.some(mark => WRITTEN_WITH_SIGNS.has(mark.type.name))
}

export function withoutSigns(runs: readonly Run[], isMeant: (index: number) => boolean): Run[] {
  const bare = runs.map((run, index) =>
    isMeant(index)
      ? { ...run, marks: run.marks.filter(({ type }) => !WRITTEN_WITH_SIGNS.has(type.name)) }
      : run,
  )
  return settled(bare)
}

// "**so **" is no bold text: blanks at the edge of a mark stand outside it. So do signs
// beside a letter: "**so:**then" is none either.
function settled(whole: readonly Run[]): Run[] {
  const runs = whole.flatMap(run =>
    run.text === null || run.marks.length === 0 || isCodeRun(run)
      ? { ...run }
      : partsOf(run.text).map(text => ({ ...run, text })),
  )
  for (const [index, run] of runs.entries()) {
    if (isCodeRun(run) || /^[\p{P}\p{S}]/u.test(run.text ?? '')) {
      loosenFrom(run, runs[index - 1], /[\p{L}\p{N}]$/u)
    }
  }
  for (const [index, run] of [...runs.entries()].reverse()) {
    if (isCodeRun(run) || /[\p{P}\p{S}]$/u.test(run.text ?? '')) {
      loosenFrom(run, runs[index + 1], /^[\p{L}\p{N}]/u)
    }
  }
  for (const [index, run] of runs.entries()) {
    if (run.text !== null && run.text.trim() !== '') continue
    const before = runs[index - 1]?.marks ?? []
    const after = runs[index + 1]?.marks ?? []
    run.marks = run.marks.filter(mark => mark.isInSet(before) && mark.isInSet(after))
  }
  return joined(runs)
}

// The blanks and signs at both ends are parts of their own.
function partsOf(text: string): string[] {
  const start = /^[\s\p{P}\p{S}]*/u.exec(text)?.[0].length ?? 0
  // Step by step from the end: a pattern would try again from each sign in between.
  let end = text.length
  while (end > start) {
    const previous = end - (/[\udc00-\udfff]/.test(text.charAt(end - 1)) ? 2 : 1)
    if (!/^[\s\p{P}\p{S}]$/u.test(text.slice(previous, end))) break
    end = previous
  }
  const split = (edge: string) => edge.match(/\s+|\S+/g) ?? []
  const middle = text.slice(start, end)
  return [...split(text.slice(0, start)), ...(middle ? [middle] : []), ...split(text.slice(end))]
}

function loosenFrom(run: Run, neighbour: Run | undefined, letter: RegExp): void {
  if (!neighbour?.text || isCodeRun(neighbour) || !letter.test(neighbour.text)) return
  run.marks = run.marks.filter(
    mark => !WRITTEN_WITH_SIGNS.has(mark.type.name) || mark.isInSet(neighbour.marks),
  )
}

// Code beside code would run into each other's signs.
function joined(runs: readonly Run[]): Run[] {
  const whole: Run[] = []
  for (const run of runs) {
    const last = whole.at(-1)
    if (last?.text && run.text && Mark.sameSet(last.marks, run.marks)) last.text += run.text
    else whole.push(run)
  }
  return whole
}

// The first run whose signs are not read as its marks. None: -1.
export function misreadRun(runs: readonly Run[], written: string): number {
  if (!runs.some(hasSigns)) return -1
  const meant: Piece[] = []
  const starts: number[] = []
  for (const [index, { text, marks }] of runs.entries()) {
    const names = marks.map(mark => mark.type.name).filter(name => WRITTEN_WITH_SIGNS.has(name))
    if (addPiece(meant, text ?? '', names)) starts.push(index)
  }
  const read: Piece[] = []
  readPieces(Lexer.lexInline(written), [], read)
  const at = meant.findIndex(
    ({ text, marks }, index) => read[index]?.text !== text || read[index]?.marks !== marks,
  )
  if (at < 0) return -1
  const next = runs.findIndex((run, index) => index >= (starts[at] ?? 0) && hasSigns(run))
  return next >= 0 ? next : runs.findLastIndex(hasSigns)
}

// Text under the same marks, without its blanks.
interface Piece {
  text: string
  marks: string
}

// Whether the text began a new piece.
function addPiece(pieces: Piece[], text: string, names: readonly string[]): boolean {
  const words = text.replace(/\s+/g, '')
  const marks = [...new Set(names)].sort().join()
  const last = pieces.at(-1)
  if (words === '') return false
  if (last?.marks === marks) last.text += words
  else pieces.push({ text: words, marks })
  return last !== pieces.at(-1)
}

const MARK_OF_TOKEN: Readonly<Record<string, string>> = {
  strong: 'bold',
  em: 'italic',
  del: 'strike',
}

function readPieces(tokens: readonly Token[], marks: readonly string[], pieces: Piece[]): void {
  for (const token of tokens) {
    const mark = MARK_OF_TOKEN[token.type]
    if (token.type === 'html' || token.type === 'br') continue
    if (token.type === 'codespan') addPiece(pieces, token.text, marks)
    else if ('tokens' in token && token.tokens) {
      readPieces(token.tokens, mark ? [...marks, mark] : marks, pieces)
    } else addPiece(pieces, decodeHTMLStrict('text' in token ? token.text : token.raw), marks)
  }
}
