import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, type CDPSession, chromium, type Page } from '@playwright/test'
import { startProgram } from '../program'
import { ProgramWindow, remove } from '../window'
import { fillStore } from './fill'
import { compare, type Figure, type Row } from './measure'

declare const window: { bare: { open(html: string): number; focusEnd(): void } }

const KEYS = 'слово и дело '

export const editorRows: Row[] = [
  {
    name: 'start to first painted view, with 10,000 items in the store',
    against: 'the same browser with an empty page',
    aim: 2,
    async measure() {
      const home = mkdtempSync(join(tmpdir(), 'zelkora-bench-'))
      const program = await startProgram(home)
      await fillStore(program, 10_000)
      await program.kill()
      try {
        return await compare(
          async () => {
            const window = new ProgramWindow(home)
            const start = Date.now()
            try {
              await window.start()
              const ready = await window.page.waitForFunction(() => {
                const [mark] = performance.getEntriesByName('ui-ready')
                return mark && performance.timeOrigin + mark.startTime
              })
              return ((await ready.jsonValue()) ?? Number.NaN) - start
            } finally {
              await window.kill()
            }
          },
          async () => {
            const start = Date.now()
            const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
            const page = await browser.newPage()
            await page.setContent('<p>Пусто</p>')
            const painted = await page.evaluate(async () => {
              await new Promise(requestAnimationFrame)
              await new Promise(requestAnimationFrame)
              return performance.timeOrigin + performance.now()
            })
            await browser.close()
            return painted - start
          },
          5,
        )
      } finally {
        await remove(home)
      }
    },
  },
  {
    name: 'key press to painted letter, in a page of 200 KB',
    against: 'a bare view of the same document',
    aim: 1.3,
    measure: () =>
      onEditor(pageOf(200), async (page, bare) => {
        await page.keyboard.press('Control+End')
        await bare.evaluate(() => window.bare.focusEnd())
        const ours = await workOfTyping(page)
        const theirs = await workOfTyping(bare)
        return compare(ours, theirs)
      }),
  },
  {
    name: 'opening a page of 1 MB',
    against: 'parsing and drawing it in a bare view',
    aim: 1.5,
    measure: () =>
      onEditor(pageOf(1000), (page, bare, html) =>
        compare(
          async () => {
            await page.keyboard.press('Control+w')
            await page.waitForSelector('.ProseMirror', { state: 'detached' })
            return page.evaluate(async () => {
              const start = performance.now()
              document.dispatchEvent(
                new KeyboardEvent('keydown', {
                  code: 'KeyT',
                  key: 'T',
                  ctrlKey: true,
                  shiftKey: true,
                  bubbles: true,
                }),
              )
              while (!document.querySelector('.ProseMirror > :last-child')) {
                await new Promise(requestAnimationFrame)
              }
              return performance.now() - start
            })
          },
          () => bare.evaluate(text => window.bare.open(text), html),
          9,
        ),
      ),
  },
]

export function pageOf(kilobytes: number): string {
  const line = 'Обычный абзац заметки с <strong>несколькими словами</strong> о том, что было. '
  const blocks: string[] = []
  for (let size = 0; size < kilobytes * 1000; ) {
    const number = blocks.length
    const block =
      number % 12 === 0 ? `<h2>Раздел ${number}</h2>` : `<p>${number} ${line.repeat(3)}</p>`
    size += Buffer.byteLength(block)
    blocks.push(block)
  }
  return blocks.join('')
}

// How long the page is busy with one letter, from the key to the picture.
async function workOfTyping(page: Page): Promise<() => Promise<number>> {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable')
  return async () => {
    const before = await busyMs(session)
    await page.keyboard.type(KEYS, { delay: 20 })
    return ((await busyMs(session)) - before) / KEYS.length
  }
}

async function busyMs(session: CDPSession): Promise<number> {
  const { metrics } = await session.send('Performance.getMetrics')
  return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000
}

async function onEditor(
  html: string,
  measure: (page: Page, bare: Page, html: string) => Promise<Figure>,
): Promise<Figure> {
  const home = mkdtempSync(join(tmpdir(), 'zelkora-bench-'))
  const program = await startProgram(home)
  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  try {
    const project = await program.invoke('projects:create', { name: 'Проект' })
    const item = await program.invoke('items:create', {
      type: 'note',
      title: 'Страница',
      project_id: project.id,
      body: html,
      prepend_note_date: false,
    })
    const page = await browser.newPage()
    await page.goto(program.address)
    await page.waitForFunction(() => document.querySelector('#root')?.childElementCount)
    // A second start hands its wish to the running program.
    const address = `zelkora://${project.id}/note/${item.slug}`
    spawnSync(process.execPath, ['dist/host/main.js', '--no-window', '--home', home, address])
    await page.waitForSelector('.ProseMirror > :last-child')
    // The welcome.
    await page.keyboard.press('Escape')
    await page.click('.ProseMirror > :first-child')
    return await measure(page, await openBare(browser, html), html)
  } finally {
    await browser.close()
    await program.kill()
    rmSync(home, { recursive: true, force: true })
  }
}

async function openBare(browser: Browser, html: string): Promise<Page> {
  const page = await browser.newPage()
  await page.addScriptTag({ content: readFileSync('dist/bench/bare-page.js', 'utf8') })
  await page.evaluate(text => window.bare.open(text), html)
  return page
}
