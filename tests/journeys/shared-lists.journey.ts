/*
 * Plays two people who edit one page at once, with every choice drawn from a seed. Each hand keeps
 * a map of the lines it put there and what became of them, and that map is the model. The starting
 * page is built from both hands' words. Then both act in the same place round after round, each
 * touching only its own lines, sometimes over a disturbed connection. At the end the two maps
 * together are compared with the page that the program has stored.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, expect, type Page, test } from '@playwright/test'
import { entriesOf } from '../merging/entries'
import { htmlOf, readPage } from '../merging/page'
import { type Program, startProgram } from '../program'
import { Random } from '../sync/random'
import { remove } from '../window'
import { leaveWelcome } from './app'
import { makeTrouble, takeConnection } from './troubled-connection'

// Two windows show one page, and each changes a few things in the same lists, table and section while
// the other does. In the end each line stands there once, as whoever changed it last left it.
//   npm run typing -- 17       repeats a run
//   npm run typing -- 1-100    a hundred of them
const [firstSeed = 1, lastSeed = firstSeed] = (process.env.TYPING_SEEDS ?? '3')
  .split('-')
  .map(Number)

/**
 * A hand uses up at most one word a round. It gets 30 and gives 9 to the starting page, so 21 are
 * left, and 12 rounds can't empty its store. More than 21 rounds could.
 */
const ROUNDS = 12
/**
 * No word stands here twice, and none is in AROUND. Lines are found and compared by their text
 * alone, so a double would make two lines look like one.
 */
const WORDS =
  'Молоко Хлеб Яйца Сыр Рис Лук Чай Мука Соль Масло Творог Кефир Сметана Гречка Сахар Кофе Огурцы Помидоры Яблоки Груши Бананы Морковь Свёкла Капуста Картофель Чеснок Укроп Петрушка Перец Тыква Фасоль Горох Изюм Орехи Мёд Вишня Слива Малина Щавель Редис Дыня Арбуз Виноград Хурма Инжир Финики Курага Имбирь Корица Ваниль Тмин Базилик Руккола Шпинат Авокадо Манго Лайм Кунжут Булгур Киноа'.split(
    ' ',
  )

// What nobody changes, and lines left empty.
const AROUND = ['План', 'Что', 'Сколько', 'конец', '']

/**
 * A line that is 'gone' stays in its hand's map under this mark, and both the choice of a line and
 * the final comparison pass over it. 'ticked' occurs only in the checklist.
 */
type State = 'there' | 'ticked' | 'gone'
const PLACES = ['checklist', 'section', 'table'] as const
type PlaceName = (typeof PLACES)[number]

interface Line {
  place: PlaceName
  state: State
}

interface Hand {
  page: Page
  random: Random
  // Still to be written.
  words: string[]
  // Those that only this hand changes. Between them stand the other's.
  lines: Map<string, Line>
}

/**
 * Each selector finds just the elements that hold a word: for the table the first cell of each
 * row, without the row of headings. The child combinators keep nested tables out.
 */
const LINES = {
  checklist: '.ProseMirror .note-checklist li',
  section: '.ProseMirror .note-section-body p',
  table: '.ProseMirror .tableWrapper > table > tbody > tr:not(:first-child) > td:first-child',
} satisfies Record<PlaceName, string>

/**
 * addLine stands twice among five entries, so that it is drawn more often than the others and the
 * lists tend to grow. tick ignores the place it is given and works in the checklist.
 */
const ways: ((hand: Hand, place: PlaceName) => Promise<unknown>)[] = [
  addLine,
  addLine,
  deleteLine,
  writeOn,
  tick,
]

