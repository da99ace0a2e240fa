/*
 * Checks that rows of the sidebar tree land where they are dragged or sent. The first test drags
 * by name, the second moves rows with keys alone, and the third makes a hundred pseudo-random
 * drops. For the last, listWithLine predicts the list from the drop line before the button is
 * released, and the prediction is compared with what shownLists reads from the window and
 * storedLists from the store. All three run inside the page and use the same zone ids, so their
 * results can be compared directly. The helper drag leaves the mouse button down, and the caller
 * has to release it.
 */
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

test('pages, folders and projects are dragged to their place', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    const project_id = project?.id ?? ''
    for (const name of ['Черновики', 'Архив'])
      await invoke('item-folders:create', { project_id, name })
    for (const title of ['Раз', 'Два', 'Три']) {
      await invoke('items:create', { type: 'note', title, project_id })
    }
    await invoke('projects:create', { name: 'Второй' })
  })
  await page.getByRole('button', { name: 'Развернуть проект' }).first().click()
  const rows = page.locator('[data-drag-row-owner]')
  // The names are joined into a pattern and must therefore be free of special characters. The
  // assertion retries until the rows show them in this order.
  const order = (...names: string[]) =>
    expect(rows.filter({ hasText: new RegExp(names.join('|')) })).toContainText(names)
  await order('Черновики', 'Архив', 'Раз', 'Два', 'Три', 'Второй')

  // 0.9 is close to the lower edge, so the row goes below "Три". Values near 0 put it above, and
  // 0.5 on a folder puts it inside.
  await drag(page, 'Раз', 'Три', 0.9)
  await page.mouse.up()
  await order('Два', 'Три', 'Раз')
  await drag(page, 'Черновики', 'Архив', 0.95)
  await page.mouse.up()
  await order('Архив', 'Черновики')
  await drag(page, 'Второй', 'Новый проект', 0.05)
  await page.mouse.up()
  await order('Второй', 'Архив')

  // The folder opens under the resting pointer.
  await drag(page, 'Раз', 'Черновики', 0.5)
  await expect(page.getByText('Переместить в «Черновики»')).toBeVisible()
  const branch = rows.filter({ hasText: 'Черновики' })
  // The button is still held here. Releasing before the folder has opened would leave the opening
  // untested.
  await expect(branch.getByRole('button', { expanded: true }).first()).toBeVisible()
  await page.mouse.up()
  await order('Черновики', 'Раз', 'Два')
  await page.getByRole('button', { name: 'Отменить', exact: true }).click()
  // The undo has to bring the page back behind "Три", where the first drag had put it, and not to
  // its place at creation.
  await order('Черновики', 'Два', 'Три', 'Раз')

  // A diagram of another project becomes part of the open page.
  await page.evaluate(async () => {
    const { invoke } = window.api
    // The project is looked up by name because the drag above has changed the order.
    const project = (await invoke('projects:list')).find(({ name }) => name === 'Второй')
    await invoke('items:create', {
      type: 'diagram',
      title: 'Схема',
      project_id: project?.id ?? '',
    })
  })
  // Right after a drag, a press on a project still belongs to that.
  await page.waitForTimeout(450)
  // There is no `first()` here, so exactly one project may still be folded.
  await page.getByRole('button', { name: 'Развернуть проект' }).click()
  await page.locator('[data-open-item]', { hasText: 'Два' }).click()
  const text = page.getByRole('textbox', { name: 'Текст заметки' })
  // This just starts the drag. The moves below take the diagram on from the tree to the open text,
  // where it is released.
  await drag(page, 'Схема', 'Второй', 0.5)
  const { x, y } = (await text.boundingBox()) ?? { x: 0, y: 0 }
  await page.mouse.move(x + 50, y + 10, { steps: 5 })
  await page.mouse.up()
  await expect(text.locator('.note-diagram-embed-title')).toHaveText('Схема')
})

