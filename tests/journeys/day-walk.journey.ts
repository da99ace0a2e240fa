import type { Locator, Page } from '@playwright/test'
import type { Item } from '../../shared/records'
import { Random } from '../sync/random'
import { expect, leaveWelcome, pressSideButton, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// Somebody goes about a day's work: cards and events, the blocks of a page, back and forward. After
// each step the window answers, the keyboard is somewhere, and what is typed stands at the caret and
// has changed nothing else in the whole store.
//   npm run typing -- 17       repeats a walk
//   npm run typing -- 1-100    a hundred of them
const [firstSeed = 1, lastSeed = firstSeed] = (process.env.TYPING_SEEDS ?? '1')
  .split('-')
  .map(Number)

const STEPS = 25

const CODE = '.note-code-plaintext .cm-content'
const VIEWS = { Доска: '.kanban-column', Календарь: '.fc-timegrid' }

// Before a word. None changes a text but for its empty lines.
const MOVES = [
  [],
  [],
  ['End', 'Enter'],
  ['Home'],
  ['ArrowLeft'],
  ['ArrowDown'],
  ['ArrowDown', 'ArrowDown'],
  ['ArrowUp'],
  ['Control+Home'],
  ['Control+End'],
  ['PageDown'],
  ['Escape'],
  ['Shift+ArrowDown', 'ArrowRight'],
]

// After a word. It stands there as before.
const MENDS = [
  [],
  [],
  ['KeyA', 'Backspace'],
  ['KeyA', 'ArrowLeft', 'Delete'],
  ['Control+KeyZ', 'Control+KeyY'],
]

// One red point.
const GIF = 'R0lGODlhAQABAIAAAP8AAP///yH5BAAAAAAALAAAAAABAAEAAAICRAEAOw=='

// By their ids: what the user sees of the pages.
type Store = Record<string, Partial<Item>>

class DayWalk {
  expected: Store = {}
  private readonly complaints: string[] = []
  // In capitals: no id can hold one by chance.
  private words = 0
  private readonly removed: Store[] = []

  constructor(
    readonly page: Page,
    readonly random: Random,
  ) {
    page.on('pageerror', error => this.complaints.push(String(error)))
    page.on('console', message => {
      if (message.type() === 'error') this.complaints.push(message.text())
    })
  }

  async begin(): Promise<void> {
    this.page.setDefaultTimeout(20_000)
    await this.page.evaluate(fill, GIF)
    this.expected = await this.read()
    const project = this.page.getByRole('treeitem', { name: 'Новый проект' })
    await project.locator('button').first().click()
  }

  async press(...keys: string[]): Promise<void> {
    for (const key of keys) await this.page.keyboard.press(key)
  }

  button(name: string): Locator {
    return this.page.getByRole('button', { name, exact: true }).first()
  }

  async show(view: 'Доска' | 'Календарь'): Promise<void> {
    await this.button(view).click()
    await expect(this.page.locator(VIEWS[view]).first()).toBeVisible()
  }

  // It may still be coming.
  async clickOne(places: Locator): Promise<void> {
    await expect(places.filter({ visible: true })).not.toHaveCount(0)
    await this.clickAny(places)
  }

  // False: there is none.
  async clickAny(places: Locator, options?: Parameters<Locator['click']>[0]): Promise<boolean> {
    const shown = places.filter({ visible: true })
    const count = await shown.count()
    if (count === 0) return false
    await shown.nth(this.random.below(count)).click(options)
    return true
  }

  open(title: string): Promise<void> {
    // Words may have been written into it.
    const name = new RegExp([...title].join('.*'))
    return this.page.getByRole('treeitem', { name }).click()
  }

  // In the page with the blocks, unless the one in front has such a place.
  async goTo(place: string): Promise<void> {
    const blocks = this.page.locator(place.replace(/ .cm-.*/, '')).filter({ visible: true })
    const places = this.page.locator(place).filter({ visible: true })
    if ((await blocks.count()) === 0) await this.open('Блоки')
    // Code has no text while it is out of sight, and a page scrolls to where it was left.
    const comeThere = async () => {
      await blocks.first().scrollIntoViewIfNeeded()
      return places.count()
    }
    await expect.poll(comeThere).toBeGreaterThan(0)
    await this.clickAny(this.page.getByRole('button', { name: /^Свернуть с листа/ }))
    await this.clickAny(places)
  }

  // Where Ctrl+A means this text alone.
  async writeAnew(place: string): Promise<void> {
    await this.goTo(place)
    const text = await this.page.locator(place).filter({ visible: true }).first().textContent()
    const word = `W${this.words++}X`
    await this.press('Control+KeyA')
    await this.page.keyboard.type(word)
    this.removed.length = 0
    const before = JSON.stringify(this.expected)
    const old = text?.replace(/\s/g, '') ?? ''
    this.expected = JSON.parse(before.replace(`| ${old} |`, `| ${word} |`))
    await expect.poll(() => this.read()).toEqual(this.expected)
  }

  // By its menu.
  async remove(tasks: Locator): Promise<void> {
    if (!(await this.clickAny(tasks, { button: 'right' }))) return
    await this.page.getByRole('menuitem', { name: 'Удалить…' }).click()
    await this.page.getByRole('dialog').getByRole('button', { name: 'Удалить' }).click()
    await expect.poll(async () => this.idsGone(await this.read())).toHaveLength(1)
    for (const id of this.idsGone(await this.read())) {
      this.removed.push({ [id]: this.expected[id] ?? {} })
      delete this.expected[id]
    }
  }

  // It takes back the deletion that a message still offers to take back.
  async undoOutsideTexts(): Promise<void> {
    const offers = this.page.getByRole('button', { name: 'Отменить', exact: true })
    // Under the pointer it stays.
    await offers
      .first()
      .hover({ timeout: 1000 })
      .catch(() => {})
    const isOffered = (await offers.count()) > 0
    await this.press('Control+KeyZ')
    if (isOffered) Object.assign(this.expected, this.removed.pop())
  }

  private idsGone(stored: Store): string[] {
    return Object.keys(this.expected).filter(id => !(id in stored))
  }

  async addTask(): Promise<void> {
    await this.show('Доска')
    const title = `W${this.words++}X`
    await this.clickAny(this.page.getByRole('button', { name: '+ Задача' }))
    await this.page.keyboard.type(title)
    await this.press('Enter', 'Escape')
    await this.expectNew(title)
    // The key means what was done last, which the board can't take back.
    this.removed.length = 0
  }

  async addPage(): Promise<void> {
    const [text, title] = [`W${this.words++}X`, `W${this.words++}X`]
    await this.press('Control+KeyN')
    await this.page.keyboard.type(text)
    const field = this.page.locator('[data-title-field]').filter({ visible: true })
    await expect(field).toHaveValue('Новая страница')
    await field.click()
    await this.page.keyboard.type(title)
    expect((await this.expectNew(title)).body).toBe(` | ${text} | `)
  }

  private async expectNew(title: string): Promise<Partial<Item>> {
    const find = async () =>
      Object.entries(await this.read()).find(([, item]) => item.title === title)
    await expect.poll(find).toBeDefined()
    const [id = '', item = {}] = (await find()) ?? []
    this.expected[id] = item
    return item
  }

  // Of the task in front, if one is.
  async choose(name: RegExp, choices: string, ...fields: (keyof Item)[]): Promise<void> {
    const list = await this.openList(this.rail.getByRole('button', { name }))
    if (list) await this.change(() => this.clickOne(list.locator(choices)), fields)
  }

  async addLabel(): Promise<void> {
    const list = await this.openList(this.rail.getByTestId('task-labels-control').locator('button'))
    if (list) await this.enter(list.getByTestId('label-picker-input'), 'labels')
  }

  async addEntry(): Promise<void> {
    await this.closeList()
    await this.enter(this.rail.locator('[data-checklist-add]'), 'checklist')
  }

  private get rail(): Locator {
    return this.page.getByTestId('task-properties-rail')
  }

  private async openList(buttons: Locator): Promise<Locator | null> {
    const list = await this.closeList()
    return (await this.clickAny(buttons)) ? list : null
  }

  // The last one may still be open.
  private async closeList(): Promise<Locator> {
    const list = this.page.locator('[data-floating-popover]')
    if ((await list.count()) > 0) await this.press('Escape')
    await expect(list).toHaveCount(0)
    return list
  }

  private async enter(places: Locator, field: keyof Item): Promise<void> {
    if (!(await this.clickAny(places))) return
    const write = async () => {
      await this.page.keyboard.type(`W${this.words++}X`)
      await this.press('Enter')
    }
    await this.change(write, [field])
  }

  async draw(): Promise<void> {
    await this.open('Рисунок')
    const canvas = this.page.locator('[data-canvas-surface]')
    await this.clickOne(this.page.getByRole('button', { name: 'Прямоугольник' }))
    const { x, y } = (await canvas.boundingBox()) ?? { x: 0, y: 0 }
    const [left, top] = [x + 300 + this.random.below(200), y + 150 + this.random.below(200)]
    const boxes = async () => {
      const texts = Object.values(await this.read()).map(({ body }) => body)
      return texts.join().split('"width":60,"height":60').length
    }
    const before = await boxes()
    const drag = async () => {
      await this.page.mouse.move(left, top)
      await this.page.mouse.down()
      await this.page.mouse.move(left + 60, top + 60, { steps: 4 })
      await this.page.mouse.up()
      // It is also saved while it is being drawn.
      await expect.poll(boxes).toBe(before + 1)
    }
    await this.change(drag, ['body'])
  }

  // Of the page in front nothing else changes.
  private async change(step: () => Promise<void>, fields: (keyof Item)[]): Promise<void> {
    const tab = this.page.locator('[data-tab-active]')
    const id = (await tab.getAttribute('data-tab-id')) ?? ''
    await step()
    const chosen = (store: Store) => fields.map(field => [field, store[id]?.[field]])
    const now = async () => chosen(await this.read())
    await expect.poll(now).not.toEqual(chosen(this.expected))
    this.expected[id] = { ...this.expected[id], ...Object.fromEntries(await now()) }
    this.removed.length = 0
  }

  async find(title: string): Promise<void> {
    await this.show('Доска')
    await this.press('Control+KeyK')
    await this.page.keyboard.type(title)
    const found = this.page.getByRole('option', { name: title }).first()
    await expect(found).toBeVisible()
    await found.click()
  }

  private read(): Promise<Store> {
    return this.page.evaluate(storedItems)
  }

  async look(): Promise<void> {
    const keys = () => this.page.evaluate(whereKeysGo)
    await expect.poll(keys).not.toBe('to nobody')
    if ((await keys()) === 'into a text') {
      const moves = this.random.pick(MOVES)
      // In a title it takes back all that was written there.
      const title = this.page.locator('[data-title-field]:focus')
      const isLost = moves.includes('Escape') && (await title.count()) > 0
      if (!isLost) await this.press(...moves)
    }
    if (/^into/.test(await keys())) await this.type()
    await expect.poll(() => this.read()).toEqual(this.expected)
    expect(this.complaints).toEqual([])
  }

  private async type(): Promise<void> {
    const word = `W${this.words++}X`
    const place = await this.page.evaluateHandle(() => document.activeElement)
    const before = await place.evaluate(textBeforeCaret)
    await this.page.keyboard.type(` ${word}`)
    // The key takes back what was done last.
    this.removed.length = 0
    if (before !== null) {
      const now = () => place.evaluate(textBeforeCaret)
      await expect.poll(now).toBe(`${before} ${word}`.slice(-20))
    }
    await this.press(...this.random.pick(MENDS))
    // Only Enter makes an entry of it, or a question to the assistant.
    const unsent = this.page.locator('[data-checklist-add]:focus, .chat-field:focus')
    if ((await unsent.count()) > 0) {
      await expect(unsent).toHaveValue(new RegExp(`${word}$`))
      await unsent.fill('')
      return
    }
    let now: Store = {}
    const rest = async () => {
      now = await this.read()
      return without(now, word)
    }
    await expect.poll(rest).toEqual(this.expected)
    this.expected = now
  }
}

// Null: the word isn't there.
function without(store: Store, word: string): Store | null {
  const text = JSON.stringify(store)
  if (!text.includes(word)) return null
  // It may have had a line of its own.
  return JSON.parse(text.replaceAll(word, '').replaceAll(' |  | ', ' | '))
}

const cards = (page: Page) => page.locator('.card-open')
const strip = (page: Page) => page.getByRole('region', { name: 'С доски' }).locator('.tray-chip')

// In the browser, as all that follow.
async function fill(gif: string): Promise<void> {
  const { invoke } = window.api
  const [first] = await invoke('items:list')
  const project_id = first?.project_id ?? ''
  // Whoever goes to a title that the program chose writes another.
  await invoke('items:update', { id: first?.id ?? '', title: 'Первая' })
  const add = (type: 'note' | 'task', title: string, body: string, more = {}) =>
    invoke('items:create', { type, title, project_id, body, prepend_note_date: false, ...more })
  const bytes = Uint8Array.from(atob(gif), letter => letter.charCodeAt(0))
  const shown = await add('note', 'Внутри', '<p>shown</p><p>elsewhere</p>')
  const picture = await invoke('attachments:save', { itemId: shown.id, mime: 'image/gif', bytes })
  const code = (language: string, text: string) =>
    `<div class="note-code-block" data-lang="${language}" data-lang-pinned="true"><span class="note-code-source-store">${text}</span></div>`
  const blocks = [
    code('plaintext', 'code'),
    '<div class="note-section"><div class="note-section-header"><span class="note-section-title">title</span></div><div class="note-section-body"><p>inside</p></div></div>',
    `<figure class="note-img-figure"><img src="${picture.url}" data-attachment-id="${picture.id}" width="300"><figcaption class="note-img-caption">caption</figcaption></figure>`,
    `<div class="note-page-embed" data-page-id="${shown.id}"></div>`,
    code('mermaid', 'flowchart TD\n  a[Дом]'),
    '<ul class="note-checklist"><li><input type="checkbox"><span>entry</span></li></ul>',
  ]
  await add('note', 'Блоки', blocks.map((block, at) => `<p>line ${at}</p>${block}`).join(''))
  const text = await add('note', 'Текст', '# head\n\ntext', { body_format: 'text' })
  await invoke('items:update', { id: text.id, language: 'markdown', lang_pinned: true })
  const at = (hour: number) => new Date(new Date().setHours(hour, 0, 0, 0)).toISOString()
  const times = { scheduled_at: at(10), scheduled_end_at: at(11), all_day: false }
  await invoke('items:create', { type: 'diagram', title: 'Рисунок', project_id })
  await add('task', 'Встреча', '<p>event</p>', times)
  for (const title of ['Дело', 'Другое']) await add('task', title, '<p>task</p>')
}

async function storedItems(): Promise<Store> {
  const { invoke } = window.api
  const ids = (await invoke('items:list')).map(({ id }) => id)
  const items = await Promise.all(ids.map(id => invoke('items:get', { id })))
  const seen = items.flatMap(item => {
    if (!item) return []
    const { status, priority, due_date, scheduled_at, labels, checklist } = item
    const title = item.title.replace(/\s/g, '')
    // Its lines, with a sign for what has no text.
    const body = (item.body || '<p>')
      .replace(/<img|<div class="note-page-embed"/g, '◆$&')
      // A tab stays: it comes by a key that leads elsewhere.
      .replace(/<\/?span[^>]*>|&nbsp;|[^\S\t]/g, '')
      .replace(/(<[^>]*>)+/g, ' | ')
    return [[item.id, { title, body, status, priority, due_date, scheduled_at, labels, checklist }]]
  })
  return Object.fromEntries(seen)
}

function whereKeysGo(): 'to nobody' | 'into a text' | 'into the page' | 'elsewhere' {
  const at = document.activeElement
  if (at?.matches('textarea, [contenteditable]:not([contenteditable=false])')) return 'into a text'
  // A diagram or a preview in its place leaves no text to write in.
  const shown = document.querySelector('[data-maximized]:not([inert] *)') ?? document
  const texts = shown.querySelectorAll('.ProseMirror:not([inert] *), .cm-content:not([inert] *)')
  const isPage = [...texts].some(text => text.checkVisibility())
  // On board and calendar nobody may have been yet.
  if (isPage && at === document.body) return 'to nobody'
  // Whoever presses a button beside a page types on in the page, and so does he in one that it shows.
  const isDone = at?.matches(
    'button:not(:focus-visible, [data-floating-popover] *), .note-page-embed :not(button)',
  )
  return isPage && isDone ? 'into the page' : 'elsewhere'
}

// Null: it is elsewhere.
function textBeforeCaret(at: Element | null): string | null {
  // What is typed before the page is there goes on to it.
  if (at !== document.activeElement || at?.matches('[data-held-keys]')) return null
  if (at instanceof HTMLTextAreaElement) return at.value.slice(0, at.selectionStart).slice(-20)
  const selection = getSelection()
  // A block may be selected as a whole.
  if (!at?.matches('[contenteditable]') || !selection?.focusNode || !selection.isCollapsed)
    return null
  if (!at.contains(selection.focusNode)) return 'the caret is elsewhere'
  const { focusNode, focusOffset } = selection
  const element = focusNode instanceof Element ? focusNode : focusNode.parentElement
  const line = element?.closest('p, .cm-line, figcaption, .note-section-title')
  // Between two blocks there is none yet.
  if (!line) return null
  const range = document.createRange()
  range.selectNodeContents(line)
  range.setEnd(focusNode, focusOffset)
  return range.toString().replaceAll('\u00a0', ' ').slice(-20)
}

const ways: Record<string, (walk: DayWalk) => Promise<unknown>> = {
  board: walk => walk.button('Доска').click(),
  calendar: walk => walk.button('Календарь').click(),
  documents: walk => walk.button('Документы').click(),
  'a card': async walk => {
    await walk.show('Доска')
    await walk.clickAny(cards(walk.page))
  },
  'an event': async walk => {
    await walk.show('Календарь')
    await walk.clickAny(walk.page.locator('.fc-event'))
  },
  'a task of the strip': async walk => {
    await walk.show('Календарь')
    await walk.clickAny(strip(walk.page))
  },
  'a card goes': async walk => {
    await walk.show('Доска')
    await walk.remove(cards(walk.page))
  },
  'a task of the strip goes': async walk => {
    await walk.show('Календарь')
    await walk.remove(strip(walk.page))
  },
  'a new task': walk => walk.addTask(),
  'a new page': walk => walk.addPage(),
  back: walk => walk.press('Alt+ArrowLeft'),
  forward: walk => walk.press('Alt+ArrowRight'),
  'back by the mouse': walk => pressSideButton(walk.page, 'back'),
  'forward by the mouse': walk => pressSideButton(walk.page, 'forward'),
  connections: async walk => {
    const hasAny = await walk.clickAny(walk.page.getByRole('button', { name: /^Связи · [1-9]/ }))
    if (hasAny) await walk.press('Escape')
  },
  'a tab': walk => walk.clickAny(walk.page.locator('[data-tab-id]')),
  'the next tab': walk => walk.press('Control+Tab'),
  'closes a tab and opens it again': async walk => {
    // From the board the second key would bring one that went with its page.
    if ((await walk.page.locator('[data-tab-active]').count()) === 0) return
    await walk.press('Control+KeyW')
    // Nobody is quicker. A browser driven from outside never answers for a key to a preview that goes.
    await walk.page.waitForTimeout(200)
    await walk.press('Control+Shift+KeyT')
  },
  'a page of the tree': walk => walk.open(walk.random.pick(['Блоки', 'Текст', 'Внутри'])),
  'a line': walk => walk.goTo('.ProseMirror > p'),
  'a caption': walk => walk.goTo('figcaption'),
  'a title of a section': walk => walk.goTo('.note-section-title'),
  code: walk => walk.goTo(CODE),
  'a page in the page': walk => walk.goTo('.note-page-embed p'),
  // Nothing else goes with it, and no lines join.
  'a block that goes and comes back': async walk => {
    await walk.goTo('.ProseMirror > :is(.note-code-block, figure, .note-page-embed) + p')
    const lines = walk.page.locator('.ProseMirror > p').filter({ visible: true })
    const before = await lines.allTextContents()
    await walk.press('Home', 'Shift+ArrowUp', 'Delete')
    await expect(lines).toHaveText(before)
    await walk.press('Control+KeyZ', 'ArrowRight')
  },
  'a caption anew': walk => walk.writeAnew('figcaption'),
  'a title of a section anew': walk => walk.writeAnew('.note-section-title'),
  'code anew': walk => walk.writeAnew(CODE),
  'the title': walk => walk.goTo('[data-title-field]'),
  'a block over the page': async walk => {
    await walk.goTo(CODE)
    await walk.clickAny(walk.page.locator('.note-code-maximize-btn'))
  },
  'a diagram over the page': async walk => {
    await walk.goTo('.note-code-mermaid')
    await walk.clickAny(walk.page.locator('.note-code-mermaid .note-code-maximize-btn'))
  },
  'another look at a text': async walk => {
    await walk.open('Текст')
    await walk.clickOne(walk.page.getByRole('button', { name: /^(Исходник|Сплит|Превью)$/ }))
  },
  'another part of the window': walk => walk.press('F6'),
  'out of a text, past others': async walk => {
    await walk.goTo('.ProseMirror > p')
    await walk.press('Escape', ...Array<string>(1 + walk.random.below(9)).fill('Tab'))
  },
  'a tick by keys': async walk => {
    await walk.goTo('.ProseMirror > p:has(~ .note-checklist)')
    const box = walk.page.locator('.note-checklist input:focus')
    await walk.press('Escape')
    for (let press = 0; press < 40 && (await box.count()) === 0; press++) await walk.press('Tab')
    await expect(box).toHaveCount(1)
    await walk.press('Space', 'Space')
  },
  'an undo in the tree': async walk => {
    const row = walk.page.locator('[role=treeitem]:focus')
    for (let press = 0; press < 5 && (await row.count()) === 0; press++) await walk.press('F6')
    if ((await row.count()) > 0) await walk.undoOutsideTexts()
  },
  status: walk => walk.choose(/^Статус:/, '[aria-pressed=false]', 'status'),
  priority: walk => walk.choose(/^Приоритет:/, '[aria-pressed=false]', 'priority'),
  'a label': walk => walk.addLabel(),
  'an entry of the checklist': walk => walk.addEntry(),
  'a drawing': walk => walk.draw(),
  'a page that is sought': walk => walk.find('Внутри'),
  'a word that is sought in the page': async walk => {
    await walk.goTo('.ProseMirror:has(.note-checklist) > p')
    await walk.press('Control+KeyF')
    await walk.page.keyboard.type('line')
    // What was found is selected: the next letter would take its place.
    await walk.press('Enter', 'Escape', 'ArrowRight')
  },
  'a day': walk =>
    walk.choose(/^(Срок|(?!W).*\d)/, '[data-day][aria-pressed=false]', 'due_date', 'scheduled_at'),
}

for (let seed = firstSeed; seed <= lastSeed; seed++) {
  test(`keys go where one looks, and nothing else changes, on day ${seed}`, async ({ app }) => {
    await leaveWelcome(app.page)
    const walk = new DayWalk(app.page, new Random(seed))
    await walk.begin()
    for (let step = 0; step < STEPS; step++) {
      const name = walk.random.pick(Object.keys(ways))
      await test.step(name, async () => {
        await ways[name]?.(walk)
        await walk.look()
      })
    }
  })
}
