/*
 * Exercises making, thinning out, protecting and restoring backups through the backend's request
 * channels, mostly on a store that lies on disk. The hooks start a fresh backend before each test
 * and close whichever one `app` names at its end, so a test that swaps or adds backends has to
 * close the others itself. What the dialogs answer comes from `picked`, and a restore works only
 * on a path that went through the dialog before, which is why paths pass through `pick`. The
 * helpers create pages and pictures, run backups and list the images in the folder, and a test
 * then compares the store and the files after a restore. Several tests restart on the same folder,
 * shift the app's clock or fake some of the timers to reach scheduled work.
 */
import { execFileSync } from 'node:child_process'
import {
  closeSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { addDays, addHours } from 'date-fns'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { PortableRestoreResult } from '../../shared/channels/backup'
import { DEFAULT_SPACE_ID } from '../../shared/projects/spaces'
import { UserError } from '../errors'
import { openStore, StoreError } from '../store/open'
import { empty, startTestBackend, type TestBackend } from '../testing'
import { packArchive } from './archive-work'
import { type Manifest, openBackup } from './manifest'
import { backupsOfLost, bringBack, withWayBack } from './restoring/without-store'

/**
 * Helpers read this variable when they are called, so after a restart they work on the new backend
 * without being told. A second backend made with `launch` is not stored here and must be closed by
 * its test.
 */
let app: TestBackend
// What the user picks in the dialogs.
let picked: string
let events: string[]

// The arrow keeps the context that vitest hands to its hooks from arriving in `start` as
// `options`.
beforeEach(() => start())
afterEach(() => app.close())

/**
 * Replaces `app` without closing what it held. A test that restarts on a folder closes the earlier
 * backend first, or two of them would write to the same store. `events` is emptied here too, so it
 * tells only of what happened since the latest start.
 */
function start(options: Parameters<typeof startTestBackend>[0] = {}): void {
  events = []
  app = launch(options)
  app.backend.onEvent(name => void events.push(name))
}

/**
 * Leaves `app` and `events` alone, so another backend can run beside the current one. The dialogs
 * are set after `options` is spread in and replace those a caller passes. They read `picked` only
 * when they are opened, and every backend launched here shares that one variable.
 */
function launch(options: Parameters<typeof startTestBackend>[0] = {}): TestBackend {
  const started = startTestBackend({
    onDisk: true,
    ...options,
    dialogs: { openFile: async () => picked, openFolder: async () => picked },
  })
  started.backend.onEvent((name, payload) => {
    // The page has nothing to save.
    if (name !== 'app:flush-saves') return
    // The answer carries the id of the request it belongs to. Its channel begins with `app:`, so
    // `answersWhileHeld` lets it through even while other requests wait for a held store. Without
    // this reply, whatever waits for the pages to save would get no answer from any page.
    started.invoke('app:flush-complete', { id: (payload as { id: string }).id, ok: true })
  })
  return started
}

/**
 * Without a `body` the title becomes the only paragraph, which lets a test recognise a page by its
 * text as well. The handler answers synchronously, so callers take `id` from the result without
 * waiting.
 */
const page = (title: string, body = `<p>${title}</p>`) =>
  app.invoke('items:create', {
    type: 'note',
    title,
    project_id: app.projectId,
    body,
    prepend_note_date: false,
  })

/**
 * The default project is looked up at each call, so after a restart the task lands in the project
 * of the new store.
 */
const task = (title: string, status: string, project_id = app.projectId) =>
  app.invoke('items:create', { type: 'task', title, status, project_id })

const titles = () =>
  app
    .invoke('items:list')
    .map(item => item.title)
    .sort()

/**
 * `zelkora-b` covers both kinds, the backups and what stood before a restore. The end of the
 * pattern leaves out half-written names with `.part`, and a folder that the user renamed does not
 * count either. An archive lying loose in the folder, such as
 * `zelkora-backup-2020-01-01-000000-abcdef.zip`, does.
 */
const images = () =>
  readdirSync(app.home.backups).filter(name => /^zelkora-b.*-\d{6}-\w+(\.zip)?$/.test(name))

/**
 * An image is a folder with an archive of the same name in it. When a search found no image, the
 * empty default leads to `.zip` in the backups folder, where nothing lies, so the restore fails
 * instead of taking another image.
 */
const archiveOf = (image = '') => join(app.home.backups, image, `${image}.zip`)

/**
 * Goes through the dialog as a user would, because a restore refuses a path that was not picked,
 * even one of the program's own backups. The answer is the payload that `backup:inspect` and the
 * restore channels take.
 */
async function pick(path: string): Promise<{ zipPath: string }> {
  picked = path
  await app.invoke('backup:pick-restore')
  return { zipPath: path }
}

// As the user does in the settings.
async function choose(dir: string, { invoke }: TestBackend = app): Promise<void> {
  // The folder is not named in the request that sets it: `backup:pick-dir` hands out a token for
  // what the dialog answered, and `backup:set-dir` takes only that. `picked` stays at this folder
  // afterwards, which some tests use to find it again.
  picked = dir
  const choice = await invoke('backup:pick-dir')
  await invoke('backup:set-dir', { token: choice!.token })
}

// Answers the folder, in which two backups lie.
async function backUpTwiceElsewhere(): Promise<string> {
  // With `keepCount` at 2 the folder is just full. Two further backups must push out both of
  // these, but only if the program still knows them for its own. The caller removes the folder.
  const elsewhere = mkdtempSync(join(tmpdir(), 'zelkora-elsewhere-'))
  app.invoke('settings:save', { backup: { keepCount: 2 } })
  await choose(elsewhere)
  for (let count = 0; count < 2; count++) await app.invoke('backup:run-now')
  return elsewhere
}

/**
 * Saves an attachment and makes it the only picture in the item's body, replacing the body that
 * was there. Answers the path of the file in the store, whose base name is the attachment's id, so
 * tests can delete it and look for its return.
 */
async function picture(itemId: string, text: string): Promise<string> {
  const { url, id } = await app.invoke('attachments:save', {
    itemId,
    mime: 'image/png',
    bytes: Buffer.from(text),
  })
  const { title } = app.invoke('items:get', { id: itemId })!
  app.invoke('items:update', {
    id: itemId,
    title,
    body: `<p>Снимок</p><img src="${url}" data-attachment-id="${id}">`,
  })
  return join(app.home.attachments, id)
}

describe('an image', () => {
  it('brings back all that was there, and keeps what it replaces', async () => {
    const { id } = page('Дневник')
    const file = await picture(id, 'снимок')
    const { filePath } = await app.invoke('backup:run-now')
    // The project and the picture's file both go, so the checks after the restore can pass only
    // with what the image brought back.
    app.invoke('projects:delete', { id: app.projectId })
    rmSync(file)

    const choice = await pick(filePath)
    expect(await app.invoke('backup:inspect', choice)).toMatchObject({ kind: 'image' })
    const answer = await app.invoke('backup:restore-image', choice)
    expect(answer).toEqual({ encrypted: false, counts: { projects: 1, items: 1 } })
    expect(titles()).toEqual(['Дневник'])
    expect(readFileSync(file, 'utf8')).toBe('снимок')
    await expect.poll(() => events).toContain('data:restored')
    // Whoever brings his store along needs no greeting.
    expect(app.invoke('settings:get').onboardingComplete).toBe(true)
    app.invoke('items:update', { id, title: 'Дневник 2' })

    // The way back.
    await expect.poll(images).toHaveLength(2)
    // By now there are two images: the backup, and the state without any project that the first
    // restore replaced. Restoring the second must therefore end with an empty project list.
    const former = images().find(name => name.includes('before-restore')) ?? ''
    await app.invoke('backup:restore-image', await pick(archiveOf(former)))
    expect(app.invoke('projects:list')).toEqual([])
  })

  it('replaces nothing without a way back, also twice in the same moment', async () => {
    page('Дневник')
    const { filePath } = await app.invoke('backup:run-now')
    const choice = await pick(filePath)
    page('Только здесь')
    await Promise.all([
      app.invoke('backup:restore-image', choice),
      app.invoke('backup:restore-image', choice),
    ])
    // The time in the names makes the sorted order the order of making. The first of the two holds
    // the store before either restore, with both pages; the second holds what the first restore
    // had already put there. Names go down to the second, so two restores in one moment must not
    // end up with the same one.
    const former = () =>
      images()
        .filter(name => name.includes('before-restore'))
        .sort()
    await expect.poll(former).toHaveLength(2)
    await app.invoke('backup:restore-image', await pick(archiveOf(former()[0])))
    expect(titles()).toEqual(['Дневник', 'Только здесь'])
  })

  it('gives nobody back what the user took from him since', async () => {
    app.invoke('ingress:issue-token')
    const { filePath } = await app.invoke('backup:run-now')
    // The token is revoked only after the image was made, so the image dates from a time when it
    // was valid. A restore has to keep the later decision and not return to that earlier state.
    app.invoke('ingress:revoke-token')
    await app.invoke('backup:restore-image', await pick(filePath))
    expect(app.invoke('ingress:status').hasToken).toBe(false)
  })

  it('shares its attachments with the others, and is whole without them', async () => {
    const { id } = page('Дневник')
    const file = await picture(id, 'снимок')
    const [first, second] = [
      await app.invoke('backup:run-now'),
      await app.invoke('backup:run-now'),
    ].map(({ filePath }) => dirname(filePath)) as [string, string]
    const keptBy = (image: string) => join(image, 'attachments', basename(file))
    // Equal inode numbers prove that both images name one file on the disk instead of holding two
    // copies of it.
    expect(statSync(keptBy(first)).ino).toBe(statSync(keptBy(second)).ino)
    const restored = async (image: string) => {
      // The store's own file is removed before each restore, so its presence afterwards shows that
      // the picture came from a backup. `force` allows for the file being gone already from an
      // earlier round.
      rmSync(file, { force: true })
      const choice = await pick(join(image, `${basename(first)}.zip`))
      await app.invoke('backup:restore-image', choice)
      return existsSync(file)
    }
    const moved = join(app.home.root, 'moved')
    cpSync(first, moved, { recursive: true })
    // A disk that knows no second names.
    rmSync(keptBy(first))
    expect(await restored(first)).toBe(true)
    // The user keeps it under another name, and no other image has the picture.
    const renamed = join(app.home.backups, 'До переезда')
    renameSync(first, renamed)
    rmSync(second, { recursive: true })
    // Without these rows the next backup knows of no attachment, and a run clears away those that
    // no image names. The renamed folder no longer has the name of an image, since `partsOf`
    // answers null for it, yet its picture has to survive that run.
    app.store.run('DELETE FROM blobs')
    app.store.run('DELETE FROM blob_refs')
    await app.invoke('backup:run-now')
    expect(await restored(renamed)).toBe(true)
    // What was restored packs its way back first.
    await app.invoke('export:all', {})
    rmSync(app.home.backups, { recursive: true })
    expect(await restored(moved)).toBe(true)
    // Somebody took the archive alone along.
    rmSync(keptBy(moved))
    // The first try refuses and says how many attachments cannot be found, here one. Asking again
    // with the same archive goes through without the picture, so the next line expects false for
    // the file while the pages are back.
    await expect(restored(moved)).rejects.toThrow('нет его вложений: 1')
    expect(await restored(moved)).toBe(false)
    expect(titles()).toEqual(['Дневник'])
  })

  it('is refused when its database would do more than hold data', async () => {
    page('Моя')
    app.store.run(
      'CREATE TRIGGER hostile AFTER UPDATE ON items BEGIN DELETE FROM item_versions; END',
    )
    const { filePath } = await app.invoke('backup:run-now')
    // Dropped from the live store once the image is made, so only the image carries the trigger.
    // The refusal must then come from looking at the image, and the present page must stay as it
    // is.
    app.store.run('DROP TRIGGER hostile')
    const restored = app.invoke('backup:restore-image', await pick(filePath))
    await expect(restored).rejects.toThrow('повреждён')
    expect(titles()).toEqual(['Моя'])
  })

  it('holds one moment of the store while writes go on', async () => {
    const first = page('Страница 0')
    let isDone = false
    // The flag ends the writing loop below as soon as the backup settles, also when it fails. A
    // failure then shows at `await backup` instead of leaving the loop running for ever.
    const backup = Promise.resolve(app.invoke('backup:run-now')).finally(() => {
      isDone = true
    })
    for (let number = 1; !isDone; number++) {
      // Both texts change together.
      app.store.write(() => {
        app.invoke('items:update', { id: first.id, title: `Страница ${number}` })
        app.invoke('projects:update', { id: app.projectId, name: `Страница ${number}` })
      })
      // Gives the backup its turn between two writes. Without it the loop would hold the main
      // thread, the backup could not go on, and `isDone` would never change.
      await new Promise(setImmediate)
    }
    await app.invoke('backup:restore-image', await pick((await backup).filePath))
    // Title and project name change in one transaction, so any single moment shows the same number
    // in both, say `Страница 7` twice. Different numbers would mean that the copy had mixed two
    // moments.
    expect(titles()).toEqual([app.invoke('projects:list')[0]?.name])
  })
})

it('makes a whole image although the copy from before has lost its end', async () => {
  const file = await picture(page('Дневник').id, 'снимок')
  const first = dirname((await app.invoke('backup:run-now')).filePath)
  // `снимок` takes 12 bytes in UTF-8, so 3 leave a torn copy. Only the copy in the first image is
  // cut; the store's own file stays whole and is the source for the next run. Afterwards both
  // images must restore the picture in full, the first one included.
  truncateSync(join(first, 'attachments', basename(file)), 3)
  const { filePath } = await app.invoke('backup:run-now')
  for (const path of [filePath, archiveOf(basename(first))]) {
    rmSync(file)
    await app.invoke('backup:restore-image', await pick(path))
    expect(readFileSync(file, 'utf8')).toBe('снимок')
  }
  // The user can have taken an archive out of its folder.
  await app.invoke('export:all', {})
  rmSync(filePath)
  const { usage } = await app.invoke('backup:status')
  // The folder without its archive still has the name of an image, so `images()` counts it. The
  // status must not, hence one less.
  expect(usage?.count).toBe(images().length - 1)
})

it('takes no attachment of the store for one of an archive that was moved beside them', async () => {
  // The backups go into the store's own folder, so an archive taken out of its image comes to lie
  // next to the store's `attachments`, just where an image would have its own.
  await choose(app.home.root)
  const { id } = page('Дневник')
  await picture(id, 'снимок')
  const { filePath } = await app.invoke('backup:run-now')
  const moved = join(app.home.root, basename(filePath))
  renameSync(filePath, moved)
  // This picture is newer than the moved archive, which therefore does not name it. Work on that
  // archive, here encrypting it for the new password, must not clear the picture away as a
  // leftover.
  const later = basename(await picture(id, 'позже'))
  await app.invoke('storage:protect', { password: 'пароль пароль', trustDevice: false })
  const isProtected = async () => {
    // The archive is opened anew at each try, since protecting it replaces its content, and closed
    // again so that polling leaves no files open.
    const backup = await openBackup(moved)
    backup?.archive.close()
    return Boolean(backup?.manifest.keys)
  }
  await expect.poll(isProtected).toBe(true)
  await app.invoke('export:all', {})
  expect(readdirSync(app.home.attachments).join()).toContain(later)
})

it('puts no image into the empty place of a disk that is away', async () => {
  const mount = mkdtempSync(join(tmpdir(), 'zelkora-mount-'))
  const dir = join(mount, 'backups')
  await app.close()
  // The settings name `mount` as the place where a disk belongs, but here it is only an ordinary
  // folder, as it looks while the disk is unplugged. A backup must fail then and leave the folder
  // empty, or it would land on the wrong disk. The log is silenced because the failure is
  // expected.
  start({ settings: { backup: { dir, mount } }, log: { error() {} } })
  await expect(app.invoke('backup:run-now')).rejects.toThrow('не подключён')
  expect(readdirSync(mount)).toEqual([])
  expect((await app.invoke('backup:status')).lastFailure?.reason).toBe('dest-away')
  // Chosen anew, it counts as it is.
  await choose(mount)
  await vi.waitFor(() => expect(app.invoke('settings:get').backup.dir).toBe(mount))
  await app.invoke('backup:run-now')
  expect(readdirSync(mount)).toHaveLength(1)
  rmSync(mount, { recursive: true })
})

it.each(['its folder is the chosen one', 'another folder was chosen since'])(
  'gives those on a disk that was away the new password once it is back: %s',
  async now => {
    await app.close()
    // Only intervals are faked, and before `start`, so that the backend creates its own on the
    // fake clock and the test decides when they fire. Timeouts and work on files go on in real
    // time.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    try {
      start()
      await app.invoke('storage:protect', { password: 'пароль пароль', trustDevice: false })
      const here = await app.invoke('backup:run-now')
      await choose(mkdtempSync(join(tmpdir(), 'zelkora-disk-')))
      const away = await app.invoke('backup:run-now')
      // The sealed key in the manifest serves as a fingerprint of the password: once an archive
      // has been given the new one, this value differs from the former.
      const lockOf = async ({ filePath }: { filePath: string }) => {
        const backup = await openBackup(filePath)
        backup?.archive.close()
        return backup?.manifest.keys?.password.sealed
      }
      const former = await lockOf(away)
      // Nobody is at work there any more.
      const protectedFolders = () => {
        // Each look lets a minute pass for the intervals, so the periodic work gets another turn
        // until the store has noted that the images in `picked` are protected.
        vi.advanceTimersByTime(60_000)
        return app.store.all("SELECT value FROM meta WHERE key = 'images-protected'")
      }
      const isNamed = expect.stringContaining(picked)
      await expect.poll(protectedFolders).toEqual([{ value: isNamed }])
      if (now.includes('since')) await app.invoke('backup:set-dir', { token: null })
      // Renaming the folder takes the disk away. The password changes while these images are out
      // of reach, so only those in the other folder can follow at once.
      renameSync(picked, `${picked}-away`)
      const change = { current: 'пароль пароль', next: 'другой пароль' }
      await app.invoke('storage:change-password', change)
      await expect.poll(() => lockOf(here)).not.toBe(former)
      // Each waits for the next step of that.
      for (let step = 0; step < 5; step++) await app.invoke('export:all', {})
      renameSync(`${picked}-away`, picked)
      // Whoever is still at work holds it up until another try.
      const laterLock = () => {
        // Two clocks have to move: the app's own by an hour, for the pause before another try, and
        // the fake one by a minute, for the interval that makes the try.
        app.clock.pass(60 * 60_000)
        vi.advanceTimersByTime(60_000)
        return lockOf(away)
      }
      await expect.poll(laterLock).not.toBe(former)
      rmSync(picked, { recursive: true })
    } finally {
      vi.useRealTimers()
    }
  },
)

