/*
 * Takes content out of the app in every form it offers and opens the results: files on disk, an
 * unpacked site in a second browser, printed sheets. Tests that take app get their data from
 * fillStore or through window.api.invoke inside the page, click through an export and then read
 * app.files. The tests of paper do without the app: openPaper shows a document in a browser of its
 * own, and where readyScript is needed it runs before anything is measured or printed. Such a test
 * closes that browser itself.
 */
import { once } from 'node:events'
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import type { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { type Browser, chromium, type Page } from '@playwright/test'
import { type Entry, type Options, open, type ZipFile } from 'yauzl'
import { paperDocument } from '../../host/paper/paper-document'
import { readyScript } from '../../host/paper/ready'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// One red point, with three empty ones below it.
const GIF = 'R0lGODlhAQAEAIAAAP8AAP///yH5BAAAAAAALAAAAAABAAEAAAICRAEAOw=='

test('a page with a picture, a table and a file leaves in every form', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await fillStore(page)
  // Embeds a page of another project in the page under test. The mount is left empty, so the title
  // Забор reaches the Markdown below only if something looks the embedded page up.
  await page.evaluate(async () => {
    const { invoke } = window.api
    const item = (await invoke('items:list')).find(({ title }) => title === 'Смета ремонта')
    const { id: project_id } = await invoke('projects:create', { name: 'Дача' })
    const shown = await invoke('items:create', { type: 'note', project_id, title: 'Забор' })
    const stored = await invoke('items:get', { id: item?.id ?? '' })
    const embed = `<div class="note-page-embed" data-page-id="${shown.id}"><div class="note-page-embed-mount"></div></div>`
    await invoke('items:update', { id: stored?.id ?? '', body: `${stored?.body}${embed}` })
  })
  await page.getByRole('button', { name: 'Развернуть проект' }).first().click()
  await page.locator('[data-open-item]', { hasText: 'Смета ремонта' }).click()
  const text = page.locator('.ProseMirror p', { hasText: 'Съешь ещё' })
  await text.click()
  await page.keyboard.press('End')
  // Not stored yet when the export begins.
  await page.keyboard.type(' Только что набрано.')

  const exportAs = async (format: string) => {
    await page.getByRole('button', { name: 'Действия' }).click()
    await page.getByRole('button', { name: 'Экспортировать страницу…' }).click()
    await page.getByRole('dialog').getByRole('button', { name: format }).click()
    await expect(page.getByText(/Экспортировано: .*/).last()).toBeVisible()
  }
  const written = async (extension: string) => {
    const find = () => readdirSync(app.files).find(each => each.endsWith(`.${extension}`))
    // Until it is whole it has another name.
    await expect.poll(find).toBeDefined()
    return readFileSync(join(app.files, find() ?? ''))
  }

  await exportAs('Markdown (.md)')
  const markdown = (await written('md')).toString()
  expect(readdirSync(app.files)).toContain('Смета ремонта.md')
  expect(markdown).toContain('Только что набрано.')
  // Of a page of another project, too.
  expect(markdown).toContain('\nЗабор\n')
  expectWholeLinks(app.files)
  // It takes a while.
  await Promise.all([
    exportAs('PDF (.pdf)'),
    expect(page.getByText('Готовлю страницу к экспорту…')).toBeVisible(),
  ])
  await expect(page.getByText('Готовлю страницу к экспорту…')).toBeHidden()
  // The long picture is whole, on a sheet of its own.
  const sheets = (await written('pdf')).toString('latin1').match(/\/Type \/Page\b/g)
  // Latin-1 turns each byte into one character, so a binary PDF can be searched as text. The \b
  // keeps /Type /Pages, a node of the page tree, out of the count.
  expect(sheets).toHaveLength(3)
  await exportAs('Картинка (.png)')
  // In a PNG the width follows 8 bytes of signature, 4 of chunk length and 4 of chunk type, so it
  // is the big-endian number at byte 16.
  expect((await written('png')).readUInt32BE(16)).toBe(1600)
  await exportAs('Excel (.xlsx)')
  await written('xlsx')

  // The dialog of the system has nothing to show here.
  await page.keyboard.press('Control+P')
  // The one is the text file that fillStore attached; the picture does not count.
  await expect(page.getByText('Вложений не попало на бумагу: 1.')).toBeVisible()
})

