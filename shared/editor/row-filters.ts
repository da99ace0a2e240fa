import { type CellText, cellTextOf } from '../cells/cell-text'
import { readPeriod } from '../cells/cell-value'
import type { ColumnReader } from '../cells/column-values'
import { holdsSought } from '../text/parted-thousands'
import { parseColumnList } from './column-totals'

// A column's filter is a short text: a sign that says how to compare, then one or more values
// with "|" between them. The window hides the rows that it leaves out, and so does paper.

export function parseTableFilters(raw: string | null): string[] {
  return parseColumnList(raw, entry => (entry === null ? '' : String(entry)))
}

export function cellMatchesFilter(cell: CellText, needle: string, column: ColumnReader): boolean {
  return matcherOf(needle)(cell, column)
}

type Matcher = (cell: CellText, column: ColumnReader) => boolean

// Few filters, asked of many cells.
const matchers = new Map<string, Matcher>()
const MAX_MATCHERS = 200

function matcherOf(needle: string): Matcher {
  let matcher = matchers.get(needle)
  if (!matcher) {
    if (matchers.size >= MAX_MATCHERS) matchers.clear()
    matcher = makeMatcher(needle.trim())
    matchers.set(needle, matcher)
  }
  return matcher
}

const FILTER_COMPARE = /^(>=|<=|>|<)\s*(.+)$/s

// Whether a filter asks for more or less than something.
export function comparesValues(needle: string): boolean {
  return FILTER_COMPARE.test(needle.trim())
}

function makeMatcher(needle: string): Matcher {
  if (needle === '') return () => true
  const [, sign, bound = ''] = FILTER_COMPARE.exec(needle) ?? []
  return sign ? comparer(sign, bound, textMatcher(needle)) : textMatcher(needle)
}

// By its text where the bound is neither a number nor a day. One is compared with the other where the
// number can be a year.
function comparer(sign: string, boundText: string, byText: Matcher): Matcher {
  // "> 1840" means the years after.
  const isBehind = sign === '>' || sign === '<='
  const bounds = {
    own: cellTextOf(boundText),
    day: cellTextOf(isBehind ? boundText.replace(/^\d{4}$/, '31.12.$&') : boundText),
    period: readPeriod(boundText),
  }
  return (cell, column) => {
    const bound = column.read(bounds.own)
    if (!bound) return byText(cell, column)
    const lastDay = column.read(bounds.day)
    const boundDay = lastDay?.kind === 'day' ? lastDay : bounds.period
    const value = column.read(cell)
    const day = value?.kind === 'day' ? value : readPeriod(cell.counted)
    if (day && boundDay) {
      // "> 01.01.2027" means the days after, not the afternoon.
      const timeOf = (time: number | null) => (boundDay.time === null ? 0 : (time ?? 0))
      return compareNumbers(day.day + timeOf(day.time), sign, boundDay.day + timeOf(boundDay.time))
    }
    if (value?.kind !== 'number' || bound.kind !== 'number') return false
    return compareNumbers(value.value, sign, bound.value)
  }
}

function compareNumbers(value: number, sign: string, bound: number): boolean {
  if (sign === '>') return value > bound
  if (sign === '>=') return value >= bound
  return sign === '<' ? value < bound : value <= bound
}

function textMatcher(needle: string): Matcher {
  const isNegated = needle.startsWith('!=') || (needle.length > 1 && needle.startsWith('!'))
  const isExact = needle.startsWith('!=') || needle.startsWith('=')
  const pieces = needle
    .slice(Number(isNegated) + Number(isExact))
    .split('|')
    .map(piece => piece.trim().toLowerCase())
    .filter(Boolean)
  if (pieces.length === 0) {
    return ({ written }) => !isExact || (written.trim() === '') !== isNegated
  }
  return ({ written, counted }) => {
    const texts = [written, counted].map(text => text.trim().toLowerCase())
    const isHit = pieces.some(piece =>
      isExact ? texts.includes(piece) : texts.some(text => holdsSought(text, piece)),
    )
    return isHit !== isNegated
  }
}
