/*
 * Makes random page trees of parts and then random edits to them, as input for tests of merging.
 * page builds a tree for one of the listed kinds, and changes picks a list in a given tree, a part
 * in it and one way to alter it. Later edits are chosen on the tree that the earlier ones give,
 * through changed. One Writer keeps a counter for ids and a set of words already said, and both
 * building and changing draw on them. Choices come from the Random handed in, and the parts of a
 * page come from the same helpers that make new parts for an edit.
 */
import type { Random } from '../sync/random'
import { type Change, changed, isList, parentOf, TOP } from './changes'
import type { Kind, Part } from './page'

/**
 * The order matters: 'all of it' draws its blocks from this list without the last two entries, so
 * that it can't pick itself or 'text'. A new kind of block belongs before 'text'.
 */
export const PAGES = [
  'checklist',
  'bullets',
  'nested list',
  'paragraphs',
  'table',
  'shifts',
  'columns',
  'section',
  'callout',
  'pictures',
  'code',
  'text',
  'all of it',
] as const
export type PageKind = (typeof PAGES)[number]

// Writes random pages, and then changes them as people do.
export class Writer {
  /**
   * Goes up with each part made and follows the name in its id, so writer a gives a1, a2 and so
   * on. Two writers on one page need different names, or their ids clash.
   */
  private count = 0
  // In how many words most of its lines are said.
  private readonly length: number
  /**
   * Set anew by each call of changes. While true, nothing is added to, moved in or framed at the
   * top of the page, only inside the blocks it holds.
   */
  private isText = false
  /**
   * Holds words and column names alike, with those that changes was told are known. It only grows,
   * over the whole life of the writer.
   */
  private readonly used = new Set<string>()

  constructor(
    private readonly random: Random,
    private readonly name: string,
  ) {
    this.length = random.pick([1, 1, 2, 5])
  }

  page(kind: PageKind): Part[] {
    const { random } = this
    // A 'text' page gets no heading and no closing paragraph, so its code block is all there is.
    const isAlone = kind === 'text' || random.oneIn(2)
    const parts = this.blocks(kind)
    if (isAlone) return parts
    return [this.line('heading'), ...parts, this.line('paragraph')]
  }

  private blocks(kind: PageKind): Part[] {
    const { random } = this
    const lines = (of: Kind, least = 2) => this.some(of, least, 7)
    // The children are made before this call, so a frame has a higher number in its id than the
    // parts inside it.
    const frame = (of: Kind, parts: Part[]): Part => ({ ...this.part(of), parts })
    // In an empty one somebody will write on.
    const boxes = (items: Part[]) =>
      items.map(item => ({
        ...item,
        isDone: random.oneIn(4),
        ...(random.oneIn(12) && { text: '' }),
      }))
    // The three are functions and only the picked one is called. Built at once, the other two
    // would use up ids and words for nothing.
    const short = () =>
      random.pick([
        () => this.some('paragraph', 1, 4),
        () => [frame('checklist', boxes(this.some('item', 2, 5)))],
        () => [frame('bullets', this.some('item', 2, 5))],
      ])()
    switch (kind) {
      case 'paragraphs':
        return lines('paragraph', 3)
      case 'checklist':
        return [frame('checklist', boxes(lines('item', 3)))]
      case 'bullets':
        return [frame(random.pick(['bullets', 'bullets', 'numbers']), lines('item', 3))]
      case 'nested list': {
        const items = lines('item', 2)
        for (const item of items) if (random.oneIn(2)) item.parts = this.some('item', 1, 4)
        return [frame('bullets', items)]
      }
      case 'table':
        return [this.table()]
      case 'shifts':
        return [this.shifts()]
      case 'columns':
        return [frame('layout', [frame('column', short()), frame('column', short())])]
      case 'section':
        return [
          { ...this.line('section'), parts: lines('paragraph') },
          ...this.some('paragraph', 0, 2),
        ]
      case 'callout':
        return [
          random.oneIn(2) ? frame('callout', lines('paragraph')) : frame('quote', short()),
          ...this.some('paragraph', 0, 2),
        ]
      case 'pictures':
        return [this.picture(), ...this.some('paragraph', 0, 2), this.picture()]
      case 'code':
      case 'text':
        return [frame('code', this.some('line', 3, 12))]
      case 'all of it': {
        // The same kind may come twice. The paragraph put after each block keeps two lists of one
        // kind from standing side by side.
        const kinds = [random.pick(PAGES.slice(0, -2)), random.pick(PAGES.slice(0, -2))]
        return kinds.flatMap(each => [...this.blocks(each), this.line('paragraph')])
      }
    }
  }

