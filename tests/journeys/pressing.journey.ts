import { readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { Random } from '../sync/random'
import type { ProgramWindow } from '../window'
import { expect, leaveWelcome, standsStill, test } from './app'

declare const window: Window &
  typeof globalThis & {
    api: import('../../bridge/page-bridge').PageBridge
    // Before the press: where one wrote, and all that one could write in.
    place: Element | null
    fields: Set<Element>
  }

// Somebody writes, presses something beside his text, and types on. The letters stand where he wrote,
// or in what the press has opened, and nothing else in the store has changed.
//   npm run typing -- 17       presses every control once, with the caret in one place
//   npm run typing -- 1-68     in all of them, with each key that may come first
const seeds = process.env.TYPING_SEEDS?.split('-').map(Number)

interface Place {
  // The page that has it, if it is in one.
  page?: 'Записка' | 'Лист' | 'Черновик' | 'Дело' | 'Схема'
  css: string
  // A field that is stored only when one is done with it.
  open?: (page: Page) => Promise<void>
}

const goToView = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).first().click()

const PLACES: Record<string, Place> = {
  text: { page: 'Записка', css: '.ProseMirror > :first-child' },
  'text of a task': { page: 'Дело', css: '.ProseMirror > :first-child' },
  code: { page: 'Записка', css: '.note-code-plaintext .cm-line' },
  'new card': {
    css: '.kanban-column textarea',
    open: async page => {
      await goToView(page, 'Доска')
      await page.getByRole('button', { name: '+ Задача' }).first().click()
    },
  },
  title: { page: 'Записка', css: '[data-title-field]' },
  checklist: { page: 'Дело', css: '[data-testid=task-properties-rail] textarea[aria-label^=here]' },
  caption: { page: 'Записка', css: 'figcaption' },
  'new event': {
    css: '.absolute:has(.lucide-calendar-plus) input',
    open: async page => {
      await goToView(page, 'Календарь')
      await page.locator('.fc-timegrid-slot-lane').nth(6).click()
    },
  },
  cell: { page: 'Записка', css: 'td' },
  'text page': { page: 'Черновик', css: '.cm-line' },
  'title of a section': { page: 'Записка', css: '.note-section-title' },
  'text in a drawing': {
    page: 'Схема',
    css: '.excalidraw-wysiwyg',
    open: async page => {
      const { x = 0, y = 0 } = (await page.locator('[data-fonts-settled=true]').boundingBox()) ?? {}
      await page.mouse.dblclick(x + 400, y + 400)
    },
  },
  'title of a task': { page: 'Дело', css: '[data-title-field]' },
  callout: { page: 'Лист', css: '.note-callout-body > :first-child' },
  'line of a checklist': { page: 'Лист', css: '.note-checklist span' },
  column: { page: 'Лист', css: '.note-layout-col > :first-child' },
  'code of a diagram': {
    page: 'Лист',
    css: '.note-code-mermaid .cm-content',
    open: async page => {
      await page.locator('.note-code-mermaid').hover()
      await page.getByRole('button', { name: 'Показать исходник' }).click()
      await page.locator('.note-code-mermaid .cm-content').click()
    },
  },
  assistant: {
    css: '.chat-composer textarea',
    open: async page => {
      await goToView(page, 'Календарь')
      await goToView(page, 'Ассистент')
    },
  },
}

// They come before a blank, and leave the text as it is but for a new line.
const FIRST_KEYS = [[], ['Backspace', 'KeyE'], ['Enter'], ['ArrowLeft', 'ArrowRight']]

const CONTROLS = [
  'button:not([role=menu] *, [role=status] *)',
  '[role=checkbox], [role=switch], [role=treeitem], [role=tab], input[type=checkbox]',
  '.card-open, .fc-event, footer',
].join()

// What a press may bring: a menu, a list, the buttons of a message.
const OFFERS = [
  '[role=menu] [role^=menuitem], [role=listbox] [role=option]',
  '[data-floating-popover] :is(button, [role^=menuitem], [role=option], [role=switch])',
  ':is([role=status], [role=alert]) button',
].join()

