/*
 * Lets two pages change the same stored lists at once and checks that neither loses what the other
 * did. The seeded tests draw a way for both pages in each round, carry the two out together and
 * note in one shared map what must be stored afterwards. When the rounds are over, that map is
 * compared with what the backend returns, asked again until both agree. Names carry the letter of
 * the page that made them, so the two don't write the same fact. The tests after these play out
 * single encounters with fixed steps, such as a column removed while a task is typed for it.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Locator, Page } from '@playwright/test'
import { Random } from '../sync/random'
import { ProgramWindow, remove } from '../window'
import { expect, leaveWelcome, test } from './app'
import { makeCuttable } from './connection'
import { openSecondWindow } from './second-window'
import { makeTrouble, takeConnection } from './troubled-connection'

/**
 * Types for the functions handed to `page.evaluate`. Those run in the browser and can't reach the
 * constants here, so what they need is passed as an argument.
 */
declare const window: Window & {
  api: import('../../bridge/page-bridge').PageBridge
  // Set by `makeCuttable`.
  connection: { cut(): void; mend(): void; sendByAnother(channel: string, payload: object): void }
}

// Two windows of one store, or of two that exchange, change the same lists at the same time, each
// without knowing what the other one does. In the end all stands there that either of them has done.
//   npm run typing -- 17       repeats a run
//   npm run typing -- 1-100    a hundred of them
const [firstSeed = 1, lastSeed = firstSeed] = (process.env.TYPING_SEEDS ?? '10')
  .split('-')
  .map(Number)

/**
 * Also sets how much `fillStore` prepares. A hand goes one way in a round, so `time` stays below
 * ROUNDS and entries and cards numbered from 0 to ROUNDS - 1 are enough.
 */
const ROUNDS = process.env.TYPING_SEEDS ? 20 : 10
/**
 * Both windows work on the checklist and the labels of this one card.
 */
const TRIP = 'Поездка'
const ROW = 3
// The store has room for ten columns and ten levels.
const MOST_ADDED = 3

// Whatever is said of a thing last must hold.
type Facts = Map<string, string>

/**
 * One side of a run. Both hands hold the same `facts`, while `random` and `times` are their own.
 */
interface Hand {
  page: Page
  // Begins the names of what belongs to this window alone.
  name: string
  /**
   * Drawn from while the other hand is at work. With a common generator the timing would decide
   * who gets which number, and a seed wouldn't repeat its run.
   */
  random: Random
  facts: Facts
  // How often each way was gone.
  times: Map<string, number>
}

/**
 * The key is what gets drawn and what the test step is called. `time` counts from 0 how often this
 * hand was given that way before. A way first acts on the page and then sets its facts, whose keys
 * must be spelled as in `storedFacts`.
 */
