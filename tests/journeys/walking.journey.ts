/*
 * Takes seeded random walks through the program and checks that no typed word ends up in another
 * page. A step picks a way by name from a table, runs it and then types the next numbered word
 * without clicking first, so a way has to leave the focus where writing is possible. The walk
 * keeps a list of page ids whose index is the number of the word, and typing, writing from a
 * second window and the closing comparison all rest on its length and order. At the end the stored
 * bodies are read through the bridge and searched for the words that the list expects in them.
 */
import type { Locator, Page } from '@playwright/test'
import { textMark } from '../../shared/text/text-mark'
import { Random } from '../sync/random'
import type { ProgramWindow } from '../window'
import { expect, leaveWelcome, reload, test } from './app'
import { protect, unlock } from './password'
import { openSecondWindow } from './second-window'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// Somebody wanders through all views, and types on at once wherever he comes to. In the end each
// word is in the page that the window showed it in.
//   npm run typing -- 17       repeats a walk
//   npm run typing -- 1-100    a hundred of them
const [firstSeed = 1, lastSeed = firstSeed] = (process.env.TYPING_SEEDS ?? '4')
  .split('-')
  .map(Number)

const STEPS = 25
const PASSWORD = 'мастер-пароль'

class Walk {
  // By the number of each word: the page that showed it.
  private readonly shownIn: string[] = []
  // The pages of another space.
  private readonly aside = new Set<string>()
  /**
   * Opened by writeElsewhere when first needed and set back to null by end(), so that a later step
   * opens a new one.
   */
  private window: Page | null = null
  /**
   * Once set it stays for the whole walk: the password is given a single time, and from then on a
   * restart has to be followed by unlocking.
   */
  private isProtected = false

  constructor(
    private readonly app: ProgramWindow,
    readonly random: Random,
  ) {}

  /**
   * Asked from the app at each use instead of being kept, so that steps after a restart work with
   * whatever page the app holds then.
   */
  get page(): Page {
    return this.app.page
  }

  async press(...keys: string[]): Promise<void> {
    for (const key of keys) await this.page.keyboard.press(key)
  }

  view(name: string): Promise<void> {
    return this.page.getByRole('button', { name, exact: true }).first().click()
  }

  /**
   * Without rows this does nothing and draws no random number either, so what a seed leads to
   * depends also on what is on the screen.
   */
  async clickAny(rows: Locator): Promise<void> {
    const count = await rows.count()
    if (count > 0) await rows.nth(this.random.below(count)).click()
  }

  async type(): Promise<void> {
    // The number is the length of the list before the push, so the word w3x is found again at
    // index 3. The closing x keeps w1x from being found inside w12x, and the blank in front parts
    // the word from the one before.
    const number = this.shownIn.length
    await this.page.keyboard.type(`${this.random.pick([' ', '  '])}w${number}x`)
    // Polled until a visible editor holds the word and its tab has an id. The keys are sent long
    // before the program has drawn them, so a single look could come too early.
    const place = () => this.page.evaluate(placeOf, `w${number}x`)
    await expect.poll(place, `the word w${number}x`).toBeTruthy()
    this.shownIn.push((await place()) ?? '')
  }

  // What stands there is stored before, and what comes too late goes into no other page.
  async lock(): Promise<void> {
    if (!this.isProtected) await this.page.evaluate(protect, PASSWORD)
    this.isProtected = true
    // It would need another address afterwards.
    await this.end()
    // This waits until the word is on the screen and listed, so the final check demands it
    // although the lock follows at once.
    await this.type()
    // Not awaited yet, so that the next letters are typed while the lock is under way. A call that
    // is rejected meanwhile must not end the walk.
    const lock = this.page.evaluate(() => window.api.invoke('storage:lock')).catch(() => {})
    // These letters are not listed, so expectWords accepts both their loss and their being kept.
    await this.page.keyboard.type(' and more')
    await lock
    await this.unlock()
  }

  async restart(): Promise<void> {
    await this.end()
    await this.app.restart()
    await this.unlock()
  }

