// Word counts the numbers of lists and headings when it shows them: they stand nowhere in the file.
// The library that reads it knows lists, but neither their numbers nor where one ends. So each line
// of a list gets a style that leads to its own list, and any other number becomes text.

// Cells and text boxes have lists of their own. Of two forms of a drawing the first isn't read.
const PARTS =
  /<w:p(?: [^>]*?)?(?:\/>|>(?:\s*<w:pPr>([\s\S]*?)(?:<w:pPrChange[\s\S]*?<\/w:pPrChange>)?<\/w:pPr>)?)|<(\/?)(w:tbl|w:tc|w:txbxContent|mc:Choice)(?: [^>]*)?>/g

// Of a list, as the file defines it.
interface Level {
  start: number
  format: string
  text: string
  isLegal: boolean
  // It begins anew behind each line of a level before this one.
  restart: number
}

interface Levels {
  id: string | undefined
  levels: Level[]
  // Those of this list alone.
  starts: Map<number, string | undefined>
}

interface Place {
  list: string
  level: number
  isHeading: boolean
}

interface Line {
  level: number
  isOrdered: boolean
  letters: string | null
  number: number
  isInList: boolean
  label: string
}

// The XML of a document as it is to be read, and the style map for that.
export function withNumbers(
  document: string,
  numbering: string,
  styles: string,
): { xml: string; styleMap: string[] } {
  const numbers = new Numbers(numbering, styles)
  const lists = new Lists()
  const labels: string[] = []
  let isJoined = false
  let unread = 0
  const xml = document.replace(PARTS, (part, properties = '', slash?: string, name?: string) => {
    if (name === 'mc:Choice') unread += slash ? -1 : 1
    else if (unread === 0 && name) {
      lists.pass(name, slash === '')
      // A deleted row takes its paragraphs with it.
      isJoined = false
    }
    if (unread > 0 || name) return part
    // A paragraph whose end is deleted is a part of the one behind it, whose number stands before both.
    if (/<w:del[ />]/.test(properties)) {
      if (isJoined) return part
      isJoined = true
      labels.push('')
      return part + JOINT
    }
    const wasJoined = isJoined
    isJoined = false
    const line = numbers.next(properties)
    const style = line && lists.take(line)
    if (!style) lists.end()
    if (style) return withStyle(part, style)
    const label = line?.label ? `<w:r><w:t xml:space="preserve">${line.label} </w:t></w:r>` : ''
    if (!wasJoined) return part + label
    labels[labels.length - 1] = label
    return part
  })
  return { xml: xml.replaceAll(JOINT, () => labels.shift() ?? ''), styleMap: lists.styleMap }
}

const JOINT = '<w:joint/>'

function withStyle(part: string, id: string): string {
  const style = `<w:pStyle w:val="${id}"/>`
  // The first one counts.
  if (part.includes('<w:pPr>')) return part.replace('<w:pPr>', `<w:pPr>${style}`)
  return part.endsWith('/>') ? part : `${part}<w:pPr>${style}</w:pPr>`
}

class Numbers {
  private readonly styles: Map<string, string>
  private readonly lists: Map<string, string>
  private readonly definitions: Map<string, string>
  private readonly levels = new Map<string, Levels>()
  // What each definition has counted so far, a number for each level. Several lists can share it.
  private readonly counts = new Map<string | undefined, (number | undefined)[]>()
  private readonly begun = new Set<string>()

  constructor(numbering: string, styles: string) {
    this.styles = elementsOf(styles, 'style', 'styleId')
    this.lists = elementsOf(numbering, 'num', 'numId')
    this.definitions = elementsOf(numbering, 'abstractNum', 'abstractNumId')
  }