const ways: Record<string, (hand: Hand, time: number) => Promise<unknown>> = {
  'adds to the checklist': async ({ page, name, facts }, time) => {
    const list = await openPart(page, TRIP, 'Чеклист')
    await list.getByRole('textbox', { name: 'Добавить пункт' }).fill(`${name} ${time}`)
    await page.keyboard.press('Enter')
    facts.set(`entry ${name} ${time}`, 'open')
  },
  'ticks in the checklist': async ({ page, name, facts }, time) => {
    const list = await openPart(page, TRIP, 'Чеклист')
    await list.getByRole('checkbox', { name: `${name} вещь ${time}`, exact: true }).click()
    facts.set(`entry ${name} вещь ${time}`, 'done')
  },
  'writes in the checklist': async ({ page, name, facts }, time) => {
    // The entry has no fixed name: it is found by its whole present text, which is one ' и ещё'
    // longer after each time. At time 2 the field must read 'а текст и ещё и ещё'.
    const list = await openPart(page, TRIP, 'Чеклист')
    const words = (count: number) => ' и ещё'.repeat(count)
    const field = list.getByRole('textbox', { name: `${name} текст${words(time)}`, exact: true })
    await field.press('Control+End')
    // The pauses between the keys leave room for a change of the other window to arrive in the
    // middle of the typing.
    await page.keyboard.type(words(1), { delay: 40 })
    // The former text must leave the facts. It is no longer stored, so it would be read back as
    // 'gone' while the map still said 'open'.
    facts.delete(`entry ${name} текст${words(time)}`)
    facts.set(`entry ${name} текст${words(time + 1)}`, 'open')
  },
  'takes out of the checklist': async ({ page, name, facts }, time) => {
    // Ticking goes up from 0 and taking out comes down from the end, so they don't meet: with ten
    // rounds, three ticks use 0 to 2 and seven removals 9 to 3, and more than ten of both together
    // can't be drawn.
    const list = await openPart(page, TRIP, 'Чеклист')
    // Those that are ticked stand before.
    const entry = `${name} вещь ${ROUNDS - 1 - time}`
    // Its keys are for who came to the box by keys.
    await list.getByRole('textbox', { name: entry, exact: true }).press('Shift+Tab')
    await page.keyboard.press('Delete')
    // `factsIn` answers 'gone' for a key it doesn't find, so this demands that the entry is
    // absent.
    facts.set(`entry ${entry}`, 'gone')
  },
  'gives a label': async ({ page, name, facts }, time) => {
    const labels = await openPart(page, TRIP, 'Метки')
    await labels.getByRole('textbox').fill(`${name} метка ${time}`)
    await page.keyboard.press('Enter')
    facts.set(`label ${name} метка ${time}`, 'given')
  },
  'drags a card': async hand => {
    const card = cardOf(hand.page, ownCard(hand))
    const columns = hand.page.locator('.kanban-droppable')
    // Counted at this moment, so columns that either window has added can be drawn too.
    const column = columns.nth(hand.random.below(await columns.count()))
    await drag(card, column, 30)
    // The nearest drop zone around the card. The fact is taken from where the card has landed and
    // not from the column that was drawn, as columns can change under the drag.
    const place = card.locator('xpath=ancestor::*[@data-drop-zone][1]')
    const status = await place.getAttribute('data-drop-zone')
    hand.facts.set(`card ${await titleOf(card)}`, status ?? '')
  },
  'puts cards in another order': async ({ page, name, random, facts }) => {
    const [one, other] = [random.below(ROW), random.below(ROW)]
    // Equal draws leave the cards alone, but the order is noted all the same.
    if (one !== other) {
      await drag(cardOf(page, `${name} ряд ${one}`), cardOf(page, `${name} ряд ${other}`), 4)
    }
    // Titles come in the order of the page. A fact then reads like 'а ряд 1,а ряд 0,а ряд 2', the
    // same form that `storedFacts` builds from the ranks.
    const titles = await page.locator('.card-title').allTextContents()
    facts.set(`row ${name}`, titles.filter(title => title.startsWith(`${name} ряд`)).join())
  },
  'finishes a card': async ({ page, name, facts }, time) => {
    await pressOn(cardOf(page, `${name} конец ${time}`), 0)
    facts.set(`card ${name} конец ${time}`, 'done')
  },
  'adds a column': async ({ page, name, facts }, time) => {
    // Beyond the limit nothing is done and no fact is set. Two windows with three columns each add
    // six, which makes nine with the three that the board starts with.
    if (time >= MOST_ADDED) return
    await page.getByRole('button', { name: 'Колонки', exact: true }).click()
    await page.getByRole('button', { name: 'Добавить колонку' }).click()
    // The keyboard writes to whatever has the focus, so the new field must have it before the
    // typing begins.
    await expect(page.getByRole('textbox', { name: 'Название колонки' })).toBeFocused()
    await page.keyboard.type(`${name} колонка ${time}`)
    await page.keyboard.press('Enter')
    facts.set(`column ${name} колонка ${time}`, 'there')
  },
  'renames a column': async ({ page, name, facts, times }, time) => {
    // Only a column that this hand has added can be renamed. After two additions, times 0 and 1 go
    // through and time 2 returns. A turn that returns is counted too, so its number doesn't come
    // again.
    if (time >= Math.min(times.get('adds a column') ?? 0, MOST_ADDED)) return
    const label = `${name} колонка ${time}`
    await page.getByRole('button', { name: 'Колонки', exact: true }).click()
    await page.getByRole('dialog').getByText(label, { exact: true }).dblclick()
    await page.keyboard.press('Control+a')
    await page.keyboard.type(`${name} столбец ${time}`)
    await page.keyboard.press('Enter')
    // Two facts, so that a rename which leaves the old column beside the new one fails as well.
    facts.set(`column ${label}`, 'gone')
    facts.set(`column ${name} столбец ${time}`, 'there')
  },
  'adds a priority': async ({ page, name, facts }, time) => {
    if (time >= MOST_ADDED) return
    await openSettings(page, 'Канбан')
    const add = page.getByRole('button', { name: 'Добавить уровень' })
    // The button for adding may be out of sight until its section is opened, so the section is
    // pressed only in that case.
    if (!(await add.isVisible())) await page.getByRole('button', { name: 'Приоритеты' }).click()
    await add.click()
    const level = page.getByRole('group', { name: /^Уровень/ }).last()
    await level.getByRole('textbox', { name: 'Название' }).fill(`${name} важно ${time}`)
    facts.set(`priority ${name} важно ${time}`, 'there')
  },
  'tells the assistant something': async ({ page, name, facts }, time) => {
    await openSettings(page, 'Ассистент')
    const field = page.getByRole('textbox', { name: 'Персона' })
    // One key for all times: the later line replaces the earlier one, since it contains all the
    // numbers written so far.
    facts.set(`persona ${name}`, await writeOwnLine(field, name, time))
  },
  'says what the project is for': async ({ page, name, facts }, time) => {
    await page.getByRole('treeitem', { name: 'Новый проект' }).click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Свойства' }).click()
    const field = page.getByRole('textbox', { name: 'Цель' })
    facts.set(`goal ${name}`, await writeOwnLine(field, name, time))
    await page.getByRole('button', { name: 'Сохранить' }).click()
    // Waits until the dialog has closed by saving. Otherwise the Escape in `goWay` could reach it
    // first.
    await expect(field).toBeHidden()
  },
}