  private part(kind: Kind): Part {
    this.count += 1
    return { id: `${this.name}${this.count}`, kind }
  }

  private some(kind: Kind, least: number, most: number): Part[] {
    // Both ends count: least 3 and most 7 give 3 + below(5), so 3 to 7 lines.
    const count = least + this.random.below(most - least + 1)
    const lines: Part[] = []
    while (lines.length < count) {
      // Now and then a line repeats the text of an earlier one but keeps its own id, so equal
      // lines stay different parts. The undefined keeps the choice from being empty at the first
      // line, and when picked it means a new line after all.
      const again = this.random.oneIn(25) ? this.random.pick([...lines, undefined]) : undefined
      const line = this.line(kind)
      lines.push(again ? { ...line, text: again.text ?? '' } : line)
    }
    return lines
  }

  private line(kind: Kind): Part {
    const text = kind === 'line' ? this.codeLine() : this.sentence()
    return { ...this.part(kind), text }
  }

  private table(): Part {
    const columns = Array.from({ length: 2 + this.random.below(3) }, () => this.fresh(NAMES))
    const rows = Array.from({ length: 2 + this.random.below(5) }, () => this.row(columns))
    // A new one, or one that has room for more.
    const empty = this.random.pick([0, 0, 0, 1, rows.length])
    for (const row of rows.slice(rows.length - empty)) {
      row.cells = Object.fromEntries(columns.map(name => [name, '']))
    }
    return { ...this.part('table'), columns, parts: rows }
  }

  private row(columns: readonly string[]): Part {
    const said = columns.map((name, at) => [name, at === 0 ? this.sentence() : this.cell()])
    return { ...this.part('row'), cells: Object.fromEntries(said) }
  }

  // Who does what, and when: most of it is to be filled in.
  private shifts(): Part {
    const { random } = this
    const columns = [HOURS, ...['Кто', 'Чай', 'Сад'].slice(0, 2 + random.below(2))]
    const people = Object.values(PEOPLE)
    // The hour is spread in last and overrides whatever name the draw put in that column. Rows
    // start at 12:00 and go up by one hour each.
    const rows = Array.from({ length: 2 + random.below(5) }, (_, at) => {
      const cells = columns.map(name => [name, random.oneIn(4) ? random.pick(people) : ''])
      return {
        ...this.part('row'),
        cells: { ...Object.fromEntries(cells), [HOURS]: `${at + 12}:00` },
      }
    })
    return { ...this.part('table'), columns, parts: rows }
  }

  private picture(): Part {
    const part = this.part('picture')
    const words = this.random.oneIn(2) ? this.sentence() : ''
    const file = Array.from({ length: 4 }, () => this.random.below(1e9).toString(36)).join('-')
    return { ...part, cells: { file, width: this.width(), words } }
  }

  private width(): string {
    return String(100 + this.random.below(900))
  }

  private cell(): string {
    const { random } = this
    // Of such ones a table has many.
    const count = () => random.pick(['1', '2', '100', 'да'])
    // Kept as functions, so that a word is marked as used only if the cell really gets it. Figures
    // stand twice in the choice below, which leaves one cell in five empty.
    const [figure, word] = [() => this.figure(), () => this.word()]
    return random.pick([() => '', count, figure, figure, word])()
  }

  private sentence(): string {
    const { length, random } = this
    // One sentence in six has three words whatever the writer's usual length, so even a writer of
    // single words makes some longer lines.
    const words = Array.from({ length: random.oneIn(6) ? 3 : length }, () => this.word())
    return (random.oneIn(8) ? [...words, this.figure()] : words).join(' ')
  }