  // Null: the line has no number and no mark.
  next(properties: string): Line | null {
    const own = this.placeOf(properties)
    const place = own && this.levelsOf(own.list)
    const level = own && place?.levels[own.level]
    if (!level) return null
    const counts = this.count(own, place, level)
    const numberOf = (at: number) => {
      const { format, start } = place.levels[at] ?? level
      return written(counts[at] ?? start, level.isLegal ? 'decimal' : format)
    }
    const label = level.text.replace(/%(\d)/g, (_, digit) => numberOf(Number(digit) - 1)).trim()
    const isBullet = level.format === 'bullet'
    const number = numberOf(own.level)
    return {
      level: own.level,
      isOrdered: !isBullet,
      letters: isBullet ? null : lettersOf(level),
      number: counts[own.level] ?? level.start,
      // "Статья 7.", "3.2." and "(1)" are more than a list can say, and the text may name them.
      isInList:
        !own.isHeading &&
        (isBullet || (isCounted(level) && [number, `${number}.`, `${number})`].includes(label))),
      label: isBullet ? '' : label,
    }
  }

  private placeOf(properties: string): Place | null {
    let { list, level } = numberingIn(properties)
    let isHeading = false
    const seen = new Set<string>()
    for (let id = settingOf(properties, 'pStyle'); id && !seen.has(id); ) {
      seen.add(id)
      const style = this.styles.get(id) ?? ''
      const given = numberingIn(style)
      isHeading ||= /^heading \d/i.test(settingOf(style, 'name') ?? '')
      list ??= given.list
      level ??= given.level
      id = settingOf(style, 'basedOn')
    }
    return list && list !== '0' ? { list, level: Number(level ?? 0), isHeading } : null
  }

  private levelsOf(list: string, seen = new Set<string>()): Levels | undefined {
    if (this.levels.has(list) || seen.has(list)) return this.levels.get(list)
    const own = this.lists.get(list) ?? ''
    const id = settingOf(own, 'abstractNumId')
    const definition = this.definitions.get(id ?? '') ?? ''
    const style = this.styles.get(settingOf(definition, 'numStyleLink') ?? '')
    const linked = style ? this.levelsOf(numberingIn(style).list ?? '', seen.add(list)) : undefined
    const levels = linked ? [...linked.levels] : []
    for (const [at, xml] of elementsOf(definition + own, 'lvl', 'ilvl')) {
      levels[Number(at)] = {
        start: Number(settingOf(xml, 'start') ?? 1),
        format: settingOf(xml, 'numFmt') ?? 'decimal',
        text: settingOf(xml, 'lvlText') ?? '',
        isLegal: xml.includes('<w:isLgl'),
        restart: Number(settingOf(xml, 'lvlRestart') ?? at),
      }
    }
    const starts = [...elementsOf(own, 'lvlOverride', 'ilvl')].map(
      ([at, xml]) => [Number(at), settingOf(xml, 'startOverride')] as const,
    )
    const found = { id: linked?.id ?? id, levels, starts: new Map(starts) }
    this.levels.set(list, found)
    return found
  }

  private count(
    { list, level }: Place,
    { id, levels, starts }: Levels,
    { start }: Level,
  ): (number | undefined)[] {
    const counts = this.counts.get(id) ?? []
    const first = this.begun.has(`${list}/${level}`) ? undefined : starts.get(level)
    this.begun.add(`${list}/${level}`)
    for (let at = 0; at < level; at++) counts[at] ??= levels[at]?.start ?? 1
    const last = counts[level]
    counts[level] = Number(first ?? (last === undefined ? start : last + 1))
    levels.forEach(({ restart }, at) => {
      if (at > level && level < restart) counts[at] = undefined
    })
    this.counts.set(id, counts)
    return counts
  }
}

interface OpenList extends Pick<Line, 'isOrdered' | 'letters' | 'level'> {
  // The number of its last line.
  last: number
  path: string
  style: string
}

class Lists {
  readonly styleMap: string[] = []
  // Those that a line can go on with, from the outermost on, and those around its cell.
  private open: OpenList[] = []
  private readonly around: OpenList[][] = []

  pass(name: string, isBegin: boolean): void {
    if (name === 'w:tbl') this.end()
    else if (isBegin) {
      this.around.push(this.open)
      this.open = []
    } else this.open = this.around.pop() ?? []
  }

  end(): void {
    this.open = []
  }

  // The style that puts the line into its list. Null: it is in none.
  take(line: Line): string | null {
    const { isInList, isOrdered, letters, level, number } = line
    if (!isInList) return null
    const open = this.open.filter(list => list.level <= level)
    const same = open.at(-1)
    const goesOn =
      same?.level === level &&
      same.isOrdered === isOrdered &&
      same.letters === letters &&
      (!isOrdered || same.last + 1 === number)
    if (!goesOn && same?.level === level) open.pop()
    const list = goesOn ? same : this.begin(open, line)
    if (!goesOn) open.push(list)
    list.last = number
    this.open = open
    return list.style
  }