for (let seed = firstSeed; seed <= lastSeed; seed++) {
  test(`two windows take nothing from each other, in run ${seed}`, async ({ app }) => {
    await leaveWelcome(app.page)
    // Comes before the second window opens, so both begin with the same lists.
    await app.page.evaluate(fillStore, { trip: TRIP, rounds: ROUNDS, row: ROW })
    const second = await openSecondWindow(app.home)
    const facts = await goWays([app.page, second.page], Object.keys(ways), seed)
    // Asking one page is enough, as both have the same store. It is asked repeatedly because held
    // back texts may still be on their way when the last round ends.
    await expect.poll(() => factsIn(app.page, facts)).toEqual(Object.fromEntries(facts))
    await second.browser.close()
  })

  test(`two computers take nothing from each other, in run ${seed}`, async ({ app }) => {
    // One folder is the other program's home, the other is where the two exchange.
    const [shared, home] = ['shared', 'other'].map(name =>
      mkdtempSync(join(tmpdir(), `zelkora-${name}-`)),
    ) as [string, string]
    const other = new ProgramWindow(home)
    try {
      await Promise.all([leaveWelcome(app.page), other.start()])
      await leaveWelcome(other.page)
      await app.page.evaluate(fillStore, { trip: TRIP, rounds: ROUNDS, row: ROW })
      const storage = { backendType: 'folder', folderPath: shared } as const
      // The first computer founds the exchange and runs it once before the other one tries to
      // join.
      await app.page.evaluate(async storage => {
        await window.api.invoke('sync:founder', { ...storage, cloudKey: true })
        await window.api.invoke('sync:run')
      }, storage)
      const join = async () => {
        const joined = await other.page.evaluate(
          storage => window.api.invoke('sync:join-open', storage),
          storage,
        )
        return joined.lastError
      }
      // Joining is tried anew until it reports no error.
      await expect.poll(join).toBeNull()
      // It still has a page of its own.
      await other.page.getByRole('button', { name: 'Доска', exact: true }).first().click()
      await other.page.getByRole('button', { name: 'Все проекты' }).click()
      const pages = [app.page, other.page]
      // `ofOneComputer` is declared further down. That works because this runs with the test, when
      // the whole module has been loaded.
      const names = Object.keys(ways).filter(name => !ofOneComputer.includes(name))
      const facts = await goWays(pages, names, seed)
      // One pass may not do: what the second page sends in its turn comes after the first has
      // already run. Each poll therefore lets both exchange again before it reads.
      const found = async () => {
        for (const page of pages) await page.evaluate(() => window.api.invoke('sync:run'))
        return Promise.all(pages.map(page => factsIn(page, facts)))
      }
      const wanted = Object.fromEntries(facts)
      await expect.poll(found).toEqual([wanted, wanted])
    } finally {
      // The program must have ended before its folders are removed, since it could still write to
      // them.
      await other.kill()
      for (const folder of [home, shared]) await remove(folder)
    }
  })
}

