/*
 * Drives imports end to end, from a source on disk to the stored pages, and checks what a user
 * would find afterwards. A test puts notes, an archive, an Evernote export or an e-mail into a
 * temporary folder, trades a granted path token for a scan, and runs the import with the run token
 * that the scan gave. The result is read back through the backend's own channels and reduced to a
 * form without ids, so that it can be compared as text. Many tests then import the same source
 * again after a deletion, a move or a change, because a second run must add only what is missing.
 * The backend and the folder are replaced before each test, so state lasts within one test and not
 * beyond it.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import iconv from 'iconv-lite'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import type { ImportReport, ImportScan } from '../../shared/channels/import'
import { uriOfItem } from '../../shared/items/uri'
import { type Item, newItemId } from '../../shared/records'
import { startTestBackend, type TestBackend } from '../testing'
import { outsideHtmlToPage, pageToMarkdown } from '../texts/outside-html'
import { enex, enexFile, enexNote, md5, PNG, writeZip } from './testing'

let app: TestBackend
let folder: string

// The backend starts without any earlier imports, which matters because a scan recognises what an
// earlier run has brought.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelkora-import-'))
  app = startTestBackend()
})
// The backend is closed and awaited before the source folder goes away, so nothing that still
// reads from it loses its files halfway.
afterEach(async () => {
  await app.close()
  rmSync(folder, { recursive: true, force: true })
})

/**
 * Nine characters repeated twenty times make 180 bytes. Only the start resembles a PDF, which is
 * enough here: the tests compare size, hash and bytes, and nothing renders it.
 */
const PDF = Buffer.from('%PDF-1.4 '.repeat(20))

/**
 * Keys are paths relative to the test's folder and missing parent folders are made on the way. A
 * file that exists is overwritten and others stay, so a second call changes or extends the source
 * for the next import.
 */
function write(files: Record<string, string | Uint8Array>): void {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true })
    writeFileSync(join(folder, path), content)
  }
}

// What the dialog gives for a chosen file or folder.
function grant(path: string): Promise<string> {
  const bridge = { id: 'bridge', page: 'main' } as const
  return app.backend.request('files:grant-read-path', { path }, bridge, true) as Promise<string>
}

/**
 * The granted token stands for the path, so the scan gets no path directly. Each call asks for a
 * new grant.
 */
async function scan(path = folder): Promise<ImportScan> {
  return app.invoke('import:scan', { token: await grant(path) })
}

/**
 * Scans afresh each time, since a run needs the run token of a scan. The spaces around the project
 * name are deliberate: the first test expects the project to be called by the trimmed name.
 */
async function bringIn(path = folder): Promise<ImportReport> {
  const { runToken } = await scan(path)
  return app.invoke('import:run', { runToken, projectName: ' Заметки ' })
}

/**
 * The list is used for ids and titles, and the bodies are fetched one by one. Titles are the keys,
 * so of two items with one title only the later one remains; tests with equal titles read the list
 * themselves.
 */
function pagesOf(projectId: string): Record<string, Item> {
  const items = app.invoke('items:list', { projectId })
  return Object.fromEntries(
    items.map(({ id, title }) => [title, app.invoke('items:get', { id }) as Item]),
  )
}

