/*
 * Runs exports through a test backend and reads back what they wrote: workbooks, folders of
 * Markdown files and single pages. Dialogs are functions that answer with a path at once. The
 * folder tests get a new empty `root` each and compare its whole listing, so a leftover work file
 * fails them. The page tests share one backend, whose `paper` keeps the HTML it is given, so a
 * setting that one of them changes must be put back.
 */
import {
  chmodSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { read, utils } from '@e965/xlsx'
import { afterAll, afterEach, beforeEach, describe, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../testing'
import { documentText } from './document-text'
import { sheetNames } from './sheet-names'
import { removeWorkshops } from './workshop'

it('writes tables as a workbook: numbers as numbers, texts as texts', async () => {
  const asked: string[] = []
  const app = startTestBackend({
    dialogs: {
      // `push` returns the new length: the first question gets a path, the second gets null, like
      // a dialog that was cancelled.
      saveFile: async name =>
        asked.push(name) === 1 ? join(dirname(app.home.attachments), 'смета.xlsx') : null,
    },
  })
  // `=1+1` and `007` look like a formula and a number but are given as texts, and must stay so.
  // The merge counts rows and columns from 0 and includes its end, so it covers A1 to B1.
  const sheet = {
    name: 'Смета',
    rows: [
      ['Кто', '', 'Цена'],
      ['=1+1', 12.5, '007'],
      [770812345678, 1234567890.55],
      [
        { value: 1234.5, format: '#,##0.00" ₽"' },
        { value: 0.125, format: '0.0%' },
        { value: 46143, format: 'dd\\.mm\\.yyyy' },
      ],
    ],
    merges: [{ s: { r: 0, c: 0 }, e: { r: 0, c: 1 } }],
  }
  // The same sheet twice, because a workbook can't hold two sheets of one name: the second has to
  // become `Смета (2)`.
  const request = { suggestedName: 'смета.xlsx', sheets: [sheet, sheet] }
  const answer = await app.invoke('export:xlsx', request)
  const book = read(readFileSync(answer?.destPath ?? ''))
  expect(book.SheetNames).toEqual(['Смета', 'Смета (2)'])
  const written = book.Sheets.Смета ?? {}
  expect(utils.sheet_to_json(written, { header: 1 })).toEqual([
    ['Кто', undefined, 'Цена'],
    ['=1+1', 12.5, '007'],
    [770812345678, 1234567890.55],
    [1234.5, 0.125, 46143],
  ])
  // `w` is the text that a cell shows. A number of twelve digits must be shown whole, not with an
  // exponent.
  expect([written.A3?.w, written.B3?.w]).toEqual(['770812345678', '1234567890.55'])
  expect([written.A4?.w, written.B4?.w]).toEqual(['1,234.50 ₽', '12.5%'])
  // A day for whoever opens it, not a number that looks like one.
  const days = read(readFileSync(answer?.destPath ?? ''), { cellDates: true }).Sheets.Смета
  // Day 46143 is 1 May 2026: 46023 is 1 January, and the 120 days of January to April come on top.
  expect([days?.C4?.t, days?.C4?.w]).toEqual(['d', '01.05.2026'])
  // Type `s` and no formula `f`: the text `=1+1` is not calculated when the workbook is opened.
  expect([written.A2?.t, written.A2?.f, written['!merges']]).toEqual(['s', undefined, sheet.merges])
  expect(await app.invoke('export:xlsx', request)).toBeNull()
  expect(asked[0]).toBe('смета.xlsx')
  await app.close()
})

it('names sheets as spreadsheets allow', () => {
  const long = 'Очень длинное название таблицы расходов'
  // Forbidden signs become spaces, quotes at the ends go, and a name with nothing left gets a
  // default. `X` clashes with `x`, since case doesn't count, and `history` is a name that Excel
  // keeps for itself. The first 31 characters of the long name end in a space, which is trimmed.
  // Its double is cut to 27, so that the four of ` (2)` still fit.
  const names = sheetNames(['a/b:c', "'x'", '???', long, `${long}…`, 'X', 'history'])
  expect(names).toEqual([
    'a b c',
    'x',
    'Таблица',
    'Очень длинное название таблицы',
    'Очень длинное название табл (2)',
    'X (2)',
    'history (2)',
  ])
  expect(names.every(({ length }) => length <= 31)).toBe(true)
})

// The ending is added unless the name has it already, in capitals or not. What follows the dot in
// `12.2026` is no ending of an archive, so `.zip` still comes after it.
it.each([
  ['arc', 'arc.zip'],
  ['Архив 12.2026', 'Архив 12.2026.zip'],
  ['a.ZIP', 'a.ZIP'],
])('an archive that is called %s lies there as %s', async (name, written) => {
  const app = startTestBackend({ dialogs: { saveFile: async () => `/nowhere/${name}` } })
  const place = await app.invoke('export:site:pick-dest')
  expect(place?.destPath).toBe(`/nowhere/${written}`)
  await app.close()
})

describe('files in a folder', () => {
  let app: TestBackend
  let root: string
  beforeEach(() => {
    app = startTestBackend({
      dialogs: {
        // Reads `root` when the dialog is asked, not when the backend starts: the path is only
        // known once the backend has its home.
        openFolder: async () => root,
        saveFile: async name => join(root, name),
        asksToReplace: false,
      },
    })
    root = join(app.home.root, 'chosen')
    mkdirSync(root)
  })
  afterEach(() => app.close())

  // As a page does.
  function answerWith(choice: 'replace' | 'beside' | null) {
    const asked: unknown[] = []
    // Answers one question and then stops listening, so each expected question needs its own call.
    // It has to be called before the export that asks, and the returned array fills up later.
    const stop = app.backend.onEvent((name, payload) => {
      if (name !== 'files:replacing') return
      asked.push(payload)
      app.invoke('files:replace', { id: (payload as { id: string }).id, choice })
      stop()
    })
    return asked
  }

  // Folders are listed as entries of their own, so `Папка/б.md` alone counts as two.
  const all = () => readdirSync(root, { recursive: true }).map(String).sort()
  const file = (relPath: string, content = 'новый') => ({ relPath, content })
  async function write(
    files: { relPath: string; content: string }[],
    attachments: { itemId: string; filename: string; destRelPath: string }[] = [],
    items: { itemId: string; relPath: string }[] = [],
  ) {
    // Every call picks the folder anew, because a write needs the token of a place that was picked
    // for it.
    const place = await app.invoke('export:md:pick-dest', { kind: 'dir' })
    const token = place?.token ?? ''
    return app.invoke('export:md:write', { token, files, attachments, items, diagrams: [] })
  }

  it('come all together, beside those that are there', async () => {
    writeFileSync(join(root, 'чужой.md'), 'чужой')
    const filename = `${'0'.repeat(64)}.png`
    const missing = { itemId: 'x', filename, destRelPath: '_attachments/x.png' }
    // A missing attachment is a warning and doesn't stop the rest. `written` counts the two files,
    // not the folder made for one of them, and no empty `_attachments` is left behind.
    expect(await write([file('a.md'), file('Папка/б.md')], [missing])).toEqual({
      destPath: root,
      written: 2,
      warnings: [`Вложение не найдено: ${filename}`],
    })
    expect(all()).toEqual(['a.md', 'Папка', 'Папка/б.md', 'чужой.md'])
  })

  // `Папка/б.md` already holds the text that is about to be written, so nothing would be lost
  // there. That is why the question below counts two files and not three.
  const theirs = { 'a.md': 'правки', 'Папка/б.md': 'новый', 'Папка/в.md': 'и тут' }
  it.each([
    ['replace', { 'a.md': 'новый', 'Папка/б.md': 'новый', 'Папка/в.md': 'новый' }],
    ['beside', theirs],
    [null, theirs],
  ] as const)('take no other content’s place unasked: %s', async (choice, left) => {
    mkdirSync(join(root, 'Папка'))
    for (const [path, text] of Object.entries(theirs)) writeFileSync(join(root, path), text)
    const asked = answerWith(choice)
    const answer = await write(Object.keys(theirs).map(path => file(path)))
    expect(asked).toMatchObject([{ kind: 'files', folder: 'chosen', count: 2, hasBeside: true }])
    for (const [path, text] of Object.entries(left)) {
      expect(readFileSync(join(root, path), 'utf8')).toBe(text)
    }
    if (choice !== 'beside') {
      // Null cancels the whole export, so there is no answer at all. The four entries are the
      // three files and their folder: nothing was added.
      expect(answer?.destPath).toBe(choice ? root : undefined)
      expect(all()).toHaveLength(4)
    } else {
      // For `beside`, all three files go into a new folder inside the chosen one, and the old ones
      // keep their texts.
      expect(answer?.destPath).toMatch(/chosen\/Zelkora [\d-]+$/)
      expect(readFileSync(join(answer?.destPath ?? '', 'Папка/в.md'), 'utf8')).toBe('новый')
    }
  })

  it('are known to a later import of a folder around them', async () => {
    // Picks the folder again each time, so the second scan sees the files as they are by then.
    const scan = async () =>
      app.invoke('import:scan', (await app.invoke('import:pick-folder')) ?? { token: '' })
    writeFileSync(join(root, 'a.md'), '')
    const { runToken } = await scan()
    const { projectId } = await app.invoke('import:run', { runToken, projectName: 'Заметки' })
    const page = { type: 'note', title: 'б', project_id: projectId } as const
    const { id: itemId } = app.invoke('items:create', page)
    // The last argument tells which page went into which file. From this the later scan can know
    // `б.md`, though it was never imported.
    await write([file('Папка/б.md')], [], [{ itemId, relPath: 'Папка/б.md' }])
    writeFileSync(join(root, 'в.md'), '')
    // `a.md` came in by the import and `б.md` went out by the export, which makes two known files.
    // Only `в.md` is new.
    expect((await scan()).counts).toMatchObject({ pages: 1, alreadyImported: 2 })
  })

  it('can be read by whoever can read their folder', async () => {
    // With this mask new files would be 0o600 and new folders 0o700, so any wider right below was
    // given on purpose. In a folder of 0o755 the file gains the read bits 0o044 and becomes 0o644.
    // In one of 0o700 there is nothing to add, and it stays 0o600.
    const umask = process.umask(0o077)
    try {
      chmodSync(root, 0o755)
      await write([file('Папка/б.md')])
      chmodSync(root, 0o700)
      await write([file('свой.md')])
    } finally {
      // The mask belongs to the whole process. Left in place after a failure, it would change the
      // rights of files in later tests.
      process.umask(umask)
    }
    const modeOf = (path: string) => statSync(join(root, path)).mode & 0o777
    expect(['Папка', 'Папка/б.md', 'свой.md'].map(modeOf)).toEqual([0o755, 0o644, 0o600])
  })

  it('leave nothing behind when the disk or the program goes on the way, and the disk comes back', async () => {
    const token = (await app.invoke('export:md:pick-dest', { kind: 'dir' }))?.token ?? ''
    await app.invoke('export:add', { token, files: [file('a.md')] })
    const away = `${root} away`
    renameSync(root, away)
    await app.invoke('export:drop', { token })
    // With the folder away there is nothing to remove. This call must not forget the place, or the
    // second one wouldn't know where to look.
    await removeWorkshops(app.home)
    renameSync(away, root)
    // Something must still lie here, or the empty listing at the end would prove nothing.
    expect(all()).not.toEqual([])
    await removeWorkshops(app.home)
    expect(all()).toEqual([])
  })

  it('lie on the disk as they come, and leave nothing behind when the user stops', async () => {
    // The stopped run comes first: it has to leave the folder empty, and the final listing then
    // shows the files of the second run alone.
    for (const isStopped of [true, false]) {
      const token = (await app.invoke('export:md:pick-dest', { kind: 'dir' }))?.token ?? ''
      await app.invoke('export:add', { token, files: [file('a.md')] })
      await app.invoke('export:add', { token, files: [file('Папка/б.md')] })
      // The added texts are on the disk before the export ends, but the name `a.md` isn't there
      // yet, so a half-done export can't be taken for a finished one.
      expect(all()).toHaveLength(3)
      expect(all().join()).not.toContain('a.md')
      // The last files come with the write itself. Together with the two added before, `written`
      // is 3.
      const last = { files: [file('в.md')], attachments: [], diagrams: [] }
      if (isStopped) {
        await app.invoke('export:drop', { token })
        expect(all()).toEqual([])
        // A dropped token is spent. The async wrapper turns an error that `invoke` throws at once
        // into a rejection, which `rejects` needs.
        await expect(async () =>
          app.invoke('export:md:write', { token, ...last }),
        ).rejects.toThrow()
      } else expect((await app.invoke('export:md:write', { token, ...last }))?.written).toBe(3)
    }
    expect(all()).toEqual(['a.md', 'Папка', 'Папка/б.md', 'в.md'])
  })

  it.each([
    ['a way out', '../x.md'],
    ['an absolute path', '/x.md'],
    ['a way through a link', 'link/x.md'],
    ['the place of a folder', 'folder'],
  ])('leave nothing behind when one has %s', async (_name, relPath) => {
    const outside = join(app.home.root, 'outside')
    mkdirSync(outside)
    mkdirSync(join(root, 'folder'))
    symlinkSync(outside, join(root, 'link'))
    // `a.md` is a good path and comes first, yet it must not be left either: one bad path fails
    // the whole export.
    await expect(async () => write([file('a.md'), file(relPath)])).rejects.toThrow()
    expect(all()).toEqual(['folder', 'link'])
    // The folder behind the link is looked at by itself, as a file written through the link would
    // lie there and not in `root`.
    expect(readdirSync(outside)).toEqual([])
  })

  it('are only those of the chosen file, once', async () => {
    const place = await app.invoke('export:md:pick-dest', { kind: 'file', suggestedName: 'a.md' })
    const order = { token: place?.token ?? '', attachments: [], diagrams: [] }
    const other = { ...order, files: [file('a.md'), file('b.md')] }
    // A place picked as one file doesn't allow a second one beside it, and `a.md` isn't written
    // alone instead.
    await expect(app.invoke('export:md:write', other)).rejects.toThrow()
    expect(all()).toEqual([])
    const again = { ...order, files: [file('a.md')] }
    // The refused write has used up the token, so even a correct order needs a new choice of
    // place.
    await expect(app.invoke('export:md:write', again)).rejects.toThrow('Выберите место')
  })

  // The dialogs of these tests say with `asksToReplace: false` that they don't warn of an existing
  // file. So the backend asks by itself, already when the place is picked: null gives no place,
  // `replace` gives the path.
  it('ask before they take the place of one that the dialog let through', async () => {
    writeFileSync(join(root, 'a.md'), 'старый')
    for (const choice of [null, 'replace'] as const) {
      const asked = answerWith(choice)
      const place = await app.invoke('export:md:pick-dest', { kind: 'file', suggestedName: 'a.md' })
      expect(place?.destPath).toBe(choice ? join(root, 'a.md') : undefined)
      expect(asked[0]).toMatchObject({ kind: 'file', name: 'a.md' })
    }
  })

  it('ask about what lies in the folder that belongs to a replaced file', async () => {
    mkdirSync(join(root, 'a.assets'))
    const paths = ['a.md', 'a.assets/table.csv']
    for (const path of paths) writeFileSync(join(root, path), 'правки')
    // This consent covers `a.md` alone. The table in `a.assets` isn't known yet when the place is
    // picked.
    answerWith('replace')
    const place = await app.invoke('export:md:pick-dest', { kind: 'file', suggestedName: 'a.md' })
    const asked = answerWith(null)
    const files = paths.map(path => file(path))
    const order = { token: place?.token ?? '', files, attachments: [], diagrams: [] }
    expect(await app.invoke('export:md:write', order)).toBeNull()
    // The count is 1, as `a.md` was agreed to before. Refusing the table refuses the page too, so
    // both files keep their old text.
    expect(asked).toMatchObject([{ kind: 'files', folder: 'a.assets', count: 1, hasBeside: false }])
    for (const path of paths) expect(readFileSync(join(root, path), 'utf8')).toBe('правки')
  })
})

describe('a page that leaves', () => {
  const drawn: string[] = []
  const app = startTestBackend({
    dialogs: { saveFile: async name => join(dirname(app.home.attachments), name) },
    paper: {
      // Stands in for drawing: it remembers the HTML and returns no bytes, as these tests look
      // only at what would be drawn.
      async draw({ html }) {
        drawn.push(html)
        return new Uint8Array()
      },
    },
  })
  afterAll(() => app.close())

  // Exports one new page both ways and returns the HTML for paper first, then that of the file.
  // The page's title is `Договор`, which the tests of links count on.
  async function onPaperAndInFile(body: string): Promise<string[]> {
    const page = { type: 'note', project_id: app.projectId, title: 'Договор', body } as const
    const { id: itemId } = app.invoke('items:create', page)
    await app.invoke('export:page', { itemId, format: 'pdf', suggestedName: 'а.pdf' })
    const file = await app.invoke('export:page', {
      itemId,
      format: 'html',
      suggestedName: 'а.html',
    })
    return [drawn.at(-1) ?? '', readFileSync(file?.destPath ?? '', 'utf8')]
  }

  it('keeps the numbers and letters of a list that goes on', async () => {
    const body = '<ol start="9" data-letters="а"><li><p>девятое</p></li></ol>'
    const pages = await onPaperAndInFile(body)
    for (const page of pages) expect(page).toContain(body)
    // The `type` of an HTML list knows digits, Latin letters and Roman numbers. Russian letters
    // need a style of their own, while `i)` can have `type="i"`.
    expect(pages[1]).toContain('ol[data-letters="а"] { list-style-type:')
    const [, file] = await onPaperAndInFile('<ol data-letters="i)"><li><p>первое</p></li></ol>')
    expect(file).toContain('<ol type="i" data-letters="i)">')
  })

  it('leads from its contents to its headings', async () => {
    const body = '<p><a href="#toc12">Итоги</a></p><h1 data-anchor-id="toc12">Итоги</h1>'
    for (const page of await onPaperAndInFile(body)) expect(page).toContain('<h1 id="toc12"')
    // Such a link names a heading by its text. The `&` is dropped and the spaces around it become
    // two dashes, case doesn't count, and `-1` means the second heading of that text. So the `id`
    // has to stand in the second `h2`, and `\1` checks that it equals the address of the link.
    const named =
      '<p><a href="#Цена--и%20срок-1">Срок</a></p>' +
      '<h2>Цена &amp;&nbsp;<b>и</b> срок</h2>'.repeat(2)
    for (const page of await onPaperAndInFile(named)) {
      expect(page).toMatch(/<a href="#(цена--и-срок-1)">.*<h2>.*<h2><span id="\1">/)
    }
    const toTitle = '<p><a href="#Договор">Наверх</a></p>'
    for (const page of await onPaperAndInFile(toTitle)) {
      expect(page).toMatch(/<h1[^>]*><span id="(договор)">.*<a href="#\1">/s)
    }
    for (const page of await onPaperAndInFile(`${toTitle}<h2>Договор</h2>`)) {
      // Two parts mean that the `id` occurs once, though the title and a heading have the same
      // text. An `id` must be unique in a document.
      expect(page.split('id="договор"')).toHaveLength(2)
    }
  })

  it('tells no address of another page', async () => {
    // Neither the address nor the item id may leave with the page. The link is replaced by what it
    // holds, so the bold part stays.
    const body =
      '<p>см. <a href="zelkora://дом/note/тайна" data-zelkora-item-id="n_1" class="zelkora-item-link">план <b>2</b></a></p>'
    for (const page of await onPaperAndInFile(body))
      expect(page).toContain('<p>см. план <b>2</b></p>')
  })

  it('shows what Mermaid code says, as far as it was drawn', async () => {
    const code = (source: string) =>
      `<div class="note-code-block note-code-mermaid" data-lang="mermaid" data-source="${source}"><span class="note-code-source-store">${source}</span></div>`
    const place = { type: 'note', project_id: app.projectId, title: 'Схемы' } as const
    const body = code('a --&gt; b') + code('a [')
    const { id: itemId } = app.invoke('items:create', { ...place, body })
    // Only the first of the two blocks has a drawing. It is found by its source as plain text, `a
    // --> b`, though the page stores `a --&gt; b`. The second block stays as code.
    const drawings = [{ source: 'a --> b', svg: '<svg>"</svg>' }]
    const request = { itemId, format: 'html', suggestedName: 'схемы.html', drawings } as const
    const file = await app.invoke('export:page', request)
    expect(readFileSync(file?.destPath ?? '', 'utf8')).toContain(
      `<img src="data:image/svg+xml,%3Csvg%3E%22%3C%2Fsvg%3E" alt="a --&gt; b"></figure>${code('a [')}`,
    )
  })

  it('shows its checklist, and names the files beside its text and the pages in it', async () => {
    const page = { type: 'task', project_id: app.projectId, title: 'Смета' } as const
    const { id } = app.invoke('items:create', { ...page, title: 'Цены & сроки' })
    const embed = `<div class="note-page-embed" contenteditable="false" data-page-id="${id}"><div class="note-page-embed-mount"></div></div>`
    const body = `${embed}<p>Текст</p>`
    const { id: itemId } = app.invoke('items:create', { ...page, body })
    const checklist = [{ id: '1', text: 'Стол & стул', done: true }]
    app.invoke('items:update', { id: itemId, checklist })
    const bytes = Buffer.from('а')
    await app.invoke('files:attach', { itemId, name: 'акт.pdf', mime: '', bytes })
    const list =
      '<ul class="note-checklist"><li data-done="true"><input type="checkbox" contenteditable="false" checked="checked"><span>Стол &amp; стул</span></li></ul>'
    const read = async (format: 'html' | 'txt') => {
      const suggestedName = `смета.${format}`
      const written = await app.invoke('export:page', { itemId, format, suggestedName })
      return [readFileSync(written?.destPath ?? '', 'utf8'), written?.droppedAttachments]
    }
    const [html, count] = await read('html')
    // The order is that of the page: text, checklist, then the files attached beside it. The
    // entry's `&` has to be escaped, as it is stored as plain text.
    expect(html).toContain(`<p>Текст</p>${list}<div class="note-file-chip"`)
    expect(count).toBe(1)
    // In plain text the embedded page is an arrow with its title, and the file is only its name.
    // No dropped attachments are counted for this format.
    expect(await read('txt')).toEqual([
      '→ Цены & сроки\n\nТекст\n\n[x] Стол & стул\n\nакт.pdf\n',
      undefined,
    ])
  })

  it('has the totals of its tables, in the language of the window, and no amount torn in two', async () => {
    const aggs = '["none","sum","filled","avg"]'.replaceAll('"', '&quot;')
    const file =
      '<div class="note-file-chip" data-file-id="f" data-filename="5"><span class="note-file-chip-name">5</span></div>'
    // The first cell spans two rows, so the second row starts in the second column. Its sum is 31
    // 200 − 0,5 = 31 199,5: the currency sign and the long minus are understood, and the 7 in the
    // heading isn't added. The last column holds no number, so its average stays empty.
    const rows =
      '<tr><th><p>Кто</p></th><th><p>7</p></th><th><p>Акт</p></th><th><p>Срок</p></th></tr>' +
      `<tr><td rowspan="2"><p>Ильин</p></td><td><p>31 <strong>200</strong>&nbsp;₽</p></td><td>${file}</td><td><p>-</p></td></tr>` +
      '<tr><td><p>\u22120,5</p></td><td><p>есть</p></td><td><p><br></p></td></tr>'
    const table = `<table class="note-table" data-table-summary="true" data-note-aggs="${aggs}"><tbody>${rows}</tbody>`
    // The space inside the amount becomes one that doesn't break, even though the amount runs on
    // into a `strong`.
    const written = table.replace('31 <strong>', '31&nbsp;<strong>')
    const totals = (sum: string) =>
      `${written}<tfoot class="note-table-summary"><tr><td></td><td>Σ ${sum}</td><td>✓ 1</td><td></td></tr></tfoot></table>`
    for (const page of await onPaperAndInFile(`${table}</table>`)) {
      expect(page).toContain(totals('31&nbsp;199,5'))
    }
    app.invoke('settings:save', { uiLocale: 'en' })
    for (const page of await onPaperAndInFile(`${table}</table>`)) {
      // Only the total follows the language. The amounts in the cells stay as they were typed.
      expect(page).toContain(totals('31,199.5'))
    }
    // The tests below use the same backend and expect its Russian formats.
    app.invoke('settings:save', { uiLocale: 'ru' })
  })

  it('shows a column of numbers on paper as the window does', async () => {
    const tag = `<table class="note-table" data-note-formats="[&quot;number&quot;]" data-header-row="true"><tbody>`
    const rows = (start: string, ...sums: string[]) => {
      const cells = sums.map(sum => `<tr><td>${start}${sum}</p></td></tr>`).join('')
      return `<tr><th>${start}2026</p></th></tr>${cells}</tbody></table>`
    }
    const [paper, file] = await onPaperAndInFile(tag + rows('<p>', '1250000,5', '7 000'))
    const atRight = '<p style="text-align: right">'
    // On paper the column is set to the right and its digits are grouped. The heading `2026` moves
    // too, but stays a year without a gap. The file keeps `1250000,5` as typed.
    expect(paper).toContain(rows(atRight, '1&nbsp;250&nbsp;000,5', '7&nbsp;000'))
    expect(file).toContain(rows('<p>', '1250000,5', '7&nbsp;000'))
  })

  it('has the numbers of rows on paper, as the window shows them', async () => {
    const filter = 'data-table-filter="true" data-note-filters="[&quot;а&quot;]"'
    const rows = ['Имя', 'Вера', 'Олег', 'Анна'].map((name, row) => {
      const cell = row === 0 ? 'th' : 'td'
      return `<tr><${cell}><p>${name}</p></${cell}></tr>`
    })
    const [paper = ''] = await onPaperAndInFile(
      `<table class="note-table" ${filter} data-row-numbers="true" data-header-row="true"><tbody>${rows.join('')}</tbody></table>`,
    )
    const cells = [...paper.matchAll(/<t[hd][^>]*>(?:<p>)?([^<]*)/g)].map(([, text]) => text)
    // The filter keeps names with an `а`. `Олег` is hidden but still counts as row 2, so `Анна`
    // keeps the number 3. The heading is not filtered and gets `#`.
    expect(cells).toEqual(['#', 'Имя', '1', 'Вера', '3', 'Анна'])
  })

  it('lies on paper without what a filter hides, and whole in a file', async () => {
    const filter = 'data-table-filter="true" data-note-filters="[&quot;&quot;,&quot;&gt;9&quot;]"'
    const table = `<table class="note-table" ${filter} data-table-summary="true" data-note-aggs="[&quot;none&quot;,&quot;sum&quot;]"><tbody>`
    const row = (...cells: string[]) =>
      `<tr>${cells.map(cell => `<td><p>${cell}</p></td>`).join('')}</tr>`
    const head = '<tr><th><p>Кто</p></th><th><p>Цена</p></th></tr>'
    // With its row goes the table in it, and its totals.
    const inner = `</p>${table}${row('внутри', '8')}</tbody></table><p>`
    const hidden = [row('Ход', '5'), row(inner, '7')]
    const shown = [row('Ильин', '10'), row('Груз', '20&nbsp;₽')]
    const rows = [head, shown[0], hidden[0], shown[1], hidden[1]].join('')
    const end = (sum: string) =>
      `</tbody><tfoot class="note-table-summary"><tr><td></td><td>Σ ${sum}</td></tr></tfoot></table>`
    const [paper, file] = await onPaperAndInFile(`${table}${rows}</tbody></table>`)
    // The filter `>9` hides the rows with 5 and 7, and the total on paper counts only what is
    // seen: 10 + 20 = 30.
    expect(paper).toContain(`${table}${head}${shown[0]}${shown[1]}${end('30')}`)
    expect(file).toContain(hidden[0])
    expect(file).toContain(`внутри</p></td><td><p>8</p></td></tr>${end('8')}`)
    // The file has all four rows: 10 + 5 + 20 + 7 = 42. The inner table has its own total, 8,
    // which is not part of the outer one.
    expect(file).toContain(end('42'))
  })
})

it('writes a document as plain text', () => {
  const html =
    '<h1>Смета</h1><p>Стол &amp; стул<br>дважды</p><ol start="3"><li><p>три</p><ul><li><p>внутри</p></li></ul></li><li><p>четыре</p><ol start="9" data-letters="а"><li><p>девять</p></li><li><p>десять</p></li></ol></li></ol>' +
    '<ul class="note-checklist"><li data-done="true"><input type="checkbox">готово</li></ul>' +
    '<table><tbody><tr><th><p>Что</p></th><th><p>Цена</p></th></tr><tr><td><p>Стол</p><p>дуб</p></td><td></td></tr></tbody></table><p>Конец</p>'
  // An inner list is set in by two spaces. Counting by letters from 9 gives `и)` and then `к)`, as
  // `й` is left out. Two paragraphs of one cell are joined with a space, and an empty last cell
  // still leaves its tab.
  expect(documentText(html)).toBe(
    'Смета\n\nСтол & стул\nдважды\n\n3. три\n  - внутри\n4. четыре\n  и) девять\n  к) десять\n\n[x] готово\n\nЧто\tЦена\nСтол дуб\t\n\nКонец\n',
  )
})

it('keeps values of a table below their headings, beside merged cells', () => {
  const row = (...cells: string[]) => `<tr>${cells.join('')}</tr>`
  const cell = (text: string, span = '') => `<td${span}><p>${text}</p></td>`
  const table = [
    row(cell('Что'), cell('Кто'), cell('Дата'), cell('Цена')),
    row(cell('Стол', ' rowspan="2"'), cell('Заказано', ' colspan="2"'), cell('5')),
    row(cell('Иван'), cell('1.02'), cell('7')),
    row(cell('Итого', ' colspan="3"'), cell('12')),
  ]
  // `Стол` also holds the first column of the next row, so that row begins with an empty cell and
  // `Иван` lands below `Кто`. `Заказано` is two columns wide and leaves one empty cell after it,
  // `Итого` is three wide and leaves two. So 5, 7 and 12 all stand below `Цена`.
  expect(documentText(`<table><tbody>${table.join('')}</tbody></table>`)).toBe(
    'Что\tКто\tДата\tЦена\nСтол\tЗаказано\t\t5\n\tИван\t1.02\t7\nИтого\t\t\t12\n',
  )
})
