/*
 * Walks through the main screens and every settings tab, once per theme, and gathers what would
 * keep somebody from using them. Each screen is looked at twice: by axe in its ordinary colours,
 * then with forced colours for controls that lose their outline. Findings are collected by screen
 * and compared only at the end, so one run reports them all.
 */
import type { Page } from '@playwright/test'
import axe from 'axe-core'
import type { Project } from '../../shared/records'
import { expect, leaveWelcome, standsStill, test } from './app'

declare const window: Window & {
  api: import('../../bridge/page-bridge').PageBridge
  axe: typeof axe
}

// What keeps somebody from hearing or seeing a control.
async function troublesOf(page: Page): Promise<string[]> {
  return page.evaluate(async () => {
    const { violations } = await window.axe.run(document, {
      rules: {
        // The number beside a project is said with its noun.
        'label-content-name-mismatch': { enabled: false },
        // The browser leads the keyboard there by itself: into a week without hours, too.
        'scrollable-region-focusable': { enabled: false },
      },
    })
    // Findings of lesser impact are let through.
    const bad = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical')
    return bad.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 200)}`))
  })
}

// Controls that one knows by their ground or shadow alone. A contrast theme takes both away.
async function lostInContrast(page: Page): Promise<string[]> {
  // Chosen before the colours are forced, because that takes away the very grounds and shadows
  // looked for. A handle keeps the elements themselves in the page; plain results would be copies
  // that cannot be measured again.
  const drawn = await page.evaluateHandle(() =>
    [...document.querySelectorAll('button, a, select, input, textarea, [role]')].filter(control => {
      const { backgroundColor, backgroundImage, boxShadow } = getComputedStyle(control)
      const isPlain = `${backgroundImage} ${boxShadow}` === 'none none'
      return control.checkVisibility() && !(isPlain && backgroundColor === 'rgba(0, 0, 0, 0)')
    }),
  )
  await page.emulateMedia({ forcedColors: 'active' })
  const lost = await page.evaluate(controls => {
    const hasEdge = (control: Element) => {
      const style = getComputedStyle(control)
      const sides = ['border-top', 'border-right', 'border-bottom', 'border-left', 'outline']
      const isDrawn = (side: string) =>
        style.getPropertyValue(`${side}-style`) !== 'none' &&
        style.getPropertyValue(`${side}-width`) !== '0px'
      // One drawn side is enough. A control that opts out of forced colours keeps its own ground
      // and needs no edge.
      return style.getPropertyValue('forced-color-adjust') === 'none' || sides.some(isDrawn)
    }
    return controls.filter(control => !hasEdge(control)).map(({ outerHTML }) => outerHTML)
  }, drawn)
  // Put back, or the next screen would be judged by axe in forced colours.
  await page.emulateMedia({ forcedColors: 'none' })
  return lost.map(html => `no edge in contrast: ${html.slice(0, 200)}`)
}

for (const theme of ['light', 'dark'] as const) {
  test(`every screen can be heard, and read in the ${theme} theme`, async ({ app }) => {
    const { page } = app
    await leaveWelcome(page)
    await page.evaluate(async theme => {
      await window.api.invoke('settings:save', { theme })
      await window.api.invoke('demo:seed')
      // More than a day of the calendar has room for.
      const [project] = (await window.api.invoke('projects:list')) as Project[]
      // Swedish dates are written as year-month-day, and in local time. An ISO string would give
      // the day in UTC, which near midnight is another one.
      const due_date = new Date().toLocaleDateString('sv')
      const task = { type: 'task' as const, project_id: project?.id ?? '', due_date }
      // One task for each letter, eight on the same day. The calendar then has to show its button
      // for the rest, which is waited for below.
      for (const title of 'абвгдежз') await window.api.invoke('items:create', { ...task, title })
    }, theme)
    await app.restart()
    const again = app.page
    await expect(again.getByRole('treeitem', { name: /Чайная лавка/ })).toBeVisible()
    // Has to follow the restart: the script lives in the page and would be gone with the old one.
    await again.evaluate(axe.source)
    const found: Record<string, string[]> = {}
    const look = async (screen: string) => {
      // A colour caught in the middle of a fade would be measured as a contrast that nobody gets
      // to see.
      await standsStill(again)
      const troubles = [...(await troublesOf(again)), ...(await lostInContrast(again))]
      if (troubles.length > 0) found[screen] = troubles
    }
    const rail = (name: string) => again.getByRole('button', { name, exact: true }).first()

    await again.keyboard.press('Control+KeyN')
    await expect(again.locator('.ProseMirror')).toBeFocused()
    await again.keyboard.type('[] Хлеб')
    await again.keyboard.press('Enter')
    await again.keyboard.press('Enter')
    await again.keyboard.type('/')
    await expect(again.getByRole('listbox')).toBeVisible()
    await look('page and slash menu')
    await again.keyboard.press('Escape')

    await rail('Доска').click()
    await again.getByRole('button', { name: 'Все проекты' }).first().click()
    await expect(again.locator('.kanban-card').first()).toBeVisible()
    await look('board')
    await again.getByText('Список', { exact: true }).click()
    await expect(again.getByRole('grid')).toBeVisible()
    await look('list')
    await rail('Календарь').click()
    await expect(again.getByRole('button', { name: /^\+ ещё/ }).first()).toBeVisible()
    await look('calendar')

    await again.keyboard.press('Control+KeyK')
    await again.keyboard.type('чай')
    await expect(again.getByRole('option').first()).toBeVisible()
    await look('search')
    await again.keyboard.press('Escape')

    await again.keyboard.press('Control+Comma')
    const tabs = again.getByRole('dialog').getByRole('navigation').getByRole('button')
    await expect(tabs.first()).toBeVisible()
    // The list of tabs is taken once and does not wait for any to appear, hence the check before
    // it.
    for (const tab of await tabs.all()) {
      await tab.click()
      await look(`settings: ${await tab.textContent()}`)
    }
    expect(found).toEqual({})
  })
}
