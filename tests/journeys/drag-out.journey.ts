import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

test('a page leaves the window as a file', async ({ app }) => {
  const { page } = app
  await expect(page.getByTestId('onboarding-welcome')).toBeVisible()
  await page.keyboard.press('Escape')
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    const place = { type: 'note', project_id: project?.id ?? '', body_format: 'text' } as const
    await invoke('items:create', { ...place, title: 'смета.txt', body: 'Стол: 12' })
  })
  await page.getByRole('button', { name: 'Развернуть проект' }).click()
  const row = page.locator('[data-open-item]', { hasText: 'смета.txt' })
  const { x, y } = (await row.boundingBox()) ?? { x: 0, y: 0 }

  const dragged = page.evaluate(
    () =>
      new Promise(resolve => {
        window.addEventListener('dragstart', ({ dataTransfer }) => {
          resolve([...(dataTransfer?.files ?? [])].map(file => file.name))
        })
      }),
  )
  // The browser keeps the drag to itself instead of handing it to the desktop.
  const browser = await page.context().newCDPSession(page)
  await browser.send('Input.setInterceptDrags', { enabled: true })
  const mouse = (type: 'mousePressed' | 'mouseMoved', distance: number) =>
    browser.send('Input.dispatchMouseEvent', {
      type,
      x: x + 40 + distance,
      y: y + 10,
      button: 'left',
      buttons: 1,
      clickCount: 1,
      modifiers: CTRL,
    })
  await mouse('mousePressed', 0)
  // As long as a hand takes.
  await page.waitForTimeout(200)
  await mouse('mouseMoved', 3)
  await mouse('mouseMoved', 30)
  expect(await dragged).toEqual(['смета.txt'])
  const folder = join(app.home, 'dragged')
  const content = () => {
    const files = existsSync(folder) ? readdirSync(folder, { recursive: true }) : []
    const name = files.find(each => String(each).endsWith('смета.txt'))
    return name && readFileSync(join(folder, String(name)), 'utf8')
  }
  await expect.poll(content).toBe('Стол: 12')
})

const CTRL = 2
