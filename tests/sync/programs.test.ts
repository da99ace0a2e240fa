/*
 * Runs whole backends in one process over a shared folder, WebDAV or S3 storage, calls them as
 * their pages would, and checks what reaches the other devices and what stays out of their tables
 * and files. A test starts programs, founds or joins a fleet, changes something, lets `exchange`
 * run sync on each program in turn, and then compares the results. Every program has a clock of
 * its own, which tests move by hand. The storage folder, the path picked in dialogs and the lists
 * of programs and clean-up steps are shared by the module, so these tests can't run side by side.
 */
import {
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { unpackFiles } from '../../backend/backup/archive-work'
import { openBackup } from '../../backend/backup/manifest'
import { bringBack } from '../../backend/backup/restoring/without-store'
import { openStore } from '../../backend/store/open'
import { startTestBackend, type TestBackend } from '../../backend/testing'
import { normalizeKanbanSettings } from '../../shared/board/columns'
import { normalizePrioritySettings } from '../../shared/board/priorities'
import type { StorageChoice, SyncStatus } from '../../shared/channels/sync'
import { DEFAULT_SPACE_ID } from '../../shared/projects/spaces'
import { startFaultProxy } from './fault-proxy'
import { startS3Server, startWebdavServer } from './storage-servers'

// Whole programs that share a storage, used as their pages use them.

const DAY_MS = 24 * 60 * 60 * 1000

/**
 * Steps that tidy up after a test, run in reverse of the order they were added. The folder's
 * removal is added first, in beforeEach, so it comes last, after the servers have closed.
 */
const ends: (() => unknown)[] = []
/**
 * What `start` made and the hook has yet to close. Some tests close the backend themselves before
 * that, for instance to bring back a backup, so closing has to bear being asked a second time.
 */
const programs: TestBackend[] = []
// What the user picks in a dialog.
let picked: string
/**
 * New for each test. It is the storage itself wherever a test uses `overFolder`, and a few tests
 * also put their scratch files there.
 */
let folder: string

beforeEach(() => {
  // A name of its own for each run, so nothing that an earlier run left behind can be taken for a
  // storage.
  folder = mkdtempSync(join(tmpdir(), 'zelkora-fleet-'))
  ends.push(() => rmSync(folder, { recursive: true, force: true }))
})

afterEach(async () => {
  // At once: here they share a process, and the end of one breaks off what others do with backups.
  await Promise.all(programs.splice(0).map(program => program.close()))
  // Awaited one by one, so a folder isn't removed while the server that was given it is still
  // closing. `splice` empties the list, and the next test starts with none of these steps.
  for (const end of ends.splice(0).reverse()) await end()
})

/**
 * A function and not a constant, since `folder` has no value until beforeEach has run, while this
 * line runs when the module loads.
 */
const overFolder = (): StorageChoice => ({ backendType: 'folder', folderPath: folder })

/**
 * Pairs of a name for the test's title and a function that opens the storage. The list is read
 * while tests are being collected, so servers may start only inside these functions: by then the
 * hooks are active and will close them.
 */
const storages: [string, () => Promise<StorageChoice>][] = [
  ['a folder', async () => overFolder()],
  [
    'WebDAV',
    async () => {
      const server = await startWebdavServer()
      ends.push(() => server.close())
      const descriptor = server.descriptor(`http://127.0.0.1:${server.port}/`, 'zelkora')
      return { backendType: 'webdav', folderPath: '', descriptor }
    },
  ],
  [
    'S3',
    async () => {
      const server = await startS3Server(folder)
      ends.push(() => server.close())
      const descriptor = server.descriptor(`http://127.0.0.1:${server.port}`, 'zelkora')
      return { backendType: 's3', folderPath: '', descriptor }
    },
  ],
]

/**
 * With a folder, the program opens on what an earlier one left there, which is how tests go on
 * after a restore. Without it the option is left out altogether. The parameter hides the module's
 * `folder`, so the shared storage isn't meant here.
 */
function start(folder?: string): TestBackend {
  // Both read `picked` when a dialog opens, not when the program starts. A test can thus set the
  // path just before the call that asks for it.
  const dialogs = { openFile: async () => picked, openFolder: async () => picked }
  const program = startTestBackend({ onDisk: true, dialogs, ...(folder && { folder }) })
  program.backend.onEvent((name, payload) => {
    // Its page has nothing to save.
    if (name !== 'app:flush-saves') return
    // No window is attached that could answer, so the answer comes from here, with the id that the
    // request carried.
    program.invoke('app:flush-complete', { id: (payload as { id: string }).id, ok: true })
  })
  // Listed here as well as returned, so a test that fails halfway still has its programs closed.
  programs.push(program)
  return program
}

/**
 * Sets up a new fleet at `storage` and runs sync three times, each of which must report no error.
 * With `cloudKey` a key is left in the storage, and others can come in by 'sync:join-open' with no
 * code and no words.
 */
async function found(program: TestBackend, storage: StorageChoice, cloudKey = false) {
  const status = await program.invoke('sync:founder', { ...storage, cloudKey })
  expect(status).toMatchObject({ enabled: true, configured: true, lastError: null })
  await exchange(program)
}

// Devices that share a folder.
async function startFleet(count: number): Promise<TestBackend[]> {
  // The cast tells the type checker that there is at least one program. A count of 1 gives a fleet
  // of the founder alone.
  const [home, ...others] = Array.from({ length: count }, () => start()) as [
    TestBackend,
    ...TestBackend[],
  ]
  // Has to come before the loop, which joins by the key that this leaves in the storage.
  await found(home, overFolder(), true)
  for (const other of others) {
    expect(await other.invoke('sync:join-open', overFolder())).toMatchObject({ enabled: true })
  }
  // The founder goes last in each round, after the others have had their turn to write.
  await exchange(...others, home)
  return [home, ...others]
}

// The first time each may join a cycle that had begun before.
async function exchange(...some: TestBackend[]): Promise<void> {
  // The order of the arguments matters. With A and B the runs are A, B, A, B, A, B: what A wrote
  // before can reach B in the first round, and what B makes of it can be back at A in the second.
  for (let round = 0; round < 3; round++) {
    for (const program of some) {
      // Moves the clock of this program alone, by three seconds over the three rounds. A program
      // that isn't passed in stays behind, and one that is passed twice moves twice as far.
      program.clock.pass(1000)
      expect((await program.invoke('sync:run')).lastError).toBeNull()
    }
  }
}

/**
 * Puts a note into the first project of the list and gives its id. The body stays exactly as
 * passed, since no date is put before it, so tests can compare it as a whole. The title matters
 * where a test is about blank pages or finds a row by its title.
 */
function newPage({ invoke }: TestBackend, body: string, title = 'Страница'): string {
  const [project] = invoke('projects:list')
  const page = { type: 'note', title, project_id: project?.id ?? '', body } as const
  return invoke('items:create', { ...page, prepend_note_date: false }).id
}

// Whoever can read the store's file can read all of them.
function tablesWith({ store }: TestBackend, text: string): string[] {
  // Virtual tables are left out, but the tables that back one are ordinary entries of the schema
  // and are searched like the rest.
  const tables = store.all<{ name: string }>(
    "SELECT name FROM sqlite_schema WHERE type = 'table' AND sql NOT LIKE '%VIRTUAL%' ORDER BY name",
  )
  // Looks at the values as they are stored: in a Buffer for the UTF-8 bytes of the text, in
  // everything else for the text itself, after turning it into a string. A sealed value counts as
  // not holding the text, which is what the tests of locked pages want to see.
  return tables.flatMap(({ name }) => {
    const rows = store.all<Record<string, unknown>>(`SELECT * FROM "${name}"`)
    const values = rows.flatMap(row => Object.values(row))
    const isIn = values.some(value =>
      Buffer.isBuffer(value) ? value.includes(text) : String(value).includes(text),
    )
    return isIn ? [name] : []
  })
}

// Also those that hold what was overwritten or deleted.
function filesWith({ home }: TestBackend, text: string): string[] {
  // The names are relative to the program's root and include folders, which the check below leaves
  // out. Raw bytes are compared, so text inside a compressed or encrypted file isn't found; a test
  // that cares about a backup has to unpack it.
  const names = readdirSync(home.root, { recursive: true, encoding: 'utf8' })
  return names.filter(name => {
    const path = join(home.root, name)
    // The program is still at work and may remove a file after the listing. Then there is no stat,
    // and the name is skipped instead of ending the test with an error.
    return statSync(path, { throwIfNoEntry: false })?.isFile() && readFileSync(path).includes(text)
  })
}

/**
 * Reads the tables directly. A version without a row in `version_texts` is missing from the
 * result, and no order is promised, so tests should ask only whether a text is among them.
 */
const textsOfVersions = ({ store }: TestBackend, id: string) =>
  store
    .all<{ content: string }>(
      'SELECT content FROM version_texts JOIN item_versions ON id = version_id WHERE item_id = ?',
      id,
    )
    .map(({ content }) => content)

/**
 * Null means either that the program has no such page or that it has one whose text it can't show,
 * as with a locked page. Tests that must tell these apart look into the store as well.
 */
const textOf = ({ invoke }: TestBackend, id: string) => invoke('items:get', { id })?.body ?? null

describe.each(storages)('over %s', (_name, open) => {
  // Three new devices come in, each by another way. At the end all four must have the same five
  // pages and list four devices.
  it('J1, J3, J4: a device is let in by a code, by words, and by the key there', async () => {
    const storage = await open()
    const [home, byCode, byWords, byKey] = [start(), start(), start(), start()] as const
    const page = newPage(home, '<p>дома</p>')
    await found(home, storage)
    // Whoever sees the list of devices expects another one.
    home.invoke('sync:roster-devices')

    // Only says where the storage is. The program isn't a member yet, so sync stays off until it
    // has been let in and is switched on further below.
    await byCode.invoke('sync:configure', { ...storage, enabled: false })
    await byCode.invoke('sync:enroll-start')
    // The digits are there only after a while, hence the polling. The request must then turn up at
    // home as well.
    await expect.poll(() => byCode.invoke('sync:enroll-sas')).toMatch(/^\d{6}$/)
    await expect.poll(() => home.invoke('sync:enroll-list')).toHaveLength(1)
    const [request] = home.invoke('sync:enroll-list')
    // Both devices must show the same digits, or whoever compares them couldn't tell this request
    // from somebody else's.
    expect(request?.sas).toBe(await byCode.invoke('sync:enroll-sas'))
    // Asking too early is no error: it just says that nothing was applied. After the approval the
    // same call succeeds, and a second one gives the same answer, so a page may ask as often as it
    // likes.
    expect(await byCode.invoke('sync:enroll-apply')).toEqual({ applied: false })
    expect(await home.invoke('sync:enroll-approve', { id: request?.id ?? '' })).toMatchObject({
      lastError: null,
    })
    expect(await byCode.invoke('sync:enroll-apply')).toEqual({ applied: true })
    expect(await byCode.invoke('sync:enroll-apply')).toEqual({ applied: true })
    await byCode.invoke('sync:configure', { ...storage, enabled: true })

    const { phrase } = await home.invoke('sync:create-backup-phrase')
    // Wrong words are an ordinary answer. Sync stays off, no error remains in the status, and the
    // same program can try again at once.
    expect(
      await byWords.invoke('sync:join-phrase', { ...storage, phrase: 'не те слова' }),
    ).toMatchObject({ enabled: false, lastError: null })
    // Words may be typed in capitals and with other gaps between them. Here each space becomes a
    // line break and a space, so 'one two' would be entered as 'ONE', a new line, ' TWO'.
    const typed = phrase.toUpperCase().replaceAll(' ', '\n ')
    expect(await byWords.invoke('sync:join-phrase', { ...storage, phrase: typed })).toMatchObject({
      enabled: true,
      lastError: null,
    })

    expect(await home.invoke('sync:set-cloud-key', { enabled: true })).toEqual({
      ...{ supported: true, cloudKey: true, wrapPhrase: true },
    })
    // Comes after the switch above, which puts the key into the storage. Nobody approves anything
    // here and nothing is typed.
    expect(await byKey.invoke('sync:join-open', storage)).toMatchObject({ enabled: true })

    const all = [home, byCode, byWords, byKey]
    // One page from before the fleet was founded and one from each program, numbered 0 to 3. Since
    // all four are compared with the same list, each text must have made its way to the three
    // others.
    const pages = [page, ...all.map((program, number) => newPage(program, `<p>${number}</p>`))]
    await exchange(...all)
    for (const program of all) {
      expect(pages.map(id => textOf(program, id))).toEqual([
        ...['<p>дома</p>', '<p>0</p>', '<p>1</p>', '<p>2</p>', '<p>3</p>'],
      ])
      expect(program.invoke('sync:roster-devices')).toHaveLength(4)
    }
  })
})

it('goes on with a new password for the server, and nothing else is set up anew', async () => {
  const server = await startWebdavServer()
  ends.push(() => server.close())
  const descriptor = server.descriptor(`http://127.0.0.1:${server.port}/`)
  const home = start()
  await found(home, { backendType: 'webdav', folderPath: '', descriptor })
  expect(home.invoke('sync:access')).toEqual({ type: 'webdav', login: 'anna' })

  // From here on the server refuses the old password. The page written next has to wait in the
  // outbox as one entry, and the status names what the user should do.
  server.changePassword('new 2026')
  const page = newPage(home, '<p>позже</p>')
  const refused = await home.invoke('sync:run')
  expect(refused).toMatchObject({ remedy: 'sign in', outboxCount: 1 })
  const renew = (secret: string) => home.invoke('sync:renew-access', { login: 'anna', secret })
  // A wrong password is rejected with a message and must leave the setup usable, since the next
  // line tries once more with the right one.
  await expect(renew('не тот')).rejects.toThrow('не принял имя или пароль')
  const { lastPushAt } = await renew('new 2026')
  // Renewing the access neither clears the time of the last upload nor moves it on: it is what the
  // refused run reported. The waiting page goes up with the exchange that follows.
  expect(lastPushAt).toBe(refused.lastPushAt)
  await exchange(home)
  expect(home.invoke('sync:status')).toMatchObject({ outboxCount: 0, lastError: null })
  expect(textOf(home, page)).toBe('<p>позже</p>')
})

it('what changes during an exchange goes up right after it, and what is written elsewhere comes soon', async () => {
  const server = await startWebdavServer()
  ends.push(() => server.close())
  const descriptor = server.descriptor(`http://127.0.0.1:${server.port}/`)
  const storage = { backendType: 'webdav', folderPath: '', descriptor } as const
  const [home, other] = [start(), start()]
  await found(home, storage, true)
  // It gets another place when the fleet's projects come.
  newPage(other, '', 'Новая страница')
  await other.invoke('sync:join-open', storage)
  await other.invoke('sync:run')
  // Sync was asked for just once. Whatever changed while that run went on has to go up without
  // another call, so the test only watches the outbox until it is empty.
  await expect.poll(() => other.invoke('sync:status').outboxCount).toBe(0)
  const page = newPage(home, '<p>слово</p>')
  // Neither program is told to run and no clock is moved. The page has to go up and come down by
  // what the programs do on their own.
  await expect.poll(() => textOf(other, page)).toBe('<p>слово</p>')
})

it('W5: while the storage is full, pages of others still come in, with their pictures', async () => {
  const server = await startWebdavServer()
  ends.push(() => server.close())
  let isFull = false
  const proxy = await startFaultProxy({
    port: server.port,
    // Only PUT is refused, and only while `isFull` is set. Reading still works, as it does with a
    // real storage that has run out of room.
    refusal: ({ method }) => (isFull && method === 'PUT' ? { status: 507, body: '' } : null),
  })
  ends.push(() => proxy.close())
  // Home speaks to the server directly and the other program through the proxy. The same storage
  // is therefore full for one of them and not for the other.
  const over = (address: string): StorageChoice => {
    return { backendType: 'webdav', folderPath: '', descriptor: server.descriptor(address) }
  }
  const [home, other] = [start(), start()]
  await found(home, over(`http://127.0.0.1:${server.port}`), true)
  await other.invoke('sync:join-open', over(proxy.address))
  await exchange(other, home)

  isFull = true
  // Gives the other program something to upload, so that it really runs into the full storage
  // before the page from home is looked for.
  newPage(other, '<p>остаётся здесь</p>')
  const page = newPage(home, '<p></p>')
  const picture = { itemId: page, mime: 'image/png', bytes: Buffer.from('точка') }
  const { url } = await home.invoke('attachments:save', picture)
  home.invoke('items:update', { id: page, body: `<img src="${url}">` })
  // Repeated until one attempt meets both conditions: the upload still fails with its message, and
  // the picture's entry has come in nevertheless. Home isn't told to run here, so it uploads by
  // itself.
  await vi.waitFor(async () => {
    expect((await other.invoke('sync:run')).lastError).toContain('закончилось место')
    expect(other.store.all('SELECT hash FROM blobs')).toHaveLength(1)
  })
  expect(textOf(other, page)).toContain(url)
})

// The storage is an ordinary folder here, which lets the tests list, copy, cut and remove what the
// programs have put there, and put things there themselves.
describe('devices that share a folder', () => {
  it('J6, W6: a new one brings its pages along, but not the blank ones that it began with', async () => {
    const [home, other] = [start(), start()]
    home.invoke('projects:create', { name: 'Дом' })
    await found(home, overFolder(), true)
    const projects = home.invoke('projects:list').map(({ id }) => id)
    // The project that a new store begins with, and the one just made.
    expect(projects).toHaveLength(2)
    // As the window of a new store has it open.
    const open = newPage(other, '', 'Новая страница')
    await other.invoke('sync:join-open', overFolder())
    await exchange(other, home)
    // The blank page stays where it is. Home doesn't see it, and it doesn't count as something
    // that waits to go up.
    expect(home.invoke('items:list')).toEqual([])
    expect(other.invoke('sync:status').outboxCount).toBe(0)
    for (const program of [home, other]) {
      expect(program.invoke('projects:list').map(({ id }) => id)).toEqual(projects)
    }
    // The project that this store began with has given way to the two of the fleet. The open page
    // must have moved to one of them, or it would belong to a project that no longer exists.
    expect(projects).toContain(other.invoke('items:get', { id: open })?.project_id)
    // The move to another project doesn't count as the user's work, so the page can still be
    // thrown away as a draft.
    expect(other.invoke('items:discard-draft', { id: open }).discarded).toBe(true)

    // Exchanged once while still blank and filled only afterwards. Whatever the first exchange
    // made of the page, its words must arrive at home.
    const written = newPage(other, '', 'Новая страница')
    await exchange(other, home)
    other.invoke('items:update', { id: written, body: '<p>слово</p>' })
    await exchange(other, home)
    expect(textOf(home, written)).toBe('<p>слово</p>')
  })

  it('T2 to T4: of two texts written at once one holds, and the other is told of and kept', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    const page = newPage(home, '<p>начало</p>')
    await exchange(home, other)
    home.invoke('items:update', { id: page, body: '<p>дома</p>' })
    await home.invoke('sync:run')
    // Makes the second text the later one. Home wrote and ran sync first; the other program writes
    // a minute on by its clock without having run since, and its text holds on both.
    other.clock.pass(60_000)
    other.invoke('items:update', { id: page, body: '<p>в дороге</p>' })
    await exchange(other, home)

    expect([home, other].map(program => textOf(program, page))).toEqual([
      ...['<p>в дороге</p>', '<p>в дороге</p>'],
    ])
    // The conflict is listed on the device that wrote over the other's text, with home's node as
    // the one it came from. Home has nothing in its own list, so the user isn't asked in two
    // places.
    const [conflict] = other.invoke('sync:conflicts-list')
    expect(conflict).toMatchObject({ itemId: page, node: home.invoke('sync:status').node })
    expect(home.invoke('sync:conflicts-list')).toEqual([])
    // Takes the text that had lost, which was kept as a version. That choice is a change like any
    // other, so the next exchange brings it back to home as well.
    other.invoke('sync:resolve-conflict', {
      versionId: conflict?.versionId ?? '',
      action: 'take-incoming',
    })
    await exchange(other, home)
    expect(textOf(home, page)).toBe('<p>дома</p>')
  })

  it('a picture comes to whoever looks at it, and a large file in parts', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    const bytes = Buffer.alloc(9_000_000, 'Кадр за кадром')
    const page = newPage(home, '<p></p>')
    const { url } = await home.invoke('attachments:save', {
      itemId: page,
      mime: 'image/png',
      bytes,
    })
    home.invoke('items:update', { id: page, body: `<img src="${url}">` })
    const filename = url.split('/').at(-1) ?? ''

    const arrived = vi.fn()
    other.backend.onEvent(name => name === 'attachments:arrived' && arrived())
    // Opens the attachment as a page that shows it would. While it is missing `picture` is null,
    // the loop yields nothing, and an empty buffer is compared with the nine million bytes, which
    // gives false and another try.
    const hasCome = async () => {
      await exchange(home, other)
      const picture = await other.backend.openAttachment(filename)
      const parts: Buffer[] = []
      for await (const part of picture?.content ?? []) parts.push(part as Buffer)
      return Buffer.concat(parts).equals(bytes)
    }
    await expect.poll(hasCome).toBe(true)
    const names = readdirSync(join(folder, 'blobs'))
    // The nine million bytes lie there as three files. None of their names may occur in the
    // attachment's filename, so a listing of the storage doesn't say which picture a part belongs
    // to.
    expect(names).toHaveLength(3)
    expect(names.some(name => filename.includes(name))).toBe(false)
  })

  it('a long exchange says how much is left', async () => {
    const [home] = (await startFleet(1)) as [TestBackend]
    // A Cyrillic letter takes two bytes in UTF-8, so each page is about 2.4 MB. That is enough for
    // the three not to go up in a single step.
    for (const letter of ['а', 'б', 'в']) newPage(home, `<p>${letter.repeat(1_200_000)}</p>`)
    const left: number[] = []
    home.backend.onEvent((name, payload) => {
      if (name === 'sync:status') left.push((payload as SyncStatus).outboxCount)
    })
    await exchange(home)
    // The counts 2 and 1 show that the number falls while the exchange goes on. Other values may
    // come between them, and only the last one is fixed, at 0.
    expect(left).toEqual(expect.arrayContaining([2, 1]))
    expect(left.at(-1)).toBe(0)
  })

  it('B2: words go up before the pictures between them, and a file after its content', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    // With a file in this place no folder for contents can be made, while everything outside it
    // can still be written. It works only because no picture has been stored yet: once the folder
    // exists, writing a file there would fail.
    writeFileSync(join(folder, 'blobs'), 'a file where a folder should be')
    const page = newPage(home, '<p></p>')
    const picture = { itemId: page, mime: 'image/png', bytes: Buffer.from('точка') }
    const { url } = await home.invoke('attachments:save', picture)
    const body = `<p>с картинкой</p><img src="${url}">`
    home.invoke('items:update', { id: page, body })
    await home.invoke('files:attach', {
      ...picture,
      name: 'план.txt',
      mime: 'text/plain',
      bytes: Buffer.from('план'),
    })
    await home.invoke('sync:run')
    await vi.waitFor(async () => {
      expect((await home.invoke('sync:run')).lastError).toContain('не читается')
    })
    // The page arrives with its words and the address of the picture, although the picture itself
    // couldn't be stored.
    await vi.waitFor(async () => {
      await other.invoke('sync:run')
      expect(textOf(other, page)).toBe(body)
    })
    // The file's entry is held back until its content is in the storage, so nobody sees a file
    // that can't be opened. Two entries go on waiting at home meanwhile.
    expect(await other.invoke('files:list', { itemId: page })).toEqual([])
    expect(home.invoke('sync:status').outboxCount).toBe(2)

    // With the obstacle gone, what waited goes up by itself, and the user doesn't have to attach
    // anything again.
    rmSync(join(folder, 'blobs'))
    expect((await home.invoke('sync:run')).lastError).toBeNull()
    await vi.waitFor(async () => {
      await exchange(home, other)
      const shown = await other.backend.openAttachment(url.split('/').at(-1) ?? '')
      // Only whether there is a picture matters. Its stream is closed unread, so that it doesn't
      // keep the file open.
      shown?.content.destroy()
      expect(shown).not.toBeNull()
      expect(await other.invoke('files:list', { itemId: page })).toHaveLength(1)
      expect(home.invoke('sync:status').outboxCount).toBe(0)
    })
  })

  it('B4: a picture that was destroyed for what it shows goes everywhere, unless another page shows it', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    // Uses `page`, which is declared a few lines below. That works because the first call comes
    // after that line has run.
    const save = async ({ invoke }: TestBackend, text: string, made_from?: string) => {
      const picture = { itemId: page, mime: 'image/png', bytes: Buffer.from(text), made_from }
      return (await invoke('attachments:save', picture)).url
    }
    const shows = (...urls: string[]) => urls.map(url => `<img src="${url}">`).join('')
    const page = newPage(other, '<p></p>')
    const [screen, shared] = [await save(other, 'экран'), await save(other, 'общая')]
    other.invoke('items:update', { id: page, body: shows(screen, shared) })
    // Keeps a version that shows `screen`. After the next change the page itself shows `secret`
    // instead, which was made from it.
    other.invoke('versions:create', { itemId: page })
    const secret = await save(other, 'пароль', screen)
    other.invoke('items:update', { id: page, body: shows(secret, shared) })
    // Answers for `screen`, `secret` and `shared`, in this order. So [false, true, true] means
    // that only `screen` can't be opened here.
    const seenBy = async ({ backend }: TestBackend) => {
      const open = (url: string) => backend.openAttachment(url.split('/').at(-1) ?? '')
      const pictures = await Promise.all([screen, secret, shared].map(open))
      for (const picture of pictures) picture?.content.destroy()
      return pictures.map(picture => picture !== null)
    }
    const seenAfterExchange = async () => {
      await exchange(home, other)
      return seenBy(home)
    }
    // Home gets what the page shows now. `screen` belongs to an earlier version and stays with the
    // program that made it, which can still open all three.
    await expect.poll(seenAfterExchange).toEqual([false, true, true])
    expect(await seenBy(other)).toEqual([true, true, true])
    // A second page that needs `shared`. No exchange is asked for before home deletes that
    // picture, so the deletion and this page meet only later.
    newPage(other, shows(shared))

    const blackened = await save(home, 'чёрное')
    home.invoke('items:update', { id: page, body: shows(blackened) })
    for (const url of [secret, shared]) {
      expect(await home.invoke('attachments:delete', { url })).toMatchObject({ deleted: true })
    }
    await exchange(home, other)
    // As it does each hour.
    await other.invoke('items:trash-empty')
    // `secret` takes along `screen`, from which it was made, though an earlier version shows that
    // one. `shared` stays because of the page written above.
    await expect.poll(() => seenBy(other)).toEqual([false, false, true])
    for (const { clock } of [home, other]) clock.pass(2 * DAY_MS)
    const storedAfterExchange = async () => {
      await exchange(home, other)
      return readdirSync(join(folder, 'blobs')).length
    }
    // What is left are `blackened` and `shared`. Both clocks went on by two days first, since a
    // picture that isn't needed any more may stay in the storage for a while.
    await expect.poll(storedAfterExchange).toBe(2)
    expect(await seenBy(other)).toEqual([false, false, true])
    // The page that still shows one does so here, too.
    await expect.poll(seenAfterExchange).toEqual([false, false, true])
  })

  it('W4: a picture that got lost there goes up again, and one that nobody needs goes', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    const earlier = `${folder}-earlier`
    ends.push(() => rmSync(earlier, { recursive: true }))
    // The storage as it was before it had any picture. It is put back further below, as somebody
    // would who restores the folder from a copy.
    cpSync(folder, earlier, { recursive: true })
    const page = newPage(home, '<p></p>')
    const picture = { itemId: page, mime: 'image/png', bytes: Buffer.from('точка') }
    const { url } = await home.invoke('attachments:save', picture)
    home.invoke('items:update', { id: page, body: `<img src="${url}">` })
    const blobs = join(folder, 'blobs')
    // The folder for contents doesn't exist until something is stored, so a missing one counts as
    // empty.
    const names = () => (existsSync(blobs) ? readdirSync(blobs) : [])
    // Moves both clocks by the same amount, so neither program seems wrong to the other, and only
    // then exchanges.
    const pass = async (days: number) => {
      for (const { clock } of [home, other]) clock.pass(days * DAY_MS)
      await exchange(home, other)
    }
    const namesAfterExchange = async () => {
      await exchange(home, other)
      return names()
    }
    await expect.poll(namesAfterExchange).toHaveLength(1)
    const [name = ''] = names()
    // Takes away the content alone and leaves the rest of the storage as it was. After two days
    // the same name has to lie there again.
    rmSync(join(blobs, name))
    await pass(2)
    await expect.poll(names).toEqual([name])

    // At once where the whole storage was set back.
    rmSync(folder, { recursive: true })
    cpSync(earlier, folder, { recursive: true })
    expect(names()).toEqual([])
    // This time the clocks move by seconds, not by days: a storage that was set back as a whole is
    // noticed during the usual exchanges.
    await expect.poll(namesAfterExchange).toEqual([name])

    // Also when only somebody is left who got it from there.
    const length = () => statSync(join(blobs, name)).size
    const whole = length()
    // The name is still there, but only nine bytes of the content. A look at the names alone
    // wouldn't notice, so the test waits for the former size.
    truncateSync(join(blobs, name), 9)
    for (const { clock } of [home, other]) clock.pass(2 * DAY_MS)
    await exchange(other)
    await expect.poll(length).toBe(whole)

    home.invoke('items:delete', { id: page })
    home.invoke('items:trash-purge', { id: page })
    await pass(2)
    // The page is gone for good, yet its picture is still kept two days later. It may go only
    // after the long wait further below.
    expect(names()).toEqual([name])
    // One clock that is wrong takes nothing away.
    home.clock.pass(400 * DAY_MS)
    await home.invoke('sync:run')
    home.clock.pass(-400 * DAY_MS)
    // The other one would find the wrong time there, if it began first.
    await exchange(home)
    await pass(2)
    expect(names()).toEqual([name])
    // By both clocks about 97 days have passed since the page was purged: 2, 2, 91 and 2. By then
    // the picture must be gone.
    await pass(91)
    await pass(2)
    expect(names()).toEqual([])
  })

  it('sync stands still while the store is locked, and goes on with the password', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    await home.invoke('storage:protect', { password: 'длинный пароль', trustDevice: false })
    const page = newPage(home, '<p>за паролем</p>')
    await home.invoke('storage:lock')
    // While the store is locked, its status still says that sync is set up, and the list of
    // requests is empty and not an error. Only a run is refused.
    expect(home.invoke('sync:status')).toMatchObject({ enabled: true, configured: true })
    expect(home.invoke('sync:enroll-list')).toEqual([])
    // The async function turns an error thrown by the call itself into a rejection, so the check
    // holds whether the call throws or returns a promise that fails.
    await expect(async () => home.invoke('sync:run')).rejects.toThrow()
    await home.invoke('storage:unlock', { password: 'длинный пароль' })
    await exchange(home, other)
    expect(textOf(other, page)).toBe('<p>за паролем</p>')
  })

  it('L4: a page that was locked elsewhere says what it needs where there is no password', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    const id = newPage(home, '<p>тайна</p>')
    await exchange(home, other)
    // Its earlier text is known there alone.
    const earlier = `<p>первая ${'тайна '.repeat(50)}</p>`
    for (const body of [earlier, '<p>вторая тайна</p>', '<p>третья тайна</p>']) {
      other.invoke('items:update', {
        id,
        body,
        checklist: [{ id: 'a', text: 'тайна', done: false }],
      })
      other.clock.pass(15 * 60_000)
    }
    await exchange(other, home)
    const found = () => tablesWith(other, 'тайна')
    // Shows first that the text is found in at least these three tables. Without that, the empty
    // list after the lock would prove nothing.
    expect(found()).toEqual(expect.arrayContaining(['item_bodies', 'items', 'version_texts']))

    await home.invoke('storage:protect', { password: 'первый пароль', trustDevice: false })
    home.invoke('items:lock', { id })
    await exchange(home, other)
    expect(textOf(home, id)).toBeNull()
    // Home locked the page with its own password, and the other program has none. Its text must
    // nevertheless leave all of the tables searched here, the earlier versions included.
    expect(textOf(other, id)).toBeNull()
    expect(found()).toEqual([])
    const unlock = (password: string) =>
      other.invoke('items:unlock', { id, password, permanent: false })
    // Three answers in a row: without a password of its own the store asks for one first, its own
    // password doesn't open a page that was locked elsewhere, and the password of the device that
    // locked it does.
    await expect(unlock('первый пароль')).rejects.toThrow('Сначала защитите хранилище')
    await other.invoke('storage:protect', { password: 'второй пароль', trustDevice: false })
    await expect(unlock('второй пароль')).rejects.toThrow('на другом устройстве')
    expect(await unlock('первый пароль')).toMatchObject({ body: '<p>третья тайна</p>' })
    // This text was written on this device and not at home, so it must have been sealed along with
    // the page, not dropped when the lock arrived.
    expect(textsOfVersions(other, id)).toContain(earlier)
  })

  it('L4: a device without a password keeps a page that was locked elsewhere in no backup either', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    // The marker takes 15 bytes in UTF-8, so this makes about 30,000 bytes, which spread over
    // several pages of a database. Its Latin beginning is what the files are searched for.
    const secret = 'Qz7-тайна '.repeat(2000)
    const id = newPage(home, `<p>${secret}</p>`)
    // Is never locked. It shows that the backups lose just the locked page and aren't emptied or
    // thrown away.
    const kept = newPage(home, '<p>Список</p>', 'Список')
    await exchange(home, other)
    // In a folder that the user chose once, too.
    picked = mkdtempSync(join(tmpdir(), 'zelkora-earlier-'))
    // Reads `picked` only when it runs, after the test. In this test the variable must therefore
    // keep this path until the end.
    ends.push(() => rmSync(picked, { recursive: true }))
    const choice = await other.invoke('backup:pick-dir')
    await other.invoke('backup:set-dir', { token: choice!.token })
    const earlier = await other.invoke('backup:run-now')
    // Goes back to the usual place, so there is one backup in each of the two places, both made
    // while the page could still be read.
    await other.invoke('backup:set-dir', { token: null })
    const { filePath } = await other.invoke('backup:run-now')
    // A store that was set aside, with its last change in the log: so a power cut leaves it.
    const former = join(other.home.root, 'zelkora.db.former-2026-12-20-100000')
    other.store.copyTo(former)
    const last = new Database(former)
    last.pragma('journal_mode = WAL')
    last.exec("UPDATE items SET title = 'только здесь' WHERE title = 'Список'")
    // Closing the last connection folds the log into the database and removes it. Both files are
    // therefore copied while it is open and put back after it has closed, which leaves the change
    // in the log again.
    for (const end of ['', '-wal']) copyFileSync(former + end, join(folder, `former${end}`))
    last.close()
    for (const end of ['', '-wal']) copyFileSync(join(folder, `former${end}`), former + end)
    const work = join(folder, 'unpacked')
    // Gives the ids of the pages in a backup's store, in spite of its name. `work` is made anew
    // for each call, so afterwards it holds the store of the backup that was read last.
    const titlesInBackup = async (path = filePath) => {
      rmSync(work, { recursive: true, force: true })
      mkdirSync(work)
      const backup = await openBackup(path)
      if (backup) await unpackFiles(backup, work, ['zelkora.db'])
      backup?.archive.close()
      const store = openStore(join(work, 'zelkora.db'))
      const items = store.all<{ id: string }>('SELECT id FROM items').map(item => item.id)
      store.close()
      return items
    }
    expect(await titlesInBackup()).toContain(id)

    await home.invoke('storage:protect', { password: 'первый пароль', trustDevice: false })
    home.invoke('items:lock', { id })
    await exchange(home, other)
    for (const path of [earlier.filePath, filePath]) {
      // Backups from before the lock are changed after it, some time later, hence the poll. The
      // unlocked page must still be in them.
      await expect.poll(() => titlesInBackup(path)).not.toContain(id)
      expect(await titlesInBackup(path)).toContain(kept)
    }
    const setAside = openStore(former)
    // This title was only in the log of the store that was set aside. Removing the locked page
    // from there must not cost the changes that the log still held.
    expect(setAside.all('SELECT title FROM items')).toContainEqual({ title: 'только здесь' })
    setAside.close()
    await expect.poll(() => filesWith(other, 'Qz7-')).toEqual([])
    // The bytes in an archive may be compressed and then escape the search above, so the unpacked
    // store is searched too. `work` holds the backup at `filePath`, which the loop read last.
    expect(readFileSync(join(work, 'zelkora.db')).includes('Qz7-')).toBe(false)

    // Brought back, it has deleted nothing, and gets the page from the others as these have it.
    await other.backend.close()
    // Only after the backend has closed, since this exchanges the files that it had open.
    await bringBack(other.home, filePath)
    const again = start(other.home.root)
    expect(again.invoke('items:get', { id })).toBeNull()
    await exchange(again, home)
    // The restored store doesn't know the page. That must not be taken for a deletion: the page
    // comes back locked, and at home it has no mark of having been deleted.
    expect(again.store.all('SELECT locked FROM items WHERE id = ?', id)).toEqual([{ locked: 1 }])
    expect(home.store.all('SELECT deleted_at FROM items WHERE id = ?', id)).toEqual([
      { deleted_at: null },
    ])
  })

  it('L4: what a device without a password learns of a locked page after that stays in no file either', async () => {
    const [home, other, late] = (await startFleet(3)) as [TestBackend, TestBackend, TestBackend]
    const id = newPage(home, '<p></p>')
    await exchange(home, other, late)
    const write = (program: TestBackend, word: string, times: number) =>
      program.invoke('items:update', { id, body: `<p>${word.repeat(times)}</p>` })
    // What was written over lies between other texts by then.
    for (let times = 2000; times > 0; times -= 90) {
      // 23 texts, from 2000 repeats down to 20 in steps of 90, each followed by a page with other
      // words.
      write(other, 'Qz7-тайна ', times)
      newPage(other, `<p>${'другое '.repeat(times)}</p>`)
    }
    await exchange(other, home, late)
    const switchSync = (program: TestBackend, enabled: boolean) =>
      program.invoke('sync:configure', { ...overFolder(), enabled })
    // Doesn't hear of the lock.
    await switchSync(late, false)
    // Written while its sync is off, with a marker of its own, so this text can be told from the
    // earlier one when the files are searched.
    write(late, 'Qz8-тайна ', 2000)
    await home.invoke('storage:protect', { password: 'первый пароль', trustDevice: false })
    home.invoke('items:lock', { id })
    await exchange(home, other)
    await expect.poll(() => filesWith(other, 'Qz7-')).toEqual([])

    // Nobody seals it meanwhile.
    await switchSync(home, false)
    await switchSync(late, true)
    await exchange(late, other)
    // The late text must be found at first, since home, which has the password, is away. Without
    // this check the empty list at the end could just mean that the text had never arrived.
    expect(filesWith(other, 'Qz8-')).not.toEqual([])
    await switchSync(home, true)
    await exchange(home, other)
    await expect.poll(() => filesWith(other, 'Qz8-')).toEqual([])
  })

  it('L4: what a device without a password had of a locked page is there again without the lock', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    const id = newPage(home, '<p>тайна</p>')
    await exchange(home, other)
    const earlier = `<p>первая ${'тайна '.repeat(50)}</p>`
    for (const body of [earlier, '<p>вторая тайна</p>']) {
      other.invoke('items:update', { id, body })
    }
    await exchange(other, home)
    const password = 'первый пароль'
    await home.invoke('storage:protect', { password, trustDevice: false })
    const unlock = () => home.invoke('items:unlock', { id, password, permanent: true })
    // In the first round the other program is run after both the lock and the unlock. In the
    // second the page is unlocked and locked again before its next run, so it may never see the
    // state in between. Both must end with the text and its earlier version readable.
    for (const isMissed of [false, true]) {
      home.invoke('items:lock', { id })
      await exchange(home, other)
      expect(tablesWith(other, 'тайна')).toEqual([])
      if (isMissed) {
        await unlock()
        await exchange(home)
        home.invoke('items:lock', { id })
        await exchange(home, other)
      }
      await unlock()
      await exchange(home, other)
      expect(textOf(other, id)).toBe('<p>вторая тайна</p>')
      expect(textsOfVersions(other, id)).toContain(earlier)
    }
  })

  it('K2, K3: a revoked device reads nothing new until it is returned', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    const { node } = other.invoke('sync:status')
    // A device can't revoke itself, so home has to do it.
    await expect(other.invoke('sync:revoke-device', { node })).rejects.toThrow('на нём самом')
    await home.invoke('sync:revoke-device', { node })
    const page = newPage(home, '<p>не для всех</p>')
    await exchange(home)
    expect((await other.invoke('sync:run')).lastError).toContain('Это устройство отозвано')
    expect(textOf(other, page)).toBeNull()
    // The device stays in the list with a mark, which lets the user return it later.
    expect(home.invoke('sync:roster-devices')).toContainEqual({ node, revoked: true })
    // Nor does it come in by the key that lies in the storage for new ones.
    await other.invoke('sync:join-open', overFolder())
    expect((await other.invoke('sync:run')).lastError).toContain('Это устройство отозвано')
    expect(textOf(other, page)).toBeNull()

    // The page was written while the device was revoked. Once it has been returned, it must be
    // able to read that one too, not just what is written from then on.
    await home.invoke('sync:unrevoke-device', { node })
    await exchange(home, other)
    expect(textOf(other, page)).toBe('<p>не для всех</p>')
  })

  it('a file entry leads nowhere but to attachments, whatever another device calls it', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    const page = newPage(other, '<p></p>')
    const bytes = Buffer.from('[Desktop Entry]')
    const file = { itemId: page, name: 'a.txt', mime: 'text/plain', bytes }
    const { hash, id } = await other.invoke('files:attach', file)
    // Goes straight into the table, since 'files:attach' gives ids and hashes of its own. One row
    // has a path for its id and a hash that exists, the other has a path for its hash.
    const entry = `INSERT INTO files (id, item_id, kind, name, mime, size, hash)
      VALUES (?, ?, 'copy', 'b.txt', 'text/plain', 1, ?)`
    other.store.write(() => {
      other.store.run(entry, '../outside', page, hash)
      other.store.run(entry, 'a_reads', page, '../secret')
    })
    // Lies where '../secret' leads from a folder right below the root. If the hash were used as a
    // path, opening the entry would reach this file.
    writeFileSync(join(home.home.root, 'secret'), 'Только здесь')

    const open = async (fileId: string) => home.invoke('files:open', { fileId })
    // Waits until the ordinary file can be opened at home. Otherwise the checks below might hold
    // just because nothing had arrived yet.
    await expect.poll(() => exchange(other, home).then(() => open(id))).toEqual({})
    // May fail or not. All that counts is that no file appears outside, so the error is ignored.
    await open('../outside').catch(() => {})
    expect(existsSync(join(home.home.root, 'outside'))).toBe(false)
    await expect(open('a_reads')).rejects.toThrow('ещё не дошёл')
  })

  it('N1: a backup made here goes on exchanging, however often it is brought back', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    const { filePath } = await other.invoke('backup:run-now')
    let present = other
    // The same backup comes back twice. The second time, the storage already holds what the
    // program wrote after the first restore, and the backup knows nothing of that.
    for (const text of ['раз', 'два']) {
      // What the backup doesn't know yet.
      newPage(present, `<p>${text}</p>`)
      await exchange(present, home)
      await present.backend.close()
      await bringBack(present.home, filePath)
      // The new program has a clock of its own, so it takes over the time of the one before. It
      // thus doesn't write with an earlier date than what it has already sent.
      const { now } = present.clock
      present = start(present.home.root)
      present.clock.now = now
      const page = newPage(present, `<p>после ${text}</p>`)
      // Passed twice, so the restored program runs both before and after home in each round: it
      // can catch up, send its page and look once more.
      await exchange(present, home, present)
      expect(textOf(home, page)).toBe(`<p>после ${text}</p>`)
    }
    // The pages that were written after the backup have come back from the fleet, so both lists
    // are equally long.
    expect(present.invoke('items:list')).toHaveLength(home.invoke('items:list').length)
    // Nobody is what the computer was before.
    for (const each of [home, present]) {
      expect(each.invoke('sync:roster-devices')).toHaveLength(2)
    }
  })

  it("N4: a new computer that begins with a backup joins again, and its old texts come in nobody's way", async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    const id = newPage(home, '<p>первое</p>')
    const locked = newPage(home, '<p>тайна</p>')
    await home.invoke('storage:protect', { password: 'первый пароль', trustDevice: false })
    home.invoke('items:lock', { id: locked })
    await exchange(home, other)
    const { filePath } = await other.invoke('backup:run-now')
    await other.backend.close()
    // Changed after the backup was made. The new computer will bring along the former text, and
    // this one has to win without a conflict being reported.
    home.invoke('items:update', { id, body: '<p>второе</p>' })
    await exchange(home)

    // Started only to get a place for a store, and closed before the backup is put there. It is
    // named `place`, as `home` is the other device here.
    const { home: place, backend } = start()
    await backend.close()
    await bringBack(place, filePath)
    const next = start(place.root)
    await next.invoke('storage:protect', { password: 'второй пароль', trustDevice: false })
    // Whoever has lost all other devices needs them too.
    const unlocked = { id: locked, password: 'первый пароль', permanent: false }
    // The new computer has a password of its own, but the page was locked with the first one and
    // opens with that, even before the computer has joined the fleet again.
    expect(await next.invoke('items:unlock', unlocked)).toMatchObject({ body: '<p>тайна</p>' })
    await next.invoke('storage:confirm-owner', { password: 'второй пароль' })
    expect(await next.invoke('sync:join-open', overFolder())).toMatchObject({ enabled: true })
    await exchange(next, home)
    for (const each of [home, next]) {
      expect(textOf(each, id)).toBe('<p>второе</p>')
      expect(each.invoke('sync:conflicts-list')).toEqual([])
    }
  })

  it.each(['in the program', 'by --restore'])(
    "N4: somebody else's backup makes nobody a device whose secret he knows: %s",
    async way => {
      const [, stranger] = (await startFleet(2)) as [TestBackend, TestBackend]
      // A value known to the test, written below into the tables for a founding and for a join
      // under way. The backup carries it along, and no restored store may take it up.
      const secret = Buffer.alloc(32, 7)
      stranger.store.run("INSERT INTO sync_founding VALUES (1, ?, '{}', '')", secret)
      stranger.store.run("INSERT INTO sync_joining VALUES (1, 'r', 'f', ?, '', 0, NULL, 1)", secret)
      newPage(stranger, '<p>Шаблон</p>', 'Шаблон')
      const { filePath } = await stranger.invoke('backup:run-now')
      // The key that the stranger's program really uses. Whoever made the backup knows this one as
      // well, so it is checked along with the planted value.
      const { signing_key: known } = stranger.store.get<{ signing_key: Buffer }>(
        'SELECT signing_key FROM sync_self',
      ) ?? { signing_key: secret }

      picked = filePath
      let victim = start()
      // Restoring works in the running program, by its dialog, or with the backend closed, when
      // the files are put in place from outside. Both must drop the stranger's membership.
      if (way === 'in the program') {
        await victim.invoke('backup:pick-restore')
        await victim.invoke('backup:restore-image', { zipPath: filePath })
      } else {
        await victim.backend.close()
        await bringBack(victim.home, filePath)
        victim = start(victim.home.root)
      }
      // The pages do come along. What doesn't is the place in the fleet, and the join that the
      // backup seemed to have under way can't be finished.
      expect(victim.invoke('items:list').map(({ title }) => title)).toContain('Шаблон')
      expect(victim.invoke('sync:status')).toMatchObject({ configured: false })
      expect(await victim.invoke('sync:enroll-apply')).toEqual({ applied: false })
      // A storage of its own, as `folder` already holds the stranger's fleet.
      const own = mkdtempSync(join(tmpdir(), 'zelkora-own-'))
      ends.push(() => rmSync(own, { recursive: true }))
      await found(victim, { backendType: 'folder', folderPath: own })
      const secrets = victim.store.all<{ signing_key: Buffer }>('SELECT signing_key FROM sync_self')
      for (const each of [secret, known]) expect(secrets).not.toContainEqual({ signing_key: each })
      const fleetOf = ({ store }: TestBackend) => store.all('SELECT fleet FROM sync_fleet')
      // Founding must have made a new fleet, not gone on with the one that was in the backup.
      expect(fleetOf(victim)).not.toEqual(fleetOf(stranger))
    },
  )

  it.each([
    ['own', 'image'],
    ['others', 'image'],
    ['own', 'archive'],
  ] as const)(
    'D8: after a restore the user says whose state counts, and nothing is lost: %s, %s',
    async (of, kind) => {
      const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
      // Each page meets another fate after the backup: home spoils the first, the other device
      // purges the second, `written` is continued there, and `since` is new.
      const [spoiled, deleted] = [newPage(home, '<p>верно</p>'), newPage(home, '<p>нужно</p>')]
      const written = newPage(other, '<p>раз</p>')
      await exchange(home, other)
      const isImage = kind === 'image'
      const { filePath } = isImage
        ? await home.invoke('backup:run-now')
        : await home.invoke('export:all', {})
      home.invoke('items:update', { id: spoiled, body: '<p>испорчено</p>' })
      other.invoke('items:update', { id: written, body: '<p>раз, два</p>' })
      other.invoke('items:delete', { id: deleted })
      other.invoke('items:trash-purge', { id: deleted })
      const since = newPage(other, '<p>после копии</p>')
      await exchange(home, other)

      picked = filePath
      // Sync goes off before the restore and on again after it, so that the restored state isn't
      // exchanged halfway.
      await home.invoke('sync:configure', { ...overFolder(), enabled: false })
      await home.invoke('backup:pick-restore')
      if (isImage) {
        await home.invoke('backup:restore-image', { zipPath: filePath })
        await home.invoke('sync:configure', { ...overFolder(), enabled: true })
      } else {
        // After an image sync is simply switched on again; after an archive the program joins
        // anew, by the key in the storage.
        await home.invoke('backup:restore', { zipPath: filePath, mode: 'replace' })
        await home.invoke('sync:join-open', overFolder())
      }
      // Until the user has answered, the run only says what it needs, and home keeps the text from
      // the backup.
      expect(await home.invoke('sync:run')).toMatchObject({ remedy: 'say what counts' })
      expect(textOf(home, spoiled)).toBe('<p>верно</p>')
      await home.invoke('sync:count-state', { of })
      await exchange(home, other)

      const isOwn = of === 'own'
      for (const each of [home, other]) {
        // With 'own' the backup's state of these two pages goes to both devices; with 'others'
        // home takes what the fleet had. The page written after the backup stays in either case.
        expect(textOf(each, spoiled)).toBe(isOwn ? '<p>верно</p>' : '<p>испорчено</p>')
        expect(textOf(each, written)).toBe(isOwn ? '<p>раз</p>' : '<p>раз, два</p>')
        expect(textOf(each, since)).toBe('<p>после копии</p>')
        const found = each.invoke('items:trash-list').map(({ id }) => id)
        // With 'own' the purged page lives again on both. With 'others' it lies in the trash of
        // both, so the user can still get it back.
        expect(found.includes(deleted)).toBe(!isOwn)
        if (isOwn) expect(textOf(each, deleted)).toBe('<p>нужно</p>')
        expect(each.invoke('sync:conflicts-list')).toEqual([])
      }
      const kept = home
        .invoke('versions:list', { itemId: spoiled })
        .map(({ id }) => home.invoke('versions:get', { id }).body)
      // The text that didn't count is still among the versions at home: the spoiled one after
      // 'own', the one from the backup after 'others'.
      expect(kept).toContain(isOwn ? '<p>испорчено</p>' : '<p>верно</p>')
    },
  )

  it('D8: what a backup changes stands everywhere, lists too, and what it leaves as it was gives way to nobody', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    const project = home.invoke('projects:list')[0]!.id
    // Makes a checklist out of a short text. 'a+ b c' gives the entries a, b and c, of which only
    // a is done. Only the first letter of a word is kept.
    const entries = (text: string) =>
      text.split(' ').map(word => ({ id: word[0]!, text: word[0]!, done: word.endsWith('+') }))
    const labels = (...names: string[]) => names.map(name => ({ name, color: '#111111' }))
    const idOf = ({ id }: { id: string }) => id
    const columns = (...ids: string[]) => ids.map(id => ({ id, label: id, color: '#111111' }))
    const listed = newPage(home, '<p>список</p>', 'Список')
    const quiet = newPage(home, '<p>раз</p>', 'Тихая')
    const spoiled = newPage(home, '<p>верно</p>', 'Испорченная')
    home.invoke('items:update', {
      ...{ id: listed, checklist: entries('a+ b c'), labels: labels('дом', 'дача') },
    })
    home.invoke('projects:update', { id: project, label_palette: labels('дом', 'дача') })
    await exchange(home, other)
    // Reduces the lists to ids and names in their order, so that two states can be compared as a
    // whole. The settings go through the same normalizers for both programs, since a store may
    // have saved none yet.
    const shown = ({ invoke }: TestBackend) => {
      const { checklist, labels } = invoke('items:get', { id: listed })!
      const { kanbanBySpace, priorities } = invoke('settings:get')
      return {
        checklist: checklist?.map(({ done, id }) => `${id}${done ? '+' : ''}`).join(' '),
        labels: labels?.map(({ name }) => name),
        palette: invoke('projects:list')
          .find(({ id }) => id === project)
          ?.label_palette?.map(({ name }) => name),
        columns: normalizeKanbanSettings(kanbanBySpace?.[DEFAULT_SPACE_ID]).columns.map(idOf),
        levels: normalizePrioritySettings(priorities).levels.map(idOf),
      }
    }
    const before = shown(home)
    const { filePath } = await home.invoke('backup:run-now')

    // Both devices make the same changes, the other one first, with an exchange after each. What
    // the restored state has to replace was thus written by both, not by home alone.
    for (const { invoke } of [other, home]) {
      invoke('items:update', { id: listed, checklist: entries('c d a'), labels: labels('работа') })
      invoke('projects:update', { id: project, label_palette: labels('работа') })
      const priorities = { levels: columns('срочно') }
      const kanbanBySpace = { [DEFAULT_SPACE_ID]: { columns: columns('done', 'новая') } }
      invoke('settings:save', { kanbanBySpace, priorities })
      invoke('items:update', { id: spoiled, body: '<p>испорчено</p>' })
      await exchange(home, other)
    }
    // Nobody here has seen it yet.
    other.invoke('items:update', { id: quiet, body: '<p>два</p>', checklist: entries('x') })
    other.invoke('items:update', { id: spoiled, body: '<p>дописано</p>' })
    const told = vi.fn()
    for (const { backend } of [home, other]) {
      backend.onEvent((name, payload) => name === 'sync:conflicts' && told(payload))
    }

    home.clock.pass(60_000)
    // Restored twice before the question is answered. The one answer below must still bring the
    // first state back everywhere.
    for (const _ of ['once', 'and once more']) {
      picked = filePath
      await home.invoke('sync:configure', { ...overFolder(), enabled: false })
      await home.invoke('backup:pick-restore')
      await home.invoke('backup:restore-image', { zipPath: filePath })
      await home.invoke('sync:configure', { ...overFolder(), enabled: true })
    }
    await home.invoke('sync:count-state', { of: 'own' })
    await exchange(home, other)
    for (const each of [home, other]) {
      expect(shown(each)).toEqual(before)
      // This page was the same in the backup as at home before the restore, so the backup changed
      // nothing about it. The text and the entry that the other device added must therefore stay.
      expect(textOf(each, quiet)).toBe('<p>два</p>')
      expect(each.invoke('items:get', { id: quiet })?.checklist).toHaveLength(1)
      expect(textOf(each, spoiled)).toBe('<p>верно</p>')
      // Not the one that the computer was before.
      expect(each.invoke('sync:roster-devices')).toHaveLength(2)
    }
    // Told of is only the page where the restored text replaced somebody's work. The calls of both
    // programs are searched for the other title, which may occur in none of them.
    const conflict = expect.objectContaining({ title: 'Испорченная', isRestored: true })
    expect(told).toHaveBeenCalledWith({ conflicts: [conflict] })
    expect(JSON.stringify(told.mock.calls)).not.toContain('Тихая')
    for (const { clock } of [home, other]) clock.pass(15 * DAY_MS)
    await exchange(home, other)
    // Home was restored twice. If its former selves still counted as devices, they would have been
    // silent for fifteen days by now and would be listed here.
    expect(home.invoke('sync:status').silentPeers).toEqual([])
  })

  it('D8: whoever takes another backup after the first is asked too, but not on the way back', async () => {
    const home = start()
    await found(home, overFolder())
    const page = newPage(home, '<p>раз</p>')
    const backups: string[] = []
    // Leaves four backups: the one at 0 has the first text, those at 1 and 2 have the second and
    // third, and the one added after the loop, at 3, has the last.
    for (const text of ['два', 'три', 'четыре']) {
      await home.invoke('sync:run')
      backups.push((await home.invoke('backup:run-now')).filePath)
      home.clock.pass(60_000)
      home.invoke('items:update', { id: page, body: `<p>${text}</p>` })
    }
    await home.invoke('sync:run')
    backups.push((await home.invoke('backup:run-now')).filePath)

    const remedies: unknown[] = []
    // The first two are older than what the storage knows, so each brings up the question, even
    // right after another restore. The last one is the state that home had reached, and nothing is
    // asked.
    for (const at of [0, 1, 3]) {
      picked = backups[at] ?? ''
      await home.invoke('sync:configure', { ...overFolder(), enabled: false })
      await home.invoke('backup:pick-restore')
      await home.invoke('backup:restore-image', { zipPath: picked })
      await home.invoke('sync:configure', { ...overFolder(), enabled: true })
      remedies.push((await home.invoke('sync:status')).remedy)
    }
    expect(remedies).toEqual(['say what counts', 'say what counts', undefined])
  })

  it('D8: columns and levels that nobody had changed stand again, where only its password opens the backup', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    newPage(home, '<p>раз</p>')
    const password = 'длинный пароль'
    await home.invoke('storage:protect', { password, trustDevice: false })
    const shown = ({ invoke }: TestBackend) => {
      const { kanbanBySpace, priorities } = invoke('settings:get')
      const { columns } = normalizeKanbanSettings(kanbanBySpace?.[DEFAULT_SPACE_ID])
      const { levels } = normalizePrioritySettings(priorities)
      return [columns, levels].map(list => list.map(({ id, label }) => `${id} ${label}`))
    }
    // Nothing in this test has saved columns or levels so far. The backup thus has the state from
    // before any change, and that must win over the settings saved below.
    const before = shown(home)
    const { filePath } = await home.invoke('backup:run-now')
    const columns = [{ id: 'done', label: 'Готово', color: '#111111' }]
    const levels = [{ id: 'high', label: 'Срочно', color: '#111111' }]
    const kanbanBySpace = { [DEFAULT_SPACE_ID]: { columns } }
    home.invoke('settings:save', { kanbanBySpace, priorities: { levels } })
    await exchange(home, other)
    // Makes sure that the new lists have reached the other device, so that there is something to
    // take back there as well.
    expect(shown(other)).toEqual([['done Готово'], ['high Срочно']])

    picked = filePath
    await home.invoke('sync:configure', { ...overFolder(), enabled: false })
    await home.invoke('backup:pick-restore')
    await home.invoke('backup:restore-image', { zipPath: filePath })
    // The restored store comes from one with a password and is locked, so it has to be opened
    // before sync can go on.
    await home.invoke('storage:unlock', { password })
    await home.invoke('sync:configure', { ...overFolder(), enabled: true })
    await home.invoke('sync:count-state', { of: 'own' })
    await exchange(home, other)
    for (const each of [home, other]) expect(shown(each)).toEqual(before)
  })

  it('D8: a backup from before sync is asked about too, where only its password opens it', async () => {
    const home = start()
    const password = 'длинный пароль'
    await home.invoke('storage:protect', { password, trustDevice: false })
    newPage(home, '<p>верно</p>')
    // Made before the fleet is founded, so this backup knows nothing of sync.
    picked = (await home.invoke('backup:run-now')).filePath
    await home.invoke('storage:confirm-owner', { password })
    await found(home, overFolder(), true)
    await home.invoke('sync:configure', { ...overFolder(), enabled: false })
    await home.invoke('backup:pick-restore')
    await home.invoke('backup:restore-image', { zipPath: picked })
    await home.invoke('storage:unlock', { password })
    await home.invoke('storage:confirm-owner', { password })
    // The restored store isn't a member of a fleet, so switching sync on wouldn't be enough. It
    // joins by the key that `found` left in the storage, and must then be asked all the same.
    await home.invoke('sync:join-open', overFolder())
    expect(home.invoke('sync:status').remedy).toBe('say what counts')
  })

  it('F4: only its own files go from a log, wherever somebody has led that', async () => {
    const [home] = (await startFleet(1)) as [TestBackend]
    const log = join(folder, 'logs', home.invoke('sync:status').node)
    const documents = join(home.home.root, 'documents')
    // Moves the log away and leaves a link in its place. When the program tidies its log, it now
    // works in a folder that holds somebody's documents as well.
    renameSync(log, documents)
    symlinkSync(documents, log)
    // The first two names are unlike those in a log. The third, one letter sixteen times, is a
    // name that the program takes for one of its own.
    for (const name of ['договор.pdf', 'notes', 'a'.repeat(16)]) {
      writeFileSync(join(documents, name), 'Не для обмена')
    }
    // Ten days with an exchange on each, so that tidying up has its turn.
    for (let day = 0; day < 10; day++) {
      home.clock.pass(DAY_MS)
      await exchange(home)
    }
    expect(readdirSync(documents)).toEqual(expect.arrayContaining(['договор.pdf', 'notes']))
    // Shows that files were really removed from this folder. Without it, the check above would
    // hold even if the program had never tidied up there.
    expect(readdirSync(documents)).not.toContain('a'.repeat(16))
  })

  it('takes along what was written right before the program ends', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    const page = newPage(home, '<p>последнее слово</p>')
    // No run is asked for after the page was written, so the end of the program itself has to see
    // to the upload.
    await home.backend.close()
    await exchange(other)
    expect(textOf(other, page)).toBe('<p>последнее слово</p>')
  })

  it('D1: what is deleted for good on one device goes on the other', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    const page = newPage(home, '<p>лишнее</p>')
    await exchange(home, other)
    // Deleting and purging travel one after the other: the page first appears in home's trash and
    // then vanishes from there too.
    other.invoke('items:delete', { id: page })
    await exchange(other, home)
    expect(home.invoke('items:list')).toEqual([])
    expect(home.invoke('items:trash-list')).toHaveLength(1)
    other.invoke('items:trash-purge', { id: page })
    await exchange(other, home)
    expect(home.invoke('items:trash-list')).toEqual([])
  })

  it('P4, S3: an emptied or exchanged folder deletes nothing, and can be filled or set up again', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    const page = newPage(home, '<p>цело</p>')
    await exchange(home, other)
    // Removes what lies in the folder but not the folder itself, so its path still exists and only
    // the data is missing.
    const empty = () => {
      for (const name of readdirSync(folder)) rmSync(join(folder, name), { recursive: true })
    }

    empty()
    expect((await home.invoke('sync:run')).lastError).toContain('нет данных Zelkora')
    // The program reports the missing data but writes nothing into the empty folder on its own.
    expect(readdirSync(folder)).toEqual([])
    await home.invoke('sync:configure', { ...overFolder(), enabled: false })
    await found(home, overFolder(), true)
    // There is a fleet in the folder again, but nothing that this device had written. It says so,
    // and comes in anew by the key there without losing its pages.
    expect((await other.invoke('sync:run')).lastError).toContain('пропало то, что записало это')
    expect(await other.invoke('sync:join-open', overFolder())).toMatchObject({ enabled: true })
    other.invoke('items:update', { id: page, body: '<p>цело и здесь</p>' })
    await exchange(other, home)
    expect(textOf(home, page)).toBe('<p>цело и здесь</p>')

    // A file that was cut off in the middle. It gives an error and not an empty fleet, and home
    // can set up the storage again over it.
    writeFileSync(join(folder, 'zelkora.json'), '{"vers')
    expect((await home.invoke('sync:run')).lastError).not.toBeNull()
    await home.invoke('sync:configure', { ...overFolder(), enabled: false })
    await found(home, overFolder(), true)
    // Only that one file was broken this time, so the other device goes on without joining again.
    await exchange(other, home)

    empty()
    // Each device has to upload its own part. After home has done so, the other one is still told
    // to, since what it had written is missing too.
    for (const program of [home, other]) {
      expect(await program.invoke('sync:run')).toMatchObject({ remedy: 'upload again' })
      await program.invoke('sync:upload-again')
      await exchange(program)
    }
    // The key for new devices is back in the storage as well, though nobody switched it on again.
    expect(await other.invoke('sync:backup-state')).toMatchObject({ cloudKey: true })
    other.invoke('items:update', { id: page, body: '<p>и снова</p>' })
    await exchange(other, home)
    expect(textOf(home, page)).toBe('<p>и снова</p>')

    // This one can be read, but it names another fleet. The program refuses to exchange with it,
    // and the page at home stays as it was.
    writeFileSync(join(folder, 'zelkora.json'), '{"version":1,"fleet":"another"}')
    expect((await home.invoke('sync:run')).lastError).toContain('данные другой синхронизации')
    expect(textOf(home, page)).toBe('<p>и снова</p>')
  })

  it('P4: a disk that is missing is waited for, a folder that was deleted is filled again', async () => {
    const disk = join(folder, 'disk')
    const home = start()
    await found(home, { backendType: 'folder', folderPath: join(disk, 'Zelkora') })
    // The folder above the storage is gone, too, which counts as a disk that isn't connected. The
    // user is asked for the disk, and no remedy is offered.
    renameSync(disk, join(folder, 'elsewhere'))
    const { lastError, remedy } = await home.invoke('sync:run')
    expect([lastError, remedy]).toEqual([expect.stringContaining('Подключите её диск'), undefined])
    renameSync(join(folder, 'elsewhere'), disk)
    await exchange(home)
    // Now the folder above is there and only the storage in it is missing. That counts as deleted,
    // so uploading again is offered.
    rmSync(join(disk, 'Zelkora'), { recursive: true })
    expect(await home.invoke('sync:run')).toMatchObject({ remedy: 'upload again' })
    await home.invoke('sync:upload-again')
    await exchange(home)

    // No other device could let it in, and no key lies there.
    const folderPath = join(disk, 'Zelkora')
    renameSync(folderPath, join(disk, 'Moved'))
    const moved = { backendType: 'folder', folderPath: join(disk, 'Moved') } as const
    // The renamed folder still holds everything, and home is recognized as a member, though
    // `found` was called without a key for new devices. A new program sees the same folder and is
    // no member.
    expect(await home.invoke('sync:probe-folder', moved)).toMatchObject({
      isMember: true,
      hasOpenKey: false,
    })
    expect(await start().invoke('sync:probe-folder', moved)).toMatchObject({ isMember: false })
    expect(await home.invoke('sync:join-open', moved)).toMatchObject({ enabled: true })
    await exchange(home)
  })

  it('a join that is given up leaves the present fleet as it was', async () => {
    const [home, other] = (await startFleet(2)) as [TestBackend, TestBackend]
    const elsewhere = join(folder, 'elsewhere')
    const stranger = start()
    await found(stranger, { backendType: 'folder', folderPath: elsewhere })
    const before = home.invoke('sync:status')
    // Points the program at another fleet with sync off, the same first step as when a new device
    // asks to be let in by a code.
    await home.invoke('sync:configure', {
      ...{ backendType: 'folder', folderPath: elsewhere, enabled: false },
    })
    await home.invoke('sync:enroll-start')
    expect(readdirSync(join(elsewhere, 'joins'))).toHaveLength(1)
    // Takes the request back out of the other storage, so nobody there is asked about a device
    // that no longer wants to come in.
    await home.invoke('sync:enroll-cancel')
    expect(readdirSync(join(elsewhere, 'joins'))).toEqual([])
    const { folderPath, node, enabled } = home.invoke('sync:status')
    expect({ folderPath, node, enabled }).toMatchObject({ folderPath: before.folderPath, enabled })
    // The former fleet must work at once, with no new join on either side.
    const page = newPage(home, '<p>как раньше</p>')
    await exchange(home, other)
    expect(textOf(other, page)).toBe('<p>как раньше</p>')
  })
})