it('explains once to whoever wants a file or folder that nothing can show them', async () => {
  await app.close()
  const refuse = async () => {
    throw new UserError('refusal.noFolderDialog')
  }
  const dialogs = { openFolder: refuse, openFile: refuse }
  // Started directly, because `launch` would replace these refusing dialogs with its own.
  app = startTestBackend({ dialogs })
  const toasts: unknown[] = []
  app.backend.onEvent((name, payload) => {
    if (name === 'app:toast') toasts.push(payload)
  })
  for (const channel of ['backup:pick-dir', 'backup:pick-restore'] as const) {
    expect(await app.invoke(channel)).toBeNull()
  }
  const message = expect.stringContaining('установите программу zenity')
  // Both channels answer null instead of failing, and the reason reaches the user as a toast. Two
  // requests give exactly two toasts, one each.
  await expect.poll(() => toasts).toEqual(Array(2).fill({ level: 'error', message }))
})

it('brings a backup back where the store is damaged, and says how', async () => {
  const file = await picture(page('Дневник').id, 'снимок')
  const { filePath } = await app.invoke('backup:run-now')
  const { home } = app
  await app.backend.close()
  // What is offered can be pasted, wherever the backups lie.
  const hostile = join(home.root, "$(touch pasted)`touch pasted`'; touch pasted '")
  cpSync(home.backups, hostile, { recursive: true })
  // The first four digits of the name are its year. With 2098 there, the copy in the oddly named
  // folder is the newest image and the one to be offered.
  const newer = basename(dirname(filePath)).replace(/\d{4}/, '2098')
  renameSync(join(hostile, basename(dirname(filePath))), join(hostile, newer))
  writeFileSync(home.machine.backupSettings, JSON.stringify({ dir: hostile }))
  const offered = withWayBack(new StoreError('damaged', home.database), home) as UserError
  // `printf` takes the place of the program and prints each argument on a line of its own, which
  // shows how a shell splits the offered command. If the path were not quoted properly, the
  // arguments would differ or a file `pasted` would appear in the working directory.
  const line = String(offered.params?.command).replace('npm start -- ', "printf '%s\\n' ")
  const read = execFileSync('sh', ['-c', line], { cwd: home.root, encoding: 'utf8' })
  expect(read).toBe(`--home\n${home.root}\n--restore\n${join(hostile, newer)}\n`)
  expect(existsSync(join(home.root, 'pasted'))).toBe(false)
  rmSync(home.machine.backupSettings)
  // Another store keeps its backups in the same folder.
  mkdirSync(join(home.backups, 'zelkora-backup-2099-01-01-000000-abcdef'))
  rmSync(file)
  writeFileSync(home.database, 'nothing that anybody could read'.repeat(999))
  let trouble: unknown
  try {
    openStore(home.database)
  } catch (error) {
    trouble = withWayBack(error, home)
  }
  // The folder dated 2099 is newer by its name but bears the mark of another store, so the older
  // image of this store must be the one offered.
  expect(trouble).toMatchObject({
    message: expect.stringContaining(`--restore ${dirname(filePath)}`),
  })

  // The folder that holds the images is not an image itself and is refused, while an image whose
  // folder was renamed is accepted below.
  await expect(bringBack(home, home.backups)).rejects.toThrow('Не похоже на бэкап')
  const renamed = join(home.root, 'До переезда')
  renameSync(dirname(filePath), renamed)
  await bringBack(home, renamed)
  const store = openStore(home.database)
  expect(store.all('SELECT title FROM items')).toEqual([{ title: 'Дневник' }])
  store.close()
  expect(existsSync(file)).toBe(true)
  // Somebody may read more of it one day.
  const kept = readdirSync(home.root).find(name => name.startsWith('zelkora.db.former-')) ?? ''
  expect(readFileSync(join(home.root, kept), 'utf8')).toContain('nothing that anybody')
})