test('the keyboard alone moves a page into a folder, and the folder into another project', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    const project_id = project?.id ?? ''
    await invoke('item-folders:create', { project_id, name: 'Черновики' })
    await invoke('items:create', { type: 'note', title: 'Смета', project_id })
    await invoke('projects:create', { name: 'Второй' })
  })
  await page.getByRole('button', { name: 'Развернуть проект' }).first().click()
  const rows = page.locator('[data-drag-row-owner]')
  // Opens the menu of the focused row, walks down to the command, and then types the target's name
  // and confirms it. The ellipsis in "Переместить…" matters, as it keeps the name from also
  // fitting the command for another project.
  const move = async (command: string, place: string) => {
    await page.keyboard.press('Shift+F10')
    const row = page.getByRole('menuitem', { name: command })
    // Arrow keys pressed before the menu has the focus would move through the tree instead.
    await expect(page.getByRole('menuitem').first()).toBeFocused()
    while (!(await row.evaluate(each => each.matches(':focus')))) {
      await page.keyboard.press('ArrowDown')
    }
    await page.keyboard.press('Enter')
    await page.keyboard.type(place)
    await page.keyboard.press('Enter')
  }

  const sheet = page.locator('[data-open-item]', { hasText: 'Смета' })
  await sheet.focus()
  await move('Переместить…', 'черновики')
  await expect(rows).toContainText(['Новый проект', 'Черновики', 'Смета', 'Второй'])
  await expect(page.getByText('Страница перемещена')).toBeVisible()
  await expect(sheet).toBeFocused()

  const folder = rows.filter({ hasText: 'Черновики' })
  await folder.focus()
  await move('Переместить в другой проект…', 'второй')
  // The folder arrives closed, which is why its row shows the number of its contents.
  await expect(rows).toContainText(['Новый проект', 'Второй', 'Черновики(1)'])
  await expect(folder).toBeFocused()

  // A deleted row leaves the focus to what is around it.
  await folder.getByRole('button', { expanded: false }).first().click()
  await sheet.focus()
  await page.keyboard.press('Delete')
  await page.getByRole('button', { name: 'Удалить', exact: true }).click()
  await expect(sheet).toHaveCount(0)
  await expect(folder).toBeFocused()
})

test('after each of a hundred drags, window and store show the row where the line was', async ({
  app,
}) => {
  // A drag takes a busy machine seconds.
  test.setTimeout(600_000)
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    // The names differ in case and aren't created in alphabetical order, so sorting by name would
    // show up as a wrong order.
    for (const name of ['бета', 'Альфа']) {
      const { id: project_id } = await invoke('projects:create', { name })
      const first = await invoke('item-folders:create', { project_id, name: 'Первая' })
      await invoke('item-folders:create', { project_id, name: 'вторая' })
      // Each project gets three notes at its top level and two diagrams in its first folder. All
      // have the same title, so the lists can be told apart by id alone.
      for (const sidebar_folder_id of [null, null, null, first.id, first.id]) {
        const type = sidebar_folder_id ? 'diagram' : 'note'
        await invoke('items:create', { type, title: 'Запись', project_id, sidebar_folder_id })
      }
    }
  })
  // "Первая" is there twice because both projects have such a folder. Each round opens the first
  // one that is still closed.
  for (const name of ['бета', 'Альфа', 'Первая', 'Первая']) {
    const row = page.locator('[data-drag-row-owner]', { hasText: name })
    await row.getByRole('button', { expanded: false }).first().click()
    // Two quick clicks on projects count as one.
    await page.waitForTimeout(450)
  }

  // The fixed seed gives the same series of numbers in each run, which helps to repeat a failure.
  const random = randomFrom(7)
  // The counter rises only after a real drop, so attempts that show no line are repeated and don't
  // count.
  for (let drops = 0; drops < 100; ) {
    const rows = await page.locator('[data-drop-zone] [data-drag-id]').all()
    // The two may be the same row. With an empty list both are undefined, and the round starts
    // over.
    const [row, other] = [rows[random(rows.length)], rows[random(rows.length)]]
    const from = await row?.boundingBox()
    if (!row || !from) continue
    await page.mouse.move(from.x + 50, from.y + 12)
    await page.mouse.down()
    await page.mouse.move(from.x + 60, from.y + 12)
    // The target is measured after the drag has begun, as the lists may have shifted by then.
    const to = await other?.boundingBox()
    if (to) await page.mouse.move(to.x + 60, to.y + random(24))
    // The prediction must be taken before the release, while the line is still there.
    const promised = await page.evaluate(listWithLine)
    // Without a line there is nothing to compare with, so the drag is cancelled before the button
    // goes up.
    if (!promised) await page.keyboard.press('Escape')
    await page.mouse.up()
    if (!promised) continue

    drops += 1
    const [zoneId, ids] = promised
    const drop = `drop ${drops}`
    // First the target list alone is compared with the prediction, then all shown lists with the
    // store. Both are polled, since window and store may take a moment to follow.
    await expect.poll(async () => (await page.evaluate(shownLists))[zoneId], drop).toEqual(ids)
    await expect
      .poll(async () => {
        const [shown, stored] = await Promise.all([
          page.evaluate(shownLists),
          page.evaluate(storedLists),
        ])
        // Names the lists that differ. Only shown lists are compared, so the contents of a closed
        // folder don't count as a difference.
        return Object.keys(shown).filter(id => String(shown[id]) !== String(stored[id] ?? []))
      }, drop)
      .toEqual([])
  }
})

