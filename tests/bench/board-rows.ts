/*
 * Describes three measurements on a board of 5,000 cards: opening it, scrolling a column and
 * dragging a card. They share the way the store is filled and the board is opened, and differ in a
 * preparation that sets the page up and gives back the work itself.
 */
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import Database from 'better-sqlite3-multiple-ciphers'
import { startProgram } from '../program'
import { frameRow, type Prepare } from './frames'
import type { Row } from './measure'

// 5,000 cards in three columns.
const CARDS = 5000
const COLUMNS = ['todo', 'in_progress', 'done']

const CARD = '.kanban-card'

export const boardRows: Row[] = [
  boardRow('opens', async page => {
    // Leaves the board first, so that the returned work has something to open.
    await page.getByRole('button', { name: 'Документы', exact: true }).click()
    await page.waitForTimeout(300)
    return async () => {
      await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
      await page.locator(CARD).first().waitFor()
    }
  }),
  boardRow('scrolls a column', async page => {
    await page.mouse.move(450, 400)
    return async () => {
      // Twenty turns of the wheel down and twenty up: 12,000 pixels each way, which ends where it
      // began.
      for (const step of [...Array(20).fill(600), ...Array(20).fill(-600)]) {
        await page.mouse.wheel(0, step)
        await page.waitForTimeout(16)
      }
    }
  }),
  boardRow('drags a card', async page => {
    const box = await page.locator(CARD).first().boundingBox()
    if (!box) throw new Error('No card to drag')
    await page.mouse.move(box.x + 60, box.y + 12)
    await page.mouse.down()
    return async () => {
      // A mouse tells of its way once in each frame.
      for (let step = 0; step < 40; step++) {
        await page.mouse.move(box.x + 60 + step * 10, box.y + 20 + step * 12)
        await page.waitForTimeout(16)
      }
      await page.keyboard.press('Escape')
      await page.mouse.up()
    }
  }),
]

function boardRow(name: string, prepare: Prepare): Row {
  return frameRow(`a board of 5,000 cards ${name}`, fillBoard, openBoard, prepare)
}

async function openBoard(page: Page): Promise<void> {
  // The welcome.
  await page.getByTestId('onboarding-welcome').waitFor()
  await page.keyboard.press('Escape')
  await page.getByText('Все проекты').first().click()
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await page.locator(CARD).first().waitFor()
}

async function fillBoard(home: string): Promise<void> {
  const program = await startProgram(home)
  const [project] = await program.invoke('projects:list')
  await program.invoke('items:create', { type: 'task', title: '', project_id: project?.id ?? '' })
  // The program is stopped before its database file is opened and written from here.
  await program.kill()

  // Copies of that task: the program would take a minute to make them one by one.
  const db = new Database(join(home, 'zelkora.db'))
  db.exec('CREATE TEMP TABLE task AS SELECT * FROM items LIMIT 1')
  const change = db.prepare(
    `UPDATE task SET "row" = NULL, id = :id, slug = :id, title = :title, status = :status,
       board_rank = :rank, due_date = :due`,
  )
  const copy = db.prepare('INSERT INTO items SELECT * FROM task')
  // One transaction holds all the copies. Otherwise SQLite would commit each insert by itself,
  // which is far slower.
  db.transaction(() => {
    for (let number = 0; number < CARDS; number++) {
      // Card 4 becomes t_4 in the column in_progress, as 4 % 3 is 1, with the rank a0004V and no
      // due date. Padding to four digits makes the ranks sort as text in the order of their
      // numbers, which holds up to 9,999 cards.
      change.run({
        id: `t_${number}`,
        title: `Задача ${number} о делах`,
        status: COLUMNS[number % COLUMNS.length],
        rank: `a${String(number).padStart(4, '0')}V`,
        due: number % 3 === 0 ? '2030-01-15' : null,
      })
      copy.run()
    }
  })()
  db.close()
}