// The whiteboard calls its rows of colours and fonts so, too.
const QUESTION = '[role=dialog]:not(.excalidraw *)'

// A fault is found by then. A busy machine is slow, not wrong.
const PATIENCE_MS = seeds ? 10_000 : 100_000
// What went where it shouldn't is stored by then.
const SAVED_BY_MS = 3000

interface Control {
  name: string
  at: [number, number]
}

class PressWalk {
  // They begin with a capital, which no id has.
  private words = 0
  // The word that the next letters stand behind. Null: as they do where nothing was pressed.
  private last: string | null

  constructor(
    private readonly app: ProgramWindow,
    private name: string,
    private readonly firstKeys: string[] = [],
  ) {
    this.last = firstKeys.includes('Enter') ? null : 'here'
  }

  private get page(): Page {
    return this.app.page
  }

  private get place(): Place {
    return PLACES[this.name]!
  }

  async begin(): Promise<void> {
    const { page } = this
    await leaveWelcome(page)
    // Whether a page may be left the program answers.
    page.on('dialog', () => {})
    page.setDefaultTimeout(PATIENCE_MS)
    await page.setViewportSize({ width: 1440, height: 1100 })
    await page.evaluate(fill, GIF)
    await page.getByRole('button', { name: 'Развернуть проект' }).click()
  }

  // After a fault, or when something pressed is gone.
  async beginAnew(): Promise<void> {
    await this.app.end()
    const { home } = this.app
    const store = readdirSync(home).filter(name => !['state', 'tmp', 'chosen'].includes(name))
    for (const name of store) rmSync(join(home, name), { recursive: true, force: true })
    await this.app.start()
    await this.begin()
  }

  controls(css = CONTROLS): Promise<Control[]> {
    return this.page.evaluate(controlsInSight, css)
  }