test('everything leaves as Markdown whose links work, and as a site to read offline', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(() => window.api.invoke('demo:seed'))
  await fillStore(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    const source = 'flowchart TD\n  A[Заявка]'
    const drawing = `<div class="note-code-block note-code-mermaid" data-lang="mermaid" data-source="${source}"><span class="note-code-source-store">${source}</span></div>`
    const body = `${drawing}<table><tbody><tr>${'<td><p>Понедельник</p></td>'.repeat(25)}</tr></tbody></table>`
    const page = { type: 'note', title: 'Ход заявки', body, prepend_note_date: false } as const
    await invoke('items:create', { ...page, project_id: project?.id ?? '' })
  })
  await page.keyboard.press('Control+K')
  await page.keyboard.type('>Экспортировать всё в Markdown')
  await page.keyboard.press('Enter')
  await expect(page.getByText(/Markdown сохранён/)).toBeVisible()
  const files = readdirSync(app.files, { recursive: true }).map(String)
  expect(files.filter(name => name.endsWith('.png')).length).toBeGreaterThan(1)
  expect(files.some(name => name.endsWith('Договор (1) 50%.txt'))).toBe(true)
  expectWholeLinks(app.files)

  await page.getByRole('button', { name: 'Настройки' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Данные' }).click()
  await page.getByRole('button', { name: 'Автономный архив' }).click()
  await expect(page.getByText(/Архив сохранён/)).toBeVisible()
  const archive = readdirSync(app.files).find(name => name.endsWith('.zip')) ?? ''
  // The name of this folder matters: the path for expectPictureOnServer is what follows /site/ in
  // the reader's address.
  const site = join(app.home, 'site')
  await unpack(join(app.files, archive), site)

  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  const context = await browser.newContext({ offline: true })
  const reader = await context.newPage()
  await reader.goto(pathToFileURL(join(site, 'index.html')).href)
  await reader.getByRole('link', { name: 'Новый проект' }).click()
  await reader.getByRole('link', { name: 'Смета ремонта' }).click()
  const picture = reader.locator('figure img')
  // A picture that fails to load has a natural width of 0, so 1 proves that the file was found and
  // decoded.
  expect(await picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1)
  await expectPictureOnServer(browser, site, reader.url().split('/site/')[1] ?? '')
  await reader.getByRole('link', { name: 'план' }).click()
  await expect(reader.getByRole('heading', { name: 'План № 100% #1' })).toBeVisible()
  await reader.getByRole('link', { name: 'Оглавление' }).click()
  await reader.getByRole('link', { name: 'Ход заявки' }).click()
  const drawing = reader.getByAltText('A[Заявка]')
  expect(await drawing.evaluate((image: HTMLImageElement) => image.naturalHeight)).toBeGreaterThan(
    50,
  )
  // A wide table scrolls by itself.
  const widths = await reader.evaluate(() => {
    const { clientWidth, scrollWidth } = document.documentElement
    return { window: clientWidth, page: scrollWidth }
  })
  // scrollWidth exceeds clientWidth as soon as something sticks out of the page, so equal numbers
  // mean that the 25 columns scroll inside a box of their own.
  expect(widths.page).toBe(widths.window)
  await browser.close()
})

// Somebody can put the site on a web server.
async function expectPictureOnServer(browser: Browser, site: string, path: string) {
  const server = createServer(({ url = '' }, response) => {
    const file = join(site, decodeURIComponent(url))
    response.setHeader('Content-Type', url.endsWith('.html') ? 'text/html' : 'image/gif')
    // A missing file gets an empty body, since a throw in this handler would go uncaught. The
    // picture then has a natural width of 0, and the check below fails.
    response.end(existsSync(file) ? readFileSync(file) : '')
  }).listen(0, '127.0.0.1')
  // Port 0 lets the system pick a free port, and address() knows it only once the server listens.
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  // A page made straight from the browser has a context of its own. The reader's context is
  // offline and could not reach the server.
  const page = await browser.newPage()
  await page.goto(`http://127.0.0.1:${port}/${path}`)
  const picture = page.locator('figure img')
  expect(await picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1)
  await page.close()
  // The browser may keep connections open, and close() alone would wait for them.
  server.closeAllConnections()
  server.close()
}