  private codeLine(): string {
    const { random } = this
    const name = this.word()
    return random.pick([
      () => `  ${name} = ${random.below(100)}`,
      () => `let ${name} = ${this.word()}(${random.below(10)})`,
      () => `  return ${name}`,
      () => '}',
      () => '',
      () => `if (${name}) {`,
    ])()
  }

  private figure(): string {
    const { random } = this
    const below = (limit: number) => String(random.below(limit)).padStart(2, '0')
    return random.pick([
      () => `${1 + random.below(99)} ${below(10)}00`,
      () => `${1 + random.below(28)} ${random.pick(['марта', 'апреля', 'мая'])}`,
      () => `${1 + random.below(900)}`,
      () => `${random.below(5)}.${random.below(9)}л`,
      () => `${10 + random.below(13)}:${below(60)}`,
      () => `8 912 ${100 + random.below(900)} ${below(100)} ${below(100)}`,
      () => `https://a.de/2026/${below(12)}/${below(28)}abc`,
    ])()
  }

  private word(): string {
    return this.fresh(WORDS)
  }

  // Most words stand there once, as they do in a short page.
  private fresh(words: readonly string[]): string {
    const left = words.filter(word => !this.used.has(word))
    const word = this.random.pick(left.length > 0 ? left : words)
    this.used.add(word)
    return word
  }

  // One to three, each made to what the others have left.
  changes(page: readonly Part[], known: Iterable<string>, isText = false): Change[] {
    this.isText = isText
    for (const word of known) this.used.add(word)
    const changes: Change[] = []
    for (let more = 1 + this.random.below(3); more > 0; more--) {
      // The root is wrapped as a column under TOP, so the top level is chosen and changed like any
      // other list.
      const now: Part = { id: TOP, kind: 'column', parts: changed(page, changes) }
      const next = this.change(now)
      // Two lists of one kind become one where they meet.
      if (!hasListsBeside(changed(page, [...changes, ...next]))) changes.push(...next)
    }
    return changes
  }