// The list that shows the line, as it will be when the dragged row is dropped there.
function listWithLine(): [zoneId: string, ids: string[]] | null {
  const line = document.querySelector('.sidebar-drop-line:not([hidden])')
  const zone = line?.closest('[data-drop-zone]')
  const draggedId = document.querySelector('[data-dragged]')?.closest('[data-drag-id]')
  if (!line || !zone || !draggedId) return null
  // Leaves out the dragged row and the rows of lists nested in this one. Zones marked
  // `data-drop-row` are skipped when looking for the list a row belongs to.
  const others = [...zone.querySelectorAll('[data-drag-id]')].filter(
    row =>
      row !== draggedId &&
      row.parentElement?.closest('[data-drop-zone]:not([data-drop-row])') === zone,
  )
  const { top } = line.getBoundingClientRect()
  // A row counts as above once the line is more than 12 pixels below its top. For a row at 100, a
  // line at 124 is below it and a line at 100 is not.
  const above = others.filter(row => row.getBoundingClientRect().top + 12 < top)
  // The rows are in document order, so the number above is also the place to insert. With A, B, C
  // and the line under A, the result is A, dragged, B, C.
  const ids = [...above, draggedId, ...others.slice(above.length)]
  return [
    zone.getAttribute('data-drop-zone') ?? '',
    ids.map(row => row.getAttribute('data-drag-id') ?? ''),
  ]
}

function shownLists(): Record<string, string[]> {
  const lists: Record<string, string[]> = {}
  for (const row of document.querySelectorAll('[data-drop-zone] [data-drag-id]')) {
    // The search starts at the parent, so a row that is itself a zone isn't taken for its own
    // list. Lists without rows get no key.
    const zone = row.parentElement?.closest('[data-drop-zone]:not([data-drop-row])')
    const zoneId = zone?.getAttribute('data-drop-zone') ?? ''
    lists[zoneId] = [...(lists[zoneId] ?? []), row.getAttribute('data-drag-id') ?? '']
  }
  return lists
}

/**
 * Rebuilds the zone ids of the window from the stored records. Records are sorted across all lists
 * and then handed out, which keeps the order within each list.
 */
async function storedLists(): Promise<Record<string, string[]>> {
  const today = await window.api.invoke('sidebar:today')
  const lists: Record<string, string[]> = {}
  const add = (zoneId: string, id: string) => {
    lists[zoneId] = [...(lists[zoneId] ?? []), id]
  }
  const byOrder = (a: { sort_order?: number }, b: { sort_order?: number }) =>
    (a.sort_order ?? 0) - (b.sort_order ?? 0)
  for (const { id } of today.projects.sort(byOrder)) add('folder:__none__', id)
  for (const folder of Object.values(today.itemFoldersByProject ?? {})
    .flat()
    .sort(byOrder)) {
    add(`item-folders:${folder.project_id}:${folder.parent_id ?? '__root__'}`, folder.id)
  }
  // Notes and diagrams share the same lists, so they have to be merged before sorting.
  const entries = [today.notesByProject, today.diagramsByProject ?? {}].flatMap(lists =>
    Object.values(lists).flat(),
  )
  // Ranks are compared by character code with `<`. A comparison by locale could order upper and
  // lower case differently.
  for (const entry of entries.sort((a, b) =>
    (a.sidebar_rank ?? '') < (b.sidebar_rank ?? '') ? -1 : 1,
  )) {
    add(`entries:${entry.project_id}:${entry.sidebar_folder_id ?? '__none__'}`, entry.id)
  }
  return lists
}

/**
 * `>>> 0` keeps the state between 0 and 2^32 - 1, so the quotient stays below 1 and the result
 * runs from 0 to below - 1. With seed 7 and a bound of 10, the state becomes 1025555898, the
 * quotient about 0.239 and the result 2.
 */
function randomFrom(seed: number): (below: number) => number {
  let state = seed
  return below => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}

// `height` is where on the other row the pointer ends: 0 is its upper edge.
async function drag(page: Page, name: string, other: string, height: number): Promise<void> {
  const boxOf = async (text: string) => {
    // The text has to fit a single row, as boundingBox refuses a locator with several matches.
    const box = await page.locator('[data-drag-row-owner]', { hasText: text }).boundingBox()
    if (!box) throw new Error(`No row "${text}"`)
    return box
  }
  const from = await boxOf(name)
  await page.mouse.move(from.x + 50, from.y + from.height / 2)
  await page.mouse.down()
  // A few small steps to the side start the drag before the pointer heads for its target.
  await page.mouse.move(from.x + 60, from.y + from.height / 2, { steps: 3 })
  // By now lists may have made room.
  const to = await boxOf(other)
  await page.mouse.move(to.x + 60, to.y + to.height * height, { steps: 5 })
}
