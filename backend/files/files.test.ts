/*
 * Checks through a started test backend how attached files are copied, linked, opened, exported,
 * deleted and collected, and how dropped folders and texts are read. Dialogs and the desktop are
 * stubs: a test sets `chosen` before a call that asks for a place, then looks at `opened` and
 * `asked` to see what was called. All of this is set anew before each test, together with the
 * backend. A path on the disk reaches the file channels as a token from `grant`. Which files a
 * page shows depends on the chips in its text, so tests hand a file on by writing its chip into
 * another body.
 */
import {
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import type { AttachedFile } from '../../shared/channels/files'
import { collectBlobs } from '../attachments/collect'
import { BlobFiles } from '../blobs/blob-files'
import { unprotected } from '../keys/protection'
import { startTestBackend, type TestBackend } from '../testing'
import { collectFiles } from './collect'

let app: TestBackend
/**
 * What the next dialog answers, be it for a file, a folder or a place to save. Null is a dialog
 * closed without a choice.
 */
let chosen: string | null
let opened: string[]
let asked: number
beforeEach(() => {
  asked = 0
  chosen = null
  opened = []
  // `push` returns the new length, at least 1, so an opening is recorded and reported as
  // successful in one expression.
  const open = async (path: string) => opened.push(path) > 0
  app = startTestBackend({
    dialogs: {
      openFile: async () => chosen,
      openFolder: async () => chosen,
      async saveFile() {
        asked += 1
        return chosen
      },
    },
    desktop: { openPath: open, showInFolder: path => open(`in folder: ${path}`) },
  })
})
afterEach(() => app.close())

const DAY = 24 * 60 * 60 * 1000

function createPage(body = '', fields: { body_format?: 'text' } = {}): string {
  const place = { type: 'note', title: 'Страница', project_id: app.projectId } as const
  return app.invoke('items:create', { ...place, ...fields, body, prepend_note_date: false }).id
}
/**
 * Writes below `disk` in the home folder and makes the folders on the way. A second call with the
 * same name overwrites the file, and `dirname` of a plain name gives the folder `disk` itself.
 */
function onDisk(name: string, text = 'текст'): string {
  const path = join(app.home.root, 'disk', name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text)
  return path
}
/**
 * Goes through `request` with a sender of its own instead of `app.invoke`. A test that uses a path
 * twice has to call this twice, for a token is spent by its first use.
 */
const grant = (path: string) =>
  app.backend.request(
    'files:grant-read-path',
    { path },
    { id: 'bridge', page: 'main' },
    true,
  ) as Promise<string>
/**
 * Files attached with the default text share one hash, whatever their names. A test that needs two
 * different contents has to pass `text`.
 */
const attach = (itemId: string, name = 'смета.txt', text = 'Стол: 12') =>
  app.invoke('files:attach', { itemId, name, mime: '', bytes: Buffer.from(text) })
const link = async (itemId: string, path: string, name = path.split('/').at(-1) ?? '') =>
  app.invoke('files:link', { itemId, name, mime: '', token: await grant(path) })
const list = (itemId: string) => app.invoke('files:list', { itemId })
const ids = async (itemId: string) => (await list(itemId)).map(file => file.id)
/**
 * The id in `data-file-id` ties a text to its file. The name goes in unescaped, so this suits only
 * names without quotes or angle brackets.
 */
const chip = ({ id, name }: AttachedFile) =>
  `<div class="note-file-chip" data-file-id="${id}" data-filename="${name}"><span>${name}</span></div>`
const write = (id: string, body: string) => app.invoke('items:update', { id, body })
/**
 * Looks for the content on the disk, under its hash, and not for the file's record: the two can go
 * at different times.
 */
const isStored = ({ hash = '' }: AttachedFile) => existsSync(join(app.home.attachments, hash))

/**
 * Files that nothing shows are collected first, since blobs can only be judged by the records that
 * are left. Blobs then get two rounds with the clock moved in between: for 8 days that is
 * 691,200,000 ms. `collectFiles` itself doesn't run again after the jump.
 */
async function collectAfter(days: number): Promise<void> {
  const blobs = new BlobFiles(app.home.attachments, unprotected)
  await collectFiles(app)
  await collectBlobs({ store: app.store, blobs, now: () => app.clock.now })
  app.clock.pass(days * DAY)
  await collectBlobs({ store: app.store, blobs, now: () => app.clock.now })
}

describe('attaching', () => {
  it('copies bytes and files on disk, the same content once', async () => {
    const page = createPage()
    const path = onDisk('отчёт.jpeg', 'Стол: 12')
    const one = await attach(page)
    const two = await app.invoke('files:attach-path', {
      itemId: page,
      name: 'отчёт.jpeg',
      mime: 'application/octet-stream',
      token: await grant(path),
    })
    // Four Cyrillic letters of two bytes each and four ASCII characters make 12 bytes. The empty
    // type that was sent has become one that fits the name.
    expect(one).toMatchObject({ kind: 'copy', name: 'смета.txt', mime: 'text/plain', size: 12 })
    expect(two).toMatchObject({ mime: 'image/jpeg', hash: one.hash })
    // The address ends in `.jpg` though the file is called `.jpeg`: its extension isn't simply cut
    // from the name.
    expect(two.url).toBe(`zelkora-attachment://${page}/${one.hash}.jpg`)
    expect(await list(page)).toEqual([one, two])
  })

  it('links files and folders, and tells when they are gone or changed', async () => {
    const page = createPage()
    const path = onDisk('a.log')
    const file = await link(page, path)
    const folder = await link(page, dirname(path))
    expect(file).toMatchObject({ kind: 'link', path, link_status: 'ok', local_size: 10 })
    expect(folder).toMatchObject({ mime: 'inode/directory', link_status: 'ok' })
    expect(await app.invoke('files:open', { fileId: file.id })).toEqual({})
    // The size goes from 10 bytes to 25, so the change shows even if both writes fall on the same
    // modification time.
    writeFileSync(path, 'больше текста')
    expect(await app.invoke('files:open', { fileId: file.id })).toEqual({ linkChanged: true })

    const moved = `${path}.old`
    renameSync(path, moved)
    expect((await list(page))[0]).toMatchObject({ link_status: 'missing', path })
    await expect(app.invoke('files:open', { fileId: file.id })).rejects.toThrow('Файл не найден')
    // `chosen` is still null here, so the dialog counts as closed and the link stays as it was.
    expect(await app.invoke('files:relink', { fileId: file.id })).toBeNull()
    chosen = moved
    await app.invoke('files:relink', { fileId: file.id })
    // Binding anew keeps the id, so chips in the text still fit, but takes the name of the file
    // that was chosen.
    const bound = { id: file.id, name: 'a.log.old', link_status: 'ok', path: moved }
    expect((await list(page))[0]).toMatchObject(bound)

    await app.invoke('files:import-copy', { fileId: file.id })
    expect((await list(page))[0]).toMatchObject({ id: file.id, kind: 'copy', size: 25 })
    await expect(app.invoke('files:import-copy', { fileId: folder.id })).rejects.toThrow(
      'это папка',
    )
    // Turning a link into a copy reads the user's file and leaves it in its place.
    expect(readFileSync(moved, 'utf8')).toBe('больше текста')
  })

  it('makes a page of a file, whose text is its chip', async () => {
    const token = await grant(onDisk('"план" & <b>.pdf'))
    const { item, file } = await app.invoke('files:import-container', {
      projectId: app.projectId,
      folderId: null,
      source: { kind: 'token', token, fileKind: 'copy' },
    })
    expect(item.title).toBe('"план" & <b>.pdf')
    // The name goes into the body twice under different rules: quotes are escaped in the
    // attribute, where they would end the value, and stay as they are in the text of the span.
    expect(item.body).toBe(
      `<div class="note-file-chip" data-file-id="${file.id}" data-filename="&quot;план&quot; &amp; &lt;b&gt;.pdf" data-mime="application/pdf"><span class="note-file-chip-name">"план" &amp; &lt;b&gt;.pdf</span></div>`,
    )
    expect(await list(item.id)).toEqual([file])
  })

  it('takes a token once, no folder as a copy, and nothing on a locked page', async () => {
    const page = createPage()
    const path = onDisk('a.txt')
    const token = await grant(path)
    const copy = (token: string) =>
      app.invoke('files:attach-path', { itemId: page, name: 'a.txt', mime: '', token })
    const file = await copy(token)
    await expect(copy(token)).rejects.toThrow('Доступ к файлу истёк')
    await expect(copy(await grant(dirname(path)))).rejects.toThrow('это папка')
    // Written straight into the store and without a condition, so it locks every item. From here
    // on neither a new file is taken nor the one attached before handed out.
    app.store.run('UPDATE items SET locked = 1')
    await expect(copy(await grant(path))).rejects.toThrow('Страница заблокирована')
    await expect(app.invoke('files:open', { fileId: file.id })).rejects.toThrow('заблокирована')
    expect(await app.backend.openAttachment(`${file.hash}.txt`)).toBeNull()
  })
})

describe('handing out', () => {
  it('lends other programs a copy they cannot write to, and shows programs in their folder', async () => {
    const page = createPage()
    for (const name of ['смета.txt', 'setup.exe']) {
      const { id } = await attach(page, name)
      await app.invoke('files:open', { fileId: id })
    }
    // Each copy lies in a folder with a random name, which the pattern replaces:
    // `opened/x7f/смета.txt` becomes `opened/…/смета.txt`. The program to be run isn't opened;
    // only its folder is shown.
    expect(opened.map(path => path.replace(/[^/]+(?=\/[^/]+$)/, '…'))).toEqual([
      `${app.home.opened}/…/смета.txt`,
      `in folder: ${app.home.opened}/…/setup.exe`,
    ])
    // 0o222 are the write bits of owner, group and others; copies are lent with mode 0o400, so
    // none of them is set.
    expect(statSync(opened[0] ?? '').mode & 0o222).toBe(0)
  })

  it('lends no file that somebody has put in the place of its copy', async () => {
    const { id } = await attach(createPage())
    const open = async () => {
      await app.invoke('files:open', { fileId: id })
      return opened.at(-1) ?? ''
    }
    const first = await open()
    // An untouched copy is lent again at the same path, which is what makes the replacement below
    // tell something.
    expect(await open()).toBe(first)
    // Removed first, for the copy is read-only and can't simply be written over. The new file then
    // differs in the mark that was kept of the copy, so the next opening makes another one in a
    // new folder.
    rmSync(first)
    writeFileSync(first, 'Стол: 13')
    expect(readFileSync(await open(), 'utf8')).toBe('Стол: 12')
    expect(readFileSync(first, 'utf8')).toBe('Стол: 13')
  })

  it('saves a copy where the user wants it', async () => {
    const { id } = await attach(createPage())
    expect(await app.invoke('files:export', { fileId: id })).toEqual({ ok: false })
    chosen = join(app.home.root, 'out.txt')
    expect(await app.invoke('files:export', { fileId: id })).toEqual({ ok: true, path: chosen })
    expect(readFileSync(chosen, 'utf8')).toBe('Стол: 12')
  })

  it('asks for no place while its content is missing', async () => {
    const { id } = await attach(createPage())
    rmSync(app.home.attachments, { recursive: true })
    // The dialog would have an answer ready, so `asked` staying at 0 shows that the content was
    // looked for before any place was asked for.
    chosen = onDisk('чужой.txt', 'чужой')
    await expect(app.invoke('files:export', { fileId: id })).rejects.toThrow('смета.txt')
    expect(asked).toBe(0)
  })
})

describe('a file lives as long as something shows it', () => {
  it('goes with its page, after the trash', async () => {
    const page = createPage('', { body_format: 'text' })
    const file = await attach(page)
    app.invoke('items:delete', { id: page })
    await collectAfter(8)
    expect(isStored(file)).toBe(true)
    app.invoke('items:trash-purge', { id: page })
    // The purge returns before the content has left the disk, hence the polling instead of a
    // single look.
    await expect.poll(() => isStored(file)).toBe(false)
  })

  it('passes to the page that its chip was moved to', async () => {
    const [from, to] = [createPage(), createPage()]
    const file = await attach(from)
    write(to, chip(file))
    expect(await ids(to)).toEqual([file.id])
    app.invoke('items:delete', { id: from })
    app.invoke('items:trash-empty')
    await collectAfter(8)
    expect(isStored(file)).toBe(true)
    // Out of the text again, it still belongs to its new page.
    write(to, '<p>Текст</p>')
    expect(await list(to)).toMatchObject([{ id: file.id, item_id: to }])
  })

  it('waits for a template that shows it', async () => {
    const page = createPage()
    const file = await attach(page)
    // Once the page is gone the template is the only thing that shows the file, and it has to hold
    // it until a page is made with its chip.
    app.invoke('templates:save', { name: 'Смета', body: chip(file) })
    app.invoke('items:delete', { id: page })
    app.invoke('items:trash-empty')
    await collectAfter(8)
    const next = createPage(chip(file))
    expect(await list(next)).toMatchObject([{ id: file.id, item_id: next }])
    expect(isStored(file)).toBe(true)
  })

  it('is not deleted unasked while a version shows it', async () => {
    const [page, other] = [createPage(), createPage()]
    const file = await attach(page)
    write(page, chip(file))
    app.invoke('versions:create', { itemId: page, label: 'Смета' })
    write(page, '<p>Текст</p>')
    const fileId = file.id
    const blocked = { blocked: true, shownBy: 'version' }
    expect(app.invoke('files:delete', { fileId })).toEqual({ ...blocked, label: 'Смета' })
    expect(await ids(page)).toEqual([fileId])
    write(other, chip(file))
    // Force takes the file from the page it belongs to, not from the world: the other page shows
    // its chip and so takes it over with the same id.
    app.invoke('files:delete', { fileId, force: true })
    expect([await ids(page), await ids(other)]).toEqual([[], [fileId]])
    // Emptying the text alone wouldn't remove the file, which now belongs to this page. It takes a
    // second deletion, and by then nobody is left to pass it to.
    write(other, '')
    app.invoke('files:delete', { fileId, force: true })
    expect(await ids(other)).toEqual([])
  })

  it('stays where it is shown when a copy of that page lets go of it', async () => {
    const page = createPage()
    const file = await attach(page)
    write(page, chip(file))
    // The duplicate shows the same file until its text is emptied. The deletion that follows must
    // not reach the first page, whose text still has the chip.
    write(app.invoke('items:duplicate', { id: page }).id, '')
    app.invoke('files:delete', { fileId: file.id })
    expect(await ids(page)).toEqual([file.id])
  })

  it('is not deleted unasked while a template or a version of another page shows it', async () => {
    const [page, other] = [createPage(), createPage()]
    const file = await attach(page)
    const remove = () => app.invoke('files:delete', { fileId: file.id })
    app.invoke('templates:save', { name: 'Смета', body: chip(file) })
    expect(remove()).toEqual({ blocked: true, shownBy: 'template', label: 'Смета' })
    write(other, chip(file))
    app.invoke('versions:create', { itemId: other })
    write(other, '')
    // The template still shows the file too, yet the answer now names the version. It was saved
    // without a label, so it is called by the title of its page.
    expect(remove()).toMatchObject({ label: expect.stringMatching(/^Страница, /) })
    expect(await ids(page)).toEqual([file.id])
  })

  it('is bound anew by one page, whose copies go on with the former link', async () => {
    const page = createPage()
    const file = await link(page, onDisk('смета 1.txt'))
    write(page, chip(file))
    const { id: copy } = app.invoke('items:duplicate', { id: page })
    // Both orders are tried. The backend returns the new link but leaves the texts alone, so the
    // page bound first still lists the former link through its old chip in the second round.
    for (const itemId of [copy, page]) {
      chosen = onDisk('смета 2.txt')
      const bound = await app.invoke('files:relink', { fileId: file.id, itemId })
      expect(bound).toMatchObject({ item_id: itemId, name: 'смета 2.txt', path: chosen })
      expect(await list(itemId === page ? copy : page)).toContainEqual(
        expect.objectContaining({ id: file.id, name: 'смета 1.txt' }),
      )
    }
    // As does the chapter that was copied within the page.
    const own = await link(page, onDisk('смета 1.txt'))
    // Two chips of one file in one text: binding one of them must leave the former link for the
    // other.
    write(page, chip(own) + chip(own))
    await app.invoke('files:relink', { fileId: own.id, itemId: page })
    expect(await list(page)).toContainEqual(own)

    // And the pages that a template makes.
    const first = createPage()
    const price = await link(first, onDisk('смета 1.txt'))
    write(first, chip(price))
    app.invoke('templates:save', { name: 'Клиент', body: chip(price) })
    const bound = await app.invoke('files:relink', { fileId: price.id, itemId: first })
    // Now the page shows only the new link and lets go of the old one, which the template keeps
    // alive under its former id for the next page.
    write(first, chip(bound ?? price))
    expect(await ids(first)).toEqual([bound?.id])
    const next = createPage()
    write(next, chip(price))
    expect(await list(next)).toEqual([{ ...price, item_id: next }])
  })

  it('comes along with a copy of its page', async () => {
    const page = createPage()
    // Only the first file gets a chip. The second belongs to the page without being in its text,
    // and the duplicate has to bring it along all the same.
    const [inText, beside] = [await attach(page, 'a.txt'), await attach(page, 'b.txt', 'b')]
    write(page, chip(inText))
    const copy = app.invoke('items:duplicate', { id: page })
    const files = await list(copy.id)
    expect(files.map(file => file.name)).toEqual(['a.txt', 'b.txt'])
    app.invoke('files:delete', { fileId: beside.id, force: true })
    expect(await ids(copy.id)).toHaveLength(2)
  })
})

describe('folders and texts from the disk', () => {
  it('lists the files below a dropped folder, without following links', async () => {
    onDisk('Архив/Б/2.txt')
    onDisk('Архив/Б/10.txt')
    onDisk('Архив/а.txt')
    onDisk('Архив/.git/config')
    onDisk('Архив/Thumbs.db')
    const root = join(app.home.root, 'disk/Архив')
    // The link leads back to its own folder, so a scan that followed it would go round in circles.
    symlinkSync(root, join(root, 'сюда'))
    const scan = await app.invoke('files:scan-drop-dir', { token: await grant(root) })
    // Files come before subfolders, and numbers are sorted by value: by characters `10.txt` would
    // precede `2.txt`. `Thumbs.db` is missing here and among the skipped ones as well: it is
    // dropped without a word.
    expect(scan.entries.map(({ relDir, name }) => `${relDir}/${name}`)).toEqual([
      'Архив/а.txt',
      'Архив/Б/2.txt',
      'Архив/Б/10.txt',
    ])
    expect(scan.skipped.map(({ name }) => name).sort()).toEqual(['.git', 'сюда'])
    const token = scan.entries[0]?.token ?? ''
    expect(await app.invoke('files:readImportText', { token })).toEqual({
      name: 'а.txt',
      content: 'текст',
    })

    // With the three from before that makes 503 files, too many for one scan. The answer is then
    // empty instead of a part of the folder.
    for (let i = 0; i < 500; i++) onDisk(`Архив/В/${i}.txt`, '')
    const large = await app.invoke('files:scan-drop-dir', { token: await grant(root) })
    expect(large).toEqual({ name: 'Архив', truncated: true, entries: [], skipped: [] })
  })

  it.each([
    ['a mark of the byte order goes', Buffer.from('\ufeffтекст'), 'текст'],
    ['UTF-16', Buffer.from('\ufeffтекст', 'utf16le'), null],
    ['Windows-1251', Buffer.from([0xf2, 0xe5, 0xea]), null],
  ])('reads only UTF-8: %s', async (_name, bytes, text) => {
    const path = onDisk('a.txt')
    // Replaces the text from `onDisk` with raw bytes. UTF-16 starts with FF FE here, bytes that
    // UTF-8 never uses, and in the last case F2 demands a continuation byte that E5 is not.
    writeFileSync(path, bytes)
    const reading = app.invoke('files:readImportText', { token: await grant(path) })
    if (text === null) await expect(reading).rejects.toThrow('не в UTF-8')
    else expect((await reading).content).toBe(text)
  })
})