  private change(page: Part): Change[] {
    const { random } = this
    const lists = holdersIn(page).filter(({ id }) => id !== TOP || !this.isText)
    // Rather where there is much than anywhere.
    const list = random.pick(lists.flatMap(each => (each.parts ?? []).map(() => each)))
    const parts = list.parts ?? []
    const part = random.pick(parts)
    const { id } = part
    // In a table of shifts seven edits in eight only fill in a cell, and the rest go on to the
    // general ways below.
    if (list.columns?.[0] === HOURS && !random.oneIn(8)) return this.fillIn(list.columns, part)
    // null stands for the place before the first part.
    const places = [null, ...parts.map(each => each.id)]
    // The kind for a new part when the chosen one has no text, taken from the first sibling with
    // text or cells. A column of frames only falls back to paragraphs.
    const kind = parts.find(each => each.text !== undefined || each.cells)?.kind ?? 'paragraph'
    const isFree = list.kind === 'column' || list.kind === 'quote'
    const isLine = part.text !== undefined && part.text !== ''
    const words = (part.text ?? '').split(' ')
    const fresh = () => {
      if (kind === 'row') return this.row(list.columns ?? [])
      return kind === 'picture' ? this.picture() : this.one(kind, part)
    }
    // Each way is a function, since making a part takes an id and words, and only the picked way
    // is run. A way may give no change. Deleting needs a second part so that the list isn't
    // emptied, and a replacement is added first because it is placed after the old part.
    const ways: (() => Change[])[] = [
      () => [{ kind: 'add', part: fresh(), to: list.id, after: random.pick(places) }],
      () => [{ kind: 'add', part: fresh(), to: list.id, after: places.at(-1) ?? null }],
      () => (parts.length > 1 ? [{ kind: 'delete', id }] : []),
      () => [{ kind: 'move', id, to: list.id, after: random.pick(places) }],
      // Another one instead.
      () => [
        { kind: 'add', part: fresh(), to: list.id, after: id },
        { kind: 'delete', id },
      ],
    ]
    // Pushing a way twice doubles its chance. A filled checklist item that is short and not the
    // first has five common ways, two ticks, two writes and a join, so a tick comes two times in
    // ten, or in eleven with a sort.
    if (list.kind === 'checklist') ways.push(...twice((): Change[] => [{ kind: 'tick', id }]))
    if (isLine && part.kind !== 'line') ways.push(...twice(() => [this.write(id, words)]))
    if (part.kind === 'line') ways.push(() => [this.write(id, words)])
    if (isLine && part.kind !== 'line' && part.kind !== 'section' && words.length > 3) {
      // Leaves at least one word on both sides: with five words the split is at 1 to 4.
      const at = 1 + random.below(words.length - 1)
      ways.push(() => [{ kind: 'split', id, at, rest: this.part('line').id }])
    }
    // The first part has none before it in its list to be joined with.
    if (isLine && part.kind !== 'line' && part.kind !== 'section' && part !== parts[0]) {
      ways.push(() => [{ kind: 'join', id }])
    }
    if (part.kind === 'item' && list.kind !== 'checklist') ways.push(() => this.indent(page, part))
    if (list.kind === 'checklist' || list.kind === 'bullets') {
      if (random.oneIn(3)) ways.push(() => [{ kind: 'sort', id: list.id }])
    }
    // Passes no words at all, since ''.split(' ') gives one empty word and would allow a position
    // past the start.
    if (part.text === '') ways.push(...twice(() => [this.write(id, [])]))
    if (part.kind === 'picture') ways.push(...twice(() => [this.changePicture(part)]))
    if (isFree && !this.isText) ways.push(() => this.reframe(parts, part))
    if (list.kind === 'table') ways.push(...twice(() => this.changeCells(list, part)))
    return random.pick(ways)()
  }

  // Each writes his own name, and now and then corrects an hour.
  private fillIn([hours, ...columns]: readonly string[], { cells = {}, id }: Part): Change[] {
    const { random } = this
    const write = (column: string, at: number, gone: number, come: string): Change => {
      return { kind: 'write', id, column, at, gone, come }
    }
    if (random.oneIn(5))
      return [write(hours!, 0, 1, `${10 + random.below(13)}:${random.pick([15, 30, 45])}`)]
    // The writer's name must be a key of PEOPLE, or there is no name to write.
    const name = PEOPLE[this.name]!
    const [column, other] = [random.pick(columns), random.pick(columns)]
    const words = (cells[column] ?? '').split(' ').filter(Boolean)
    const at = words.indexOf(name)
    // Goes after those already there: in a cell with one other name the place is 1 and nothing is
    // removed.
    if (at < 0) return [write(column, words.length, 0, name)]
    if (random.oneIn(2)) return [write(column, at + 1, 0, this.word())]
    // Rather there.
    return column === other ? [] : [write(column, at, 1, ''), write(other, 0, 0, name)]
  }

  private one(kind: Kind, like: Part): Part {
    let line = this.line(like.text === undefined ? kind : like.kind)
    // Else it could be the old one, said anew.
    while (isAlike(line.text ?? '', like.text ?? '')) line = this.line(line.kind)
    if (like.isDone !== undefined) line.isDone = false
    if (line.kind === 'section') line.parts = this.some('paragraph', 1, 2)
    return line
  }

  // A word more, or another one instead, of which most of the line is left.
  private write(id: string, words: readonly string[], column?: string): Change {
    const { random } = this
    const at = random.below(words.length + 1)
    const word = words[at] ?? ''
    const place = { kind: 'write', id, at, ...(column !== undefined && { column }) } as const
    // A longer word made of letters alone gets an ending: the whole word is replaced, so "Молоко"
    // goes and "Молокоы" comes.
    if (word.length > 4 && /^\p{L}+$/u.test(word) && random.oneIn(4)) {
      return { ...place, gone: 1, come: `${word}${random.pick(['и', 'ы', 'а'])}` }
    }
    // Only lines of more than three words lose or swap one, so at least three stay.
    if (words.length > 3 && word !== '' && random.oneIn(2)) {
      return { ...place, gone: 1, come: random.oneIn(4) ? '' : this.word() }
    }
    const isFigure = /^\d+$/.test(word)
    // A bare number is replaced by another, where a word would get a neighbour before it.
    if (isFigure) return { ...place, gone: 1, come: String(random.below(900)) }
    return { ...place, gone: 0, come: random.oneIn(5) ? this.figure() : this.word() }
  }