  // What was pressed has had its effect, and that is seen.
  private async rest(): Promise<void> {
    for (let round = 0; round < 3; round++) {
      await standsStill(this.page)
      await this.page.evaluate(async () => {
        await window.api.invoke('items:list')
        await new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)))
      })
    }
  }

  async press(...keys: string[]): Promise<void> {
    for (const key of keys) await this.page.keyboard.press(key)
  }

  async goTo(name = this.name): Promise<void> {
    this.name = name
    const { page, place } = this
    for (let tries = 0; tries < 4 && (await this.closeList()); tries++) await this.rest()
    if (place.page && !(await this.isInFront(place.page))) await this.show(place.page)
    const spot = page.locator(place.css).filter({ visible: true }).first()
    if (!place.open || (await spot.isVisible())) await spot.click()
    else {
      await place.open(page)
      await expect(spot).toBeFocused()
      const word = await this.writeAnew()
      // A drawing is stored while one writes in it.
      if (place.page) await expect.poll(() => page.evaluate(storedItems)).toContain(word)
    }
    await this.press('End')
    await this.rest()
    await page.evaluate(notePlace)
  }

  // The field may hold what was begun before.
  private async writeAnew(): Promise<string> {
    const word = `Q${this.words++}Q`
    await this.press('Control+KeyA')
    await this.page.keyboard.type(`${word} here`)
    return word
  }

  // A message leaves Escape to the text, which ends by it. False: nothing else is open.
  async closeList(): Promise<boolean> {
    const lists = `${QUESTION}, [role=menu], [role=listbox], [data-floating-popover]`
    const isOpen = (await this.page.locator(lists).filter({ visible: true }).count()) > 0
    if (isOpen) await this.press('Escape')
    return isOpen
  }

  private async isInFront(title: string): Promise<boolean> {
    const tab = this.page.locator('[data-tab-active]').filter({ hasText: title })
    return (await tab.count()) > 0 && (await this.controls('[data-title-field]')).length > 0
  }

  private async show(title: string): Promise<void> {
    const { page } = this
    if (title === 'Дело') {
      await goToView(page, 'Доска')
      // Its card, or its tab.
      await page.getByRole('button', { name: /^Дело/ }).first().click()
    } else {
      const row = page.getByRole('treeitem', { name: new RegExp(`^${title}`) })
      for (const folded of ['Развернуть сайдбар', 'Развернуть проект']) {
        if ((await row.count()) === 0) await this.pressOn(folded)
      }
      await row.click()
    }
    await this.rest()
  }

  // False: it isn't there.
  async pressOn(name: string, css = CONTROLS): Promise<boolean> {
    const control = (await this.controls(css)).find(each => each.name === name)
    if (control) await this.page.mouse.click(...control.at)
    await this.rest()
    return control !== undefined
  }

  async offers(): Promise<string[]> {
    return (await this.controls(OFFERS)).map(({ name }) => name)
  }

  // Null: where one wrote.
  async typeOn(): Promise<string | null> {
    const { page } = this
    await this.leaveQuestion()
    const where = await page.evaluate(whereKeysGo)
    const before = await page.evaluate(storedItems)
    const word = `Q${this.words++}Q`
    // In a field that has opened, Enter chooses.
    const isChoice = where === 'into a new field' && this.firstKeys.includes('Enter')
    if (!isChoice) await this.press(...this.firstKeys)
    await page.keyboard.type(` ${word}s`)
    await this.press('Backspace')
    await this.rest()
    const isInField =
      where === 'into a new field' || (where === 'where one wrote' && this.place.open)
    const text = () => page.evaluate(isInField ? textOfField : storedItems)
    const isThere = async () => new RegExp(`${word}(?!s)`).test(await text())
    const end = Date.now() + (where === 'to nobody' ? SAVED_BY_MS : PATIENCE_MS)
    while (!(await isThere()) && Date.now() < end) await this.rest()
    let now = await page.evaluate(storedItems)
    let change = firstChange(before, now, where)
    // A drawing is stored at its first key, and again a while later.
    for (const saved = Date.now() + SAVED_BY_MS; change && Date.now() < saved; ) {
      await this.rest()
      now = await page.evaluate(storedItems)
      change = firstChange(before, now, where)
    }
    if (change) return change
    if (where === 'to nobody') {
      if (now.includes(word)) return 'the letters go into a page behind'
      // Whoever gives up a new card comes to the button for it, which the blank presses.
      if ((await page.evaluate(whereKeysGo)) === 'into a new field') await this.writeAnew()
      return null
    }
    if (!(await isThere())) return 'the letters are gone'
    const [line = '', rest = ''] = (await text()).split(word)
    // What was pressed may have taken the blank.
    for (const _ of line.endsWith(' ') ? ` ${word}` : word) await this.press('Backspace')
    if (where !== 'where one wrote') return null
    const last = line.match(/[a-zа-я]+(?=[^a-zа-я]+$)/i)?.[0] ?? ''
    this.last ??= last
    return last === this.last
      ? null
      : `the letters stand in "${line.slice(-20)}|${rest.slice(0, 20)}"`
  }

  // It keeps the keyboard until it is answered.
  private async leaveQuestion(): Promise<void> {
    const dialog = this.page.locator(QUESTION)
    if (!(await dialog.first().isVisible())) return
    const close = dialog.getByTestId('modal-close')
    if (await close.isVisible()) await close.click()
    else await this.press('Escape')
    await this.rest()
  }
}

// One red point.
const GIF = 'R0lGODlhAQABAIAAAP8AAP///yH5BAAAAAAALAAAAAABAAEAAAICRAEAOw=='

function firstChange(before: string, now: string, where: string): string | null {
  const [old, all] = [before, now].map(text => text.replace(/Q\d*Q?s?|\\n|\s/g, ''))
  if (old === all || !old || !all) return null
  let at = 0
  while (old[at] === all[at]) at++
  // The first letter stands where the press has opened something to write in.
  const isOpened = where.startsWith('into') || /"text":"e*$/.test(old.slice(0, at))
  if (isOpened && all[at] === 'e' && all.slice(at + 1) === old.slice(at)) return null
  return `changed: ${old.slice(Math.max(0, at - 40), at + 40)} → ${all.slice(at, at + 40)}`
}

