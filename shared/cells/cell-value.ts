import type { Locale } from '../settings/record'

// What the text of a table's cell says by itself: an amount, a percentage, a day. The cells beside it can
// tell more, and so whoever needs the size of a number or a day reads cells by `ColumnReader`. Numbers are
// read in the way in which the language writes them: "12,345" is twelve thousand in English and twelve and
// a bit in Russian. In figures the day comes before the month in both, as everywhere in the program, if it
// can. What can still mean two things is a text.

export interface WrittenNumber {
  kind: 'number'
  // 50% is 50.
  value: number
  // The digits behind the decimal mark.
  fraction: number
  // What parts its thousands: a blank, a point, a comma, or nothing.
  groupMark: string
  // The only point or comma of "1,250" could part them, too: other cells of its column can tell.
  openMark: string
  isPercent: boolean
  hasPlus: boolean
  // "€" where it says "EUR".
  currency: string
  // As it was written, with the blank that parts it from the number.
  before: string
  behind: string
  // Whether the number alone gives back what was written. "007" is a code, and no number holds
  // the twenty digits of an account.
  isWhole: boolean
}

export interface WrittenDay {
  kind: 'day'
  // Counted from 1970.
  day: number
  // The part of the day that is over, where a time stands behind it.
  time: number | null
  // What its figures begin with: "3/4/2026" could do so with either. Empty where nobody has to ask.
  first: 'day' | 'month' | 'either' | ''
}

export type CellValue = WrittenNumber | WrittenDay

// Longer ones are sentences.
const MAX_CHARS = 64

export function readCellValue(text: string, locale: Locale): CellValue | null {
  if (text.length > MAX_CHARS || !/\d/.test(text)) return null
  // Programs put marks around numbers that nobody sees.
  const bare = text.replace(/\p{Cf}/gu, '').trim()
  return readNumber(bare, locale) ?? readDay(bare)
}

// "10.5000" is no month.
const PERIOD = /^(?:(\d{1,2})\.(?=1|20))?(\d{4})(?: ?г\.?)?$/

// Of what happened long ago often the year or the month alone is known: "1850", "1794 г.", "10.1848". Among
// days it is the first of these.
export function readPeriod(text: string): WrittenDay | null {
  const [, month = '1', year] = PERIOD.exec(text) ?? []
  const day = year ? dayOf({ year, month: Number(month), day: 1 }) : null
  return day === null ? null : { kind: 'day', day, time: null, first: '' }
}

const DAY_OF_YEAR = /^(\d{1,2})\.(\d{1,2})$/
// Where amounts have a comma, few columns hold so many different ones with a point that end like months.
const TELLING_DAYS = 3

// "31.12" alone is a number; in a column that also says "05.01", or has several like it, it is a day whose
// year isn't named. By their texts, all in one year. Null: there are none, or numbers stand among them.
export function readDaysOfYear(
  column: readonly string[],
  locale: Locale,
): ReadonlyMap<string, WrittenDay> | null {
  const days = new Map<string, WrittenDay>()
  let isSure = false
  for (const text of column) {
    const value = readCellValue(text, locale)
    const [, date = '', month] = DAY_OF_YEAR.exec(text) ?? []
    const day = date && dayOf({ year: '2000', month: Number(month), day: Number(date) })
    if (typeof day === 'number') days.set(text, { kind: 'day', day, time: null, first: '' })
    else if (value?.kind === 'number') return null
    isSure ||= typeof day === 'number' && !value
  }
  const areTelling = locale === 'ru' && days.size >= TELLING_DAYS
  isSure ||= areTelling && [...days.keys()].every(text => /\.\d\d$/.test(text)) && !isCount(days)
  return isSure ? days : null
}

// "1.01", "1.02", "2.01" are the parts of chapters, with none left out.
function isCount(days: ReadonlyMap<string, WrittenDay>): boolean {
  return (
    days.has('1.02') &&
    [...days.keys()].every(text => {
      const [chapter, part] = text.split('.')
      return part === '01' || days.has(`${chapter}.${String(Number(part) - 1).padStart(2, '0')}`)
    })
  )
}

// Whoever adds up a column would miss it, if it can't be read: "12 шт.", "½", "(500)", "ca. 200".
export function looksLikeAmount(text: string): boolean {
  if (text.length > MAX_CHARS) return false
  const isFigure = /^(?:\p{L}+\.?[^\S\n])?[^\p{L}\d\n]*[\d\p{No}]/u.test(text)
  return isFigure || /\p{Sc}.*\d|\d.*\p{Sc}/u.test(text)
}