  private async unlock(): Promise<void> {
    if (this.isProtected) await unlock(this.page, PASSWORD)
  }

  async end(): Promise<void> {
    // Closes the whole browser that the second page belongs to, not just the page. With no second
    // window the chain stops at once.
    await this.window?.context().browser()?.close()
    this.window = null
  }

  // In the page in front, as another window does.
  async writeElsewhere(): Promise<void> {
    this.window ??= (await openSecondWindow(this.app.home)).page
    // The walk types after each way, so the last id in the list is that of the page written in
    // just before this step.
    const id = this.shownIn.at(-1) ?? ''
    const item = await this.window.evaluate(id => window.api.invoke('items:get', { id }), id)
    const [text, word] = [item?.body ?? '', `w${this.shownIn.length}x`]
    // The lookbehind splits after a closing tag without consuming it: <p>a</p><p>b</p> becomes two
    // whole paragraphs. Joining them with nothing between gives the same markup back, as joining
    // with a line break does for plain text.
    const lines = item?.body_format === 'text' ? text.split('\n') : text.split(/(?<=<\/p>)/)
    const line = item?.body_format === 'text' ? word : `<p>${word}</p>`
    // One more than the number of lines, since the new one may also come behind the last: two
    // lines leave the places 0, 1 and 2.
    const at = this.random.below(lines.length + 1)
    const body = lines.toSpliced(at, 0, line).join(item?.body_format === 'text' ? '\n' : '')
    // Both began fields are made from the body as it was read, not from the changed one.
    const change = { id, body, began_from: textMark(text), began_text: text }
    await this.window.evaluate(change => window.api.invoke('items:update', change), change)
    // The word took its number from the length before this push, so leaving it out would shift the
    // numbers of later words.
    this.shownIn.push(id)
  }

  tabsInFront(): Promise<(string | null)[]> {
    const tabs = this.page.locator('[data-tab-active]')
    return tabs.evaluateAll(all => all.map(tab => tab.getAttribute('data-tab-id')))
  }

  async missingOnScreen(ids: readonly (string | null)[]): Promise<string[]> {
    const shown = await this.page.locator('.ProseMirror, .cm-content').allTextContents()
    // The index in flatMap is the number of the word. With shownIn a, b, a and the id a, the words
    // w0x and w2x are expected.
    const words = this.shownIn.flatMap((id, number) => (ids.includes(id) ? `w${number}x` : []))
    return words.filter(word => !shown.some(text => text.includes(word)))
  }

  // As they are seen, but for the blank typed last.
  lines(): Promise<string[]> {
    const lines = this.page.locator('.ProseMirror > p')
    // Paragraphs directly in the sheet count, but not those in lists or cells. One blank at the
    // end is cut, and lines left empty are dropped.
    return lines.evaluateAll(all =>
      all.map(line => line.textContent?.replace(/ $/, '') ?? '').filter(Boolean),
    )
  }

  // One that the search finds: in the space in front, and not grown together with another one.
  async anyWord(): Promise<string> {
    const ids = this.shownIn.filter(id => !this.aside.has(id))
    // Ids repeat in the list, so they go through a Set to have a page read once. Storage lags
    // behind typing, hence the poll before a word is picked.
    const wordsAlone = () => this.page.evaluate(storedWords, [...new Set(ids)])
    await expect.poll(wordsAlone).not.toEqual([])
    return this.random.pick(await wordsAlone())
  }

  async typeAside(): Promise<void> {
    await this.type()
    // The whole page is marked, so none of its words is offered to the search, while expectWords
    // still looks for them.
    this.aside.add(this.shownIn.at(-1) ?? '')
  }

  // True: there was none.
  async goToSpace(name: string): Promise<boolean> {
    const switcher = this.page.getByTestId('space-switcher')
    await switcher.click()
    const space = this.page.getByRole('menu').getByText(name, { exact: true })
    const isNew = (await space.count()) === 0
    if (isNew) {
      await this.page.getByText('Новый спейс').click()
      await this.page.keyboard.type(name)
      await this.press('Enter')
    } else await space.click()
    // Keys pressed before the switcher shows the new name could still reach the former space.
    await expect(switcher).toHaveText(name)
    return isNew
  }