test('on paper a wide table fits with whole words: with smaller letters, or on a sheet that lies across', async () => {
  const table = (columns: number) =>
    `<table><tbody><tr>${'<td><p>Понедельник</p></td>'.repeat(columns)}</tr></tbody></table>`
  const text = '<p>Съешь ещё</p>'.repeat(12)
  const column = (content: string) => `<div class="note-layout-col">${content}</div>`
  const columns = `<div class="note-layout"><div class="note-layout-row">${column(table(8))}${column(text)}</div></div>`
  // Five tables, in the order of the list expected below: 4 columns, 8, 8 beside a column of text,
  // 14 and 50.
  const html = table(4) + table(8) + columns + text + table(14) + table(50)
  const page = await openPaper(html)
  await page.evaluate(`${readyScript('paper')}(document)`)
  const looks = await page.locator('table').evaluateAll((tables: HTMLElement[]) =>
    tables.map(table => {
      const word = table.querySelector('p')
      if (!word) return null
      // A word is whole if it takes one line: with a line height of 24 px the limit is 36, and two
      // lines would take 48. Letters must be above 7 px except in tables of more than 14 cells, so
      // the table of 14 is still held to this and the one of 50 is not.
      const { fontSize, lineHeight } = getComputedStyle(word)
      // The mere presence of data-across counts, even with an empty value. With 96 px to an inch
      // of 25.4 mm, an upright sheet allows 178 mm, about 673 px, and one that lies across 265 mm,
      // about 1002 px; 17 px more are let through in both cases.
      const isAcross = table.dataset.across !== undefined
      return {
        // In millimetres, between the margins of a sheet.
        fits: table.offsetWidth <= ((isAcross ? 265 : 178) * 96) / 25.4 + 17,
        isWhole: word.offsetHeight < 1.5 * Number.parseFloat(lineHeight),
        isSmall: Number.parseFloat(fontSize) < 12,
        isReadable: Number.parseFloat(fontSize) > 7 || table.querySelectorAll('td').length > 14,
        isAcross,
      }
    }),
  )
  const sheets = (await page.pdf({ preferCSSPageSize: true })).toString('latin1')
  // Closed before the expectations, so that a failing one leaves no browser running.
  await page.context().browser()?.close()
  const fits = { fits: true, isWhole: true, isReadable: true }
  expect(looks).toEqual([
    { ...fits, isSmall: false, isAcross: false },
    { ...fits, isSmall: true, isAcross: false },
    // Not half as small as beside the other column.
    { ...fits, isSmall: true, isAcross: false },
    { ...fits, isSmall: true, isAcross: true },
    { ...fits, isSmall: true, isAcross: true },
  ])
  // \d+ drops the fraction of a width given in points. There are two sheets in all, upright and
  // then across, so the tables of 14 and 50 columns share the second.
  const widths = [...sheets.matchAll(/MediaBox \[0 0 (\d+)/g)].map(([, width]) => width)
  expect(widths).toEqual(['594', '841'])
})

test('on paper a long table has its head on each sheet', async () => {
  const rows = '<tr><td><p>7</p></td></tr>'.repeat(50)
  // The head is a plain row of tbody, marked only by data-header-row on the table. A browser
  // repeats just a header group on each sheet, so a row left as it is would show on the first
  // sheet alone.
  const head = '<tr><th><p>Расход</p></th></tr>'
  const page = await openPaper(
    `<table data-header-row="true"><tbody>${head}${rows}</tbody></table>`,
  )
  await page.evaluate(`${readyScript('paper')}(document)`)
  const data = new Uint8Array(await page.pdf({ preferCSSPageSize: true }))
  await page.context().browser()?.close()
  const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  // Pages count from 1, so this is the second sheet. If the rows simply went on there, its first
  // text would be 7.
  const second = await (await getDocument({ data }).promise).getPage(2)
  const { items } = await second.getTextContent()
  expect(items[0]).toMatchObject({ str: 'Расход' })
})

test('rows of large letters stand clear of one another, and usual ones keep their height', async () => {
  const sizes = [15, 32, 96]
  const rows = sizes.map(size => `<p><span style="font-size: ${size}px">Ёж<br>Ёж</span></p>`)
  const page = await openPaper(rows.join(''))
  const lines = page.locator('p')
  // Each paragraph has two lines, so half its height is the step from one line to the next.
  // Letters of 32 px need more than 35.2 and those of 96 px more than 105.6, while 15 px ones keep
  // 24.
  const heights = await lines.evaluateAll((all: HTMLElement[]) => all.map(p => p.offsetHeight / 2))
  await page.context().browser()?.close()
  expect(heights[0]).toBe(24)
  expect(heights.map((height, at) => height > 1.1 * (sizes[at] ?? 0))).toEqual([true, true, true])
})

test('as a picture a page reaches down to a photo that stands beside its text', async () => {
  const photo = `<img src="data:image/gif;base64,${GIF}" width="100">`
  const page = await openPaper(
    `<figure class="note-img-figure note-img-left">${photo}</figure><p>Съешь ещё</p>`,
  )
  const { height } = (await page.evaluate(`${readyScript('picture')}(document)`)) as DOMRect
  const end = await page.locator('img').evaluate(image => image.getBoundingClientRect().bottom)
  await page.context().browser()?.close()
  // Gives the next check its meaning. The picture is four times as high as wide, so at 100 px it
  // is 400 high and ends below 400; had it not loaded, the page could pass without reaching down
  // to it.
  expect(end).toBeGreaterThan(400)
  expect(height).toBeGreaterThan(end)
})

/**
 * Serves the document at the root of a made-up host and any other path from dist/pages, so the
 * pages must be built first. The caller owns the browser behind the returned page and has to close
 * it.
 */
async function openPaper(html: string): Promise<Page> {
  const paper = await paperDocument('dist/pages', { title: '', html })
  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  const page = await browser.newPage()
  await page.route('http://paper.test/**', route => {
    const { pathname } = new URL(route.request().url())
    return route.fulfill(
      pathname === '/'
        ? { contentType: 'text/html', body: paper }
        : { path: join('dist/pages', pathname) },
    )
  })
  await page.goto('http://paper.test/')
  return page
}

test('an export takes the place of other files only when the user says so', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  const project = await page.evaluate(async () => {
    const project_id = (await window.api.invoke('projects:list'))[0]?.id ?? ''
    await window.api.invoke('items:create', { type: 'note', title: 'Интервью', project_id })
    return project_id
  })
  // The export names the folder of a project by its id, so this is the very path the new page will
  // be written to.
  const theirs = join(app.files, project, 'Интервью.md')
  mkdirSync(dirname(theirs))
  writeFileSync(theirs, 'правки из другой программы')
  // Stops at the question and leaves it open for the caller to answer. The third call still counts
  // one file, since the copy made in the new folder has other paths.
  const exportAll = async () => {
    await page.keyboard.press('Control+K')
    await page.keyboard.type('>Экспортировать всё в Markdown')
    await page.keyboard.press('Enter')
    await expect(page.getByRole('dialog', { name: 'Заменить файлы?' })).toContainText('1 файл')
  }
  await exportAll()
  await page.keyboard.press('Enter')
  // Enter right after the question opens has to mean no. The listing proves it only once the
  // export is over.
  await expect(page.getByText('Экспорт…')).toBeHidden()
  expect(readdirSync(app.files)).toEqual([project])
  await exportAll()
  await page.getByRole('button', { name: 'В новую папку' }).click()
  await expect(page.getByText(/Markdown сохранён: .*Zelkora [\d-]+$/)).toBeVisible()
  expect(readFileSync(theirs, 'utf8')).toBe('правки из другой программы')
  await exportAll()
  await page.getByRole('button', { name: 'Заменить' }).click()
  // Without the m flag ^ is the start of the file, so the foreign text must have been replaced and
  // not added to.
  const head = /^---\ntitle: Интервью\ncreated: 20\S+Z\nupdated: 20\S+Z\n/
  await expect.poll(() => readFileSync(theirs, 'utf8')).toMatch(head)
})