// One of them isn't exchanged, and of the other both texts are kept apart.
const ofOneComputer = ['tells the assistant something', 'says what the project is for']

/**
 * Expects a filled store and pages past the welcome. Returns the one map that all hands have
 * written to, complete once the last round is over.
 */
async function goWays(pages: Page[], names: string[], seed: number): Promise<Facts> {
  const facts: Facts = new Map()
  const random = new Random(seed)
  const hands = pages.map((page, number): Hand => {
    // The seed of each hand comes from the seed of the run, so one number fixes the draws of both
    // hands, the troubles and the ways.
    const own = new Random(random.below(1e9))
    // The letters must be the ones that `fillStore` uses, or the hands won't find their cards and
    // entries.
    return { page, name: 'аб'[number] ?? '', random: own, facts, times: new Map() }
  })
  for (const { page } of hands) {
    await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
    await expect(cardOf(page, TRIP)).toBeVisible()
    // Has to be done before the first round: without it `makeTrouble` finds nothing to call and
    // does nothing.
    await takeConnection(page)
  }
  for (let round = 0; round < ROUNDS; round++) {
    // What one does, or hears of the other, comes late.
    if (random.oneIn(2)) {
      const trouble = random.pick(['answer late', 'stall'] as const)
      // Runs out by itself after a second and a half, and the hands don't wait for it. It may
      // reach into the next round, where a new trouble on the same page replaces it.
      await makeTrouble(random.pick(hands).page, trouble, 1500)
    }
    // Drawn for all hands before any of them starts, so the draws keep their order.
    const chosen = hands.map(() => random.pick(names))
    // The hands act together, and the next round waits for both.
    await test.step(chosen.join(', '), () =>
      Promise.all(hands.map((hand, number) => goWay(hand, chosen[number] ?? ''))),
    )
  }
  return facts
}

/**
 * Looks just at the keys of `facts`, so whatever else is stored doesn't count. A key that isn't
 * stored becomes 'gone', which makes the result directly comparable with the map.
 */
async function factsIn(page: Page, facts: Facts): Promise<Record<string, string>> {
  const all = new Map(await page.evaluate(storedFacts))
  return Object.fromEntries([...facts.keys()].map(key => [key, all.get(key) ?? 'gone']))
}

async function goWay(hand: Hand, name: string): Promise<void> {
  // Counted before the way is gone, and also when it returns without doing anything.
  const time = hand.times.get(name) ?? 0
  hand.times.set(name, time + 1)
  await ways[name]?.(hand, time)
  // Out of whatever is open.
  const open = hand.page.locator('[role=dialog], [data-floating-popover]')
  // One Escape may not close everything, so it is pressed until nothing is open, with a pause for
  // the closing to show. What stayed open could cover what the next way needs.
  while ((await open.count()) > 0) {
    await hand.page.keyboard.press('Escape')
    await hand.page.waitForTimeout(100)
  }
}

/**
 * The exact match matters with twenty rounds: 'а конец 1' would otherwise find 'а конец 10' too.
 */
function cardOf(page: Page, title: string): Locator {
  return page.locator('.kanban-card', { has: page.getByText(title, { exact: true }) })
}

const titleOf = (card: Locator) => card.locator('.card-title').textContent()

/**
 * Four cards, 0 to 3, as many as `fillStore` makes for each letter.
 */
const ownCard = ({ name, random }: Hand) => `${name} дело ${random.below(4)}`

// Of those that a card offers while the pointer is over it.
async function openPart(page: Page, title: string, name: 'Чеклист' | 'Метки'): Promise<Locator> {
  // Buttons are counted from 0, so labels are behind the third button of the card and the
  // checklist behind the fifth.
  await pressOn(cardOf(page, title), name === 'Метки' ? 2 : 4)
  return page.locator('[data-floating-popover]')
}