// In the browser, as all that follow.
async function fill(gif: string): Promise<void> {
  const { invoke } = window.api
  const [first] = await invoke('items:list')
  const project_id = first?.project_id ?? ''
  const add = (type: 'note' | 'task' | 'diagram', title: string, body?: string, more = {}) =>
    invoke('items:create', { type, title, project_id, body, prepend_note_date: false, ...more })
  const { id } = await add('note', 'Записка here', '')
  const bytes = Uint8Array.from(atob(gif), letter => letter.charCodeAt(0))
  const picture = await invoke('attachments:save', { itemId: id, mime: 'image/gif', bytes })
  const body = [
    '<p>here</p>',
    '<div class="note-code-block" data-lang="plaintext" data-lang-pinned="true"><span class="note-code-source-store">here</span></div>',
    '<div class="note-section"><div class="note-section-header"><span class="note-section-title">here</span></div><div class="note-section-body"><p>inside</p></div></div>',
    '<table><tr><td>here</td><td>b</td></tr><tr><td>c</td><td>d</td></tr></table>',
    `<figure class="note-img-figure"><img src="${picture.url}" data-attachment-id="${picture.id}" width="100"><figcaption class="note-img-caption">here</figcaption></figure>`,
    '<p>end</p>',
  ]
  await invoke('items:update', { id, body: body.join('') })
  const blocks = [
    '<div class="note-callout" data-kind="info"><div class="note-callout-icon"></div><div class="note-callout-body"><p>here</p></div></div>',
    '<ul class="note-checklist"><li data-done="false"><input type="checkbox"><span>here</span></li></ul>',
    '<div class="note-layout" data-layout="two-equal"><div class="note-layout-row"><div class="note-layout-col"><p>here</p></div><div class="note-layout-col"><p>b</p></div></div></div>',
    '<div class="note-code-block note-code-mermaid" data-lang="mermaid" data-lang-pinned="true"><span class="note-code-source-store">flowchart TD\n a --&gt; b</span></div>',
    '<p>end</p>',
  ]
  await add('note', 'Лист here', blocks.join(''))
  await add('note', 'Черновик here', 'here', { body_format: 'text' })
  await add('diagram', 'Схема')
  const checklist = ['here', 'two'].map(text => ({ id: text, text, done: false }))
  await add('task', 'Дело here', '<p>here</p><p>end</p>', { checklist })
  const at = (hour: number) => new Date(new Date().setHours(hour, 0, 0, 0)).toISOString()
  const times = { scheduled_at: at(10), scheduled_end_at: at(11), all_day: false }
  await add('task', 'Встреча', '<p>event</p>', times)
}

interface Shape {
  type: string
  text?: string
  isDeleted?: boolean
}

async function storedItems(): Promise<string> {
  const { invoke } = window.api
  const ids = (await invoke('items:list')).map(({ id }) => id).sort()
  const items = await Promise.all(ids.map(id => invoke('items:get', { id })))
  const seen = items.map(item => {
    const { updated_at, active_version_id, slug, body, ...rest } = item ?? {}
    const drawing = item?.type === 'diagram' && body?.match(/{.*}/s)
    if (drawing) {
      const { elements } = JSON.parse(drawing[0]) as { elements: Shape[] }
      const shapes = elements.filter(({ isDeleted }) => !isDeleted)
      return { ...rest, drawn: shapes.map(({ type, text }) => text ?? type).join(' ') }
    }
    // Its words, with a sign for each picture.
    const text = body?.replace(/<img/g, '◆$&').replace(/<\/?(?:strong|em|u|s|span)\b[^>]*>/g, '')
    return { ...rest, text: text?.replace(/<[^>]*>|&nbsp;/g, ' ') }
  })
  return JSON.stringify([seen, await invoke('projects:list'), await invoke('items:trash-list')])
}