// A blank within a line, also one that doesn't break it.
const GAP = '[^\\S\\n]'
// Banks and word processors write a true minus or a dash.
const SIGN = '[+\\p{Pd}\u2212]'
const CURRENCY = '\\p{Sc}|[A-Z]{3}|[Рр]уб(?:л[ьяе]й?|\\.)?|р\\.?'
const AMOUNT = new RegExp(
  `^(${SIGN}?)${GAP}*((?:${CURRENCY})?${GAP}*)(${SIGN}?)${GAP}*` +
    `([\\d.,](?:[\\d.,]|${GAP}\\d)*)(${GAP}*(?:%|${CURRENCY})?)$`,
  'u',
)
// As accountants write what is owed. "(500)" can be a remark: a currency or cents tell.
const OWED = /^(\p{Sc}\s*|(?=.*\p{Sc}|.*[.,]\d\d\)$))\((.*)\)$/u
// As spreadsheets show what is very large or small. "12E5" is a code.
const POWER = new RegExp(`^(${SIGN}?)(\\d(?:[.,]\\d+)?)e([+-]\\d{1,3}|\\d\\d?)$`, 'iu')
// Dinars are counted in thousandths.
const IN_HUNDREDTHS = /^(?!BHD|JOD|KWD|LYD|OMR|TND)./
// With the country in front: "+48 601 234 567" is no amount.
const PHONE = /^\+\d(?:\s?\d){9,14}$/
// More than a number can hold.
const MAX_DIGITS = 15

function readNumber(text: string, locale: Locale): WrittenNumber | null {
  const [, first = '', before = '', second = '', digits = '', behind = ''] =
    AMOUNT.exec(text.replace(OWED, '-$1$2')) ?? []
  if (digits === '') return readPower(text)
  const units = [before, behind].map(unit => unit.trim())
  const isPercent = units[1] === '%'
  const currency = isPercent ? '' : currencyOf(units.join(''))
  const figure = currency !== null && readFigure(digits, locale, IN_HUNDREDTHS.test(currency))
  const isDouble = (first !== '' && second !== '') || (units[0] !== '' && units[1] !== '')
  if (!figure || isDouble || PHONE.test(text)) return null
  const sign = first + second
  const size = Number(figure.plain)
  return {
    kind: 'number',
    value: sign === '' || sign === '+' ? size : 0 - size,
    fraction: figure.plain.split('.')[1]?.length ?? 0,
    groupMark: figure.groupMark,
    openMark: figure.groupMark === '' ? (OPEN.exec(digits)?.[1] ?? '') : '',
    isPercent,
    hasPlus: sign === '+',
    currency,
    before,
    behind: isPercent ? '' : behind,
    isWhole: isWhole(figure.plain),
  }
}

function isWhole(plain: string): boolean {
  return !/^0\d/.test(plain) && plain.replace('.', '').replace(/^0+/, '').length <= MAX_DIGITS
}

function readPower(text: string): WrittenNumber | null {
  const [, sign, digits, power = ''] = POWER.exec(text) ?? []
  if (!digits) return null
  const size = Number(`${digits.replace(',', '.')}e${power}`)
  // "2E6" can still be the name of a room, which no spreadsheet should change.
  const isWhole = /^[+-]/.test(power)
  return {
    ...{ kind: 'number', value: sign && sign !== '+' ? -size : size, fraction: 0, isWhole },
    ...{ groupMark: '', openMark: '', isPercent: false, hasPlus: false },
    ...{ currency: '', before: '', behind: '' },
  }
}

const signs = new Map<string, string | null>()

// Three letters are a currency only if there is one of that name.
function currencyOf(unit: string): string | null {
  if (/^р/i.test(unit)) return '₽'
  if (!/^[A-Z]/.test(unit)) return unit
  if (!signs.has(unit)) signs.set(unit, signOf(unit))
  return signs.get(unit) ?? null
}

function signOf(currency: string): string | null {
  if (!Intl.supportedValuesOf('currency').includes(currency)) return null
  const parts = new Intl.NumberFormat('ru', { style: 'currency', currency }).formatToParts(0)
  return parts.find(({ type }) => type === 'currency')?.value ?? currency
}

const GROUPED = {
  blanks: /^[1-9]\d{0,2}(?:\s\d{3})+(?:[.,]\d+)?$/,
  commas: /^[1-9]\d{0,2}(?:,\d{3})+(?:\.\d+)?$/,
  points: /^[1-9]\d{0,2}(?:\.\d{3})+(?:,\d+)?$/,
}
const OPEN = /^[1-9]\d{0,2}([.,])\d{3}$/

interface Figure {
  // The digits as code writes them.
  plain: string
  groupMark: string
}

function readFigure(text: string, locale: Locale, isInHundredths: boolean): Figure | null {
  if (GROUPED.blanks.test(text)) {
    return { plain: text.replace(/\s/g, '').replace(',', '.'), groupMark: ' ' }
  }
  // Else in Russian only the point behind them tells that commas part the thousands.
  if (GROUPED.commas.test(text) && (isInHundredths || locale === 'en' || text.includes('.'))) {
    return { plain: text.replaceAll(',', ''), groupMark: ',' }
  }
  // "192.168.100.200"
  if (GROUPED.points.test(text) && (isInHundredths || text.includes(','))) {
    return { plain: text.replaceAll('.', '').replace(',', '.'), groupMark: '.' }
  }
  // "01.05" is a day or a code.
  const isPlain = /^(?:\d+|(?:0|[1-9]\d*)?[.,]\d+)$/.test(text)
  return isPlain ? { plain: text.replace(',', '.'), groupMark: '' } : null
}