  private begin(outer: readonly OpenList[], { isOrdered, letters, level, number }: Line): OpenList {
    const id = this.styleMap.length
    const start = isOrdered && number !== 1 ? `[start='${number}']` : ''
    const kind = letters ? `[data-letters='${letters}']` : ''
    const path = `${isOrdered ? 'ol' : 'ul'}[${LIST_MARK}='${id}']${start}${kind}`
    const style = `zelkora-list-${id}`
    const paths = [...outer.map(list => list.path), path]
    this.styleMap.push(`p.${style} => ${paths.join(' > li > ')} > li:fresh`)
    return { isOrdered, letters, level, path, style, last: number }
  }
}

// Without it lists side by side would become one.
const LIST_MARK = 'data-list'

export function withoutListMarks(html: string): string {
  return html.replace(/(?<=<[ou]l) data-list="\d+"/g, '')
}

// By the attribute that names them. The first of a name counts, but of levels the last.
export function elementsOf(xml: string, name: string, key: string): Map<string, string> {
  const found = new Map<string, string>()
  const pattern = new RegExp(`<w:${name} ([^>]*)>([\\s\\S]*?)</w:${name}>`, 'g')
  for (const [, attributes = '', content = ''] of xml.matchAll(pattern)) {
    const id = new RegExp(`w:${key}="([^"]*)"`).exec(attributes)?.[1]
    if (id !== undefined && (name === 'lvl' || !found.has(id))) found.set(id, content)
  }
  return found
}

export function settingOf(xml: string, name: string): string | undefined {
  return new RegExp(`<w:${name} [^>]*w:val="([^"]*)"`).exec(xml)?.[1]
}

function numberingIn(xml: string): { list: string | undefined; level: string | undefined } {
  const [, numbering = ''] = /<w:numPr>([\s\S]*?)<\/w:numPr>/.exec(xml) ?? []
  return { list: settingOf(numbering, 'numId'), level: settingOf(numbering, 'ilvl') }
}

// As the lists of a page name what they count by.
const LIST_LETTERS: Readonly<Record<string, string>> = {
  ...{ lowerLetter: 'a', upperLetter: 'A', lowerRoman: 'i', upperRoman: 'I' },
  ...{ russianLower: 'а', russianUpper: 'А' },
}

function isCounted({ format }: Level): boolean {
  return format === 'decimal' || format in LIST_LETTERS
}

// Null: by numbers. Russian letters have their bracket anyway.
function lettersOf({ format, text }: Level): string | null {
  const letters = LIST_LETTERS[format] ?? null
  return text.endsWith(')') && !format.startsWith('russian') ? `${letters ?? 1})` : letters
}

const LETTERS: Readonly<Record<string, string>> = {
  lowerLetter: 'abcdefghijklmnopqrstuvwxyz',
  russianLower: 'абвгдежзиклмнопрстуфхцчшщэюя',
}

function written(number: number, format: string): string {
  if (/^upper|Upper$/.test(format)) {
    const lower = format.replace('upper', 'lower').replace('Upper', 'Lower')
    return written(number, lower).toUpperCase()
  }
  const letters = LETTERS[format]
  if (letters && number > 0) {
    const times = Math.ceil(number / letters.length)
    return letters.charAt((number - 1) % letters.length).repeat(times)
  }
  if (format === 'lowerRoman') return roman(number)
  if (format === 'none') return ''
  return format === 'decimalZero' ? String(number).padStart(2, '0') : String(number)
}

const ROMAN = Object.entries({
  ...{ m: 1000, cm: 900, d: 500, cd: 400, c: 100, xc: 90 },
  ...{ l: 50, xl: 40, x: 10, ix: 9, v: 5, iv: 4, i: 1 },
})

function roman(number: number): string {
  let rest = number
  return ROMAN.map(([letters, value]) => {
    const times = Math.floor(rest / value)
    rest %= value
    return letters.repeat(times)
  }).join('')
}