  /**
   * An item inside another item comes out and goes right after its former parent. Any other goes
   * under the one before it, behind the children already there. The first item has none before it
   * and stays. The part must be the very object in page, as indexOf compares by identity.
   */
  private indent(page: Part, part: Part): Change[] {
    const list = parentOf(part.id, page)
    const around = list && list.kind === 'item' ? parentOf(list.id, page) : null
    if (list && around) return [{ kind: 'move', id: part.id, to: around.id, after: list.id }]
    const before = list?.parts?.[list.parts.indexOf(part) - 1]
    if (!before) return []
    return [{ kind: 'move', id: part.id, to: before.id, after: before.parts?.at(-1)?.id ?? null }]
  }

  private changePicture({ cells, id }: Part): Change {
    const words = (cells?.words ?? '').split(' ').filter(Boolean)
    if (this.random.oneIn(2)) return this.write(id, words, 'words')
    // The width is a single word, so replacing one word at 0 replaces all of it.
    return { kind: 'write', id, column: 'width', at: 0, gone: 1, come: this.width() }
  }

  // Makes a heading or a list of lines, puts them into a frame, and the other way round.
  private reframe(siblings: readonly Part[], part: Part): Change[] {
    const { random } = this
    const { id, kind, parts = [] } = part
    const at = siblings.indexOf(part)
    // Looks at the neighbours just before the part and just after the count parts that will be
    // framed, as a new list must not touch one of its own kind.
    const isBeside = (list: Kind, count = 1) =>
      [siblings[at - 1], siblings[at + count]].some(each => each?.kind === list)
    // Lists with nested items are neither unframed nor made into checklists. Even an empty parts
    // array on an item counts as nested.
    const isFlat = parts.every(item => !item.parts)
    if (isList(part)) {
      const into = random.pick<Kind>(
        isFlat ? ['bullets', 'numbers', 'checklist'] : ['bullets', 'numbers'],
      )
      if (isFlat && random.oneIn(3)) return [{ kind: 'unframe', id }]
      return into === kind || isBeside(into) ? [] : [{ kind: 'turn', id, into }]
    }
    if (kind === 'callout' || kind === 'quote') return [{ kind: 'unframe', id }]
    if (kind === 'heading') return [{ kind: 'turn', id, into: 'paragraph' }]
    if (kind !== 'paragraph') return []
    if (random.oneIn(3)) return [{ kind: 'turn', id, into: 'heading' }]
    const lines = siblings.slice(at)
    const end = lines.findIndex(each => each.kind !== 'paragraph')
    // Takes a run of paragraphs from this one on. With three paragraphs and then a table, end is 3
    // and count is 1 to 3; end is -1 when paragraphs go on to the last sibling.
    const count = 1 + random.below(end < 0 ? lines.length : end)
    const frame = random.pick<Kind>([
      'callout',
      'quote',
      'section',
      'bullets',
      'numbers',
      'checklist',
    ])
    if (isBeside(frame, count)) return []
    // Only a section has a line of its own. For the other frames this is false, and spreading
    // false adds nothing.
    const title = frame === 'section' && { text: this.sentence() }
    return [{ kind: 'frame', id, count, frame: { ...this.part(frame), ...title } }]
  }

