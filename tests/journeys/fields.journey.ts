/*
 * Checks that typing goes on undisturbed while the store changes behind it. Each entry of fields
 * tells how to reach one place to type and what ends the typing there. One test walks through them
 * in order in a single run of the app, so a step inherits what earlier ones changed. It types,
 * runs storeByOthers and lookElsewhere in the browser, compares text and caret through underHand,
 * and after leaving the field looks for the finished text in allStored. A second test moves
 * between the fields of one assistant mode.
 */
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

interface Field {
  open(page: Page): Promise<unknown>
  // What ends the typing.
  leave(page: Page): Promise<unknown>
}

const press = (key: string) => (page: Page) => page.keyboard.press(key)
const pressPlace = (page: Page) => page.getByRole('heading', { name: 'Доска' }).click()
const openBoard = (page: Page) =>
  page.getByRole('button', { name: 'Доска', exact: true }).first().click()

async function openSettings(page: Page, tab: string, part?: string): Promise<void> {
  await page.keyboard.press('Control+Comma')
  await page.getByRole('dialog').getByRole('button', { name: tab, exact: true }).click()
  if (part) await page.getByRole('dialog').getByRole('button', { name: part }).click()
}

async function openChecklist(page: Page): Promise<void> {
  await openBoard(page)
  const card = page.locator('.kanban-card', { hasText: 'Поездка' })
  await card.hover()
  await card.locator('.card-actions').getByRole('button').last().click()
}

const fields: Record<string, Field> = {
  'the title of a page': {
    open: page => page.getByRole('textbox', { name: 'Заголовок страницы' }).click(),
    leave: press('Enter'),
  },
  'a tab': {
    open: page => page.locator('[data-workspace-tab]').dblclick(),
    leave: page => page.locator('.ProseMirror').click(),
  },
  'a project in the tree': {
    // The project can be found by this name only once: as the entry at index 2, this step leaves
    // it named Смета 2 на март.
    open: page => page.getByRole('treeitem', { name: 'Сад' }).press('F2'),
    leave: press('Enter'),
  },
  'a new task': {
    async open(page) {
      await openBoard(page)
      await page.getByRole('button', { name: '+ Задача' }).first().click()
    },
    leave: press('Enter'),
  },
  'an entry of a checklist': {
    async open(page) {
      await openChecklist(page)
      await page.getByRole('textbox', { name: 'Билеты' }).click()
    },
    leave: press('Escape'),
  },
  'a new entry of a checklist': {
    async open(page) {
      await openChecklist(page)
      await page.getByRole('textbox', { name: 'Добавить пункт' }).click()
    },
    leave: pressPlace,
  },
  'a level of priority': {
    async open(page) {
      await openSettings(page, 'Канбан', 'Приоритеты')
      await page.getByRole('textbox', { name: 'Название' }).first().click()
    },
    leave: press('Escape'),
  },
  'a new level of priority': {
    async open(page) {
      await openSettings(page, 'Канбан', 'Приоритеты')
      await page.getByRole('button', { name: 'Добавить уровень' }).click()
    },
    leave: press('Escape'),
  },
  'the persona of the assistant': {
    async open(page) {
      await openSettings(page, 'Ассистент')
      await page.getByRole('textbox', { name: 'Персона' }).click()
    },
    leave: press('Escape'),
  },
}