it('offers the backup that was made last, whatever the clock said', async () => {
  const made: string[] = []
  for (const days of [0, 3650, -3640]) {
    // Measured from the first day, the three are made on day 0, day 3650 and day 10. Going by the
    // dates in the names would put the second one first, but the expected order is that of making,
    // latest first.
    app.clock.now = addDays(app.clock.now, days)
    made.push(dirname((await app.invoke('backup:run-now')).filePath))
  }
  expect(backupsOfLost(app.home).map(({ path }) => path)).toEqual(made.reverse())
})

it('keeps a store that was not damaged at all as a backup, with its pictures', async () => {
  const { filePath } = await app.invoke('backup:run-now')
  const file = await picture(page('Дневник').id, 'снимок')
  const { home } = app
  await app.backend.close()
  const titlesNow = () => {
    const store = openStore(home.database)
    const items = store.all('SELECT title FROM items')
    store.close()
    return items
  }
  // The backup is empty and the page came later, so this swap takes the page away. As the replaced
  // store was sound, it is kept as an image, whose path is the answer and can be brought back in
  // turn.
  const former = (await bringBack(home, dirname(filePath))) ?? ''
  expect(titlesNow()).toEqual([])
  rmSync(file)
  await bringBack(home, former)
  expect(titlesNow()).toEqual([{ title: 'Дневник' }])
  expect(existsSync(file)).toBe(true)
  // Only a database that could not become an image is left lying under a `former` name, so here
  // none may remain.
  expect(readdirSync(home.root).filter(name => name.includes('former'))).toEqual([])
})