// As a reader sees it: links and pictures by what they lead to.
function bodyOf(item: Item | undefined): string {
  // A link to an item is rewritten to the title of its target, looked up at this moment. If the
  // target has been deleted the result reads "undefined", so a link that was not mended shows up
  // in a comparison.
  return (item?.body ?? '')
    .replace(/<a href="zelkora:[^>]*data-zelkora-item-id="([^"]*)"[^>]*>/g, (_, id: string) => {
      return `<a to="${(app.invoke('items:get', { id }) as Item | null)?.title}">`
    })
    .replace(/<img src="zelkora-attachment:[^>]*>/g, '<img>')
    .replace(/<div class="note-file-chip"[^>]*>.*?<\/div>/g, chip => {
      // The match ends at the first closing div, so it relies on a chip having no div inside. The
      // file name is taken as it stands in the attribute, with quotes still written as entities.
      return `[${/data-filename="([^"]*)"/.exec(chip)?.[1]}]`
    })
    .replace(/<input type="checkbox"[^>]*>/g, '')
}

// The source mixes what a real folder of notes can hold: both link styles, a picture used by two
// pages, a file that no page mentions, a Markdown file whose bytes are not valid UTF-8, and the
// settings folder of another program.
describe('a folder of notes', () => {
  const notes = {
    'Дом/Ремонт.md':
      '---\ntitle: Ремонт кухни\ntags: [дом, деньги, Дом]\ncreated: 2024-05-01T10:00:00Z\nmood: ok\n---\n\n' +
      '- [ ] купить [[Краска|краску]]\n- [x] замерить\n\n' +
      'См. [смету](files/смета.pdf) и [список](../Список.txt).\n\n<img src="../план.png" width="200">',
    'Дом/files/смета.pdf': PDF,
    'Краска.md': 'Белая. [Зачем](Дом/Ремонт.md)? ![[план.png]] [[Нигде]]',
    'план.png': PNG,
    'Список.txt': 'раз\nдва',
    'схема.excalidraw': '{"type":"excalidraw","elements":[]}',
    'архив.bin': 'x',
    'битый.md': Buffer.from([0xcf, 0xf0, 0xe8]),
    '.obsidian/app.json': '{}',
  }

  // The counts follow from the source: two Markdown pages, one text page, one drawing, three links
  // (to Краска, to Список.txt and back to Ремонт) and three files, where план.png counts once
  // though two pages show it. The settings folder appears neither as a page nor among the skipped
  // files.
  it('becomes a project with its folders, files, labels, times, tasks and links', async () => {
    write(notes)
    const report = await bringIn()
    expect(report).toMatchObject({
      ...{ pages: 2, textPages: 1, diagrams: 1, links: 3, attachments: 3, cancelled: false },
      skipped: [{ relPath: 'битый.md', reason: 'не в UTF-8 — поддерживается только UTF-8' }],
      warnings: ['Краска.md: не найдено — Нигде'],
    })
    const pages = pagesOf(report.projectId)
    const page = pages['Ремонт кухни']
    // The leading block with the leftover field is cut off before the comparison and checked on
    // its own below. The link to the PDF leaves its words in the sentence, while the file itself
    // follows the paragraph as a chip.
    expect(bodyOf(page).replace(/^<div.*?<\/div>/s, '')).toBe(
      '<ul class="note-checklist"><li data-done="false"><span>купить <a to="Краска">краску</a></span></li>' +
        '<li data-done="true"><span>замерить</span></li></ul>' +
        '<p>См. смету и <a to="Список.txt">список</a>.</p>[смета.pdf]<figure class="note-img-figure"><img></figure>',
    )
    // What means nothing here is not thrown away.
    expect(page?.body).toContain('data-source="mood: ok"')
    // Of the three tags the third differs from the first only in its capital letter, so two labels
    // remain, in the spelling that came first.
    expect(page?.labels?.map(label => label.name)).toEqual(['дом', 'деньги'])
    expect(page?.created_at).toBe('2024-05-01T10:00:00.000Z')
    // Exactly one folder is looked at, and the page must point to it by id. This ties the page to
    // the folder and not just to a folder of the same name.
    const [inner] = app.invoke('item-folders:list', { project_id: report.projectId })
    expect(inner).toMatchObject({ name: 'Дом', id: page?.sidebar_folder_id })
    expect(pages['Список.txt']).toMatchObject({ body_format: 'text', body: 'раз\nдва' })
    // No page links to this file, so it gets a page of its own that holds nothing but the chip.
    // Otherwise it would be missing from the project without a word.
    expect(bodyOf(pages['архив.bin'])).toBe('[архив.bin]')
    const [file] = await app.invoke('files:list', { itemId: page?.id ?? '' })
    expect(file).toMatchObject({ name: 'смета.pdf', size: PDF.length })
    // Attachments lie on disk under their hash, so the stored bytes can be compared with the
    // source directly.
    expect(readFileSync(join(app.home.attachments, file?.hash ?? ''))).toEqual(PDF)
    expect(app.invoke('projects:list').map(project => project.name)).toContain('Заметки')
  })

  // The status and priority are words in the language of the export and must be turned back into
  // the stored values, such as Сделано into done. A page without a status field stays off the
  // board.
  it('brings tasks of an own export back to the board', async () => {
    const task = (status: string) =>
      `---\ncreated: 2024-05-01T10:00:00Z\nstatus: ${status}\npriority: Высокий\n---\n\nБелая`
    write({ 'Краска.md': task('Сделано'), 'Забор.md': task('Архив'), 'Сад.md': 'Яблони' })
    const { projectId } = await bringIn()
    expect(pagesOf(projectId)).toMatchObject({
      Краска: { on_board: true, status: 'done', priority: 'high', body: '<p>Белая</p>' },
      Забор: { on_board: true, status: 'archived', body: '<p>Белая</p>' },
      Сад: { on_board: false },
    })
  })

  // Seven things came in the first time: four pages and drawings, and three files. One page is
  // deleted, which leaves six as already imported.
  it('brings only what is missing the next time, and mends the links to it', async () => {
    write(notes)
    const { projectId } = await bringIn()
    const paint = pagesOf(projectId).Краска
    app.invoke('items:delete', { id: paint?.id ?? '' })
    write({ 'Новое.md': 'Новое', 'Дом/Ремонт.md': 'Правка в файле' })

    // Three pages are on offer: the deleted one, the new one and the unreadable one.
    const seen = await scan()
    expect(seen).toMatchObject({ resumeProjectId: projectId, resumeProjectName: 'Заметки' })
    // The broken file is offered again: it can be whole by now.
    expect(seen.counts).toMatchObject({ pages: 3, assets: 0, alreadyImported: 6 })
    // Two pages come in, since the unreadable file fails again. The change made to Ремонт.md on
    // disk is not taken over: its page still has the old text.
    const report = await app.invoke('import:run', { runToken: seen.runToken, projectName: '' })
    expect(report).toMatchObject({ projectId, pages: 2, attachments: 0 })
    const pages = pagesOf(projectId)
    // The page comes back under a new id, so the link in the page that was not imported again has
    // to be pointed at it. Without that step the old page would lead nowhere.
    expect(pages.Краска?.id).not.toBe(paint?.id)
    expect(bodyOf(pages['Ремонт кухни'])).toContain('<a to="Краска">краску</a>')
  })

  // One drawing is referred to in three ways: as a wiki embed, as a Markdown picture and as a
  // plain link.
  it('shows the drawings that its pages show, also one that was deleted and comes anew', async () => {
    write({
      'а.md': 'до ![[схема.excalidraw]] ![план](схема.excalidraw) [её](схема.excalidraw)',
      'схема.excalidraw': '{"type":"excalidraw","elements":[]}',
    })
    const { projectId } = await bringIn()
    // Reads the state anew on each call and replaces the drawing's current id by a word. A
    // reference that still carried the id of the deleted drawing would not be replaced and would
    // fail the comparison.
    const shown = () => {
      const { а: page, схема: drawing } = pagesOf(projectId)
      const body = page?.body?.replaceAll(drawing?.id ?? '', 'схема') ?? ''
      return [...body.matchAll(/data-(?:diagram|zelkora-item)-id="([^"]*)"/g)].map(([, id]) => id)
    }
    expect(shown()).toEqual(['схема', 'схема', 'схема'])
    app.invoke('items:delete', { id: pagesOf(projectId).схема?.id ?? '' })
    await bringIn()
    expect(shown()).toEqual(['схема', 'схема', 'схема'])
  })

  // The moved page is no longer in the project that the import resumes, yet it still counts as
  // imported. Only the new page comes in, and its link must lead to the moved one in the other
  // project.
  it('leaves a page where it was moved to, in another project, and the links to it', async () => {
    write({ 'а.md': '[[б]]', 'б.md': 'Б' })
    const { projectId } = await bringIn()
    const moved = pagesOf(projectId).б?.id ?? ''
    app.invoke('items:update', { id: moved, project_id: app.projectId })
    write({ 'в.md': '[[б]]' })
    expect(await bringIn()).toMatchObject({ pages: 1 })
    const { а, б, в } = pagesOf(projectId)
    expect([а?.body, в?.body]).toEqual([
      expect.stringContaining(moved),
      expect.stringContaining(moved),
    ])
    // A second copy of the moved page in the old project would show up here.
    expect(б).toBeUndefined()
  })

  // Deleting the project takes one page with it, while the other has been moved out before. So
  // there is no project to resume, but one page is still known.
  it('brings nothing twice that is still there when its project is gone', async () => {
    write({ 'а.md': '[[б]]', 'б.md': 'Б' })
    const { projectId } = await bringIn()
    const moved = pagesOf(projectId).б?.id ?? ''
    app.invoke('items:update', { id: moved, project_id: app.projectId })
    app.invoke('projects:delete', { id: projectId })
    expect(await scan()).toMatchObject({ resumeProjectId: null, counts: { alreadyImported: 1 } })
    // The run makes a second project and brings only the lost page, whose link leads to the
    // survivor by its old id.
    const { pages, projectId: secondId } = await bringIn()
    expect(pages).toBe(1)
    expect(pagesOf(secondId).а?.body).toContain(moved)
  })

  // The run goes on in the archived project and does not start a second one. It also makes that
  // project active again, or the new page would land where the user doesn't see it.
  it('brings its project back from the archive with what is new', async () => {
    write({ 'а.md': 'А' })
    const { projectId: id } = await bringIn()
    app.invoke('projects:archive', { id })
    write({ 'б.md': 'Б' })
    expect(await bringIn()).toMatchObject({ pages: 1, projectId: id })
    const project = app.invoke('projects:list').find(each => each.id === id)
    expect(project?.status).toBe('active')
  })

  // All the pages but one have the same title, so their addresses can't be told from the title
  // alone. A link is right only if both its id and its address belong to the same item.
  it('links pages of the same name by the addresses that they get', async () => {
    const link = '[[Мария/Интервью]] [[Олег/Интервью]]'
    write({
      'Анна/Интервью.md': link,
      'Мария/Интервью.md': link,
      'Олег/Интервью.md': '',
      'я.md': link,
    })
    const { projectId } = await bringIn()
    // Another one has come in between, and one that its user deleted comes anew.
    write({ 'Анна/2/Интервью.md': link })
    // Finds the id inside the link whose text begins with Олег. It can't be looked up by title,
    // because several pages share it.
    const [deleted = ''] = /n_\w+(?=[^>]*>Олег)/.exec(pagesOf(projectId).я?.body ?? '') ?? []
    app.invoke('items:delete', { id: deleted })
    await bringIn()
    // The items are read from the list and not by title, since pages of equal title would hide
    // each other. Both the address and the id of each link are collected.
    const linked = app.invoke('items:list', { projectId }).flatMap(({ id }) => {
      const { body = '' } = app.invoke('items:get', { id }) ?? {}
      return [...(body ?? '').matchAll(/<a href="([^"]*)"[^>]* data-zelkora-item-id="([^"]*)"/g)]
    })
    // Four pages carry the pair of links after the second run, which makes eight. They lead to
    // just two targets, so there must be two different addresses in the end.
    expect(linked).toHaveLength(8)
    for (const [, href, id = ''] of linked) {
      expect(href).toBe(uriOfItem(app.invoke('items:get', { id }) as Item))
    }
    expect(new Set(linked.map(([, href]) => href)).size).toBe(2)
  })

  // The folders hold a page, a mere picture and further folders. Their order must come from the
  // names and not from which kind of content was brought first.
  it('has its folders in the order of their names, whatever lies in them', async () => {
    write({ 'в/а.md': '', 'а/я.png': PNG, 'б/2/б.md': '', 'б/10/а.md': '' })
    const { projectId } = await bringIn()
    const folders = app.invoke('item-folders:list', { project_id: projectId })
    const inside = (parent: string | null) =>
      folders.flatMap(({ name, parent_id }) => (parent_id === parent ? name : []))
    expect(inside(null)).toEqual(['а', 'б', 'в'])
    // Numbers in names are compared as numbers, so 2 stands before 10; by characters it would be
    // the other way round.
    expect(inside(folders.find(({ name }) => name === 'б')?.id ?? '')).toEqual(['2', '10'])
  })

  // Three embeds stand on lines of one paragraph, and each becomes a block of its own. The heading
  // link into the same page stays as text without a warning, while the link to a page that doesn't
  // exist stays as text and is reported.
  it('loses nothing where pictures, pages and files follow each other', async () => {
    write({
      'а.md': '![[план.png]]\n![[б]]\n![[смета.pdf]]\n\n[[#Ниже]] [[Нет]]',
      'б.md': 'Б',
      'план.png': PNG,
      'смета.pdf': PDF,
    })
    const { projectId, warnings } = await bringIn()
    expect(warnings).toEqual(['а.md: не найдено — Нет'])
    expect(bodyOf(pagesOf(projectId).а)).toMatch(
      /^<figure class="note-img-figure"><img><\/figure><div class="note-page-embed".*\[смета.pdf\]<p>\[\[#Ниже\]\] \[\[Нет\]\]<\/p>$/,
    )
  })

  // A name is tried as a whole before the sign is read as the start of a heading. Cutting at the
  // first sign would look for a page called C. In the second link the rest after the page's name
  // is a heading, which stays in the shown text.
  it('finds pages whose names hold the sign that leads to a heading', async () => {
    write({ 'а.md': '[[C# раз]] [[C# раз#Два]] ![[б #2.png]]', 'C# раз.md': 'А', 'б #2.png': PNG })
    const { projectId } = await bringIn()
    expect(bodyOf(pagesOf(projectId).а)).toBe(
      '<p><a to="C# раз">C# раз</a> <a to="C# раз">C# раз#Два</a></p><figure class="note-img-figure"><img></figure>',
    )
  })

  it('knows files by the names that they had before an export', async () => {
    // An export can't use some characters in file names and numbers equal names, while the link
    // text keeps the real name. So a link text counts as the file's name where the path could have
    // come from it, as with акт.pdf and акт-2.pdf. The last pair doesn't match, so its words stay
    // text and the file keeps the name it has on disk.
    const names = ['Акт: "Ромашка".pdf', 'акт.pdf', 'акт.pdf', 'Смета']
    const paths = ['Акт- -Ромашка-.pdf', 'акт.pdf', 'акт-2.pdf', 'другая.pdf']
    // Each file holds its own number as content, so the four are different files even where their
    // names are equal.
    write({
      ...Object.fromEntries(paths.map((path, at) => [`файлы/${path}`, `${at}`])),
      'а.md': names.map((name, at) => `[${name}](<файлы/${paths[at]}>)`).join('\n\n'),
    })
    const { projectId } = await bringIn()
    const page = pagesOf(projectId).а
    // In the page the quotes of a name are written as entities, whereas the list of files gives
    // them plainly.
    const shown = names.slice(0, 3).map(name => `[${name.replaceAll('"', '&quot;')}]`)
    expect(bodyOf(page)).toBe(`${shown.join('')}<p>Смета</p>[другая.pdf]`)
    const files = await app.invoke('files:list', { itemId: page?.id ?? '' })
    expect(files.map(({ name }) => name)).toEqual([...names.slice(0, 3), 'другая.pdf'])
  })

  // Pictures written into the text come as a Markdown image, by reference and as an HTML tag, and
  // all three must become stored pictures. The SVG becomes an attached file instead and gets a
  // general name, as it has none of its own.
  it('keeps the pictures that stand in the text itself, and addresses that may be no links', async () => {
    const inner = `data:image/png;base64,${PNG.toString('base64')}`
    const svg = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"/>')}`
    write({
      'а.md': `![фото](${inner})\n\nб ![][image1]\n\n<img src="${inner}">\n\n![](${svg})\n\n[image1]: <${inner}>`,
      'б.md':
        '[Иванов](zotero://select/items/AB), [акт](file:///дом/акт%201.pdf), <message://%3Ca@b%3E>, [в](#)',
    })
    const { projectId, warnings } = await bringIn()
    const picture = '<figure class="note-img-figure"><img></figure>'
    const { а, б } = pagesOf(projectId)
    expect(bodyOf(а).replace(' alt="фото"', '')).toBe(
      `${picture}<p>б</p>${picture}${picture}[вложение.svg]`,
    )
    // An address that can't become a link is kept in brackets behind its text. Where the text is
    // the address itself it's written once, and a link to a bare # leaves only its words.
    expect(bodyOf(б)).toBe(
      '<p>Иванов (zotero://select/items/AB), акт (file:///дом/акт%201.pdf), message://%3Ca@b%3E, в</p>',
    )
    // One warning stands for the whole page, though three addresses in it were turned into text.
    expect(warnings).toEqual(['б.md: адреса файлов и других программ остались текстом'])
  })

  // Table and Markdown files are normally pages, but below an attachment folder named by an item
  // id they are files that were attached to a page. The table isn't UTF-8 either, which must not
  // get it skipped here, since its bytes are only passed on.
  it('takes back texts that an export has written as attached files', async () => {
    // This name hides the outer folder within the test. It is a relative path, and the write
    // helper still puts it below the temporary folder.
    const folder = `_attachments/${newItemId('note')}`
    const files = { 'опись.csv': iconv.encode('стол;стул', 'win1251'), 'план.md': '# План' }
    const names = Object.keys(files)
    write({
      ...Object.fromEntries(Object.entries(files).map(([n, text]) => [`${folder}/${n}`, text])),
      'а.md': names.map(name => `[${name}](${folder}/${name})`).join('\n\n'),
    })
    const { projectId, skipped } = await bringIn()
    const pages = pagesOf(projectId)
    expect([Object.keys(pages), skipped]).toEqual([['а'], []])
    expect(bodyOf(pages.а)).toBe(names.map(name => `[${name}]`).join(''))
  })

  // In YAML an asterisk starts an alias and an ampersand an anchor, so a title set in asterisks
  // refers to something undefined. Such a header must not cost the page: all three come in, and
  // the field that can't be read is kept as it was written.
  it('takes fields as text that mean something else than their writer thought', async () => {
    write({
      'а.md': '---\ntitle: *Важно*\n---\nА',
      'б.md': '---\ntags: *важно\n---\nБ',
      'в.md': '---\ntags: &все [раз]\nещё: *все\n---\nВ',
    })
    const { pages, projectId } = await bringIn()
    expect(pages).toBe(3)
    expect(pagesOf(projectId).б?.body).toContain('tags: *важно')
  })

  // Page 0 links to page 200 and page 300 to page 100, so wherever the run stops, some links lead
  // to pages that aren't there yet and have to be mended by the second run.
  it('stops in the middle with whole pages, and goes on from there', async () => {
    const names = Array.from({ length: 400 }, (_, number) => `Запись ${number}`)
    write(
      Object.fromEntries(names.map((name, at) => [`${name}.md`, `[[${names[(at + 200) % 400]}]]`])),
    )
    const { runToken } = await scan()
    // Cancels at the first sign of progress. The listener is removed right after the run, since
    // otherwise it would cancel the second import as well.
    const stop = app.backend.onEvent(name => {
      if (name === 'import:progress') app.invoke('import:cancel')
    })
    const first = await app.invoke('import:run', { runToken, projectName: 'Записи' })
    stop()
    expect(first.cancelled).toBe(true)
    expect(first.pages).toBeGreaterThan(0)
    expect(first.pages).toBeLessThan(400)
    // The report must agree with what is stored: no page may be counted without being there, or be
    // there without being counted.
    expect(Object.keys(pagesOf(first.projectId))).toHaveLength(first.pages)

    const rest = await bringIn()
    expect(rest).toMatchObject({ projectId: first.projectId, pages: 400 - first.pages })
    const pages = pagesOf(first.projectId)
    // Ranks are strings that are compared character by character, so the plain comparison is used
    // and not one that follows a language.
    const rankOf = ({ sidebar_rank = '' }: Item) => sidebar_rank
    const inOrder = Object.values(pages).sort((a, b) => (rankOf(a) < rankOf(b) ? -1 : 1))
    // The pages of both runs together must stand in the order of their numbers. The second run
    // therefore has to place its pages in line with those of the first.
    expect(inOrder.map(({ title }) => title)).toEqual(names)
    for (const [at, name] of names.entries()) {
      expect(bodyOf(pages[name])).toContain(`<a to="${names[(at + 200) % 400]}">`)
    }
  })

  // Needs a file system that tells upper from lower case; on another one the second file of each
  // pair would overwrite the first.
  it('tells names apart that differ only in their case', async () => {
    // Twice the bytes make a picture of another length, so the length alone tells which of the two
    // a page shows.
    const other = Buffer.concat([PNG, PNG])
    write({
      'точка.md': '![](точка.png)\n\n[[Смета]]',
      'Точка.md': '![](Точка.png)\n\n[[смета]]',
      ...{ 'точка.png': PNG, 'Точка.png': other, 'а/смета.md': 'с', 'а/Смета.md': 'С' },
    })
    const pages = pagesOf((await bringIn()).projectId)
    // The attachment id in the page is also the file's name on disk, which leads from the page to
    // the bytes behind its picture.
    const shown = (name: string) => {
      const picture = / data-attachment-id="(\w+)"/.exec(pages[name]?.body ?? '')?.[1] ?? ''
      return [readFileSync(join(app.home.attachments, picture)).length, bodyOf(pages[name])]
    }
    const body = (link: string) =>
      `<figure class="note-img-figure"><img></figure><p><a to="${link}">${link}</a></p>`
    expect(shown('точка')).toEqual([PNG.length, body('Смета')])
    expect(shown('Точка')).toEqual([other.length, body('смета')])
  })

  // The paths are built as buffers because Node would write a string as UTF-8. The byte 0x2f is
  // the slash between folder and file. This works where a file system takes names of any bytes, as
  // on Linux.
  it('brings files whose names come from an older system', async () => {
    const inner = Buffer.concat([Buffer.from(`${folder}/`), Buffer.from([0xcc, 0xe8, 0xf0])])
    mkdirSync(inner)
    writeFileSync(Buffer.concat([inner, Buffer.from([0x2f, 0xc4, 0xee, 0xec])]), 'текст')
    const { projectId, skipped } = await bringIn()
    expect([pagesOf(projectId).Дом, skipped]).toMatchObject([{ title: 'Дом' }, []])
    const [found] = app.invoke('item-folders:list', { project_id: projectId })
    expect(found?.name).toBe('Мир')
  })

  // Both ways out are tried: by paths written in a note and by a symbolic link in the folder. The
  // link is reported under its own name and not entered, and the paths bring no file in.
  it('does not follow links out of it', async () => {
    write({ 'a.md': '![[passwd]] [x](../../../../etc/passwd) [y](/etc/passwd)' })
    symlinkSync('/etc', join(folder, 'etc'))
    const report = await bringIn()
    expect(report.skipped).toEqual([{ relPath: 'etc', reason: 'ссылка на другое место' }])
    expect(report.attachments).toBe(0)
  })
})

it('brings the notes of an Evernote export', async () => {
  const path = join(folder, 'Дом.enex')
  // The body covers old and new forms of check boxes, a highlight, a link between notes, media
  // found by the MD5 of their bytes, an encrypted part, a place for tasks that are stored outside
  // the text, and things that must be dropped.
  const body =
    '<div><en-todo checked="true"/>Молоко</div><div><en-todo/>Хлеб <b>ржаной</b></div>' +
    '<ul style="--en-todo:true;"><li style="--en-checked:true;"><div>Сыр</div></li></ul>' +
    '<div><span style="color:rgb(0, 0, 0);">см.</span> <span style="--en-highlight:yellow;background-color: #ffef9e;">сюда</span> <a href="evernote:///view/1/s1/a/b/">Ремонт</a></div>' +
    `<en-media hash="${md5(PNG)}" type="image/png"/><div>Смета<en-media hash="${md5(PDF)}" type="application/pdf"/></div>` +
    '<en-crypt hint="кот">xyz</en-crypt><div style="--en-task-group:true; --en-id:g1;"></div>' +
    '<script>alert(1)</script><img src="https://tracker.example/x.png" data-attachment-id="1"/>'
  // The due moment is 21:00 UTC on 4 February. In Moscow, three hours ahead, that is midnight on
  // the 5th, and as only the date counts the page must say 5 February. The group id ties the task
  // to its place in the body.
  const task =
    '<task><title>Позвонить</title><taskStatus>completed</taskStatus><taskGroupNoteLevelID>g1</taskGroupNoteLevelID>' +
    '<dueDate>20240204T210000Z</dueDate><dueDateUIOption>date_only</dueDateUIOption><timeZone>Europe/Moscow</timeZone></task>'
  const files =
    enexFile('план.png', 'image/png', PNG) + enexFile('смета.pdf', 'application/pdf', PDF)
  // The web address becomes a first paragraph that shows it decoded but links to it as it was. The
  // reminder becomes the time for which the page is scheduled.
  const clipping =
    '<note-attributes><source-url>https://a.b/%D0%B2?d=1&amp;e=2</source-url><reminder-time>20240131T094500Z</reminder-time></note-attributes>'
  writeFileSync(
    path,
    enex(
      enexNote('Покупки &amp; планы', body, files + task + clipping),
      enexNote('Ремонт', 'раз'),
      enexNote('Ремонт', 'два'),
      enexNote(
        'Оладьи',
        '<div style="display:none">Реклама</div><div style="display: flex"><span>Мука</span><span>250 г</span></div>',
      ),
      enexNote(
        'Код',
        '<div style="-en-codeblock:true">if a:<div>  b</div><div><br/></div><div>c<br/>d</div><div></div><span>e</span>\n<b>f</b></div>',
      ),
    ),
  )
  const report = await bringIn(path)
  expect(report).toMatchObject({
    ...{ pages: 5, links: 1, attachments: 1, skipped: [] },
    warnings: ['Покупки & планы: зашифрованный фрагмент не перенесён'],
  })
  const page = pagesOf(report.projectId)['Покупки & планы']
  // The script and the outside picture leave no trace. Of the encrypted part a note with its hint
  // remains, so the reader knows that something stayed behind.
  expect(bodyOf(page)).toBe(
    '<p>Источник: <a href="https://a.b/%D0%B2?d=1&amp;e=2">https://a.b/в?d=1&amp;e=2</a></p>' +
      '<ul class="note-checklist"><li data-done="true"><span>Молоко</span></li>' +
      '<li data-done="false"><span>Хлеб <strong>ржаной</strong></span></li></ul>' +
      '<ul class="note-checklist"><li data-done="true"><span>Сыр</span></li></ul>' +
      '<p>см. <mark style="background-color: #ffef9e">сюда</mark> <a to="Ремонт">Ремонт</a></p><figure class="note-img-figure"><img></figure><p>Смета</p>[смета.pdf]' +
      '<p>[зашифрованный фрагмент остался в Evernote, подсказка: кот]</p>' +
      '<ul class="note-checklist"><li data-done="true"><span>Позвонить (до 5 февраля 2024 г.)</span></li></ul>',
  )
  expect(page).toMatchObject({
    ...{ scheduled_at: '2024-01-31T09:45:00.000Z', all_day: false },
    created_at: '2023-01-15T08:30:00.000Z',
    updated_at: '2023-02-20T19:05:01.000Z',
    labels: [{ name: 'дом' }],
  })
  // The hidden block is gone, and the two spans that stood side by side through their style are
  // parted by a space; without it the words would run together.
  expect(bodyOf(pagesOf(report.projectId).Оладьи)).toBe('<p>Мука 250 г</p>')
  // In a code block each div starts a line and a break within one starts another. An empty div
  // also counts as a line, hence the gap between d and e. The indent before b must survive, as it
  // has a meaning in code.
  expect(pagesOf(report.projectId).Код?.body).toContain('data-source="if a:\n  b\n\nc\nd\n\ne\nf"')
  const [file] = await app.invoke('files:list', { itemId: page?.id ?? '' })
  expect(readFileSync(join(app.home.attachments, file?.hash ?? ''))).toEqual(PDF)
  expect((await scan(path)).totalToImport).toBe(0)
})

// Three pages of different origin are written as Markdown and imported again, and the bodies must
// be equal to the last character. That shows that the export escapes whatever the import would
// read as markup.
it('what came from a form, a web page and a clip says the same once it left as Markdown and came back', async () => {
  const box = (isTicked: number) =>
    `<w:sdt><w:sdtPr><w14:checkbox><w14:checked w14:val="${isTicked}"/></w14:checkbox></w:sdtPr><w:sdtContent><w:r><w:t>☐</w:t></w:r></w:sdtContent></w:sdt>`
  const run = (text: string) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`
  const cell = (content: string) => `<w:tc><w:p>${content}</w:p></w:tc>`
  // A box at the start of a paragraph becomes a task. Two boxes within one line, and one in a
  // table cell, can only stay as characters. The formula holds an underscore and asterisks, which
  // Markdown could take for emphasis.
  const form =
    `<w:p>${box(1)}${run(' Согласен')}</w:p><w:p>${run('Дети: ')}${box(1)}${run(' есть ')}${box(0)}${run(' нет')}</w:p>` +
    `<w:tbl><w:tr>${cell(run('Виза'))}${cell(box(1))}</w:tr></w:tbl>` +
    '<w:p><m:oMath><m:d><m:dPr><m:begChr m:val="|"/><m:endChr m:val="|"/></m:dPr><m:e><m:r><m:t>x_1*a*</m:t></m:r></m:e></m:d></m:oMath></w:p>'
  const relations = 'http://schemas.openxmlformats.org/officeDocument/2006'
  await writeZip(join(folder, 'форма.docx'), {
    '_rels/.rels': `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="r" Type="${relations}/relationships/officeDocument" Target="word/document.xml"/></Relationships>`,
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:w14="http://schemas.microsoft.com/office/word/2010/wordml" xmlns:m="${relations}/math"><w:body>${form}</w:body></w:document>`,
  })
  // Dollar signs stand here both around formulas and before prices, so 5 and 10 must not become
  // the ends of a formula. The footnote and the callout need a form in Markdown that the import
  // knows again.
  const page =
    '<p>Пусть $\\{a*b*c\\}\\,\\in$ и <math><mfrac><mi>s</mi><mi>t</mi></mfrac></math>, цена — $5 <em>только</em> сегодня, завтра $10[^1].</p>' +
    '<p>$$<br>a \\\\<br>+ c<br>$$</p><ul><li><input type="checkbox" checked> проверить</li></ul>' +
    '<div class="note-callout" data-kind="tip"><p>Совет</p></div><p>[^1]: без доставки</p>'
  // The asterisks, the box in brackets and the tag are plain text in this note and must not turn
  // into emphasis, a task or markup on the way back.
  const clip =
    '<div><en-todo checked="true"/>Молоко</div><div>2*3*4, [x] и &lt;b&gt;</div><ol><li>раз</li></ol>'
  const address = '<note-attributes><source-url>https://a.b/c_d?e=1</source-url></note-attributes>'
  writeFileSync(join(folder, 'Вырезки.enex'), enex(enexNote('Вырезка', clip, address)))

  const item = { type: 'note', project_id: app.projectId, body: '' } as const
  const { id: itemId } = app.invoke('items:create', { ...item, title: 'Анкета' })
  const bytes = readFileSync(join(folder, 'форма.docx'))
  const file = await app.invoke('files:attach', { itemId, name: 'форма.docx', mime: '', bytes })
  const { html } = await app.invoke('files:convertDocx', { fileId: file.id })
  const clips = await bringIn(join(folder, 'Вырезки.enex'))
  const bodies = {
    Анкета: outsideHtmlToPage(html, new Map(), 'ru'),
    Формулы: outsideHtmlToPage(page, new Map(), 'ru'),
    Вырезка: pagesOf(clips.projectId).Вырезка?.body ?? '',
  }
  // Looks at the form before it makes the round trip. Anything lost in the first conversion would
  // be missing on both sides, and the comparison at the end wouldn't notice.
  expect(bodies.Анкета).toMatch(/data-done="true".*Согласен.*Дети: ☑ есть ☐ нет.*☑.*\|x_1\*a\*\|/)
  for (const [name, body] of Object.entries(bodies)) {
    // The Markdown goes into a folder of its own, so that the second import doesn't also bring the
    // form and the Evernote file lying beside it.
    write({ [`Назад/${name}.md`]: pageToMarkdown(body, new Map()) })
  }
  const { projectId } = await bringIn(join(folder, 'Назад'))
  const back = Object.entries(pagesOf(projectId)).map(([name, { body }]) => [name, body])
  expect(Object.fromEntries(back)).toEqual(bodies)
})

it('keeps the notes of an Evernote export apart, whatever their titles', async () => {
  const path = join(folder, 'Дом.enex')
  const file = enexFile('смета.pdf', 'application/pdf', PDF)
  // The title is taken out of its place and put after the attached file. A reader that needs the
  // title first would give this note a wrong name.
  const note = enexNote('Поздно', `поздно<en-media hash="${md5(PDF)}"/>`, file)
  const title = '<title>Поздно</title>'
  writeFileSync(
    path,
    enex(
      enexNote('Раз', 'раз'),
      enexNote('', 'без названия').replace('<title></title>', ''),
      note.replace(title, '').replace('</note>', `${title}</note>`),
      enexNote('Код', 'a[b[0]]>1, <![CDATA[<b>]]> и дальше'),
      // Of programs whose XML isn't quite right.
      enexNote('a.b/?id=4&page=2', 'a.b/?id=4&copy=2 и&nbsp;R&amp;D'),
      enexNote('Если a<b и </b> &#1090;ут', 'три')
        .replace('дом</tag>', 'x<y</tag>')
        .replace('Анна</author>', 'Анна <anna@example.org></author>'),
      enexNote('Том <![CDATA[&]]> Джерри <![CDATA[&amp;]]> Ко &amp; К', 'четыре'),
      enexNote('Два', 'два'),
    ),
  )
  const { projectId } = await bringIn(path)
  const texts = Object.entries(pagesOf(projectId)).map(([name, page]) => [name, bodyOf(page)])
  expect(Object.fromEntries(texts)).toEqual({
    Раз: '<p>раз</p>',
    'Без названия': '<p>без названия</p>',
    Поздно: '<p>поздно</p>[смета.pdf]',
    Код: '<p>a[b[0]]&gt;1, &lt;b&gt; и дальше</p>',
    'a.b/?id=4&page=2': '<p>a.b/?id=4&amp;copy=2 и&nbsp;R&amp;D</p>',
    'Если a<b и </b> тут': '<p>три</p>',
    'Том & Джерри &amp; Ко & К': '<p>четыре</p>',
    Два: '<p>два</p>',
  })
  expect(pagesOf(projectId)['Если a<b и </b> тут']?.labels).toMatchObject([{ name: 'x<y' }])
  // Both times they go by the same names.
  expect((await scan(path)).totalToImport).toBe(0)
})

// The three cases take away more and more of what tells the notes apart: different times, one time
// for all, and no time at all. In the last two only the text is left to go by.
it.each([
  ['when they were made', (day: number) => `<created>202301${day}T083000Z`],
  ['what they say, made at one time', () => '<created>20230115T083000Z'],
  ['what they say, where no time is told', () => '<created>'],
])('knows notes of equal titles by %s', async (_name, created) => {
  const path = join(folder, 'Дом.enex')
  // The title is empty for each note, so it can't help. Only the time given by the case takes the
  // place of the usual one.
  const note = (day: number, text = `${day}`) =>
    enexNote('', text).replace('<created>20230115T083000Z', created(day))
  const export_ = (...notes: string[]) => writeFileSync(path, enex(...notes))
  export_(note(11), note(12))
  const { projectId } = await bringIn(path)
  // The new note stands first. If notes were known by their position, the new one would pass for
  // an old one and the last would come in twice.
  export_(note(13), note(11), note(12))
  expect(await bringIn(path)).toMatchObject({ projectId, pages: 1 })
  const pages = app.invoke('items:list', { projectId })
  const texts = pages.map(({ id }) => app.invoke('items:get', { id })?.body)
  expect(texts.sort()).toEqual(['<p>11</p>', '<p>12</p>', '<p>13</p>'])
})

// Entries are rewritten to the form in which notes went by title, with a number behind the second
// of equal name. The import must still find them, or a user with such entries would get the whole
// export again.
it('knows the notes of an Evernote export that an older version brought', async () => {
  const path = join(folder, 'Дом.enex')
  const note = (day: number) => enexNote('Раз', `${day}`).replace('20230115', `202301${day}`)
  writeFileSync(path, enex(note(11), note(12)))
  await bringIn(path)
  const { store } = app
  for (const [day, name] of [
    ['11', 'Раз'],
    ['12', 'Раз (2)'],
  ]) {
    // The pattern picks the entry by the day within its stored path, so each of the two notes gets
    // its own former name.
    store.run('UPDATE import_entries SET path = ? WHERE path LIKE ?', name, `%-${day}T%`)
  }
  // The new note comes first and has the same title, so by counting alone it would take the name
  // of the old first one. Still only one page may come in, and the scan after it must offer
  // nothing.
  writeFileSync(path, enex(note(13), note(11), note(12)))
  expect(await bringIn(path)).toMatchObject({ pages: 1 })
  expect((await scan(path)).totalToImport).toBe(0)
})

it('tells when an Evernote export lacks its end, and later brings the rest', async () => {
  const path = join(folder, 'Дом.enex')
  const whole = enex(enexNote('Раз', 'раз'), enexNote('Два', 'два'))
  // A hundred characters less cut into the second note. The first is complete and comes in, and
  // the file itself is reported as skipped, so that the loss is seen.
  writeFileSync(path, whole.slice(0, -100))
  const report = await bringIn(path)
  expect(report).toMatchObject({ pages: 1, skipped: [{ relPath: 'Дом.enex' }] })
  writeFileSync(path, whole)
  // The cut note was not recorded as imported, so the whole file brings exactly that one.
  expect(await bringIn(path)).toMatchObject({ pages: 1, skipped: [] })
  expect(Object.keys(pagesOf(report.projectId)).sort()).toEqual(['Два', 'Раз'])
})

it('brings a Notion export, also one that is packed in parts', async () => {
  // Fills a number up to 32 characters, the form in which Notion puts ids behind names. Different
  // numbers give different ids, and these tie the links to the pages.
  const id = (end: number) => String(end).padStart(32, 'a0b1')
  const home = `Дом ${id(1)}`
  const inner = join(folder, 'inner.zip')
  await writeZip(inner, {
    [`${home}.md`]:
      `# Дом\n\n[Кухня](${encodeURI(`${home}/Кухня ${id(2)}.md`)})\n\n` +
      `[Задачи](${encodeURI(`${home}/Задачи ${id(3)}.csv`)})\n\n<aside>\n💡 Важно\n\n</aside>\n`,
    [`${home}/Кухня ${id(2)}.md`]:
      '# Кухня: план\n\n![image.png](image.png)\n\n- [ ] плита\n\n- Окно\n\n    на юг\n',
    [`${home}/image.png`]: PNG,
    [`${home}/Задачи ${id(3)}.csv`]: '\ufeffName\nПлитка',
    [`${home}/Задачи ${id(3)}_all.csv`]:
      '\ufeffName,Где,"Цена, ₽"\r\nПлитка,"Кухня | ""юг""\nи *ванная*",\r\nСвет,,12\r' +
      `Щит,"Кухня (${encodeURI(`Кухня ${id(2)}`)}.md), Дом [1] (${encodeURI(`../${home}`)}.md)",7\r\n`,
    [`${home}/Задачи/Плитка ${id(4)}.md`]:
      '# Плитка\n\nCreated: January 5, 2024 10:00 AM\nTags: дом, срочно\n' +
      `Где: Кухня (${encodeURI(`../Кухня ${id(2)}`)}.md)\nСтатус: Готово\n\n` +
      `[Дом](https://www.notion.so/me/Dom-${id(1)}?pvs=21) [Вне](https://www.notion.so/${id(9)})\n`,
  })
  const path = join(folder, 'Export.zip')
  // The first archive becomes the only entry of a second one, as Notion does with large exports.
  // The import has to open the inner archive as well.
  await writeZip(path, { 'ExportBlock-1-Part-1.zip': readFileSync(inner) })
  const report = await bringIn(path)
  // The four pages are Дом, Кухня, Задачи and Плитка. The six links are two on Дом, two in the
  // table and two on Плитка, of which one comes from a field and one from a web address that ends
  // in a known id.
  expect(report).toMatchObject({ pages: 4, textPages: 0, links: 6, attachments: 1 })
  // The table exists twice. The fuller copy is used, while the link on Дом names the shorter one
  // and must still lead to the page.
  expect(report.skipped).toMatchObject([{ reason: 'вторая копия той же таблицы' }])
  const pages = pagesOf(report.projectId)
  expect(bodyOf(pages.Дом)).toBe(
    '<p><a to="Кухня: план">Кухня</a></p><p><a to="Задачи">Задачи</a></p><blockquote><p>💡 Важно</p></blockquote>',
  )
  // Reads the table as rows of cell contents. An empty cell shows as a line break, so it keeps its
  // place and the columns don't shift.
  const rows = [...bodyOf(pages.Задачи).matchAll(/<tr>(.*?)<\/tr>/g)].map(([, row = '']) =>
    [...row.matchAll(/<p>(.*?)<\/p>/g)].map(([, cell]) => cell),
  )
  expect(rows).toEqual([
    ['Name', 'Где', 'Цена, ₽'],
    ['Плитка', 'Кухня | "юг"<br>и *ванная*', '<br>'],
    ['Свет', '<br>', '12'],
    ['Щит', '<a to="Кухня: план">Кухня</a>, <a to="Дом">Дом [1]</a>', '7'],
  ])
  expect(bodyOf(pages['Кухня: план'])).toContain('<img>')
  expect(bodyOf(pages['Кухня: план'])).toContain('<p>Окно</p><p>на юг</p>')
  expect(pages.Плитка?.labels?.map(label => label.name)).toEqual(['дом', 'Срочно'])
  // The fields that became the date and the labels are gone from the text, the others stay as a
  // list with their links. The web address with an unknown id stays an outside link.
  expect(bodyOf(pages.Плитка)).toBe(
    '<ul><li><p>Где: <a to="Кухня: план">Кухня</a></p></li><li><p>Статус: Готово</p></li></ul>' +
      `<p><a to="Дом">Дом</a> <a href="https://www.notion.so/${id(9)}">Вне</a></p>`,
  )
  const folders = app.invoke('item-folders:list', { project_id: report.projectId })
  expect(folders.map(({ name }) => name)).toEqual(['Дом', 'Задачи'])
})

// The second case puts a word before the stored paths, the way entries of an older version look.
// Pages must be found again by their ids in both cases.
it.each([
  ['', ''],
  [' of an older version', "UPDATE import_entries SET path = 'Раз' || path"],
])('adds what is new in the next archive of Notion to the project%s', async (_name, age) => {
  const [one = '', two = '', three = ''] = [1, 2, 3].map(end => ` ${`${end}`.padStart(32, 'a0b1')}`)
  await writeZip(join(folder, '1.zip'), {
    ...{ [`Раз${one}.md`]: '# Раз', [`Раз${one}/а.png`]: PNG },
    [`Раз${one}/Два${two}.md`]: `[Раз](${encodeURI(`../Раз${one}`)}.md)`,
  })
  const { projectId } = await bringIn(join(folder, '1.zip'))
  if (age) app.store.run(age)
  // In the second archive one page has a new title and another has moved to the top. Both keep
  // their ids, so only Три is new, and the renamed page keeps the title it has in the project.
  await writeZip(join(folder, '2.zip'), {
    ...{ [`Первое${one}.md`]: '# Первое', [`Первое${one}/а.png`]: PNG },
    ...{ [`Два${two}.md`]: '# Два', [`Три${three}.md`]: '# Три' },
  })
  const report = await bringIn(join(folder, '2.zip'))
  expect(report).toMatchObject({ projectId, pages: 1, attachments: 0 })
  expect(Object.keys(pagesOf(projectId)).sort()).toEqual(['Два', 'Раз', 'Три', 'а.png'])
  expect((await scan(join(folder, '2.zip'))).totalToImport).toBe(0)
})

// Two pages of one name make two folders that need different names. Their sub-pages lie in the
// archive in the opposite order, so each must be placed by the id in its path.
it('keeps the sub-pages of Notion pages apart that have one name', async () => {
  const [one = '', two = ''] = [1, 2].map(end => `Встреча ${String(end).padStart(32, 'a0b1')}`)
  const path = join(folder, 'Export.zip')
  await writeZip(path, {
    ...{ [`${one}.md`]: '# Встреча', [`${two}.md`]: '# Встреча' },
    ...{ [`${two}/Б.md`]: '# Б', [`${one}/А.md`]: '# А' },
  })
  const { projectId } = await bringIn(path)
  const pages = pagesOf(projectId)
  const folders = app.invoke('item-folders:list', { project_id: projectId })
  const placeOf = (title: string) =>
    folders.find(({ id }) => id === pages[title]?.sidebar_folder_id)?.name
  expect(['А', 'Б'].map(placeOf)).toEqual(['Встреча', 'Встреча (2)'])
})

// The letter has two pictures that may be shown, one attached by its content id and one written
// into the text, and one that would be loaded from outside. It also imitates the app's own file
// chip, which must come in as mere text.
it('brings one e-mail into a project, with nothing in it that loads or runs', async () => {
  const mail = [
    'From: =?UTF-8?B?0JDQvdC90LA=?= <anna@example.org>',
    'To: ivan@example.org',
    'Subject: =?UTF-8?Q?=D0=A1=D0=BC=D0=B5=D1=82=D0=B0?=',
    'Date: Mon, 05 Feb 2024 10:30:00 +0000',
    'MIME-Version: 1.0',
    'Content-Type: multipart/related; boundary="r"',
    '',
    '--r',
    'Content-Type: text/html; charset=utf-8',
    '',
    '<style>p{}</style><table><caption>Итог</caption><tr><td><p style="color:#000">Привет <a href="javascript:alert(1)">x</a></p>' +
      '<img src="cid:pic"><img src="https://tracker.example/x.png" data-attachment-id="1">' +
      `<img src="data:image/png;base64,${PNG.toString('base64')}">` +
      '<div class="note-file-chip" data-file-id="a_1">y</div></td></tr></table><script>alert(1)</script>',
    '--r',
    'Content-Type: image/png; name="a.png"',
    'Content-ID: <pic>',
    'Content-Transfer-Encoding: base64',
    '',
    PNG.toString('base64'),
    '--r',
    'Content-Type: application/pdf',
    'Content-Disposition: attachment; filename="smeta 1/2.pdf"',
    'Content-Transfer-Encoding: base64',
    '',
    PDF.toString('base64'),
    '--r--',
    '',
  ]
  write({ 'письмо.eml': mail.join('\r\n') })
  const offer = await app.invoke('import:preview-eml', {
    token: await grant(join(folder, 'письмо.eml')),
  })
  expect(offer).toMatchObject({ subject: 'Смета', from: 'Анна <anna@example.org>', attachments: 2 })
  const { projectId } = app
  await app.invoke('import:run-eml', { runToken: offer.runToken, projectId })
  // The table that only arranges the letter is dissolved into paragraphs, and the slash in the
  // file's name becomes a hyphen. The day may be the 4th, 5th or 6th, as it depends on the
  // machine's time zone: 10:30 UTC is still the 4th at eleven hours behind, and already the 6th at
  // fourteen ahead.
  expect(bodyOf(pagesOf(projectId).Смета)).toMatch(
    /^<p>От: Анна &lt;anna@example.org&gt;<br>Кому: ivan@example.org<br>Дата: [456] февраля 2024[^<]*<\/p><p>Итог<\/p><p>Привет x<\/p>(?:<figure class="note-img-figure"><img><\/figure>){2}<p>y<\/p>\[smeta 1-2.pdf\]$/,
  )
  // The test clock moves eleven minutes without waiting. The token has been used once by then, and
  // another run with it must be refused.
  app.clock.pass(11 * 60 * 1000)
  const late = app.invoke('import:run-eml', { runToken: offer.runToken, projectId })
  await expect(late).rejects.toThrow('Источник импорта не найден')
})

// The bytes are Windows-1251 in each case, while the headers say nothing about it or name another
// encoding, so the text itself has to decide. In the last case the HTML part holds only a style
// and a space, and the plain text must be shown instead.
it.each([
  ['names no letters of its own', [], ['Текст']],
  ['names the wrong ones', ['Content-Type: text/plain; charset=iso-8859-1'], ['Текст']],
  [
    'has an empty page beside its text',
    ['Content-Type: multipart/alternative; boundary=b'],
    [
      '--b',
      'Content-Transfer-Encoding: 8bit',
      '',
      'Текст',
      '--b',
      'Content-Type: text/html',
      '',
      '<style>p{}</style>&nbsp;',
      '--b--',
    ],
  ],
])('reads an e-mail of an older program that %s', async (_name, headers, text) => {
  // The lines end in a bare line feed and not in the pair that the mail format asks for.
  const mail = ['From: a@example.org', 'Subject: Смета', ...headers, '', ...text].join('\n')
  write({ 'письмо.eml': iconv.encode(mail, 'win1251') })
  const offer = await app.invoke('import:preview-eml', {
    token: await grant(join(folder, 'письмо.eml')),
  })
  const { projectId } = app
  await app.invoke('import:run-eml', { runToken: offer.runToken, projectId })
  expect(bodyOf(pagesOf(projectId).Смета)).toBe('<p>От: a@example.org</p><p>Текст</p>')
})

it('leaves an e-mail its accents, quotes and whole files', async () => {
  // Has letters, curly quotes, a dash, a euro sign and a no-break space outside ASCII. The
  // declared encoding is right here, so a guess at another one would spoil the text.
  const text = '“ÄÖÜß” – jäääär à midi, à pied, déjà\u00a0! 5 €'
  // The two empty entries at the end close the headers with a blank line, so the bytes of the file
  // begin directly after the joined text.
  const head = [
    ...['From: a@example.org', 'Subject: =?windows-1252?Q?It=92s?=', 'MIME-Version: 1.0'],
    ...['Content-Type: multipart/mixed; boundary=b', '', '--b'],
    ...['Content-Type: text/plain; charset=windows-1252', '', `${text}`, '--b'],
    ...[
      'Content-Type: application/x-data; name=a.bin',
      'Content-Transfer-Encoding: binary',
      '',
      '',
    ],
  ]
  // Line ends of different kinds, a zero byte and a byte that isn't valid UTF-8 show any change on
  // the way. The latin1 encoding turns each character into one byte. The file starts with a line
  // end of its own, while the one before the closing boundary belongs to the boundary.
  const file = Buffer.from('\r\n\0\r\r\n\n\xff', 'latin1')
  const mail = [iconv.encode(head.join('\r\n'), 'win1252'), file, Buffer.from('\r\n--b--\r\n')]
  write({ 'письмо.eml': Buffer.concat(mail) })
  const offer = await app.invoke('import:preview-eml', {
    token: await grant(join(folder, 'письмо.eml')),
  })
  const { projectId } = app
  await app.invoke('import:run-eml', { runToken: offer.runToken, projectId })
  const page = pagesOf(projectId)['It’s']
  const shown = text.replace('\u00a0', '&nbsp;')
  expect(bodyOf(page)).toBe(`<p>От: a@example.org</p><p>${shown}</p>[a.bin]`)
  const [{ hash } = {}] = await app.invoke('files:list', { itemId: page?.id ?? '' })
  expect(readFileSync(join(app.home.attachments, hash ?? ''))).toEqual(file)
})

describe('a hostile source', () => {
  // The path upwards can't be written directly, so a name of the same length is replaced in the
  // finished archive. Equal length keeps the offsets in it valid, and latin1 maps each byte to one
  // character and back, so the rest stays as it was. The mode 0o120777 marks the second entry as a
  // symbolic link.
  it('neither leads out of an archive nor comes in as a link', async () => {
    const path = join(folder, 'a.zip')
    await writeZip(
      path,
      { 'xx/evil.md': 'вон', 'link.md': '/etc/passwd', 'good.md': 'да' },
      { 'link.md': 0o120777 },
    )
    // The library that writes the archive refuses such names.
    writeFileSync(
      path,
      Buffer.from(readFileSync(path, 'latin1').replaceAll('xx/evil.md', '../evil.md'), 'latin1'),
    )
    const report = await bringIn(path)
    // One good page comes in although its neighbours are refused, so a bad entry costs only
    // itself.
    expect(Object.keys(pagesOf(report.projectId))).toEqual(['good'])
    expect(report.skipped.map(({ reason }) => reason).sort()).toEqual([
      'путь ведёт за пределы архива',
      'ссылка на другое место',
    ])
    // This is where the entry would have landed if its path had been joined to the folder as it
    // stands.
    expect(existsSync(join(folder, '../evil.md'))).toBe(false)
  })

  // 70 MiB of zeros shrink to very little, which gives the ratio that is refused. The content is a
  // function, so the memory is taken only when the test runs.
  it.each([
    [
      'a bomb',
      'a.zip',
      () => Buffer.alloc(70 * 1024 * 1024),
      'Архив распаковывается во много раз больше обычного',
    ],
    ['no archive', 'b.zip', null, 'Это не архив .zip'],
    ['no export', 'c.enex', null, 'Это не экспорт Evernote (.enex)'],
    ['no mail', 'd.eml', null, 'Это не письмо (.eml)'],
  ])('is refused: %s', async (_name, file, content, message) => {
    const path = join(folder, file)
    // Without content the file holds plain text. The same text under three endings must give three
    // messages, each naming the format that the ending promised.
    if (content) await writeZip(path, { 'a.md': content() })
    else writeFileSync(path, 'просто текст')
    // The scan itself has to refuse, before a run token exists that could start an import.
    await expect(scan(path)).rejects.toThrow(message)
  })

  it('is told by its name when it is a Notion export in HTML', async () => {
    const path = join(folder, 'Export.zip')
    // Sixteen times two characters make the 32 of a Notion id. The message can therefore name the
    // HTML export, where a plain archive of web pages has no such ids.
    await writeZip(path, { [`Дом ${'a1'.repeat(16)}.html`]: '<p>а</p>' })
    await expect(scan(path)).rejects.toThrow('экспорт Notion в HTML')
  })

  it('unfolds no entities', async () => {
    const path = join(folder, 'a.enex')
    const bomb =
      '<!DOCTYPE en-export [<!ENTITY a "boom"><!ENTITY b "&a;&a;"><!ENTITY f SYSTEM "file:///etc/passwd">]>'
    // Replaces the document type by one that declares nested entities and one that would read a
    // file. The note's title then refers to them.
    writeFileSync(path, enex(enexNote('&b;&f;', 'да')).replace(/<!DOCTYPE en-export[^>]*>/, bomb))
    const { tree } = await scan(path)
    // The title must keep the references letter by letter. The scan is enough to show it, because
    // it already reads the titles for its tree.
    expect(tree.map(({ name }) => name)).toEqual(['&b;&f;'])
  })
})