  async expectWords(): Promise<void> {
    const missing = () =>
      this.page.evaluate(async shownIn => {
        const { invoke } = window.api
        const texts = new Map<string, string>()
        for (const id of new Set(shownIn))
          texts.set(id, (await invoke('items:get', { id }))?.body ?? '')
        // Returns the numbers of the missing words: for shownIn a, a and a body that holds just
        // w0x the result is 1 alone. A failure thus names the lost words.
        return shownIn.flatMap((id, number) =>
          texts.get(id)?.includes(`w${number}x`) ? [] : number,
        )
      }, this.shownIn)
    await expect.poll(missing).toEqual([])
  }
}

// In the browser.
async function storedWords(ids: string[]): Promise<string[]> {
  const items = await Promise.all(ids.map(id => window.api.invoke('items:get', { id })))
  // Tags become blanks, so that words of neighbouring paragraphs don't touch once the markup is
  // gone.
  const texts = items.map(item => item?.body?.replace(/<[^>]*>/g, ' ') ?? '')
  // In w1xw2x there is no word boundary between the two, so neither is returned. The search is
  // given words that stand alone.
  return texts.flatMap(text => text.match(/\bw\d+x\b/g) ?? [])
}

/**
 * Handed to page.evaluate, so it may use nothing from outside its own body but what the browser
 * has.
 */
function placeOf(word: string): string | null {
  for (const text of document.querySelectorAll('.ProseMirror, .cm-content')) {
    if (!text.textContent?.includes(word) || !text.checkVisibility()) continue
    const pane = text.closest('[data-workspace-pane]')
    // With several panes the active tab of the pane around the word counts. An editor outside any
    // pane falls back to the first active tab of the document.
    const tab =
      pane?.querySelector('[data-tab-active]') ?? document.querySelector('[data-tab-active]')
    return tab?.getAttribute('data-tab-id') ?? null
  }
  return null
}