// On the same store, for less than half a minute.
function startShortly(hoursLater = 0): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // The folder and the time are read from the old `app` before `start` replaces it, so that
  // backend must be closed but still be the current one when this is called.
  start({ folder: app.home.root, now: addHours(app.clock.now, hoursLater) })
  // Whatever was set to happen within 20 seconds of the start has now happened. Later timeouts
  // stay on the fake clock and do not fire once the real one is back.
  vi.advanceTimersByTime(20_000)
  vi.useRealTimers()
}

it('takes a window that saves for one that answers, though its tabs can stop it yet', async () => {
  const { windowStopped } = app.home
  writeFileSync(windowStopped, '')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  try {
    // The tabs are announced but not all there yet. A page that answers the request to save still
    // proves that the window works, so the marker goes; when the tabs are still not done ten
    // seconds later, it has to be back.
    await app.invoke('session:tabs-coming', { isDone: false })
    await app.invoke('backup:run-now')
    expect(existsSync(windowStopped)).toBe(false)
    vi.advanceTimersByTime(10_000)
    expect(existsSync(windowStopped)).toBe(true)
  } finally {
    vi.useRealTimers()
  }
})

it('leaves nothing half done when the program ends, and is made up for in a short run', async () => {
  // 600,000 characters make the packing last long enough for the test to catch the archive while
  // it is still a `.part`.
  page('Дневник', `<p>${'слово '.repeat(100_000)}</p>`)
  const { filePath: first } = await app.invoke('backup:run-now')
  // The handler is attached at once, because the rejection comes during the close, before anything
  // awaits this promise.
  const backup = Promise.resolve(app.invoke('backup:run-now')).catch(() => 'cut off')
  const { backups } = app.home
  await vi.waitUntil(() => readdirSync(backups).some(name => name.endsWith('.part')))
  await app.backend.close()
  expect(await backup).toBe('cut off')
  expect(images()).toHaveLength(1)
  const left = readdirSync(backups, { recursive: true, encoding: 'utf8' })
  // Nothing half-written may be left anywhere, nor anything inside `unfinished`. The empty folder
  // itself is allowed.
  expect(left.filter(name => /part|unfinished\/./.test(name))).toEqual([])

  // The next run goes about it with half the work, though none is due.
  startShortly()
  await expect.poll(images).toHaveLength(2)
  const hasty = images().find(name => archiveOf(name) !== first)
  // The hasty image is compressed less, which shows in an archive more than twice as large for the
  // same content.
  expect(statSync(archiveOf(hasty)).size).toBeGreaterThan(2 * statSync(first).size)
})

it.each([
  ['on this machine', (home: string) => home, 4],
  // There nothing tells it from one that was moved, until both have made backups.
  ['on another one', (home: string) => `${home}-there`, 2],
])(
  'leaves those of a copy of the store in the same folder alone: %s',
  async (_by, place, count) => {
    const shared = mkdtempSync(join(tmpdir(), 'zelkora-shared-'))
    app.invoke('settings:save', { backup: { keepCount: 2 } })
    await choose(shared)
    await vi.waitFor(() => expect(app.invoke('settings:get').backup.dir).toBe(shared))
    const backUpTwice = async ({ invoke }: TestBackend) => {
      await invoke('backup:run-now')
      return [await invoke('backup:run-now'), await invoke('backup:status')] as const
    }
    page('Дневник')
    await backUpTwice(app)
    await app.backend.close()
    const copied = `${app.home.root}-copy`
    cpSync(app.home.root, copied, { recursive: true })
    const original = place(app.home.root)
    // With its original gone from the old path, a copied store looks just like one that was moved,
    // and it takes the two earlier backups for its own and thins them out. That is why the second
    // case expects 2 where the first expects 4.
    if (original !== app.home.root) renameSync(app.home.root, original)

    start({ folder: copied })
    const copy = app
    const made = () => readdirSync(shared).filter(name => name.startsWith('zelkora-backup'))
    await backUpTwice(copy)
    expect(made()).toHaveLength(count)
    start({ folder: original })
    // The two stores take turns, and by now each knows its own. Every round must leave four
    // images, two for each store, and must not remove the one just made.
    for (const each of [app, copy, app]) {
      const [{ filePath }, { usage }] = await backUpTwice(each)
      expect(made()).toHaveLength(4)
      expect(usage?.count).toBe(2)
      expect(existsSync(filePath)).toBe(true)
    }
    await copy.close()
    rmSync(shared, { recursive: true })
  },
)

it('keeps the newest of a store on a stick that two machines use in turn', async () => {
  app.invoke('settings:save', { backup: { keepCount: 3 } })
  const machine = dirname(app.home.machine.backupState)
  const made: string[] = []
  for (const [hours, isOther] of [false, false, true, true, false].entries()) {
    await app.backend.close()
    const away = `${machine}-away`
    // Setting the machine's own folder aside stands for another computer that knows nothing of
    // this store. It is put back after each such round, so the first machine knows nothing of what
    // was made in between and still has to count it. The hours add up over the rounds, giving 0,
    // 1, 3, 6 and 10.
    if (isOther) renameSync(machine, away)
    start({ folder: app.home.root, now: addHours(app.clock.now, hours) })
    made.push(basename(dirname((await app.invoke('backup:run-now')).filePath)))
    await app.backend.close()
    if (!isOther) continue
    empty(machine)
    renameSync(away, machine)
  }
  expect(images()).toEqual(made.slice(-3))
})