// Its buttons are there while the pointer is, and the other window can move it away from under that.
async function pressOn(card: Locator, button: number): Promise<void> {
  // Hovers and clicks again until the click succeeds. The short limit on the click ends a try
  // whose button has vanished, so that the pointer is brought back soon.
  await expect(async () => {
    await card.hover()
    await card.locator('.card-actions').getByRole('button').nth(button).click({ timeout: 2000 })
  }).toPass()
}

async function openSettings(page: Page, tab: string): Promise<void> {
  await page.keyboard.press('Control+Comma')
  await page.getByRole('dialog').getByRole('button', { name: tab, exact: true }).click()
  await expect(page.getByRole('heading', { name: tab, exact: true })).toBeVisible()
}

// The other window's line stands as this one knows it. In one step: what that one writes between the
// reading and the writing would be taken back.
async function writeOwnLine(field: Locator, name: string, time: number): Promise<string> {
  // Touches only the line that begins with the own letter, as the dot stops at the line's end. For
  // 'а' at time 1, 'а: 0' above 'б: 0' becomes 'а: 0 1' and the other line stays.
  await field.evaluate(
    (element: HTMLTextAreaElement, [name, time]) => {
      const text = element.value.replace(new RegExp(`^${name}.*`, 'm'), line => `${line} ${time}`)
      // The whole text is selected and replaced by an insertion, which raises input events as
      // typing does. Setting `value` alone would raise none.
      element.select()
      document.execCommand('insertText', false, text)
    },
    [name, time] as const,
  )
  // The line as it must stand after this time: for 'а' at time 2 it is 'а: 0 1 2'. This holds
  // because the ways that write such lines skip no time.
  return `${name}:${Array.from({ length: time + 1 }, (_, number) => ` ${number}`).join('')}`
}

/**
 * `below` is how far under the target's upper edge the card is let go: 30 pixels for a column, 4
 * for another card.
 */
async function drag(card: Locator, target: Locator, below: number): Promise<void> {
  // The mouse works with places in the visible page, so scrolling has to come before the
  // measuring.
  await card.scrollIntoViewIfNeeded()
  const [from, to] = [await card.boundingBox(), await target.boundingBox()]
  if (!from || !to) throw new Error('A card is not shown')
  const { mouse } = card.page()
  await mouse.move(from.x + 20, from.y + 5)
  await mouse.down()
  await mouse.move(from.x + 30, from.y + 5)
  await mouse.move(to.x + 40, to.y + below, { steps: 3 })
  await mouse.up()
}

// In the browser.
async function fillStore(wanted: { trip: string; rounds: number; row: number }): Promise<void> {
  // Cards and entries must suit the ways: four to drag and a row to order for each letter, and one
  // card to finish and one entry to tick or take out for each round.
  const { trip, rounds, row } = wanted
  const { invoke } = window.api
  const [project] = await invoke('projects:list')
  const project_id = project?.id ?? ''
  const names = ['а', 'б']
  const numbers = Array.from({ length: rounds }, (_, number) => number)
  const task = (title: string, status = 'todo') =>
    invoke('items:create', { type: 'task', title, status, project_id })
  const { id } = await task(trip)
  // With ten rounds this gives eleven texts for each letter, so 22 entries from 'entry-0' to
  // 'entry-21'.
  const texts = names.flatMap(name => [
    `${name} текст`,
    ...numbers.map(number => `${name} вещь ${number}`),
  ])
  const checklist = texts.map((text, number) => ({ id: `entry-${number}`, text, done: false }))
  await invoke('items:update', { id, checklist })
  for (const name of names) {
    for (let number = 0; number < 4; number++) await task(`${name} дело ${number}`)
    for (const number of numbers) await task(`${name} конец ${number}`)
    for (let number = 0; number < row; number++) await task(`${name} ряд ${number}`, 'in_progress')
  }
  // A line for each letter, which `writeOwnLine` later finds by its beginning.
  const text = 'а:\n\nб:'
  await invoke('assistant:save-persona', { text })
  await invoke('projects:update', { id: project_id, goal: text })
}

/**
 * Turns all that is stored into pairs of key and value. Where a key comes twice, the later pair
 * wins once `factsIn` makes a map of them.
 */