function controlsInSight(css: string): Control[] {
  const counts: Record<string, number> = {}
  return [...document.querySelectorAll<HTMLButtonElement>(css)].flatMap(each => {
    const { x, y, width, height } = each.getBoundingClientRect()
    const at: [number, number] = [x + width / 2, y + height / 2]
    const top = width > 0 && !each.disabled ? document.elementFromPoint(...at) : null
    if (!top || !(each.contains(top) || top.closest('label')?.contains(each))) return []
    const text = each.getAttribute('aria-label') || each.textContent || each.tagName
    const name = text
      .replace(/ ?Q\d*Q?/g, '')
      .replace(/\s+/g, ' ')
      .trim()
    counts[name] = (counts[name] ?? 0) + 1
    return [{ at, name: counts[name] > 1 ? `${name} (${counts[name]})` : name }]
  })
}

function notePlace(): void {
  const fields = document.querySelectorAll('input, textarea, [contenteditable]')
  window.fields = new Set([...fields].filter(field => field.checkVisibility()))
  window.place = document.activeElement
}

function whereKeysGo(): 'into a new field' | 'where one wrote' | 'into the page' | 'to nobody' {
  const { activeElement: at } = document
  const isText = at?.matches('input:not([type=checkbox]), textarea, [contenteditable=true]')
  if (at && isText && !window.fields.has(at)) return 'into a new field'
  const isSeen = (text: Element | null) =>
    text?.checkVisibility({ visibilityProperty: true }) && !text.closest('[inert]')
  if (isSeen(window.place)) return 'where one wrote'
  const pages = document.querySelectorAll('.ProseMirror, .cm-content')
  return [...pages].some(isSeen) ? 'into the page' : 'to nobody'
}

function textOfField(): string {
  const { activeElement: at } = document
  const isField = at instanceof HTMLInputElement || at instanceof HTMLTextAreaElement
  return (isField ? at.value : (at?.textContent ?? '')).replaceAll('\u00a0', ' ')
}

type Step = [place: keyof typeof PLACES, control: string, offer?: string]

const SOME: Step[] = [
  ['text', 'Жирный (Ctrl+B)'],
  ['text', 'Основной', 'Основной'],
  ['code', 'Стиль текста', 'Заголовок 2'],
  ['caption', 'Выключить проверку орфографии'],
  ['cell', 'Свернуть или развернуть секцию'],
  ['title', 'Настройки'],
  ['title', 'Ссылка'],
  ['text of a task', 'Приоритет: Средний', 'Высокий'],
  ['title of a task', 'Статус: Бэклог', 'В работе'],
  ['checklist', 'Скрыть свойства'],
  ['new card', 'Все проекты2 Задач на доске: 2'],
  ['new card', 'Записка here'],
  ['new card', 'Свернуть проект'],
  ['new card', 'Настройки'],
  ['new card', '+ Задача'],
  ['new event', 'Следующий период'],
  ['new event', 'Настройки'],
  ['new event', 'Создать'],
  ['assistant', 'Следующий период'],
  ['assistant', 'Новый проект'],
  ['assistant', 'Документы'],
  ['text in a drawing', 'Обводка'],
]

if (!seeds) {
  test('who presses something goes on writing', async ({ app }) => {
    const walk = new PressWalk(app, 'text')
    await walk.begin()
    for (const [place, control, offer] of SOME) {
      await test.step([place, control, offer].join(' > '), async () => {
        await walk.goTo(place)
        expect(await walk.pressOn(control), control).toBe(true)
        if (offer) expect(await walk.pressOn(offer, OFFERS), offer).toBe(true)
        expect(await walk.typeOn()).toBe(null)
      })
    }
  })
}