it.each(['', ' that an earlier version made'])(
  'thins out none of another store that was here%s',
  async by => {
    const isEarlier = by !== ''
    const other = launch()
    // Without this row the store has no id of its own, and its images must still be told from
    // those of `app`.
    if (isEarlier) other.store.run("DELETE FROM meta WHERE key = 'store-id'")
    const foreign = await other.invoke('backup:run-now')

    page('Дневник')
    app.invoke('settings:save', { backup: { keepCount: 1 } })
    const own = await app.invoke('backup:run-now')
    await app.invoke('backup:restore-image', await pick(foreign.filePath))
    // What stood before, the own one, and the last of the other.
    await expect.poll(images).toHaveLength(2)
    // From here the restored store is the other one, and with `keepCount` at 1 each run keeps only
    // its latest. The own backup and the state from before the restore stay, which makes three.
    for (let count = 0; count < 2; count++) await app.invoke('backup:run-now')
    expect(images()).toHaveLength(3)

    await app.invoke('backup:restore-image', await pick(own.filePath))
    expect(titles()).toEqual(['Дневник'])
    await app.invoke('backup:run-now')
    // It is known again, and goes as usual.
    expect(existsSync(own.filePath)).toBe(false)
    await other.close()
  },
)

it('knows those again that an earlier version has made elsewhere', async () => {
  const elsewhere = await backUpTwiceElsewhere()
  const { home } = app
  await app.backend.close()
  const { mark } = JSON.parse(readFileSync(home.backupState, 'utf8'))
  // Such a state names the mark but lists no images made, and the files on the machine are removed
  // too. The program has to find its two earlier backups by other means. Four are made in all and
  // two may stay, so both old ones must have been recognised.
  const state = { mark, lastBackupAt: null, lastFailure: null }
  writeFileSync(home.backupState, JSON.stringify(state))
  rmSync(home.machine.backupState)
  rmSync(home.machine.backupSettings)
  // A short run makes none.
  start({ folder: home.root })
  await app.backend.close()
  start({ folder: home.root })
  for (let count = 0; count < 2; count++) await app.invoke('backup:run-now')
  const made = readdirSync(elsewhere).filter(name => name.startsWith('zelkora-backup'))
  expect(made).toHaveLength(2)
  rmSync(elsewhere, { recursive: true })
})

it('still knows its oldest ones elsewhere when it has made many in other folders', async () => {
  const elsewhere = await backUpTwiceElsewhere()
  const { home } = app
  await app.backend.close()
  const state = JSON.parse(readFileSync(home.machine.backupState, 'utf8'))
  // 600 further entries stand behind the two real ones. If the list were cut to its latest
  // entries, the oldest would be forgotten and never thinned out, and the folder would end with
  // four images instead of two.
  const others = Array.from({ length: 600 }, (_, index) => `${state.made[0]}-${index}`)
  const made = [...state.made, ...others]
  writeFileSync(home.machine.backupState, JSON.stringify({ ...state, made }))
  start({ folder: home.root })
  for (let count = 0; count < 2; count++) await app.invoke('backup:run-now')
  expect(readdirSync(elsewhere).filter(name => name.startsWith('zelkora-backup'))).toHaveLength(2)
  rmSync(elsewhere, { recursive: true })
})

it('leaves those of a store whose folder was deleted to whoever misses it', async () => {
  const elsewhere = mkdtempSync(join(tmpdir(), 'zelkora-elsewhere-'))
  await choose(elsewhere)
  app.invoke('settings:save', { backup: { keepCount: 1 } })
  const { filePath } = await app.invoke('backup:run-now')
  const { root } = app.home
  await app.backend.close()
  // The store is gone, but what the machine remembers of it stays. The new store in the same place
  // takes over the chosen folder, yet the old image must not count against its `keepCount` of 1:
  // one old and one new make two.
  empty(root)
  mkdirSync(root)
  start({ folder: root })
  // Its backups go where he wanted them.
  for (let count = 0; count < 2; count++) {
    expect(dirname(dirname((await app.invoke('backup:run-now')).filePath))).toBe(elsewhere)
  }
  expect(existsSync(filePath)).toBe(true)
  expect(readdirSync(elsewhere).filter(name => name.startsWith('zelkora-backup'))).toHaveLength(2)
  rmSync(elsewhere, { recursive: true })
})

describe('whoever writes in the folder of the store', () => {
  // Another store keeps its backups in `shared`, and `hostile` says that they belong to this one.
  it.each([
    ['says which are its own', (state: object, mark: string) => ({ ...state, mark })],
    [
      'says so of other folders',
      (state: object, mark: string) => ({ ...state, outsideMark: mark }),
    ],
    ['brings a store that comes to this machine', null],
    ['gives it the id of another one', undefined],
  ])('leads it to no backups of another store: %s', async (_way, hostile) => {
    const shared = mkdtempSync(join(tmpdir(), 'zelkora-shared-'))
    const other = launch()
    await choose(shared, other)
    await other.invoke('backup:run-now')
    const { mark } = JSON.parse(readFileSync(other.home.backupState, 'utf8'))
    const made = readdirSync(shared).filter(name => name.startsWith('zelkora-backup'))
    // The mark of the other store stands in each of these names, but none has the full form of an
    // image or a half-written archive, so `markOfHalf` answers undefined for them. They belong to
    // the user and must outlast any tidying.
    for (const name of [`${mark}.iso.part`, `thesis-${mark}.part`, `${mark}.zip.${mark}.part`]) {
      writeFileSync(join(shared, name), 'of the user')
    }
    const contentOf = () =>
      readdirSync(shared, { recursive: true, encoding: 'utf8' })
        .map(name => join(shared, name))
        .filter(path => statSync(path).isFile())
        .map(path => [path, readFileSync(path, 'base64')])
    const before = contentOf()

    const { home } = app
    await app.invoke('backup:run-now')
    if (hostile === undefined)
      app.store.run("UPDATE meta SET value = ? WHERE key = 'store-id'", mark)
    await app.backend.close()
    const state = JSON.parse(readFileSync(home.backupState, 'utf8'))
    // Where the case brings no function, as with null and undefined, the state still claims the
    // foreign mark. Every case also lists the foreign images as made by this store.
    const planted = (hostile ?? ((state, mark) => ({ ...state, mark })))(state, mark)
    writeFileSync(home.backupState, JSON.stringify({ ...planted, made }))
    writeFileSync(home.settings, JSON.stringify({ backup: { dir: shared, keepCount: 1 } }))
    if (hostile === null) empty(dirname(home.machine.backupState))
    start({ folder: home.root })
    // Applies only to the cases with a function, since null and undefined are falsy. The settings
    // file in the folder asks for 1, and the value in force stays 7.
    if (hostile) expect(app.invoke('settings:get').backup).toMatchObject({ keepCount: 7 })
    // His own choice can be the same folder.
    await choose(shared)
    app.invoke('settings:save', { backup: { keepCount: 1 } })
    const { filePath } = await app.invoke('backup:run-now')
    // Setting a password makes the program go through the images in the folder to encrypt its own.
    // Together with `keepCount` 1 this covers both ways in which a foreign image could be changed
    // or removed.
    await app.invoke('storage:protect', { password: 'пароль пароль', trustDevice: false })
    const isProtected = async () => {
      const backup = await openBackup(filePath)
      backup?.archive.close()
      return Boolean(backup?.manifest.keys)
    }
    await expect.poll(isProtected).toBe(true)
    await app.invoke('export:all', {})
    // Every file from before must be there with the same bytes. More may have come, since this
    // store has put its own image into the folder.
    expect(contentOf()).toEqual(expect.arrayContaining(before))
    await other.close()
    rmSync(shared, { recursive: true })
  })
})