// Behind any line, also one of the other hand. In a table as its last row.
async function addLine({ lines, page, random, words }: Hand, place: PlaceName): Promise<void> {
  // A locator is looked up anew at each use. If the chosen line is gone by the time of the click,
  // last still matches. If both are there, first() takes the earlier one on the page, which is the
  // chosen one.
  const known = page.locator(LINES[place])
  const isTable = place === 'table'
  const last = known.last()
  // The other hand can have deleted one meanwhile.
  const row = isTable
    ? last
    : known
        .nth(random.below(await known.count()))
        .or(last)
        .first()
  // An empty selection means that the caret stands in a fresh, empty line. Otherwise the whole way
  // is gone again from the click on, since typing now would overwrite the other hand's word.
  do {
    await row.click()
    await page.keyboard.press('End')
    // The table has two columns: the first Tab leads from the word to the amount, the second out
    // of the last row into a new one.
    for (const key of isTable ? ['Tab', 'Tab'] : ['Enter']) await page.keyboard.press(key)
    // In a busy window a row of the other hand comes below meanwhile: its word is selected now.
  } while (await page.evaluate(() => getSelection()?.toString()))
  const word = words.pop() ?? ''
  await page.keyboard.type(word)
  lines.set(word, { place, state: 'there' })
}

async function deleteLine(hand: Hand, place: PlaceName): Promise<void> {
  const word = ownLine(hand, place)
  // Rows of the table are not deleted. Without a line of its own in this place, the hand sits the
  // round out.
  if (!word || place === 'table') return
  await enterLine(hand, place, word)
  // Shift+Home selects the word, the first Backspace deletes it, and the second takes away the
  // line that is now empty.
  for (const key of ['Shift+Home', 'Backspace', 'Backspace']) {
    await hand.page.keyboard.press(key)
  }
  await expect(lineOf(hand, place, word)).toHaveCount(0, { timeout: 5000 })
  hand.lines.set(word, { place, state: 'gone' })
}

async function writeOn(hand: Hand, place: PlaceName): Promise<void> {
  const word = ownLine(hand, place)
  if (!word) return
  const { lines, page, words } = hand
  await enterLine(hand, place, word)
  const more = ` ${words.pop()}`
  await page.keyboard.type(more)
  const line = lines.get(word) ?? { place, state: 'there' }
  // The text is the key, so a longer line needs a new one: 'Сыр' becomes gone and 'Сыр Рис' takes
  // over its entry. A ticked line thereby stays ticked.
  lines.set(word, { place, state: 'gone' })
  lines.set(word + more, line)
}

// In a busy window the lines can move under the mouse: so one looks where one is.
async function enterLine(hand: Hand, place: PlaceName, word: string): Promise<void> {
  const { page } = hand
  // Click, End and check are repeated together: if the line moved before the click landed, the
  // caret is in another line, and the keys that follow would change that one.
  await expect(async () => {
    await lineOf(hand, place, word).click()
    await page.keyboard.press('End')
    const line = await page.evaluate(() => getSelection()?.anchorNode?.textContent)
    expect(line?.trim()).toBe(word)
  }).toPass({ timeout: 60_000 })
}

async function tick(hand: Hand): Promise<void> {
  const word = ownLine(hand, 'checklist')
  if (!word) return
  await lineOf(hand, 'checklist', word).locator('input').click()
  const isTicked = hand.lines.get(word)?.state === 'ticked'
  hand.lines.set(word, { place: 'checklist', state: isTicked ? 'there' : 'ticked' })
}

/**
 * Looks only into the hand's own map, so that two hands don't change the same line and the
 * expected end doesn't depend on who was faster.
 */
function ownLine({ lines, random }: Hand, place: PlaceName): string | undefined {
  const own = [...lines].filter(([, line]) => line.place === place && line.state !== 'gone')
  return own.length > 0 ? random.pick(own)[0] : undefined
}

/**
 * The pattern spans the whole line: 'Сыр' doesn't find 'Сыр Рис'. Words consist of letters and
 * spaces, so nothing in them needs escaping.
 */
function lineOf({ page }: Hand, place: PlaceName, word: string) {
  return page.locator(LINES[place]).filter({ hasText: new RegExp(`^\\s*${word}\\s*$`) })
}