  private changeCells({ columns = [], id, parts = [] }: Part, row: Part): Change[] {
    const { random } = this
    const name = random.pick(columns)
    const after = random.pick([null, ...columns])
    const words = (row.cells?.[name] ?? '').split(' ').filter(Boolean)
    // Else another one in its place is the same.
    const isFilled = parts.some(({ cells }) => cells?.[name])
    const write = (): Change[] => {
      // The first column is edited word by word like a sentence. The others have, half the time,
      // their whole content replaced by one figure, with gone at 0 when the cell is empty.
      const isOther = name !== columns[0] && random.oneIn(2)
      if (!isOther) return [this.write(row.id, words, name)]
      const place = { kind: 'write', id: row.id, column: name, at: 0 } as const
      return [{ ...place, gone: words.length, come: this.figure() }]
    }
    // Writing takes three chances in seven. A column is deleted only if there are more than two,
    // so two are left.
    return random.pick<() => Change[]>([
      write,
      write,
      write,
      () => [{ kind: 'sort', id, column: name }],
      () => [{ kind: 'add column', id, name: this.fresh(NAMES), after }],
      () => (columns.length > 2 && isFilled ? [{ kind: 'delete column', id, name }] : []),
      () => [{ kind: 'move column', id, name, after }],
    ])()
  }
}

/**
 * Compares each part with the next one only, at every depth, so two bullet lists with a paragraph
 * between them are fine.
 */
function hasListsBeside(parts: readonly Part[]): boolean {
  return parts.some(
    (part, at) =>
      (isList(part) && parts[at + 1]?.kind === part.kind) || hasListsBeside(part.parts ?? []),
  )
}

/**
 * True if any word of one begins with the same two letters or digits as a word of the other,
 * whatever the case: "Молоко" and "Морковь" are alike, "Сыr" and "Сахар" are not. Empty text has
 * no beginnings and is like nothing, since a Set made from null is empty.
 */
function isAlike(one: string, other: string): boolean {
  const beginnings = (text: string) =>
    text.toLowerCase().match(/(?<![\p{L}\p{N}])[\p{L}\p{N}]{1,2}/gu)
  const known = new Set(beginnings(one))
  return (beginnings(other) ?? []).some(beginning => known.has(beginning))
}

function twice<Way>(way: Way): [Way, Way] {
  return [way, way]
}

/**
 * Gives the part and all below it that have at least one child, so a part can be picked from each.
 * A layout is left out itself, but its columns are in.
 */
function holdersIn(part: Part): Part[] {
  const inside = (part.parts ?? []).flatMap(holdersIn)
  // Columns stay as many as they are.
  return part.parts && part.parts.length > 0 && part.kind !== 'layout' ? [part, ...inside] : inside
}

/**
 * A table counts as one of shifts when its first column has this name, so moving another column to
 * the front makes it an ordinary table.
 */
const HOURS = 'Время'
const PEOPLE: Readonly<Record<string, string>> = { a: 'Анна', b: 'Борис', c: 'Вера', o: 'Глеб' }

/**
 * Split at spaces, so an entry can't hold one. That fits the edits, which count places in words.
 */
const WORDS =
  'Молоко Хлеб Яйца Сыр Рис Лук Чай Мука Соль Масло Творог Кефир Сметана Гречка Сахар Кофе Огурцы Помидоры Яблоки Груши Бананы Морковь Свёкла Капуста Картофель Чеснок Укроп Петрушка Перец Тыква позвонить маме забрать посылку оплатить счёт записаться врачу чинить кран вымыть окна отвезти машину купить билеты написать отчёт проверить почту полить цветы собрать чемодан взвесить пиццу найти ключи вернуть книгу библиотеку встретить брата вокзале сшить шторы покрасить забор накормить кошку выгулять собаку убрать гараж вызвать мастера поменять лампу разобрать шкаф выбросить коробки отдать пальто химчистку скачать фильм зарядить телефон обновить паспорт спросить соседа погладить рубашку приготовить ужин испечь пирог почистить ковёр договориться встрече сестрой завтра вечером утром субботу понедельник'.split(
    ' ',
  )
const NAMES =
  'Название Сумма Дата Кто Где Сколько Заметка Цена Срок Статус Город Номер Вес Размер Цвет'.split(
    ' ',
  )