describe('the schedule', () => {
  it('has one for each day on which somebody comes for a moment, also some minutes earlier', async () => {
    for (const [hoursLater, count] of [
      [0, 1],
      [23.5, 2],
      [24.2, 3],
    ] as const) {
      await app.backend.close()
      // The steps add up, so the runs start at 0, 23.5 and 47.7 hours. The second comes half an
      // hour short of a full day and still has to make its image.
      startShortly(hoursLater)
      await expect.poll(images).toHaveLength(count)
      await app.invoke('export:all', {})
    }
  })

  it('makes what is due, and thins out its own images alone', async () => {
    await app.close()
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    try {
      start()
      app.invoke('settings:save', { backup: { enabled: true, intervalHours: 24, keepCount: 2 } })
      mkdirSync(app.home.backups)
      // Another device uses the same folder.
      const foreign = 'zelkora-backup-2020-01-01-000000-abcdef.zip'
      writeFileSync(join(app.home.backups, foreign), '')
      const file = await picture(page('Дневник').id, 'снимок')
      const made: string[] = []
      // The clock is far ahead for a day, and then some hours behind.
      for (const leapHours of [0, 0, 0, 0, 87_600, -87_605, 0]) {
        // Counted from the start, the rounds fall at 24, 48, 72, 96, 87,720, 139 and 163 hours.
        // The fifth has by far the latest date in its name, yet it must go once the sixth and
        // seventh are made: the order of making decides, not the name.
        app.clock.now = addHours(app.clock.now, leapHours)
        app.clock.pass(24 * 60 * 60_000)
        const lastBackupAt = app.clock.now.toISOString()
        await vi.waitFor(async () => {
          vi.advanceTimersByTime(60_000)
          expect(await app.invoke('backup:status')).toMatchObject({ lastBackupAt })
        })
        made.push(...images().filter(name => name !== foreign && !made.includes(name)))
        await expect.poll(images).toEqual([foreign, ...made.slice(-2)].sort())
      }
      expect(made).toHaveLength(7)
      // What no image names any more goes as well.
      const kept = () =>
        readdirSync(app.home.backups, { recursive: true, encoding: 'utf8' }).filter(name =>
          name.endsWith(basename(file)),
        )
      await expect.poll(kept).toHaveLength(3)
      app.store.run('DELETE FROM blobs')
      app.store.run('DELETE FROM blob_refs')
      // With `keepCount` at 2, two more runs replace both images that still name the picture.
      // After that no copy of it may be left in the folder.
      for (let round = 0; round < 2; round++) await app.invoke('backup:run-now')
      expect(kept()).toEqual([])
      expect((await app.invoke('backup:status')).usage?.count).toBe(2)
    } finally {
      vi.useRealTimers()
    }
  })
})

// A sector of the disk has died.
function spoil(at: number): void {
  // Overwrites with zeros the block of 4096 bytes in which `at` lies, for example 8192 to 12,287
  // for 10,000. The file keeps its length. The caller empties the store's log first, so that the
  // text to be hit lies in the database file itself.
  const { database } = app.home
  const file = openSync(database, 'r+')
  writeSync(file, Buffer.alloc(4096), 0, 4096, at - (at % 4096))
  closeSync(file)
}

it('says in the window that backups fail, and that the store is damaged, which a restore mends', async () => {
  await app.close()
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  try {
    start({ log: { error() {} } })
    const told: string[] = []
    app.backend.onEvent((name, payload) => {
      if (name === 'app:toast') told.push((payload as { message: string }).message)
    })
    app.invoke('settings:save', { backup: { enabled: true, intervalHours: 24 } })
    page('Дневник', `<p>${'Слово '.repeat(5000)}Середина ${'слово '.repeat(5000)}</p>`)
    const { filePath } = await app.invoke('backup:run-now')
    const fail = async (days: number) => {
      app.clock.pass(days * 24 * 60 * 60_000)
      const at = app.clock.now.toISOString()
      await vi.waitFor(async () => {
        vi.advanceTimersByTime(60_000)
        expect((await app.invoke('backup:status')).lastFailure).toMatchObject({ at })
      })
    }
    const backups = `${app.home.backups}-aside`
    // A plain file where the folder should be makes every backup fail. One failure is passed over
    // in silence; the second in a row is told.
    renameSync(app.home.backups, backups)
    writeFileSync(app.home.backups, '')
    await fail(1)
    expect(told).toEqual([])
    await fail(1)
    await expect.poll(() => told).toEqual([expect.stringContaining('снова не создан: не удалось')])
    rmSync(app.home.backups)
    renameSync(backups, app.home.backups)

    app.store.emptyLog()
    // The word stands between two stretches of about 55,000 bytes each, so the zeroed block falls
    // inside the page's text. Unlike an ordinary failure, damage is told at its first occurrence,
    // with the backup to go back to.
    spoil(readFileSync(app.home.database).indexOf('Середина'))
    await fail(1)
    await expect.poll(() => told[1]).toContain(`--restore ${dirname(filePath)}`)
    await app.invoke('backup:restore-image', await pick(filePath))
    expect(titles()).toEqual(['Дневник'])
    // Nobody could make a backup of the damaged one, and no other work may wait for that.
    const damaged = () => readdirSync(app.home.root).filter(name => name.includes('.former-'))
    await expect.poll(damaged).toHaveLength(1)
    await app.invoke('backup:run-now')
  } finally {
    vi.useRealTimers()
  }
})

it('brings a backup with a password back over a damaged store, which stays beside it', async () => {
  const password = 'пароль пароль'
  page('Дневник', `<p>${'Слово '.repeat(99_999)}</p>`)
  await app.invoke('storage:protect', { password, trustDevice: false })
  const { filePath } = await app.invoke('backup:run-now')
  app.store.emptyLog()
  // The page holds about 1.1 million bytes of text, so the middle of the file most likely belongs
  // to it.
  spoil(statSync(app.home.database).size / 2)
  await app.invoke('backup:restore-image', { ...(await pick(filePath)), secret: password })
  // The restored store comes back locked, although the password was already given for the restore,
  // and its pages can be listed only after this.
  await app.invoke('storage:unlock', { password })
  expect(titles()).toEqual(['Дневник'])
  expect(readdirSync(app.home.root).join()).toContain('.former-')
})