// All end where one can write.
const ways: Record<string, (walk: Walk) => Promise<unknown>> = {
  'goes on': async () => {},
  'begins a line': walk => walk.press('End', 'Enter'),
  'begins a line further in': walk => walk.press('End', 'Enter', 'Tab', 'Tab'),
  'new page': walk => walk.press('Control+KeyN'),
  'new text page': walk => walk.press('Control+Alt+KeyN'),
  'next tab': walk => walk.press('Control+Tab'),
  'a tab': walk => walk.clickAny(walk.page.locator('[data-tab-id]')),
  'a row of the tree': walk =>
    walk.clickAny(walk.page.locator('[role=treeitem]:not([data-sidebar-project-id])')),
  'closes a tab and opens it again': walk => walk.press('Control+KeyW', 'Control+Shift+KeyT'),
  'two panes': async walk => {
    if ((await walk.page.locator('[data-workspace-pane]').count()) < 2) {
      await walk.press('Control+Backslash')
    } else await walk.press(walk.random.pick(['Control+Alt+ArrowLeft', 'Control+Alt+ArrowRight']))
  },
  'the search': async walk => {
    // Chosen before the search opens, as it waits for storage.
    const word = await walk.anyWord()
    await walk.press('Control+KeyK')
    await walk.page.keyboard.type(word)
    await walk.press('Enter')
  },
  'closes a page and searches for it': async walk => {
    await walk.press('Control+KeyW')
    // The table is complete by the time a step runs, so one way can call another.
    await ways['the search']?.(walk)
  },
  'the board and back': async walk => {
    await walk.view('Доска')
    await walk.view('Документы')
  },
  'the calendar and back': async walk => {
    await walk.view('Календарь')
    await walk.view('Документы')
  },
  'takes back and does again': async walk => {
    const times = 1 + walk.random.below(5)
    // As many steps forward as back: for times = 3 it is Z Z Z Y Y Y. Fewer of the second key
    // would leave words taken back that the end of the walk asks for.
    for (const key of ['Control+KeyZ', 'Control+KeyY']) {
      for (let time = 0; time < times; time++) await walk.press(key)
    }
  },
  'another format': async walk => {
    const pane = walk.page.locator('[data-pane-focused]')
    const room = (await pane.count()) > 0 ? pane : walk.page
    await room.getByRole('button', { name: /^Формат: / }).click()
    const rows = walk.page.getByRole('button', { name: /^(Документ |Простой текст )/ })
    // The row without aria-current is the format not in use, so the step changes the format
    // whichever one the page has.
    await rows.and(walk.page.locator(':not([aria-current])')).click()
  },
  'another window': walk => walk.writeElsewhere(),
  'another project': walk =>
    walk.page.evaluate(async () => {
      const { invoke } = window.api
      const [tab] = document.querySelectorAll(
        '[data-pane-focused] [data-tab-active], [data-tab-active]',
      )
      const others = (await invoke('projects:list')).filter(({ name }) => name === 'Другой')
      // With none or one project of this name another is created. From two on the second is used,
      // so a long walk doesn't pile them up.
      const { id } = others[1] ?? (await invoke('projects:create', { name: 'Другой' }))
      const item_id = tab?.getAttribute('data-tab-id') ?? ''
      await invoke('items:move-to-folder', { item_id, folder_id: null, project_id: id })
    }),
  'selects all and goes on beside it': walk =>
    walk.press(
      'Control+KeyA',
      'Control+KeyA',
      walk.random.pick(['ArrowRight', 'ArrowLeft', 'ArrowDown', 'ArrowUp', 'End', 'PageDown']),
    ),
  'another space and back': async walk => {
    const isNew = await walk.goToSpace('Дом')
    // A new space gets a page first, as a word is typed there next.
    if (isNew) await walk.press('Control+KeyN')
    await walk.typeAside()
    await walk.goToSpace('Основной')
  },
  'a lock': async walk => {
    await walk.lock()
    // The focus has to be back in a text without a click, because the walk types on directly after
    // this.
    await expect(walk.page.locator('.ProseMirror:focus, .cm-content:focus')).toBeVisible()
  },
  'ends and starts again': async walk => {
    await walk.restart()
    await expect(walk.page.locator('.ProseMirror:focus, .cm-content:focus')).toBeVisible()
    await ways['takes back and does again']?.(walk)
  },
  'loads anew': async walk => {
    const tabs = await walk.tabsInFront()
    // Those of another window may still be on their way.
    await expect.poll(() => walk.missingOnScreen(tabs)).toEqual([])
    // Read after the words of the other window have come in. Otherwise a late one would make the
    // lines differ after the reload.
    const lines = await walk.lines()
    await reload(walk.page)
    await expect(walk.page.locator('.ProseMirror:focus, .cm-content:focus')).toBeVisible()
    // Whatever another window has open.
    await expect.poll(() => walk.tabsInFront()).toEqual(tabs)
    await expect.poll(() => walk.lines()).toEqual(lines)
  },
}

// TYPING_SEEDS of 17 declares one test, since the last seed falls back to the first; 1-100
// declares a hundred, and without the variable seed 4 runs alone.
for (let seed = firstSeed; seed <= lastSeed; seed++) {
  test(`every word stays in the page that showed it, on walk ${seed}`, async ({ app }) => {
    await leaveWelcome(app.page)
    // Whether a page may be left the program answers.
    app.page.on('dialog', () => {})
    const walk = new Walk(app, new Random(seed))
    // The list must not be empty when the steps begin, since some ways take its last id or a word
    // from it.
    await walk.type()
    for (let step = 0; step < STEPS; step++) {
      // Drawn from the names in the order of the table: adding, removing or moving a way changes
      // the walk that a seed stands for.
      const name = walk.random.pick(Object.keys(ways))
      await test.step(name, async () => {
        await ways[name]?.(walk)
        await walk.type()
      })
    }
    await walk.expectWords()
    await walk.end()
  })
}