async function storedFacts(): Promise<[string, string][]> {
  const { invoke } = window.api
  const [items, [project], settings, { persona }] = await Promise.all([
    invoke('items:list'),
    invoke('projects:list'),
    invoke('settings:get'),
    invoke('assistant:get-config'),
  ])
  // Columns of all spaces together. Without stored sets there are none, and a column that was
  // expected then counts as gone.
  const columns = Object.values(settings.kanbanBySpace ?? {}).flatMap(set => set.columns)
  const facts: [string, string][] = [
    ...items.map(({ title, status }) => [`card ${title}`, status] as [string, string]),
    ...columns.map(({ label }) => [`column ${label}`, 'there'] as [string, string]),
    ...(settings.priorities?.levels ?? []).map(
      ({ label }) => [`priority ${label}`, 'there'] as [string, string],
    ),
    ...persona.value.split('\n').map(line => [`persona ${line[0]}`, line] as [string, string]),
    ...(project?.goal ?? '').split('\n').map(line => [`goal ${line[0]}`, line] as [string, string]),
  ]
  // Ranks are compared as strings. A card without one counts as the empty string and comes before
  // those that have one.
  const inOrder = items.toSorted((a, b) => ((a.board_rank ?? '') < (b.board_rank ?? '') ? -1 : 1))
  for (const name of ['а', 'б']) {
    const row = inOrder.map(({ title }) => title).filter(title => title.startsWith(`${name} ряд`))
    facts.push([`row ${name}`, row.join()])
  }
  for (const { checklist = [], labels = [] } of items) {
    for (const { text, done } of checklist) facts.push([`entry ${text}`, done ? 'done' : 'open'])
    for (const { name } of labels) facts.push([`label ${name}`, 'given'])
  }
  return facts
}

test('columns and levels of another window are there at once, and what stood in a removed column can be dragged', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  const saveColumns = (...names: string[]) =>
    page.evaluate(async names => {
      // Label and id are the same, so a column can be found by one word both as a region and as a
      // drop zone.
      const columns = names.map(id => ({ id, label: id, color: '#64748b' }))
      const [project] = await window.api.invoke('projects:list')
      await window.api.invoke('settings:save', { kanbanBySpace: { __default__: { columns } } })
      return project?.id ?? ''
    }, names)
  const project_id = await saveColumns('Раз', 'Два')
  await expect(page.getByRole('region', { name: 'Два' })).toBeVisible()
  await saveColumns('Раз', 'Три')
  await expect(page.getByRole('region', { name: 'Три' })).toBeVisible()

  // A window that doesn't know yet that the column is gone.
  const task = {
    ...{ title: 'Смета', status: 'Два', priority: 'high', project_id },
    type: 'task',
  } as const
  // Its status names a column that was just replaced. The drag below works only if the board still
  // shows such a card somewhere.
  await page.evaluate(task => window.api.invoke('items:create', task), task)
  await drag(cardOf(page, 'Смета'), page.locator('[data-drop-zone="Три"]'), 30)
  await expect(page.getByRole('region', { name: 'Три' })).toContainText('Смета')
  const stored = () => page.evaluate(() => window.api.invoke('items:list'))
  // The board may show the move before it is stored, so the store is asked too.
  await expect.poll(async () => (await stored())[0]?.status).toBe('Три')

  await expect(cardOf(page, 'Смета')).toContainText('Высокий приоритет')
  // Takes away the level 'high' that the card still has. The card must then stop showing its
  // label.
  await page.evaluate(async () => {
    const levels = [{ id: 'low', label: 'Низкий', color: '#64748b' }]
    await window.api.invoke('settings:save', { priorities: { levels } })
  })
  await expect(cardOf(page, 'Смета')).not.toContainText('Высокий приоритет')
})

test('a reminder goes when another window has done its task, and others stay', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    await invoke('settings:save', { notifications: { enabled: true, leadMinutes: 0 } })
    const [project] = await invoke('projects:list')
    // Due in half a second with no lead time. The wait of 600 milliseconds further down passes
    // that moment before the window is told to look.
    const scheduled_at = new Date(Date.now() + 500).toISOString()
    const fields = { type: 'task', project_id: project?.id ?? '', scheduled_at } as const
    for (const title of ['Таблетки', 'Капли']) await invoke('items:create', { ...fields, title })
    await new Promise(resolve => setTimeout(resolve, 600))
    // As if the user comes back: the program itself looks once a minute.
    window.dispatchEvent(new Event('focus'))
  })
  const reminders = page.getByRole('status').getByText(/ · Новый проект$/)
  await expect(reminders).toHaveCount(2)
  const other = await openSecondWindow(app.home)
  await other.page.evaluate(async () => {
    const items = await window.api.invoke('items:list')
    await window.api.invoke('items:complete', {
      id: items.find(({ title }) => title === 'Таблетки')?.id ?? '',
    })
  })
  // The list names one text, so this checks both that the finished task's reminder is gone and
  // that the other one is still there.
  await expect(reminders).toHaveText(['Капли · Новый проект'])
  await other.browser.close()
})