describe('a portable archive', () => {
  let archive: string

  // As if on another computer.
  async function carryToNewStore(): Promise<string> {
    // The bytes are read before the close and written into the folder of the new store, so nothing
    // but the archive itself passes from one to the other.
    const bytes = readFileSync((await app.invoke('export:all', {})).filePath)
    await app.close()
    start()
    const path = join(app.home.root, 'archive.zip')
    writeFileSync(path, bytes)
    return path
  }

  // Runs after the outer hook, so `app` is already there. `archive` holds one project and two
  // pages, the numbers that the restores below report.
  beforeEach(async () => {
    const { id } = page('Дневник')
    await picture(id, 'снимок')
    page('Планы')
    archive = (await app.invoke('export:all', {})).filePath
  })

  // What a restore replaced is packed when it has answered, and everything else waits for that.
  afterEach(() => app.invoke('export:all', {}))

  it('adds its pages to the present ones, whose texts stay as versions', async () => {
    const [diary] = app.invoke('items:list').filter(item => item.title === 'Дневник')
    app.invoke('items:update', { id: diary!.id, body: '<p>Новый текст</p>' })
    page('После')
    const choice = await pick(archive)
    expect(await app.invoke('backup:inspect', choice)).toEqual({ kind: 'portable' })
    expect(await app.invoke('backup:restore', { ...choice, mode: 'merge' })).toEqual({
      projects: 1,
      items: 2,
    })
    expect(titles()).toEqual(['Дневник', 'Планы', 'После'])
    expect(app.invoke('items:get', { id: diary!.id })?.body).toContain('Снимок')
    const itemId = diary!.id
    const bodies = app
      .invoke('versions:list', { itemId })
      .map(({ id }) => app.invoke('versions:get', { id }).body)
    expect(bodies).toContain('<p>Новый текст</p>')
  })

  it('leaves its pages in folders that lie in another project since', async () => {
    const { id: target_project_id } = app.invoke('projects:create', { name: 'Архив' })
    const project_id = app.projectId
    const { id } = app.invoke('item-folders:create', { project_id, name: '2020' })
    const { id: itemId } = page('Итоги')
    app.invoke('items:update', { id: itemId, sidebar_folder_id: id })
    const { filePath } = await app.invoke('export:all', {})
    // The folder changes projects after the archive was made, so the archive still names the old
    // one. The page has to follow its folder to where that lies now, not go to the project in its
    // own record.
    app.invoke('item-folders:move', {
      project_id,
      target_project_id,
      id,
      parent_id: null,
      index: 0,
    })
    app.invoke('items:delete', { id: itemId })
    await app.invoke('backup:restore', { ...(await pick(filePath)), mode: 'merge' })
    expect(app.invoke('items:get', { id: itemId })).toMatchObject({
      project_id: target_project_id,
      sidebar_folder_id: id,
    })
  })

  it('is merged while somebody goes on writing, in its own pages too', async () => {
    const ids = Array.from({ length: 300 }, (_, number) => page(`Страница ${number}`).id)
    const { filePath } = await app.invoke('export:all', {})
    // These hundred are purged so that the merge has to create them anew, while the other two
    // hundred are overwritten. The archive has 302 pages, with the two from the hook; `Моя` is not
    // among them, which makes 303 in the end besides those added on the way.
    for (const id of ids.slice(200)) {
      app.invoke('items:delete', { id })
      app.invoke('items:trash-purge', { id })
    }
    const [shared = '', late = ''] = ids
    const own = page('Моя').id
    const write = (id: string, text: string) =>
      app.invoke('items:update', { id, title: text, body: `<p>${text}</p>` })
    const choice = await pick(filePath)
    const restored = Promise.resolve(app.invoke('backup:restore', { ...choice, mode: 'merge' }))
    let isOver = false
    // Only this side chain swallows a failure. The result is awaited from `restored` itself
    // further down, where an error still fails the test.
    restored.catch(() => {}).finally(() => (isOver = true))
    const workshop = join(app.home.root, 'backups/unfinished')
    const isAtWorkOn = (ending: string) => {
      try {
        const names = readdirSync(workshop, { recursive: true, encoding: 'utf8' })
        return names.some(name => name.endsWith(ending))
      } catch {
        // It comes and goes.
        return false
      }
    }
    // While the store is copied, and while the copy is written in: on a busy machine that can be over
    // before it is this loop's turn.
    const moments = ['.db', '-wal']
    const added: string[] = []

    let last = ''
    for (let round = 0; !isOver; round++) {
      const present = app.invoke('items:get', { id: shared })
      // A title other than the one last written means that the merge has taken effect. The loop
      // stops there, so `last` remains the final text from before it, which must turn up among the
      // versions.
      if (last && present?.title !== last) break
      last = `Правка ${round}`
      write(shared, last)
      write(own, last)
      // Each moment is used once, as `shift` takes it off the list. The new page and the edit of
      // `late` thus fall into the time when the store had been or was being copied, and must not
      // be lost.
      if (moments[0] && isAtWorkOn(moments[0])) {
        added.push(page(`Между делом ${moments.shift()}`).id)
        write(late, 'Поздно')
      }
      await new Promise(resolve => setTimeout(resolve, 5))
    }
    expect(await restored).toEqual({ projects: 1, items: 302 })
    expect(added).not.toEqual([])
    expect(titles()).toHaveLength(303 + added.length)
    expect(app.invoke('items:get', { id: own })?.body).toBe(`<p>${last}</p>`)
    for (const id of added) expect(app.invoke('items:get', { id })?.title).toContain('Между делом')
    const versions = (itemId: string) =>
      app
        .invoke('versions:list', { itemId })
        .map(({ id }) => app.invoke('versions:get', { id }).body)
    expect(versions(shared)).toEqual(
      expect.arrayContaining([`<p>${last}</p>`, '<p>Страница 0</p>']),
    )
    expect(versions(late)).toEqual(expect.arrayContaining(['<p>Поздно</p>', '<p>Страница 1</p>']))
    const found = app.store.all(
      'SELECT id FROM search_index JOIN items ON items.row = search_index.rowid WHERE search_index MATCH ?',
      `"${last}"`,
    )
    // Both pages bore this text, but the shared one has its title and body from the archive again.
    // Only the own page may be found, which shows that the search index went along with the merge.
    expect(found).toEqual([{ id: own }])
    expect(app.store.all('PRAGMA foreign_key_check')).toEqual([])
  })

  it('takes the place of everything, its pictures too', async () => {
    const before = app.invoke('items:list').map(item => app.invoke('items:get', item))
    app.invoke('projects:delete', { id: app.projectId })
    const project = app.invoke('projects:create', { name: 'Другой' })
    const choice = await pick(archive)
    expect(await app.invoke('backup:restore', { ...choice, mode: 'replace' })).toEqual({
      projects: 1,
      items: 2,
    })
    expect(app.invoke('projects:list').map(({ id }) => id)).not.toContain(project.id)
    // The active version may be another one after a restore, so it is set to null on both sides
    // and everything else is compared.
    const plain = (items: typeof before) =>
      items.map(item => ({ ...item, active_version_id: null }))
    expect(plain(app.invoke('items:list').map(item => app.invoke('items:get', item)))).toEqual(
      plain(before),
    )
  })

  it.each([
    ['replace', 'with tasks', [0, 1, 2]],
    ['merge', 'that is new', [0, 1, 2]],
    ['merge', 'with tasks', [0, 2, 3]],
  ] as const)(
    'brings the columns and priorities of its tasks by %s into a store %s',
    async (mode, state, expected) => {
      const columns = ['Идея', 'Проверка', 'Готово'].map(label => ({
        ...{ id: `col_${label}`, label, color: '#3b82f6' },
      }))
      const level = { id: 'pri_1', label: 'Горит', color: '#ef4444' }
      app.invoke('settings:save', {
        kanbanBySpace: { [DEFAULT_SPACE_ID]: { columns } },
        priorities: { levels: [level] },
      })
      for (const { id: status } of columns) {
        const { id } = page(status)
        app.invoke('items:update', { id, status, priority: level.id, on_board: true })
      }
      const path = await carryToNewStore()
      if (state === 'with tasks') task('Здешняя', 'done')
      await app.invoke('backup:restore', { ...(await pick(path)), mode })

      const { kanbanBySpace, priorities } = app.invoke('settings:get')
      const shown = kanbanBySpace?.[DEFAULT_SPACE_ID]?.columns.map(({ id }) => id) ?? []
      // Each task is titled with the id of its old column, so this gives where that column ended
      // up on the board, or -1 if the task's status has no column. `[0, 2, 3]` means that the
      // column at index 1 holds none of the three tasks.
      const places = columns.map(({ id }) => {
        const task = app.invoke('items:list').find(({ title }) => title === id)
        return shown.indexOf(task?.status ?? '')
      })
      expect(places).toEqual(expected)
      expect(priorities?.levels.map(({ label }) => label)).toContain('Горит')
    },
  )

  it('leaves its tasks open or finished where the last column is another one', async () => {
    const columns = ['todo', 'in_progress', 'done', 'paid'].map(id => ({
      ...{ id, label: id, color: '#3b82f6' },
    }))
    const narrow = app.invoke('projects:create', { name: 'Без «done»' }).id
    app.invoke('settings:save', {
      kanbanBySpace: { [DEFAULT_SPACE_ID]: { columns } },
      kanbanColumnsByProject: { [narrow]: ['todo', 'in_progress', 'paid'] },
    })
    for (const { id } of columns) task(id, id)
    for (const status of ['in_progress', 'paid']) task(`${status} there`, status, narrow)
    const path = await carryToNewStore()
    task('Здешняя', 'done')
    const add = async (zip: string) =>
      app.invoke('backup:restore', { ...(await pick(zip)), mode: 'merge' })
    const statuses = () => {
      const tasks = app.invoke('items:list').filter(item => item.on_board)
      return Object.fromEntries(tasks.map(({ title, status }) => [title, status]))
    }
    await add(path)
    const expected = {
      ...{ todo: 'todo', in_progress: 'in_progress', done: 'todo', paid: 'done' },
      ...{ 'in_progress there': 'in_progress', 'paid there': 'done', Здешняя: 'done' },
    }
    expect(statuses()).toEqual(expected)
    expect(app.invoke('settings:get').kanbanColumnsByProject).toEqual({})
    // Adding the same archive again must not convert the statuses a second time.
    await add(path)
    expect(statuses()).toEqual(expected)

    // Who has put another column behind them since finds them where they stood.
    const { filePath } = await app.invoke('export:all', {})
    app.invoke('settings:save', { kanbanBySpace: { [DEFAULT_SPACE_ID]: { columns } } })
    await add(filePath)
    expect(statuses()).toEqual(expected)
  })

  it('holds the example that is here already, and leaves it one to be removed', async () => {
    app.invoke('demo:seed')
    const stats = app.invoke('demo:stats')
    const path = await carryToNewStore()
    app.clock.pass(24 * 60 * 60 * 1000)
    // Both stores now have the example, seeded a day apart. Equal numbers after the merge show
    // that it was not doubled.
    app.invoke('demo:seed')
    await app.invoke('backup:restore', { ...(await pick(path)), mode: 'merge' })
    expect(app.invoke('demo:stats')).toEqual(stats)
  })

  it('binds linked files again that were bound here', async () => {
    const { id } = page('Ссылки')
    // The dialog for linking a file answers `picked` as well, so it has to be set before the
    // request. The later `pick` points it at the archive.
    picked = join(app.home.root, 'смета.pdf')
    writeFileSync(picked, 'смета')
    await app.invoke('files:pickLink', { itemId: id })
    const { filePath } = await app.invoke('export:all', {})
    await app.invoke('backup:restore', { ...(await pick(filePath)), mode: 'replace' })
    expect(await app.invoke('files:list', { itemId: id })).toMatchObject([{ link_status: 'ok' }])
  })

  it('brings nothing live, and leaves out what is no record', async () => {
    const { id } = page('Злая')
    const record = { ...app.invoke('items:get', { id }), id: 'n_other', slug: 'other' }
    const lines = [
      { ...record, body: '<p onclick="alert(1)">Текст</p><script>alert(1)</script>' },
      { ...record, id: '../../etc' },
    ]
    const path = join(app.home.root, 'made.zip')
    await writePortable(path, lines)
    const answer: PortableRestoreResult = await app.invoke('backup:restore', {
      ...(await pick(path)),
      mode: 'merge',
    })
    // The second record has an id that no item can have and is counted as skipped. The first is
    // taken, but its script and its handler attribute are gone from the body.
    expect(answer).toEqual({ projects: 0, items: 1, skipped: 1 })
    expect(app.invoke('items:get', { id: 'n_other' })?.body).toBe('<p>Текст</p>')
  })
})

