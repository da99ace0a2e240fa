import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { MIN_STORAGE_PASSWORD_LENGTH } from '../../shared/limits'
import type { ExitFlush } from '../app/exit-flush'
import { recodeDatabase } from '../backup/archive-work'
import type { Backups } from '../backup/backups'
import { writePortable } from '../backup/export-portable'
import { DATABASE } from '../backup/manifest'
import { changesOf } from '../backup/restore-portable'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import type { AttachmentEncryption } from '../blobs/encryption'
import { UserError } from '../errors'
import { randomId } from '../ids'
import type { Imports } from '../import/imports'
import type { Keyring } from '../keys/keyring'
import { keyFor } from '../keys/keyring'
import type { Search } from '../search/search'
import type { DatabaseKey } from '../store/connect'
import type { Followers } from '../store/followers'
import { replaceDatabase } from '../store/open'
import { removeFormerForms } from './former-forms'
import type { StoreLock } from './store-lock'

type Needs = Basis & {
  attachmentEncryption: AttachmentEncryption
  backups: Backups
  blobs: BlobFiles
  exitFlush: ExitFlush
  followers: Followers
  imports: Imports
  keyring: Keyring
  search: Search
  storeLock: StoreLock
}

// How a store gets its password, or loses it, so that a program that is killed at any moment
// leaves a store that opens:
//
// 1. The database is copied aside in its new form, while the program goes on.
// 2. The keys are written beside it. They name the database that they open, so they change nothing
//    for the one that is there.
// 3. The copy takes its place by one rename. That is the step.
// 4. What is left of the old form is removed, here or by the next start.

// As often the copy may be overtaken by somebody who writes. Then everybody waits for it.
const FREE_ROUNDS = 2
const ROUNDS = 5

export function protectStore(
  context: Needs,
  { password, trustDevice }: { password: string; trustDevice: boolean },
): Promise<{ backupPath: string; recoveryPhrase: string }> {
  const { backups, keyring, settings } = context
  return changeForm(context, async () => {
    if (keyring.isProtected()) throw new UserError('storage.alreadyProtected')
    requireLongEnough(password)
    const backupPath = await writePortable(context, backups.folder)
    const locale = settings.onDevice().uiLocale
    const { key, phrase, wrapped } = await keyring.makeKeys(password, trustDevice, locale)
    await recodeStore(context, keyFor(key, 'database'), {
      before: () => keyring.announce(wrapped),
      after: () => keyring.enter(wrapped, key),
    })
    return { backupPath, recoveryPhrase: phrase }
  })
}

export function unprotectStore(context: Needs, password: string): Promise<void> {
  const { keyring } = context
  return changeForm(context, async () => {
    if (!(await keyring.checkPassword(password))) throw new UserError('storage.wrongPassword')
    refuseWithLockedPages(context)
    await context.attachmentEncryption.decryptAll(() =>
      recodeStore(context, null, {
        before: () => {
          // One may have been locked in the meantime.
          refuseWithLockedPages(context)
          keyring.expectNone()
        },
        after: () => keyring.enter(null, null),
      }),
    )
  })
}

export function requireLongEnough(password: string): void {
  const min = MIN_STORAGE_PASSWORD_LENGTH
  if (password.length < min) throw new UserError('storage.shortPassword', { min })
}

async function changeForm<T>(context: Needs, change: () => Promise<T>): Promise<T> {
  const { backups, imports } = context
  return backups.alone(async () => {
    if (imports.isRunning) throw new UserError('storage.busy')
    // Databases that wait to become images would keep their form.
    await backups.packFormerStores()
    return change()
  })
}

async function recodeStore(
  context: Needs,
  key: DatabaseKey,
  step: { before(): void; after(): void },
): Promise<void> {
  const { backups, exitFlush, followers, home, search, store, storeLock } = context
  const work = join(backups.workshop, randomId(12))
  const next = join(work, DATABASE)
  // False: the copy was overtaken.
  const tryOnce = async () => {
    const before = changesOf(store)
    await rm(next, { force: true })
    await recodeDatabase({ path: home.database, key: store.key }, { path: next, key })
    await search.close()
    if (changesOf(store) !== before) return false
    step.before()
    replaceDatabase(store, home.database, next, join(work, 'former.db'), key)
    step.after()
    followers.tell('storeRecoded')
    return true
  }
  try {
    await mkdir(work, { recursive: true, mode: 0o700 })
    for (let round = 0; round < ROUNDS; round++) {
      if (round < FREE_ROUNDS) {
        if (await tryOnce()) return
        continue
      }
      await exitFlush.saveOpenPages()
      if (await storeLock.hold(tryOnce)) return
    }
    throw new UserError('storage.busy')
  } finally {
    await rm(work, { recursive: true, force: true })
    removeFormerForms(home)
  }
}

function refuseWithLockedPages(context: Basis): void {
  const { store } = context
  // Nothing could open them any more.
  const pages = store.get<{ count: number; trashed: number }>(
    'SELECT COUNT(*) AS count, COUNT(deleted_at) AS trashed FROM items WHERE locked',
  )
  if (!pages?.count) return
  throw new UserError(pages.trashed ? 'storage.lockedInTrash' : 'storage.lockedPages', {
    ...pages,
  })
}
