/*
 * Runs saving, serving, collecting and destroying of pictures against a test backend with real
 * files on the disk. Each test starts its own backend; the helpers save a picture, put its address
 * into a page's body or take it out again. Time is moved by hand through app.clock, and
 * collectAfter runs the collector as it passes. What is left is then read from the folder with
 * files() or asked for with served().
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { BlobFiles } from '../blobs/blob-files'
import { unprotected } from '../keys/protection'
import { startTestBackend, type TestBackend } from '../testing'
import { collectBlobs } from './collect'

let app: TestBackend
beforeEach(() => {
  app = startTestBackend()
})
afterEach(() => app.close())

const DAY = 24 * 60 * 60 * 1000
const picture = Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 1, 2, 3)
/**
 * Worked out here apart from the backend, so the names it gives are checked against an independent
 * value.
 */
const hash = createHash('sha256').update(picture).digest('hex')

function createPage(body = ''): string {
  return app.invoke('items:create', {
    type: 'note',
    title: 'Страница',
    project_id: app.projectId,
    body,
    prepend_note_date: false,
  }).id
}
/**
 * By default the same bytes each time, so saves for different pages meet in one hash.
 */
const save = (itemId: string, bytes = picture, mime = 'image/png') =>
  app.invoke('attachments:save', { itemId, mime, bytes })
/**
 * Replaces the whole body: a page shows only the address given last.
 */
const show = (itemId: string, url: string) =>
  app.invoke('items:update', { id: itemId, body: `<img src="${url}">` })
/**
 * Only the current body loses the picture; older versions can still name it.
 */
const clear = (itemId: string) => app.invoke('items:update', { id: itemId, body: '<p>Текст</p>' })
/**
 * Contents without their final name lie in `incoming`, which is left out here.
 */
const files = () => readdirSync(app.home.attachments).filter(name => name !== 'incoming')

async function served(filename = `${hash}.png`): Promise<Buffer | null> {
  const attachment = await app.backend.openAttachment(filename)
  return attachment && buffer(attachment.content)
}

it('knows what a text names that was never here', async () => {
  const itemId = createPage()
  await save(itemId)
  const bytes = Uint8Array.of(1)
  const file = await app.invoke('files:attach', { itemId, name: 'а.txt', mime: '', bytes })
  // The first three exist as a picture, a file and an item. The other three were never stored, and
  // slice(3) expects just those, in the same order.
  const names = [hash, file.id, itemId, 'a'.repeat(64), 'a_1', 'd_1']
  expect(app.invoke('attachments:find-missing', { names })).toEqual(names.slice(3))
})

// It looks each day: a pause is believed only later.
async function collectAfter(days: number): Promise<void> {
  // With 8 this makes eight rounds, a day before each. With 0 it makes a single round and the
  // clock stands still.
  for (let day = Math.min(days, 1); day <= days; day++) {
    app.clock.pass(Math.min(days, 1) * DAY)
    await collectBlobs({
      store: app.store,
      blobs: new BlobFiles(app.home.attachments, unprotected),
      now: () => app.clock.now,
    })
  }
}

describe('saving', () => {
  it('stores one file for the same content, named by its hash', async () => {
    const [one, two] = [createPage(), createPage()]
    // The third save has the same bytes under another type: the hash stays, and only the ending in
    // the address becomes .bin.
    const answers = await Promise.all([save(one), save(two), save(two, picture, 'image/x')])
    expect(answers).toEqual([
      { id: hash, url: `zelkora-attachment://${one}/${hash}.png` },
      { id: hash, url: `zelkora-attachment://${two}/${hash}.png` },
      { id: hash, url: `zelkora-attachment://${two}/${hash}.bin` },
    ])
    expect(files()).toEqual([hash])
    expect(readFileSync(join(app.home.attachments, hash))).toEqual(Buffer.from(picture))
    // Case matters neither in the hash nor in the ending.
    expect(await served(`${hash.toUpperCase()}.PNG`)).toEqual(Buffer.from(picture))
  })

  it('refuses more than 25 MB, and a locked page', async () => {
    const page = createPage()
    // One byte over the limit. This refusal is thrown at once, before there is a promise, while
    // the locked page below rejects one.
    expect(() => save(page, new Uint8Array(25 * 1024 * 1024 + 1))).toThrow('Картинка больше 25 МБ')
    app.store.run('UPDATE items SET locked = 1')
    await expect(save(page)).rejects.toThrow(
      'Страница заблокирована — разблокируйте её и повторите.',
    )
  })

  it('never gives its name to half a file', async () => {
    const blobs = new BlobFiles(app.home.attachments, unprotected)
    // Yields a chunk before it fails, so a part has been started that add() has to remove.
    async function* breakingOff() {
      yield picture
      throw new Error('the source broke off')
    }
    await expect(blobs.add(breakingOff(), () => {})).rejects.toThrow('broke off')
    expect(files()).toEqual([])

    // What a crash leaves before the file has its name is gone at the next start.
    const incoming = join(app.home.attachments, 'incoming')
    // The part is gone, but the folder for parts stays until a new BlobFiles clears it away.
    expect(readdirSync(incoming)).toEqual([])
    writeFileSync(join(incoming, 'half'), 'x')
    new BlobFiles(app.home.attachments, unprotected)
    expect(existsSync(incoming)).toBe(false)
  })
})