/**
 * Packs a portable archive with the program's own `packArchive`, so everything about it is valid
 * except what the caller changes. All five lists are present, but only the items have content.
 * `more` comes last in the manifest and can override the other fields. No file may exist at `path`
 * yet, because the worker refuses to overwrite one.
 */
async function writePortable(path: string, items: object[], version = 1, more = {}): Promise<void> {
  const names = ['folders', 'projects', 'item-folders', 'items', 'files']
  const files = names.map(name => ({ name: `${name}.jsonl`, path: join(app.home.root, name) }))
  for (const { name, path } of files) {
    const records = name === 'items.jsonl' ? items : []
    writeFileSync(path, records.map(record => `${JSON.stringify(record)}\n`).join(''))
  }
  const createdAt = '2026-01-01T00:00:00.000Z'
  const manifest = { format: 'zelkora-portable', version, appVersion: '0.1.0', createdAt, ...more }
  await packArchive(path, files, manifest as Manifest)
}

describe('an archive from elsewhere', () => {
  // The library refuses to write such names itself.
  const renamed = (bytes: Buffer, from: string, to: string) =>
    Buffer.from(bytes.toString('latin1').replaceAll(from, to), 'latin1')
  // The unpacked size stands in the list at the end.
  const inflated = (bytes: Buffer) => {
    const at = bytes.lastIndexOf('PK\x01\x02', undefined, 'latin1')
    // In the ZIP directory entry the unpacked size stands 24 bytes after the signature. The value
    // claims nearly 4 GiB but stays below 0xffffffff, which would point to a ZIP64 size instead.
    bytes.writeUInt32LE(0xfffffff0, at + 24)
    return bytes
  }
  const linked = (bytes: Buffer) => {
    const at = bytes.lastIndexOf('PK\x01\x02', undefined, 'latin1')
    // The upper half of the external attributes, 38 bytes into the entry, holds the Unix mode, and
    // 0o120777 is that of a symbolic link.
    bytes.writeUInt32LE(0o120777 * 0x10000, at + 38)
    return bytes
  }

  // Changes one byte a little behind the first mention of the name, in the packed content of the
  // items. The XOR gives another value whatever stood there.
  const isBroken = (bytes: Buffer) => {
    bytes[bytes.indexOf('items.jsonl') + 'items.jsonl'.length + 40]! ^= 0x55
    return bytes
  }

  it.each<[string, string, (bytes: Buffer) => Buffer, number?]>([
    [
      'leads out',
      'чего там быть не может',
      bytes => renamed(bytes, 'folders.jsonl', '../../a.jsonl'),
    ],
    ['holds a link', 'чего там быть не может', linked],
    ['is a bomb', 'подозрительно большой', inflated],
    ['is damaged', 'повреждён', isBroken],
    ['is newer', 'более новой версией', bytes => bytes, 2],
  ])('is refused when it %s', async (_name, reason, spoil, version) => {
    page('Моя')
    const path = join(app.home.root, 'foreign.zip')
    await writePortable(path, [{ body: 'слово '.repeat(999) }], version)
    // The archive is packed correctly first and altered afterwards. In the last case the bytes
    // stay as they are, and the version in the manifest is the only reason to refuse it.
    writeFileSync(path, spoil(readFileSync(path)))
    const choice = await pick(path)
    await expect(app.invoke('backup:restore', { ...choice, mode: 'merge' })).rejects.toThrow(reason)
    expect(titles()).toEqual(['Моя'])
  })

  it('is refused when its list alone would take minutes to be read', async () => {
    const path = join(app.home.root, 'foreign.zip')
    // Three million zeros with their commas make a manifest of about 6 million characters. It must
    // be refused at inspection already, before any restore is asked for.
    await writePortable(path, [], 1, { more: Array(3_000_000).fill(0) })
    const choice = await pick(path)
    await expect(app.invoke('backup:inspect', choice)).rejects.toThrow('подозрительно большой')
  })

  it('has to be picked by the user', async () => {
    const { filePath } = await app.invoke('backup:run-now')
    // The file is one of the program's own backups, so the absent choice in the dialog is the only
    // thing that makes this fail.
    await expect(app.invoke('backup:restore-image', { zipPath: filePath })).rejects.toThrow()
  })
})
