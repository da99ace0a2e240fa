/*
 * Drags cards about a board at random and compares three views of it: what the page shows, what it
 * promises while a drag hovers, and what the store holds. The cards are created through the
 * bridge, some are made old in the database while the app is stopped, and a filter hides others.
 * Each drop is held against the promise read just before it, if there was one. Now and then, and
 * after the last drop, the stored order is compared as well, including that of the hidden cards.
 */
import { join } from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// The ids of each column, from top to bottom.
type Board = Record<string, string[]>

const DROPS = 50
const CARDS = 24
// By the filter, or because they were done long ago.
const HIDDEN = 9

test('after each of fifty drags, window and store show the cards where their place opened', async ({
  app,
}) => {
  test.slow()
  await leaveWelcome(app.page)
  await app.page.evaluate(async count => {
    const { invoke } = window.api
    const { id: other } = await invoke('projects:create', { name: 'Второй' })
    const [project] = await invoke('projects:list')
    for (let number = 0; number < count; number++) {
      await invoke('items:create', {
        type: 'task',
        title: `Дело ${number}`,
        project_id: number % 2 ? other : (project?.id ?? ''),
        status: ['todo', 'in_progress', 'done'][number % 3] ?? '',
        priority: number % 4 === 0 ? 'low' : 'medium',
      })
    }
  }, CARDS)
  // The database file is changed directly, so the app is stopped before and started again after.
  await app.kill()
  finishLongAgo(join(app.home, 'zelkora.db'))
  await app.start()
  const { page } = app
  const { mouse } = page
  // What was open last comes to the front first.
  await expect(page.getByRole('textbox', { name: 'Текст заметки' })).toBeVisible()
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await page.getByText('Все проекты').first().click()
  await page.getByRole('button', { name: 'Фильтр' }).click()
  await page.getByLabel('Средний').check()
  await page.keyboard.press('Escape')

  const shown = () => page.evaluate(shownBoard)
  const stored = () => page.evaluate(storedBoard)
  await expect.poll(async () => Object.values(await shown()).flat().length).toBe(CARDS - HIDDEN)
  // Taken once, before the first drop. Moving the cards that are shown must never change the
  // columns or the order of these.
  const hidden = without(await stored(), await shown())

  // The fixed seed gives the same run of numbers each time the test starts.
  const random = randomFrom(11)
  const pick = (entries: readonly string[]) => entries[random(entries.length)] ?? ''
  const card = (id: string) => page.locator(`[data-drag-id="${id}"]`)
  for (let drops = 1; drops <= DROPS; drops++) {
    const before = await shown()
    const cards = Object.values(before).flat()
    const id = pick(cards)
    // About one drag in five takes several cards. The same card may be picked twice, and the set
    // then drops the repeat, so it is one to three.
    const dragged = random(5) === 0 ? [...new Set([id, pick(cards), pick(cards)])] : [id]
    if (dragged.length > 1) {
      // A drop beside the board leaves its cards selected.
      await page.keyboard.press('Escape')
      for (const each of dragged)
        await card(each).click({ modifiers: ['Control'], position: { x: 30, y: 5 } })
    }
    const from = await card(id).boundingBox()
    const column = pick(Object.keys(before))
    const to = await page.locator(`.kanban-droppable[data-drop-zone=${column}]`).boundingBox()
    if (!from || !to) throw new Error('A card is not shown')
    await mouse.move(from.x + 20, from.y + 5)
    await mouse.down()
    // A short move of 10 pixels gets the drag going before the pointer jumps to a random height in
    // the target column.
    await mouse.move(from.x + 30, from.y + 5)
    await mouse.move(to.x + 40, to.y + random(to.height), { steps: 2 })
    // Read while the button is still down, since the open place is gone after the drop.
    const promised = await page.evaluate(promisedBoard, dragged)
    await mouse.up()

    const drop = `drop ${drops} of ${dragged.length}`
    // The dragged cards are compared as equal stars, so the promise settles where they land but
    // not their order among themselves.
    const marked = async () => withMarks(await shown(), dragged)
    if (promised) await expect.poll(marked, drop).toEqual(promised)
    // Others follow while the order is still being stored.
    if (random(4) > 0 && drops < DROPS) continue
    const order = await shown()
    // Polls until the store agrees with the window, then makes sure that the hidden cards kept
    // their places and that the window did not change meanwhile.
    await expect.poll(async () => without(await stored(), hidden), drop).toEqual(order)
    expect(without(await stored(), order), drop).toEqual(hidden)
    expect(await shown(), drop).toEqual(order)
  }
})

