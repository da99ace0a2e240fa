/*
 * Measures the longest frame while the sidebar tree is opened, scrolled, walked, unfolded and
 * dragged in. treeRow joins the pieces for frameRow: fillTree builds the store, openProjects
 * unfolds ten projects, and the row's own prepare step brings the page to a starting point and
 * returns the action to measure. Since the rounds of a row share one page, an action or its
 * preparation has to undo what the round before left.
 */
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import Database from 'better-sqlite3-multiple-ciphers'
import { type Program, startProgram } from '../program'
import { frameRow, type Prepare } from './frames'
import type { Row } from './measure'

// A tree of 200 projects, 2,000 folders and 20,000 pages, ten projects open.
const PROJECTS = 200
const FOLDERS = 10
const PAGES = 100
const OPEN_PROJECTS = 10

export const sidebarRows: Row[] = [
  treeRow('opens', async page => {
    await page.keyboard.press('Control+Shift+B')
    await page.locator(TREE).waitFor({ state: 'detached' })
    return async () => {
      await page.keyboard.press('Control+Shift+B')
      await page.locator(TREE).first().waitFor()
    }
  }),
  treeRow('scrolls', async page => {
    await page.mouse.move(150, 400)
    return async () => {
      // 12,000 pixels down and the same back, so a round ends where it began; 16 ms is about a
      // frame at 60 Hz.
      for (const step of [...Array(20).fill(600), ...Array(20).fill(-600)]) {
        await page.mouse.wheel(0, step)
        await page.waitForTimeout(16)
      }
    }
  }),
  treeRow('is walked by the arrow keys', async page => {
    await page.locator(TREE).first().focus()
    return async () => {
      for (let row = 0; row < 60; row++) {
        await page.keyboard.press('ArrowDown')
        await page.waitForTimeout(16)
      }
    }
  }),
  treeRow('unfolds a project with its folders', async page => {
    await page.locator(TREE).first().focus()
    // To the first that is open, and shut it.
    while ((await page.locator(':focus').getAttribute('aria-expanded')) !== 'true') {
      await page.keyboard.press('ArrowDown')
    }
    // Shut here and opened by the measured key, so the next round finds it open again.
    await page.keyboard.press('ArrowLeft')
    return () => page.keyboard.press('ArrowRight')
  }),
  treeRow('drags a page', async page => {
    // The text also matches Запись 40 and the like; first() takes the earliest match in the
    // document.
    const box = await page.locator(TREE, { hasText: 'Запись 4' }).first().boundingBox()
    if (!box) throw new Error('No page to drag')
    await page.mouse.move(150, box.y + 12)
    await page.mouse.down()
    return async () => {
      // A mouse tells of its way once in each frame.
      for (let y = box.y; y < 790; y += 15) {
        await page.mouse.move(160, y)
        await page.waitForTimeout(16)
      }
      // The tree scrolls under the resting pointer.
      await page.waitForTimeout(500)
      await page.keyboard.press('Escape')
      await page.mouse.up()
      // Back up, so that the next round can find the page near the top again.
      await page.mouse.wheel(0, -100_000)
    }
  }),
]

/**
 * The rows above read this inside callbacks that run after the module has loaded, so it may stand
 * below them; reading it while the array is built would throw.
 */
const TREE = '[data-drag-row-owner]'

function treeRow(name: string, prepare: Prepare): Row {
  return frameRow(
    `the tree of 20,000 pages ${name}`,
    home => fillTree(home, PROJECTS, PAGES),
    openProjects,
    prepare,
  )
}

async function openProjects(page: Page): Promise<void> {
  await page.locator(TREE).first().waitFor()
  // The welcome.
  await page.keyboard.press('Escape')
  const closed = page.getByRole('button', { name: 'Развернуть проект' })
  // The locator is looked up again for each click, so first() is whichever button bears the name
  // at that moment.
  for (let opened = 0; opened < OPEN_PROJECTS; opened++) {
    await closed.first().click()
    // Until then a click would count as the second one of a double click.
    await page.waitForTimeout(450)
  }
}

async function fillTree(home: string, projects: number, pages: number): Promise<void> {
  const program = await startProgram(home)
  const places: [projectId: string, folderIds: string[]][] = []
  const [first] = await program.invoke('projects:list')
  for (let number = 0; number < projects; number++) {
    const project = await program.invoke('projects:create', { name: `Проект ${number}` })
    places.push([project.id, await fillFolders(program, project.id)])
  }
  await program.invoke('items:create', { type: 'note', title: '', project_id: first?.id ?? '' })
  // Stopped before the file is opened here, so that the program doesn't write to it meanwhile.
  await program.kill()

  // Copies of that page: the program would take a minute to make them one by one.
  const db = new Database(join(home, 'zelkora.db'))
  // One row serves as the template, changed and then copied for each page. A table made by AS
  // SELECT keeps no constraints, so "row" can be NULL in it.
  db.exec('CREATE TEMP TABLE page AS SELECT * FROM items LIMIT 1')
  const change = db.prepare(
    `UPDATE page SET "row" = NULL, id = :id, slug = :id, title = :title, project_id = :projectId,
       sidebar_folder_id = :folderId, sidebar_rank = :rank`,
  )
  const copy = db.prepare('INSERT INTO items SELECT * FROM page')
  db.transaction(() => {
    for (const [projectId, folderIds] of places) {
      for (let number = 0; number < pages; number++) {
        // Page 13 goes to the folder at index 3 with rank a0013V, page 14 to none; the padding
        // keeps ranks, compared as text, in the order of the numbers.
        change.run({
          id: `n_${projectId}_${number}`,
          title: `Запись ${number} о делах`,
          projectId,
          folderId: number % 2 === 0 ? null : folderIds[number % FOLDERS],
          rank: `a${String(number).padStart(4, '0')}V`,
        })
        copy.run()
      }
    }
  })()
  db.close()
}

function fillFolders({ invoke }: Program, project_id: string): Promise<string[]> {
  // The ids keep the order of the numbers whichever request ends first, so index 3 is Папка 3.
  return Promise.all(
    Array.from({ length: FOLDERS }, async (_, number) => {
      const folder = await invoke('item-folders:create', { project_id, name: `Папка ${number}` })
      return folder.id
    }),
  )
}