test('of two columns that two windows drag at the same time each stands where it was put', async ({
  app,
}) => {
  await leaveWelcome(app.page)
  const { page: second, browser } = await openSecondWindow(app.home)
  const pages = [app.page, second]
  for (const page of pages) {
    await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  }
  const dragColumn = async (
    page: Page,
    name: string,
    other: string,
    besideOf: 'left' | 'right',
  ) => {
    const header = (label: string) => page.getByRole('region', { name: label }).locator('header')
    const [from, to] = [await header(name).boundingBox(), await header(other).boundingBox()]
    if (!from || !to) throw new Error('A column is not shown')
    await page.mouse.move(from.x + from.width / 2, from.y + 10)
    await page.mouse.down()
    await page.mouse.move(from.x + from.width / 2 + 10, from.y + 12)
    // Ten pixels inside the chosen edge of the other header: on one 300 wide, that is 10 for the
    // left side and 290 for the right.
    const side = besideOf === 'left' ? 10 : to.width - 10
    await page.mouse.move(to.x + side, to.y + 12, { steps: 5 })
    await page.mouse.up()
  }
  const shown = (page: Page) =>
    page.locator('.kanban-column').evaluateAll(all => all.map(each => each.ariaLabel))
  await takeConnection(second)
  // For five seconds the texts this page sends are held back; then they go out in the order they
  // were made.
  await makeTrouble(second, 'stall', 5000)
  await dragColumn(app.page, 'Бэклог', 'В работе', 'right')
  await expect.poll(() => shown(app.page)).toEqual(['В работе', 'Бэклог', 'Сделано'])
  // It has not heard of that.
  await dragColumn(second, 'Сделано', 'В работе', 'left')
  // From 'Бэклог, В работе, Сделано' the first window moved 'Бэклог' behind 'В работе', the second
  // 'Сделано' before it. Had the second stored the order it knew, 'Бэклог' would be back in front.
  for (const page of pages) {
    await expect.poll(() => shown(page)).toEqual(['Сделано', 'В работе', 'Бэклог'])
  }
  await browser.close()
})

test('a task that is typed for a column goes on in the first one when another window removes that', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await page.getByRole('region', { name: 'В работе' }).getByText('+ Задача').click()
  await page.keyboard.type('Позвонить ')
  await page.evaluate(async () => {
    const columns = ['todo', 'done'].map(id => ({ id, label: id, color: '#64748b' }))
    await window.api.invoke('settings:save', { kanbanBySpace: { __default__: { columns } } })
  })
  // The second half of the title must be typed after the column has gone, so its going is awaited
  // here.
  await expect(page.locator('.kanban-column')).toHaveCount(2)
  // Nothing is clicked in between: the field must have kept both its focus and the words typed so
  // far.
  await page.keyboard.type('маме')
  await page.keyboard.press('Enter')
  await expect(page.locator('[data-drop-zone="todo"]')).toContainText('Позвонить маме')
})