// What was done weeks ago isn't shown.
function finishLongAgo(file: string): void {
  const db = new Database(file)
  db.exec(`UPDATE items SET updated_at = '2020-01-01T00:00:00.000Z'
    WHERE status = 'done' AND title LIKE '%1%'`)
  db.close()
}

/**
 * Runs inside the page, so it can use nothing from this module except types. The same holds for
 * the two functions that read the promise and the store.
 */
function shownBoard(): Board {
  const zones = [...document.querySelectorAll('.kanban-droppable')]
  return Object.fromEntries(
    zones.map(zone => [
      zone.getAttribute('data-drop-zone') ?? '',
      [...zone.querySelectorAll('[data-drag-id]')].map(
        card => card.getAttribute('data-drag-id') ?? '',
      ),
    ]),
  )
}

// The board as it will be when the dragged cards are dropped now: each of them is a "*". Null
// where no place opens for them.
function promisedBoard(dragged: string[]): Board | null {
  const board: Board = {}
  for (const zone of document.querySelectorAll('.kanban-droppable')) {
    const list = zone.querySelector<HTMLElement>('.kanban-card-list')
    const slots = [...zone.querySelectorAll<HTMLElement>('.kanban-card-slot')].map(slot => {
      const id = slot.querySelector('[data-drag-id]')?.getAttribute('data-drag-id') ?? ''
      // A style of "translateY(48px)" is cut to "48px)" and read as 48. Without a transform there
      // is no number, and the shift counts as 0.
      const shift = Number.parseFloat(slot.style.transform.slice('translateY('.length)) || 0
      return { id: dragged.includes(id) ? '*' : id, shift, top: slot.offsetTop + shift }
    })
    // Cards are ordered by where they are drawn, shift included. The sort works in place, so an
    // index found in the slots below fits the ids too.
    const ids = slots.sort((a, b) => a.top - b.top).map(slot => slot.id)
    const isOpen =
      zone.querySelector('.kanban-gap') || Number.parseFloat(list?.style.paddingBottom ?? '')
    if (isOpen) {
      // The place opens in front of the first card that is pushed down; if none is, it is at the
      // end. With A, B and C shown and B pushed down, one dragged card gives A, *, B, C.
      const at = slots.findIndex(slot => slot.shift > 0)
      ids.splice(at < 0 ? ids.length : at, 0, ...dragged.map(() => '*'))
    }
    board[zone.getAttribute('data-drop-zone') ?? ''] = ids
  }
  return Object.values(board).flat().includes('*') ? board : null
}

async function storedBoard(): Promise<Board> {
  const items = await window.api.invoke('items:list')
  const cards = items
    .filter(item => item.on_board)
    .sort((a, b) => {
      // Ranks are compared as plain strings, and equal ranks fall back to the id, so that the
      // order is the same at each reading.
      const [first, second] = [a.board_rank ?? '', b.board_rank ?? '']
      return first === second ? (a.id < b.id ? -1 : 1) : first < second ? -1 : 1
    })
  const board: Board = { todo: [], in_progress: [], done: [] }
  for (const { id, status } of cards) board[status]?.push(id)
  return board
}

function withMarks(board: Board, ids: readonly string[]): Board {
  return Object.fromEntries(
    Object.entries(board).map(([column, cards]) => [
      column,
      cards.map(id => (ids.includes(id) ? '*' : id)),
    ]),
  )
}

/**
 * Takes out cards by id, whichever column the other board has them in, and keeps columns that
 * become empty. A card that has just changed its column is therefore still recognised.
 */
function without(board: Board, other: Board): Board {
  const gone = new Set(Object.values(other).flat())
  return Object.fromEntries(
    Object.entries(board).map(([column, ids]) => [column, ids.filter(id => !gone.has(id))]),
  )
}

function randomFrom(seed: number): (below: number) => number {
  let state = seed
  return below => {
    // The shift by zero keeps the state a whole number from 0 to 2 ** 32 - 1. Divided by 2 ** 32
    // it stays below 1, so for a whole number the result runs from 0 to one less than it: below 5
    // gives 0 to 4.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}
