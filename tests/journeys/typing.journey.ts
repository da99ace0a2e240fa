import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import type { ProgramWindow } from '../window'
import { expect, leaveWelcome, reload, test } from './app'
import { makeTrouble, type Trouble, takeConnection } from './troubled-connection'

// Somebody types without a pause into a document, a text page, a block of code and a comparison,
// while the backend fails and the window is closed, reloaded or killed. What was called saved is
// there afterwards, always.
//   npm run typing -- 17       repeats a run
//   npm run typing -- 1-100    a hundred of them
const [firstSeed = 1, lastSeed = firstSeed] = (process.env.TYPING_SEEDS ?? '1-3')
  .split('-')
  .map(Number)

const ROUNDS = 4
const AT_MOST_LOST_MS = 3000
// Of long pages only what changes in them travels.
const longText = 'давно 😀 '.repeat(1000)

declare const window: Window &
  typeof globalThis & {
    api: import('../../bridge/page-bridge').PageBridge
    // The last word of each page that stood under "Сохранено".
    promised: Record<PageKind, number>
  }

// `code`: a document that holds a block of code; `comparison`: one with two of them side by side.
const KINDS = ['document', 'text', 'code', 'comparison'] as const
type PageKind = (typeof KINDS)[number]

interface WrittenPage {
  id: string
  // When each word was finished. All of them are numbered.
  typedAt: number[]
}

for (let seed = firstSeed; seed <= lastSeed; seed++) {
  test(`no saved word is lost in run ${seed}`, async ({ app }) => {
    const random = randomFrom(seed)
    const pages = await createPages(app.page)
    for (let round = 0; round < ROUNDS; round++) {
      // With a backend that answers, the promise is stricter.
      const isCalm = random() < 0.5
      const end = pick(random, ['kill', 'kill', 'reload', 'close'] as const)
      await test.step(`${isCalm ? 'calm' : 'troubled'}, then ${end}`, async () => {
        await watchPromises(app.page)
        await takeConnection(app.page)
        await typeOn(app.page, pages, random, isCalm)
        await leave(app, pages, random, isCalm, end)
      })
    }
  })
}

async function createPages(page: Page): Promise<Record<PageKind, WrittenPage>> {
  await leaveWelcome(page)
  const begin = async (kind: PageKind): Promise<WrittenPage> => {
    await expect(editor(page, kind)).toBeFocused()
    await page.keyboard.insertText(longText)
    await page.keyboard.press('Enter')
    const id = await page.locator('[data-tab-active]').getAttribute('data-tab-id')
    return { id: id ?? '', typedAt: [] }
  }
  const document = await begin('document')
  await page.keyboard.press('Control+Alt+KeyN')
  const text = await begin('text')
  const addCode = async () => {
    await page.keyboard.press('Control+KeyN')
    await expect(editor(page, 'document')).toBeFocused()
    await page.keyboard.type('/код')
    await page.keyboard.press('Enter')
  }
  await addCode()
  const code = await begin('code')
  await addCode()
  await page.getByRole('button', { name: 'Сравнить рядом' }).click()
  const comparison = await begin('comparison')
  const pages = { document, text, code, comparison }
  // Trouble that comes before would leave no page to write in.
  for (const { id } of Object.values(pages)) {
    await expect.poll(() => storedText(page, id)).toContain(longText.trim())
  }
  return pages
}

async function typeOn(
  page: Page,
  pages: Record<PageKind, WrittenPage>,
  random: () => number,
  isCalm: boolean,
): Promise<void> {
  let kind = await showPage(page, pages, pick(random, KINDS))
  const end = Date.now() + 3000 + random() * 4000
  while (Date.now() < end) {
    const chance = random()
    if (chance < 0.04) kind = await showPage(page, pages, pick(random, KINDS))
    else if (chance < 0.08) await page.keyboard.press('Enter')
    else if (chance < 0.1) await turnSheet(page)
    else if (chance < 0.2 && !isCalm) {
      const trouble: Trouble = pick(random, ['refuse', 'stall', 'answer late', 'cut'])
      await makeTrouble(page, trouble, random() * 5000)
    } else await typeWord(page, pages[kind], random)
  }
}

// A block of code goes over the whole page, or back into it.
async function turnSheet(page: Page): Promise<void> {
  await page.evaluate(() => {
    const buttons = document.querySelectorAll<HTMLElement>('.note-code-maximize-btn')
    buttons[buttons.length - 1]?.click()
  })
}