const YEAR_LAST = /^(\d{1,2})([./-])(\d{1,2})\2(\d{4}|\d{2})$/
// "7758-11-4" names a substance, "2024.3.1" a version.
const YEAR_FIRST = /^(\d{4})([./-])(\d{2})\2(\d{2})$/
const DAY_FIRST = /^(\d{1,2})[ -](\p{L}{3,})\.?[ -](\d{4}|(?<=-)\d{2})$/u
const MONTH_FIRST = /^(\p{L}{3,})\.? (\d{1,2}),? (\d{4})$/u
// "15:00", "в 15:00:30", "at 3:00 PM"
const TIME =
  /(?:,? (?:(?:в|at) )?|(?<=\d)T)(\d{1,2}):(\d{2})(?::(\d{2})(?:\.\d+)?)?(?: ?([ap])\.?m\.?)?$/i

const WEEKDAY =
  /^(?:пн|вт|ср|чт|пт|сб|вс|понедельник|вторник|среда|четверг|пятница|суббота|воскресенье|(?:mon|tues?|wed(?:nes)?|thu(?:rs)?|fri|sat(?:ur)?|sun)(?:day)?)\.?,? /i

function readDay(text: string): WrittenDay | null {
  const line = text.replace(/[^\S\n]+/g, ' ')
  const [clock] = TIME.exec(line) ?? []
  const time = clock ? readTime(line) : null
  if (clock && time === null) return null
  // The year of Russian dates can have its own word.
  const bare = line
    .slice(0, line.length - (clock?.length ?? 0))
    .replace(WEEKDAY, '')
    .replace(/(?<=\d{4}) ?г\.?$/, '')
  const parts = readParts(bare)
  if (!parts) return null
  const day = dayOf(parts)
  // With points the day comes first everywhere.
  const isOpen = /^\d\d?[/-]\d/.test(bare)
  const other = isOpen ? dayOf({ ...parts, month: parts.day, day: parts.month }) : null
  if (day === null) return other === null ? null : { kind: 'day', day: other, time, first: 'month' }
  return { kind: 'day', day, time, first: isOpen ? (other === null ? 'day' : 'either') : '' }
}

function readTime(line: string): number | null {
  const [, hours, minutes, seconds = '0', half] = TIME.exec(line) ?? []
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours)
  const isTime = hour < 24 && Number(minutes) < 60 && Number(seconds) < 60
  return isTime ? (hour * 3600 + Number(minutes) * 60 + Number(seconds)) / 86_400 : null
}

interface DateParts {
  year: string
  month: number
  day: number
}

function readParts(text: string): DateParts | null {
  const [, year, , month, day] = YEAR_FIRST.exec(text) ?? []
  if (year) return { year, month: Number(month), day: Number(day) }
  const [, first, mark, second, last] = YEAR_LAST.exec(text) ?? []
  if (last) {
    // "1.2.10" numbers a heading, and "12-10-11" is a part of a telephone number.
    const isShort = last.length === 2
    if (isShort && (mark === '-' || (mark === '.' && text.length < 8))) return null
    return { year: last, month: Number(second), day: Number(first) }
  }
  const [, firstDay, name, ownYear] = DAY_FIRST.exec(text) ?? []
  if (name && ownYear) return { year: ownYear, month: monthOf(name), day: Number(firstDay) }
  const [, firstName, nextDay, lastYear] = MONTH_FIRST.exec(text) ?? []
  if (!firstName || !lastYear) return null
  return { year: lastYear, month: monthOf(firstName), day: Number(nextDay) }
}

const MONTHS = [
  'january январь января',
  'february февраль февраля',
  'march март марта',
  'april апрель апреля',
  'may май мая',
  'june июнь июня',
  'july июль июля',
  'august август августа',
  'september сентябрь сентября',
  'october октябрь октября',
  'november ноябрь ноября',
  'december декабрь декабря',
]

// Also cut short. None gives no day.
function monthOf(name: string): number {
  const start = name.toLowerCase()
  return MONTHS.findIndex(names => names.split(' ').some(each => each.startsWith(start))) + 1
}

const DAY_MS = 86_400_000

// As spreadsheets take it: the "45" of a birthday is long ago.
export function fullYear(year: string): number {
  const short = Number(year)
  return year.length === 4 ? short : short + (short < 30 ? 2000 : 1900)
}

function dayOf({ year, month, day }: DateParts): number | null {
  const date = new Date(Date.UTC(fullYear(year), month - 1, day))
  // The 31st of a short month, or the month 13.
  const isReal = date.getUTCMonth() === month - 1 && date.getUTCDate() === day
  return isReal ? date.getTime() / DAY_MS : null
}