for (let seed = firstSeed; seed <= lastSeed; seed++) {
  test(`two windows leave each line of a page once, in run ${seed}`, async () => {
    const home = mkdtempSync(join(tmpdir(), 'zelkora-lists-'))
    const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
    const program = await startProgram(home)
    try {
      await changeLists(
        program,
        () => browser.newPage({ viewport: { width: 1280, height: 1100 } }),
        seed,
      )
    } finally {
      // This also runs when the test fails. The folder goes last, once the program that works in
      // it has been ended.
      await browser.close()
      await program.kill()
      await remove(home)
    }
  })
}

async function changeLists(program: Program, open: () => Promise<Page>, seed: number) {
  const random = new Random(seed)
  const words = [...WORDS].sort(() => random.below(3) - 1)
  const first = await open()
  await program.show(first)
  await leaveWelcome(first)
  // Each hand draws from its own Random. They work at the same time, and with a shared one the
  // draws would fall to them by timing, so that a seed would not repeat its choices. splice takes
  // the words out, so no word goes to both.
  const hands = [first, await open()].map(
    (page): Hand => ({
      page,
      random: new Random(random.below(1e9)),
      words: words.splice(0, 30),
      lines: new Map(),
    }),
  )
  const id = (await program.invoke('items:list'))[0]?.id ?? ''
  // pageFor also enters the starting lines into the hands' maps, so it has to run once and before
  // the first round.
  await program.invoke('items:update', { id, body: pageFor(hands) })
  await program.show(hands[1]?.page as Page)
  for (const { page } of hands) {
    // Both windows must show the six starting items before their connections are taken over.
    await expect(page.locator(LINES.checklist)).toHaveCount(6)
    page.setDefaultTimeout(15_000)
    await takeConnection(page)
  }
  for (let round = 0; round < ROUNDS; round++) {
    if (random.oneIn(2)) {
      const trouble = random.pick(['answer late', 'stall'] as const)
      await makeTrouble(random.pick(hands).page, trouble, 1500)
    }
    const place = random.pick(PLACES)
    // Both work in the same place, each in its own way, and the next round waits for both.
    await Promise.all(hands.map(hand => random.pick(ways)(hand, place)))
  }
  // Entries read like 'Сыр: ticked'. Both sides are sorted, so the order on the page doesn't
  // count, but a line that is missing or stands there twice does.
  const wanted = hands.flatMap(({ lines }) =>
    [...lines].flatMap(([word, { state }]) => (state === 'gone' ? [] : [`${word}: ${state}`])),
  )
  const stored = async () => linesIn((await program.invoke('items:get', { id }))?.body ?? '')
  await expect.poll(stored).toEqual(wanted.sort())
}

// Those of the two hands in turn.
function pageFor(hands: readonly Hand[]): string {
  const linesFor = (place: PlaceName) =>
    Array.from({ length: 6 }, (_, at) => {
      const { lines, words } = hands[at % 2] as Hand
      const word = words.pop() ?? ''
      lines.set(word, { place, state: 'there' })
      return word
    })
  const items = linesFor('checklist').map(text => ({
    id: '',
    kind: 'item' as const,
    text,
    isDone: false,
  }))
  const lines = linesFor('section').map(text => ({ id: '', kind: 'paragraph' as const, text }))
  const columns = ['Что', 'Сколько']
  const rows = linesFor('table').map(text => ({
    id: '',
    kind: 'row' as const,
    cells: { Что: text, Сколько: '1' },
  }))
  return htmlOf([
    { id: '', kind: 'checklist', parts: items },
    { id: '', kind: 'section', text: 'План', parts: lines },
    { id: '', kind: 'table', columns, parts: rows },
    { id: '', kind: 'paragraph', text: 'конец' },
  ])
}

function linesIn(body: string): string[] {
  return entriesOf(readPage(body) ?? [])
    .flatMap(({ isDone, texts }) => {
      // The first text of an entry is its word; for a table row that is the first column, so the
      // amount is left out. Entries without a tick count as 'there'.
      const text = Object.values(texts)[0] ?? ''
      return AROUND.includes(text) ? [] : [`${text}: ${isDone ? 'ticked' : 'there'}`]
    })
    .sort()
}