test('an export that the user stops leaves nothing behind', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    const project_id = (await invoke('projects:list'))[0]?.id ?? ''
    const pages = Array.from({ length: 1000 }, (_, number) =>
      invoke('items:create', { type: 'note', title: `Запись ${number}`, project_id }),
    )
    await Promise.all(pages)
  })
  await page.keyboard.press('Control+K')
  await page.keyboard.type('>Экспортировать всё в Markdown')
  await page.keyboard.press('Enter')
  await expect(page.getByText(/Экспорт: \d+ из 1/)).toBeVisible()
  await page.getByRole('button', { name: 'Остановить' }).click()
  // An empty list rules out half-written files and leftover folders too. Removal may take a
  // moment, hence the poll.
  await expect.poll(() => readdirSync(app.files)).toEqual([])
  await expect(page.getByText(/Экспорт: /)).toBeHidden()
})

async function unpack(archive: string, folder: string): Promise<void> {
  const zip = await promisify<string, Options, ZipFile>(open)(archive, { lazyEntries: true })
  const read = promisify<Entry, Readable>(zip.openReadStream.bind(zip))
  await new Promise((resolve, reject) => {
    zip.on('end', resolve)
    zip.on('error', reject)
    zip.on('entry', async (entry: Entry) => {
      const path = join(folder, entry.fileName)
      mkdirSync(dirname(path), { recursive: true })
      writeFileSync(path, await buffer(await read(entry)))
      // Asked for only after the file is written, as lazyEntries gives one entry per request. So
      // files go one at a time, and by the time end comes they are all on disk.
      zip.readEntry()
    })
    zip.readEntry()
  })
}