async function leave(
  app: ProgramWindow,
  pages: Record<PageKind, WrittenPage>,
  random: () => number,
  isCalm: boolean,
  end: 'kill' | 'reload' | 'close',
): Promise<void> {
  const { page } = app
  const shownId = await page.locator('[data-tab-active]').getAttribute('data-tab-id')
  const kind = KINDS.find(each => pages[each].id === shownId) ?? 'document'
  if (end === 'kill') {
    const lastWord = typeWord(page, pages[kind], random).catch(() => {})
    await sleep(random() * 300)
    const promised = await page.evaluate(() => window.promised)
    const killedAt = Date.now()
    await app.kill()
    await lastWord
    await app.start()
    for (const each of KINDS) {
      const { typedAt } = pages[each]
      const due = typedAt.filter(at => at < killedAt - AT_MOST_LOST_MS).length
      await expectWords(app.page, pages[each], Math.max(promised[each], isCalm ? due : 0))
    }
    return
  }
  // The program answers the browser's question.
  page.on('dialog', () => {})
  if (!isCalm) {
    await expect(savedSign(page)).toBeVisible()
    if (end === 'close') await expectWindowToStay(page, pages[kind], random)
    await makeTrouble(page, 'cut', random() * 5000)
  }
  await typeWord(page, pages[kind], random)
  const counts = KINDS.map(each => [each, pages[each].typedAt.length] as const)
  if (end === 'reload') {
    await reload(page)
  } else {
    const isGone = page.waitForEvent('close')
    await page.close({ runBeforeUnload: true })
    // The fingers are faster than the eyes.
    await typeWord(page, pages[kind], random).catch(() => {})
    await isGone
    await app.kill()
    await app.start()
  }
  for (const [each, count] of counts) await expectWords(app.page, pages[each], count)
}

// As long as something can't be saved, the window says so, whatever is typed, and doesn't
// close.
async function expectWindowToStay(page: Page, written: WrittenPage, random: () => number) {
  await makeTrouble(page, 'refuse', 8000)
  const end = Date.now() + 5000
  while (Date.now() < end) await typeWord(page, written, random)
  await expect(page.getByText('Ошибка сохранения')).toBeVisible({ timeout: 100 })
  await page.close({ runBeforeUnload: true })
  await expect(page.getByText(/^Правки не сохранились. Закройте/)).toBeVisible()
  await expect(savedSign(page)).toBeVisible()
}

// All words up to some number are stored, none is missing between them. Writing goes on
// after the last one.
async function expectWords(page: Page, written: WrittenPage, atLeast: number): Promise<void> {
  await page.waitForFunction(() => document.querySelector('.ProseMirror, .cm-content'))
  const body = await storedText(page, written.id)
  // Code is stored twice, for older readers.
  const text = body.replace(/data-source="[^"]*"/g, '')
  const words = [...text.matchAll(/слово(\d+)ъ/g)].map(match => Number(match[1]))
  expect(words).toEqual(words.map((_, index) => index + 1))
  expect(words.length).toBeGreaterThanOrEqual(atLeast)
  written.typedAt.length = words.length
}

function storedText(page: Page, id: string): Promise<string> {
  return page.evaluate(async id => (await window.api.invoke('items:get', { id }))?.body ?? '', id)
}

const editors = {
  document: '.ProseMirror',
  text: '.cm-content',
  code: '.ProseMirror > .note-code-block .cm-content',
  comparison: '.note-code-compare > :last-child .cm-content',
}
const editor = (page: Page, kind: PageKind) => page.locator(editors[kind])
const savedSign = (page: Page) => page.getByText(/^Сохранено/)

async function showPage(
  page: Page,
  pages: Record<PageKind, WrittenPage>,
  kind: PageKind,
): Promise<PageKind> {
  await page.locator(`[data-tab-id="${pages[kind].id}"]`).click()
  await editor(page, kind).click()
  await page.keyboard.press('Control+End')
  return kind
}

async function typeWord(page: Page, { typedAt }: WrittenPage, random: () => number) {
  await page.keyboard.type(` слово${typedAt.length + 1}ъ`, { delay: random() * 50 })
  typedAt.push(Date.now())
}

async function watchPromises(page: Page): Promise<void> {
  await page.evaluate(() => {
    const promised = { document: 0, text: 0, code: 0, comparison: 0 }
    window.promised = promised
    let before: { kind: PageKind; word: number } | null = null
    setInterval(() => {
      const isSaved = document
        .querySelector('footer [role=status]')
        ?.textContent?.startsWith('Сохр')
      const text = [...document.querySelectorAll('.cm-content')].at(-1)
      const written = text ?? document.querySelector('.ProseMirror')
      const block = text?.closest('.ProseMirror') ? 'code' : 'text'
      const pair = text?.closest('.note-code-compare') ? 'comparison' : block
      const kind = text ? pair : 'document'
      const word = Number(
        written?.textContent
          ?.match(/слово(\d+)ъ/g)
          ?.at(-1)
          ?.slice(5, -1) ?? 0,
      )
      // The sign of a moment ago may still stand when a letter appears.
      if (isSaved && before?.kind === kind) promised[kind] = Math.max(promised[kind], before.word)
      before = isSaved ? { kind, word } : null
    }, 50)
  })
}

function pick<Entry>(random: () => number, list: readonly Entry[]): Entry {
  return list[Math.floor(random() * list.length)] as Entry
}

function randomFrom(seed: number): () => number {
  let state = seed * 0x9e3779b9
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}