if (!seeds) {
  test('who fills a field beside his text, or presses an empty place there, goes on in the text', async ({
    app,
  }) => {
    const walk = new PressWalk(app, 'text of a task')
    await walk.begin()
    await walk.goTo()
    for (const name of ['Срок', 'Сегодня', 'Настроить время и конец', 'Весь день']) {
      expect(await walk.pressOn(name), name).toBe(true)
    }
    await app.page.getByLabel('Время начала').fill('09:30')
    // A note comes above it while the button is down.
    await app.page.getByText('Повторять').click({ delay: 100 })
    await expect(app.page.getByRole('checkbox', { name: 'Повторять' })).toBeChecked()
    expect(await walk.typeOn()).toBe(null)
    await walk.goTo()
    await walk.pressOn('Основной')
    await walk.pressOn('Переименовать', OFFERS)
    await walk.press('Enter')
    expect(await walk.typeOn()).toBe(null)
    await walk.goTo()
    const project = app.page.getByRole('treeitem', { expanded: true }).first()
    await project.click({ button: 'right' })
    await walk.pressOn('Переименовать', OFFERS)
    await walk.press('Enter')
    expect(await walk.typeOn()).toBe(null)
    await expect(project).toHaveAttribute('aria-expanded', 'true')
    await walk.goTo('title of a task')
    await app.page.getByTestId('task-properties-rail').click({ position: { x: 5, y: 900 } })
    expect(await walk.typeOn()).toBe(null)
  })
}

// They change the letters themselves, or put in what one goes on writing in.
const LEFT_ALONE =
  /^(Отменить|Повторить) \(|^(Вид схемы|Таблица|Чек-лист|Вставить|Убрать секцию|Добавить карточку|\+ Задача|Развернуть в текст)/

const [firstSeed = 1, lastSeed = firstSeed] = seeds ?? [1, 0]
for (let seed = firstSeed; seed <= lastSeed; seed++) {
  // The assistant stays in sight beside a page that a press opens, and the walk would look for the word there.
  const names = Object.keys(PLACES).filter(place => place !== 'assistant')
  const name = names[(seed - 1) % names.length] ?? ''
  const firstKeys = FIRST_KEYS[Math.floor((seed - 1) / names.length) % FIRST_KEYS.length] ?? []
  // It adds what was typed there.
  if (firstKeys[0] === 'Enter' && /^new /.test(name)) continue
  test(`${name}, then any control, then ${firstKeys.join(', ') || 'a blank'}, in run ${seed}`, async ({
    app,
  }) => {
    test.setTimeout(3_600_000)
    const random = new Random(seed)
    const walk = new PressWalk(app, name, firstKeys)
    const faults: string[] = []
    // Answers what the press offered. Null: it isn't there, as after another one.
    const look = async (control: string, offer: string | null): Promise<string[] | null> => {
      await walk.goTo()
      if (!(await walk.pressOn(control))) return null
      if (offer === 'Escape') await walk.closeList()
      else if (offer) await walk.pressOn(offer, OFFERS)
      else {
        const offers = await walk.offers()
        if (offers.length > 0) return offers
      }
      const fault = await walk.typeOn()
      if (fault === null) return []
      faults.push(`${name}: ${control}${offer ? ` > ${offer}` : ''}: ${fault}`)
      await walk.beginAnew()
      return []
    }
    const tryOne = async (control: string, offer: string | null = null): Promise<string[]> => {
      const offers = await look(control, offer).catch(() => null)
      if (offers) return offers
      await walk.beginAnew()
      return (await look(control, offer)) ?? []
    }
    await walk.begin()
    await walk.goTo()
    await walk.typeOn()
    for (const { name: control } of await walk.controls()) {
      // Whoever goes among the colours by arrows chooses one by its letter.
      const isAmongColours = control === 'Обводка' && firstKeys[0] === 'ArrowLeft'
      if (LEFT_ALONE.test(control) || isAmongColours) continue
      const offers = await tryOne(control)
      if (offers.length === 0) continue
      await tryOne(control, random.pick(offers))
      await tryOne(control, 'Escape')
    }
    expect(faults).toEqual([])
  })
}