test('what is dragged and ticked while the connection is cut is stored beside what others did', async ({
  app,
}) => {
  const { page } = app
  await makeCuttable(page)
  await leaveWelcome(page)
  const titles = ['Смета', 'Паспорт', 'Билеты']
  const ids = await page.evaluate(async titles => {
    const [project] = await window.api.invoke('projects:list')
    const project_id = project?.id ?? ''
    const checklist = [{ id: 'a', text: 'Срок', done: false }]
    const tasks = titles.map(title =>
      window.api.invoke('items:create', { type: 'task', title, project_id, checklist }),
    )
    // The ids come in the order of the titles, so `ids[1]` below is 'Паспорт'.
    return (await Promise.all(tasks)).map(task => task.id)
  }, titles)
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  const inColumn = (id: string) => page.locator(`[data-drop-zone="${id}"]`)
  await expect(inColumn('todo')).toContainText('Билеты')

  await page.evaluate(() => window.connection.cut())
  await page.evaluate(id => window.connection.sendByAnother('items:complete', { id }), ids[1] ?? '')
  await drag(cardOf(page, 'Смета'), inColumn('in_progress'), 30)
  await cardOf(page, 'Билеты').getByRole('checkbox', { name: 'Срок' }).click()
  // Longer than it takes to notice that nobody answers.
  await page.waitForTimeout(3000)
  await expect(inColumn('in_progress')).toContainText('Смета')
  // That the window can't read anew is said elsewhere, and true.
  const refusal = page.locator('[data-toast-band]').getByText(/Zelkora (завершена|не отвечает)/)
  // Passes as soon as no refusal is shown, so it proves something only after the wait above.
  await expect(refusal).toHaveCount(0)

  // What can't wait says so.
  const card = cardOf(page, 'Паспорт')
  await card.hover()
  await card.getByRole('button', { name: 'Отметить выполненной' }).click()
  await expect(refusal).toBeVisible()

  await page.evaluate(() => window.connection.mend())
  const stored = () =>
    page.evaluate(async () => {
      // The connection takes a moment to come back.
      const items = await window.api.invoke('items:list').catch(() => [])
      return items.map(({ title, status, checklist }) => [title, status, checklist?.[0]?.done])
    })
  // One row for each kind of change: the card dragged during the cut, the one finished by another,
  // and the entry ticked during the cut. The order of the rows doesn't matter.
  await expect.poll(stored).toEqual(
    expect.arrayContaining([
      ['Смета', 'in_progress', false],
      ['Паспорт', 'done', false],
      ['Билеты', 'todo', true],
    ]),
  )
  await expect(inColumn('in_progress')).toContainText('Смета')
  await expect(inColumn('done')).toContainText('Паспорт')
})

test('a column that comes while the user is asked about another one keeps its cards', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  const makeTask = (title: string, status: string) =>
    page.evaluate(
      async ([title, status]) => {
        const [project] = await window.api.invoke('projects:list')
        const task = { type: 'task', title, status, project_id: project?.id ?? '' } as const
        await window.api.invoke('items:create', task)
      },
      [title, status] as const,
    )
  await makeTask('Смета', 'in_progress')
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await page.getByRole('button', { name: 'Колонки', exact: true }).click()
  const columns = page.getByRole('dialog')
  // Counted from 0, so this is the second column, 'В работе', where the one card lies.
  await columns.getByRole('button', { name: 'Действия колонки' }).nth(1).click()
  await page.getByRole('button', { name: 'Удалить…', exact: true }).click()
  const question = page.getByRole('dialog', { name: 'Переместить карточки?' })
  await expect(question).toContainText('1')

  // As another window does.
  await page.evaluate(async () => {
    const column = (id: string, label: string) => ({ id, label, color: '#64748b' })
    // Keeps the column in question under its id but with a new label, and lets further ones follow
    // it.
    const sets = (...more: ReturnType<typeof column>[]) => ({
      __default__: {
        columns: [column('todo', 'Бэклог'), column('in_progress', 'Делаем'), ...more],
      },
    })
    await window.api.invoke('settings:save', {
      kanbanBySpace: sets(column('review', 'Ревью'), column('done', 'Сделано')),
    })
  })
  await makeTask('Договор', 'review')
  await makeTask('Письмо', 'in_progress')
  // The user has agreed to move one card, but by now there are two. Nothing may be moved yet: the
  // question has to come again with the new number.
  await question.getByRole('button', { name: 'Переместить' }).click()
  // It is more than he agreed to.
  await expect(question).toContainText('2')
  await question.getByRole('button', { name: 'Переместить' }).click()
  await page.keyboard.press('Escape')
  const cards = (column: string) =>
    page.getByRole('region', { name: column }).locator('.card-title').allTextContents()
  // The card of the new column must stay, while both cards of the removed one go to the first
  // column.
  await expect.poll(() => cards('Ревью')).toEqual(['Договор'])
  await expect.poll(() => cards('Бэклог')).toEqual(['Смета', 'Письмо'])
  // Of the four columns saved above, the three others remain.
  await expect(page.locator('.kanban-column')).toHaveCount(3)
})