test('what is typed stays under the hand, whatever others store and wherever one looks meanwhile', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    const project_id = project?.id ?? ''
    const checklist = [{ id: 'one', text: 'Билеты', done: false }]
    await invoke('items:create', { type: 'task', title: 'Поездка', project_id, checklist })
    await invoke('projects:create', { name: 'Сад' })
  })

  for (const [place, [name, { open, leave }]] of Object.entries(fields).entries()) {
    await test.step(name, async () => {
      const words = `Смета ${place}`
      await open(page)
      await page.keyboard.press('Control+a')
      // The first letter is typed last, so the caret ends up inside the text: for place 0 the
      // field holds "Смета 0 " with the caret at 1. A field that is filled anew would move the
      // caret, and one that trims would lose the space at the end.
      await page.keyboard.type(`${words.slice(1)} `)
      await page.keyboard.press('Home')
      await page.keyboard.type(words.slice(0, 1))
      const typed = { text: `${words} `, caret: 1 }
      expect(await underHand(page)).toEqual(typed)

      await page.evaluate(storeByOthers, `Знак ${place}`)
      // storeByOthers creates this project last, so its row in the tree shows that the changes
      // have reached the page. An open dialog may cover the tree, hence attached and not visible.
      await expect(page.locator('[role=treeitem]', { hasText: `Знак ${place}` })).toBeAttached()
      await page.evaluate(lookElsewhere)
      expect(await underHand(page)).toEqual(typed)

      await page.keyboard.press('End')
      await page.keyboard.type('на март')
      await leave(page)
      // The quotes make it match a whole stored value, not a part of a longer one.
      await expect.poll(() => page.evaluate(allStored)).toContain(`"${words} на март"`)
      // The next step starts from the bare window, so leaving a field must also close what was
      // opened around it.
      await expect(page.locator('[role=dialog], [data-floating-popover]')).toHaveCount(0)
    })
  }
})

test('who goes on to the next field by Tab and writes there keeps the whole mode', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await openSettings(page, 'Ассистент')
  await page.getByRole('textbox', { name: 'Инструкция режима Записать' }).fill('Только решения')
  await page.getByRole('textbox', { name: 'Название режима Записать' }).fill('Итоги')
  // Leaving the name renames the mode while typing already goes on in the next field. The labels
  // carry the mode's name, so the fields below can be found only under the new one.
  await page.keyboard.press('Tab')
  await page.keyboard.type('what we agreed')
  const hint = page.getByRole('textbox', { name: 'Подсказка ввода режима Итоги' })
  await expect(hint).toHaveValue('what we agreed')
  const instruction = page.getByRole('textbox', { name: 'Инструкция режима Итоги' })
  await expect(instruction).toHaveValue('Только решения')
})

// In the browser.
function underHand(page: Page) {
  return page.evaluate(() => {
    // If the focus is lost, the active element has no value or caret to give, and the comparison
    // fails.
    const { value, selectionStart } = document.activeElement as HTMLInputElement
    return { text: value, caret: selectionStart }
  })
}

// Beside what is being typed, in everything that holds it.
async function storeByOthers(sign: string): Promise<void> {
  const { invoke } = window.api
  for (const { id, checklist = [], status } of await invoke('items:list')) {
    const entry = { id: sign, text: sign, done: false }
    await invoke('items:update', { id, checklist: [...checklist, entry] })
    // Each call flips the column, so a task whose card is being edited moves away under the hand.
    await invoke('items:move', { id, status: status === 'todo' ? 'in_progress' : 'todo' })
  }
  for (const { id } of await invoke('projects:list')) {
    await invoke('projects:update', { id, color: '#22c55e' })
  }
  await invoke('settings:save', { recent: { visible: true, limit: sign.length, types: ['note'] } })
  await invoke('projects:create', { name: sign })
}

// So the browser tells of another program in front: the field keeps the focus in its own window.
function lookElsewhere(): void {
  const field = document.activeElement
  for (const type of ['blur', 'focusout', 'focus', 'focusin']) {
    // Blur and focus, of 4 and 5 letters, do not bubble, while focusout and focusin do, just as
    // with real events. Dispatched events do not move the focus itself.
    field?.dispatchEvent(new FocusEvent(type, { bubbles: type.length > 5 }))
  }
}

async function allStored(): Promise<string> {
  const { invoke } = window.api
  const [items, projects, { priorities }, { persona }] = await Promise.all([
    invoke('items:list'),
    invoke('projects:list'),
    invoke('settings:get'),
    invoke('assistant:get-config'),
  ])
  return JSON.stringify([items, projects, priorities, persona])
}
