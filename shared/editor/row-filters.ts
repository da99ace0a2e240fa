import type { CellText } from '../cells/cell-text'
import { readCellValue, readPeriod, type WrittenDay } from '../cells/cell-value'
import type { Locale } from '../settings/record'
import { parseColumnList } from './column-totals'

// A column's filter is a short text: a sign that says how to compare, then one or more values
// with "|" between them. The window hides the rows that it leaves out, and so does paper.

export function parseTableFilters(raw: string | null): string[] {
  return parseColumnList(raw, entry => (entry === null ? '' : String(entry)))
}

export function cellMatchesFilter(cell: CellText, needle: string, locale: Locale): boolean {
  return matcherOf(needle, locale)(cell)
}

type Matcher = (cell: CellText) => boolean

// Few filters, asked of many cells.
const matchers = new Map<string, Matcher>()
const MAX_MATCHERS = 200

function matcherOf(needle: string, locale: Locale): Matcher {
  const key = locale + needle
  let matcher = matchers.get(key)
  if (!matcher) {
    if (matchers.size >= MAX_MATCHERS) matchers.clear()
    matcher = makeMatcher(needle.trim(), locale)
    matchers.set(key, matcher)
  }
  return matcher
}

const FILTER_COMPARE = /^(>=|<=|>|<)\s*(.+)$/s

function makeMatcher(needle: string, locale: Locale): Matcher {
  if (needle === '') return () => true
  const [, sign, bound = ''] = FILTER_COMPARE.exec(needle) ?? []
  return (sign && comparer(sign, bound, locale)) || textMatcher(needle)
}

// None where the bound is neither a number nor a day. One is compared with the other where the number
// can be a year.
function comparer(sign: string, boundText: string, locale: Locale): Matcher | null {
  const bound = readCellValue(boundText, locale)
  if (!bound) return null
  const boundDay = readBoundDay(sign, boundText, locale)
  return ({ counted }) => {
    const value = readCellValue(counted, locale)
    const day = value?.kind === 'day' ? value : readPeriod(counted)
    if (day && boundDay) {
      // "> 01.01.2027" means the days after, not the afternoon.
      const timeOf = (time: number | null) => (boundDay.time === null ? 0 : (time ?? 0))
      return compareNumbers(day.day + timeOf(day.time), sign, boundDay.day + timeOf(boundDay.time))
    }
    if (value?.kind !== 'number' || bound.kind !== 'number') return false
    return compareNumbers(value.value, sign, bound.value)
  }
}

function readBoundDay(sign: string, text: string, locale: Locale): WrittenDay | null {
  // "> 1840" means the years after.
  const isBehind = sign === '>' || sign === '<='
  const day = readCellValue(isBehind ? text.replace(/^\d{4}$/, '31.12.$&') : text, locale)
  return day?.kind === 'day' ? day : readPeriod(text)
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
      isExact ? texts.includes(piece) : texts.some(text => text.includes(piece)),
    )
    return isHit !== isNegated
  }
}