async function fillStore(page: Page): Promise<void> {
  // This function runs in the browser, where the constant GIF does not exist, so the picture comes
  // as an argument.
  await page.evaluate(async gif => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    const place = { type: 'note', project_id: project?.id ?? '', prepend_note_date: false } as const
    const other = await invoke('items:create', { ...place, title: 'План № 100% #1' })
    const { id } = await invoke('items:create', { ...place, title: 'Смета ремонта' })
    const bytes = Uint8Array.from(atob(gif), letter => letter.charCodeAt(0))
    const picture = await invoke('attachments:save', { itemId: id, mime: 'image/gif', bytes })
    const file = await invoke('files:attach', {
      itemId: id,
      name: 'Договор (1) 50%.txt',
      mime: 'text/plain',
      bytes,
    })
    // The body names ids and addresses known only after the calls above, so it is stored last. The
    // last part of the picture's address serves as its attachment id. At a width of 600 the
    // picture is 2400 high, which makes it the long one of the PDF.
    await invoke('items:update', {
      id,
      body:
        `<p>Съешь ещё <a href="zelkora://${project?.id}/note/${other.slug}" data-zelkora-item-id="${other.id}">план</a></p>` +
        `<figure class="note-img-figure"><img src="${picture.url}" data-attachment-id="${picture.url.split('/').at(-1)}" width="600"></figure>` +
        `<table><tbody><tr><th><p>Что</p></th><th><p>Цена</p></th></tr><tr><td><p>Стол</p></td><td><p>12</p></td></tr></tbody></table>` +
        `<div class="note-file-chip" data-file-id="${file.id}" data-filename="${file.name}"><span class="note-file-chip-name">${file.name}</span></div>`,
    })
  }, GIF)
}

// As a program that shows Markdown finds them.
function expectWholeLinks(root: string): void {
  let count = 0
  const files = readdirSync(root, { recursive: true }).map(String)
  for (const name of files.filter(each => each.endsWith('.md'))) {
    const text = readFileSync(join(root, name), 'utf8')
    // A target ends at the first closing bracket or space, so both must be escaped:
    // Договор%20%281%29%2050%25.txt is read whole and decodes to Договор (1) 50%.txt, while a bare
    // bracket would cut it short and no such file would be found.
    for (const [, target = ''] of text.matchAll(/\]\(([^)\s]+)\)/g)) {
      if (/^[a-z]+:/.test(target)) continue
      expect(existsSync(join(root, dirname(name), decodeURIComponent(target))), target).toBe(true)
      count += 1
    }
  }
  // Without this an export that lost its links would pass.
  expect(count).toBeGreaterThan(1)
}