describe('serving', () => {
  it('keeps a picture from others while only a locked page shows it', async () => {
    const secret = createPage()
    await show(secret, (await save(secret)).url)
    app.store.run('UPDATE items SET locked = 1 WHERE id = ?', secret)
    expect(await served()).toBeNull()

    // The address still names the locked page, yet an open page now holds it: what counts is who
    // names the hash, not the item in the address.
    createPage(`<img src="zelkora-attachment://${secret}/${hash}.png">`)
    expect(await served()).not.toBeNull()
  })

  it('reaches nothing outside the store of attachments', async () => {
    // Nothing has been saved in this test, so the folder may not be there yet.
    mkdirSync(app.home.attachments, { recursive: true })
    writeFileSync(join(app.home.attachments, 'notes.png'), 'x')
    for (const name of ['notes.png', '../zelkora.db', `../attachments/${hash}`, '']) {
      expect(await served(name)).toBeNull()
    }
  })
})

describe('collecting', () => {
  const keepers: [string, (page: string, url: string) => void][] = [
    ['a page', (page, url) => void show(page, url)],
    [
      'a page in the trash',
      (page, url) => {
        show(page, url)
        app.invoke('items:delete', { id: page })
      },
    ],
    [
      'an older version',
      (page, url) => {
        show(page, url)
        // The version has to be made while the body still names the picture; after clear() it is
        // what holds it.
        app.invoke('versions:create', { itemId: page, label: 'С картинкой' })
        clear(page)
      },
    ],
    ['a template', (_page, url) => app.invoke('templates:save', { name: 'Ш', body: url })],
    [
      'an undo history',
      (page, url) =>
        app.invoke('editorHistory:set', { itemId: page, kind: 'code', state: { doc: url } }),
    ],
  ]

  it.each(keepers)('keeps what %s names', async (_name, name) => {
    const page = createPage()
    name(page, (await save(page)).url)
    await collectAfter(8)
    // A template or an undo history only puts the date off by a week when the blob falls due. The
    // second span lets it fall due again.
    await collectAfter(8)
    expect(files()).toEqual([hash])
  })

  it('removes it a week after the last text that named it has gone', async () => {
    const page = createPage()
    show(page, (await save(page)).url)
    // Time spent on a page does not count towards the week, however long it was.
    await collectAfter(30)
    clear(page)
    const { versions } = app.invoke('history:load', { itemId: page })
    // Versions name pictures as well, so the week can't begin while one of them still holds this
    // one.
    app.invoke('versions:delete', { id: versions[1]?.id ?? '' })
    // The week starts with the round that first finds the blob unnamed, not with the edit. Six
    // days later it is still there, after eight it is gone.
    await collectAfter(0)
    await collectAfter(6)
    expect(files()).toEqual([hash])
    await collectAfter(2)
    expect(files()).toEqual([])
  })

  it('gives files that the store does not know their week too', async () => {
    await save(createPage())
    // Now the file is a stray. The round on day 1 enters it with that day's date, so on day 6 it
    // is five days old, and on day 8 its seven days are full.
    app.store.run('DELETE FROM blobs')
    await collectAfter(6)
    expect(files()).toEqual([hash])
    await collectAfter(2)
    expect(files()).toEqual([])
  })

  it('keeps nothing for years because the clock was ahead when it was saved', async () => {
    const { now } = app.clock
    app.clock.now = new Date(now.getTime() + 3650 * DAY)
    await save(createPage())
    app.clock.now = now
    // This round pulls the date from the future back, and the week is counted from there.
    await collectAfter(0)
    await collectAfter(6)
    expect(files()).toEqual([hash])
    await collectAfter(8)
    expect(files()).toEqual([])
  })

  it('removes what a purged page named', async () => {
    const page = createPage()
    show(page, (await save(page)).url)
    // Both the page and a version have named the picture, so the purge has to let go of both.
    app.invoke('versions:create', { itemId: page })
    clear(page)
    app.invoke('items:delete', { id: page })
    app.invoke('items:trash-purge', { id: page })
    await collectAfter(0)
    await collectAfter(8)
    expect(files()).toEqual([])
  })
})

