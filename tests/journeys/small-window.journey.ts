/*
 * Leads a window of 640 by 480 through its fullest screens and measures whether buttons, fields
 * and texts in toolbars, tab rows and dialogs overlap or stick out at the sides. The measuring
 * runs in the browser on the real rectangles, cut down to what scrolling leaves visible. Each
 * screen with troubles is noted under its name, and a single check at the end shows them all
 * together.
 */
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, standsStill, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

/**
 * The last part matches the parent of the tab bar, so what stands beside the tabs is measured
 * along with them.
 */
const ROWS = '[role=toolbar], [role=dialog], :has(> [data-tab-bar])'

// What stands in a row of tools or tabs or in a dialog and lies over its neighbour, or outside of the window.
// What a scrolling row hides is in reach.
async function crowded(page: Page): Promise<string[]> {
  // The function runs in the page and can't see this file's constants, so the selector is handed
  // over as an argument.
  return page.evaluate(rows => {
    const things = [...document.querySelectorAll(`:is(${rows}) *`)]
      .filter(element => {
        // Node type 3 is a text node. A box that merely holds other elements is left out, as it
        // would overlap with its neighbours without anything being seen.
        const hasText = [...element.childNodes].some(node => node.nodeType === 3)
        const isIcon = element.closest('svg') !== null
        const isSeen = element.checkVisibility({ visibilityProperty: true, opacityProperty: true })
        return isSeen && !isIcon && (hasText || element.matches('button, input'))
      })
      .map(element => {
        let { left, right, top, bottom } = element.getBoundingClientRect()
        // Cuts the rectangle down to every scrolling box around it. A button from 300 to 380 in a
        // row that ends at 340 counts as 300 to 340; one that begins at 350 gets a negative width
        // and drops out below.
        for (let place = element.parentElement; place; place = place.parentElement) {
          if (!/auto|scroll/.test(getComputedStyle(place).overflow)) continue
          const edge = place.getBoundingClientRect()
          left = Math.max(left, edge.left)
          right = Math.min(right, edge.right)
          top = Math.max(top, edge.top)
          bottom = Math.min(bottom, edge.bottom)
        }
        // Begins at the parent, so that an element which is a row itself counts for the row around
        // it.
        const row = element.parentElement?.closest(rows)
        return { element, row, left, right, top, bottom }
      })
      .filter(({ left, right, top, bottom }) => right - left > 1 && bottom - top > 1)
    const nameOf = ({ element }: (typeof things)[number]) =>
      (element.getAttribute('aria-label') ?? element.textContent ?? '').trim().slice(0, 40)
    // Only the left and right edges are held against the window, not top and bottom.
    const found = things.filter(({ right, left }) => left < 0 || right > innerWidth).map(nameOf)
    things.forEach((one, place) => {
      // Starting behind the current one compares each pair once.
      for (const other of things.slice(place + 1)) {
        if (one.row !== other.row) continue
        // An element naturally lies over the one that contains it.
        if (one.element.contains(other.element) || other.element.contains(one.element)) continue
        const width = Math.min(one.right, other.right) - Math.max(one.left, other.left)
        const height = Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top)
        // Small overlaps are let pass: 3 pixels in width or 5 in height are still fine, 4 by 6 is
        // reported, with both names.
        if (width > 3 && height > 5) found.push(`${nameOf(one)} / ${nameOf(other)}`)
      }
    })
    return found
  }, ROWS)
}

test('in a small window nothing lies over anything else', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    for (const title of ['Билеты', 'Паспорт']) {
      await window.api.invoke('items:create', {
        type: 'task',
        title,
        project_id: project?.id ?? '',
      })
    }
  })
  await page.setViewportSize({ width: 640, height: 480 })
  const found: Record<string, string[]> = {}
  const look = async (screen: string) => {
    // Measured in the middle of a movement, things could overlap that don't once they have come to
    // rest.
    await standsStill(page)
    const troubles = await crowded(page)
    if (troubles.length > 0) found[screen] = troubles
  }

  await page.keyboard.press('Control+KeyJ')
  await expect(page.getByRole('textbox', { name: 'Ассистент' })).toBeVisible()
  await look('a page beside the assistant')
  // The same key puts the assistant away again, so that the next screens have the full width.
  await page.keyboard.press('Control+KeyJ')
  // What has no button there stands in the menu.
  await page.getByRole('button', { name: 'Вставить блок' }).click()
  await expect(page.getByRole('button', { name: 'Картинка', exact: true })).toBeVisible()
  await page.getByRole('button', { name: 'Таблица', exact: true }).click()
  await expect(page.locator('.ProseMirror table')).toBeVisible()

  await page.keyboard.press('Control+Shift+KeyN')
  await expect(page.getByRole('button', { name: 'Карандаш' })).toBeVisible()
  await page.locator('[data-tab-active]').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Разделить вправо' }).click()
  // Two toolbars mean that both halves are there; before that, only one of them would be measured.
  await expect(page.getByRole('toolbar')).toHaveCount(2)
  await look('a drawing beside a page')
  await page.keyboard.press('Control+Shift+KeyB')
  await expect(page.getByRole('tree').first()).toBeVisible()
  await look('both beside the tree')
  await page.keyboard.press('Control+Shift+KeyB')

  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  const cards = page.locator('.kanban-card')
  // all() doesn't wait and takes just the cards that are there at that moment, so their number is
  // checked first.
  await expect(cards).toHaveCount(2)
  // With Control held, a click adds the card to the selection and doesn't open it.
  for (const card of await cards.all()) await card.click({ modifiers: ['Control'] })
  await expect(page.getByText('Выбрано: 2')).toBeVisible()
  await look('several cards')

  await page.keyboard.press('Control+Comma')
  const settings = page.getByRole('dialog', { name: 'Настройки' })
  const tabs = settings.getByRole('navigation').getByRole('button')
  for (const tab of await tabs.all()) {
    await tab.click()
    await look(`settings: ${await tab.textContent()}`)
  }
  await tabs.getByText('Канбан').click()
  await settings.getByRole('button', { name: 'Приоритеты' }).click()
  // The button is brought into view first: what is scrolled away is left out of the measuring.
  await settings.getByRole('button', { name: 'Добавить уровень' }).scrollIntoViewIfNeeded()
  await look('settings: the levels of priority')
  // A failure lists every crowded screen with the names of the things concerned.
  expect(found).toEqual({})
})
