import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium, type Page } from '@playwright/test'
import type { PageBridge } from '../../bridge/page-bridge'
import { startProgram } from '../program'
import { remove } from '../window'
import { compare, type Row } from './measure'
import { fillTree } from './sidebar-rows'

declare const window: { api: PageBridge }

// What costs after ten years as much as after one.
export const yearsRows: Row[] = [
  yearsRow('a start, up to the painted tree', 7, async (home, browser) => ({
    async measure() {
      const start = performance.now()
      const { page, close } = await openWindow(home, browser)
      const ms = performance.now() - start
      await page.close()
      await close()
      return ms
    },
    close: async () => {},
  })),
  yearsRow('a new page, up to the tree that holds it', 15, async (home, browser) => {
    const { page, close } = await openWindow(home, browser)
    return { measure: () => page.evaluate(createPage), close }
  }),
]

async function createPage(): Promise<number> {
  const { invoke } = window.api
  const project_id = (await invoke('projects:list')).at(-1)?.id ?? ''
  const start = performance.now()
  const { id } = await invoke('items:create', { type: 'note', title: 'Новая', project_id })
  const { notesByProject } = await invoke('sidebar:today')
  if (!notesByProject[project_id]?.some(row => row.id === id)) throw new Error('Not in the tree')
  return performance.now() - start
}

async function openWindow(
  home: string,
  browser: Browser,
): Promise<{ page: Page; close(): Promise<void> }> {
  const program = await startProgram(home)
  const page = await browser.newPage()
  await program.show(page)
  await page.locator('[data-drag-row-owner]').first().waitFor()
  return { page, close: program.kill }
}

interface Use {
  measure(): Promise<number>
  close(): Promise<void>
}

function yearsRow(
  name: string,
  rounds: number,
  use: (home: string, browser: Browser) => Promise<Use>,
): Row {
  return {
    name: `${name}, with 40,000 pages`,
    against: 'with 4,000',
    aim: 1.3,
    async measure() {
      const homes = [1000, 100].map(pagesPerProject => ({
        home: mkdtempSync(join(tmpdir(), 'zelkora-bench-')),
        pagesPerProject,
      }))
      const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
      const uses: Use[] = []
      try {
        for (const { home, pagesPerProject } of homes) {
          await fillTree(home, 40, pagesPerProject)
          uses.push(await use(home, browser))
        }
        const [many, few] = uses as [Use, Use]
        return await compare(many.measure, few.measure, rounds)
      } finally {
        await browser.close()
        for (const { close } of uses) await close()
        for (const { home } of homes) await remove(home)
      }
    },
  }
}