describe('destroying the original of a redacted picture', () => {
  const redacted = Uint8Array.of(9, 9, 9)

  it('removes it for good, though older versions name it', async () => {
    const page = createPage()
    const { url } = await save(page)
    show(page, url)
    app.invoke('versions:create', { itemId: page })
    // The redacted picture is other content with its own hash, so it stays when the original goes.
    await save(page, redacted)
    // The page's own body and its version still name the original. Neither prevents the removal,
    // since only what others show now counts.
    expect(app.invoke('attachments:delete', { url })).toEqual({ deleted: true, shownIn: [] })
    expect(files()).not.toContain(hash)
    expect(await served()).toBeNull()
    // Asking again gives the same answer, though the file has already gone.
    expect(app.invoke('attachments:delete', { url })).toEqual({ deleted: true, shownIn: [] })

    // The user can still put the same picture in anew.
    await save(page)
    // Saving takes the hash off the list of destroyed blobs; otherwise the next collecting would
    // remove the file again.
    expect(await served()).toEqual(Buffer.from(picture))
  })

  // Each entry has a name, the place expected in `shownIn`, and a function that makes the picture
  // appear there.
  const others: [string, object, (url: string) => void][] = [
    [
      'another page',
      { kind: 'page', title: 'Страница' },
      url => void createPage(`<img src="${url}">`),
    ],
    [
      'a page in the trash',
      { kind: 'trash', title: 'Страница' },
      url => void app.invoke('items:delete', { id: createPage(`<img src="${url}">`) }),
    ],
    [
      'a template',
      { kind: 'template', title: 'Ш' },
      url => app.invoke('templates:save', { name: 'Ш', body: url }),
    ],
  ]
  it.each(others)(
    'leaves it when %s shows it, and names that',
    async (_name, place, showElsewhere) => {
      const page = createPage()
      const { url } = await save(page)
      show(page, url)
      showElsewhere(url)
      expect(app.invoke('attachments:delete', { url })).toEqual({
        deleted: false,
        shownIn: [place],
      })
      expect(await served()).not.toBeNull()
    },
  )

  it('removes all that it was made from, and what else came of that', async () => {
    const page = createPage()
    // `made_from` is the address of the picture this one was made from; the bytes only have to
    // differ to give each its own hash.
    const made = (made_from: string, ...bytes: number[]) =>
      app.invoke('attachments:save', {
        itemId: page,
        mime: 'image/png',
        bytes: Uint8Array.from(bytes),
        made_from,
      })
    const { url } = await save(page)
    const cut = await made(url, 1)
    const drawnOn = await made(cut.url, 2)
    // Taken back, as the user saw it.
    await made(url, 3)
    const other = await made(url, 4)
    const black = await made(drawnOn.url, 9, 9, 9)
    // The page shows just the last picture of one branch and the one of another.
    app.invoke('items:update', {
      id: page,
      body: `<img src="${black.url}"><img src="${other.url}">`,
    })
    expect(app.invoke('attachments:delete', { url: drawnOn.url })).toEqual({
      deleted: true,
      shownIn: [],
    })
    // Six contents were saved. From `drawnOn` the removal goes up through `cut` to the first
    // picture and down to the one taken back; `black` and `other` stay, as the page shows them.
    expect(files().sort()).toEqual([black.id, other.id].sort())
  })

  it('leaves it to the page it was copied from', async () => {
    const [first, copy] = [createPage(), createPage()]
    const { url } = await save(first)
    show(first, url)
    // The redacted picture is saved for the copy, while the first page still shows the original,
    // which therefore has to stay.
    await save(copy, redacted)
    expect(app.invoke('attachments:delete', { url })).toMatchObject({ deleted: false })
  })
})
