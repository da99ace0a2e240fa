import { join } from 'node:path'
import { MIN_STORAGE_PASSWORD_LENGTH } from '../../shared/limits'
import type { ExitFlush } from '../app/exit-flush'
import { recodeDatabase } from '../backup/archive-work'
import type { Backups } from '../backup/backups'
import { writePortable } from '../backup/making/export-portable'
import { DATABASE } from '../backup/manifest'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import type { AttachmentEncryption } from '../blobs/encryption'
import { mkdir, rm } from '../disk/own-files'
import { UserError } from '../errors'
import { randomId } from '../ids'
import type { Imports } from '../import/imports'
import type { Keyring } from '../keys/keyring'
import { keyFor } from '../keys/keyring'
import { bringWords } from '../search/bring-words'
import type { Search } from '../search/search'
import type { DatabaseKey } from '../store/connect'
import type { Followers } from '../store/followers'
import { FollowingCopy } from '../store/following-copy'
import { replaceDatabase } from '../store/open'
import { removeFormerForms, removeOpenFormers } from './former-forms'

type Needs = Basis & {
  attachmentEncryption: AttachmentEncryption
  backups: Backups
  blobs: BlobFiles
  exitFlush: ExitFlush
  followers: Followers
  imports: Imports
  keyring: Keyring
  search: Search
}

// How a store gets its password, or loses it, so that nobody has to wait for it, and a program that is
// killed at any moment leaves a store that opens:
//
// 1. The database is copied aside in its new form, while the program goes on.
// 2. What was written meanwhile follows it, row by row. The last rows follow in the same moment in
//    which the rest is done.
// 3. The keys are written beside it. They name the database that they open, so they change nothing
//    for the one that is there.
// 4. The copy takes its place by one rename. That is the step.
// 5. What is left of the old form is removed, here or by the next start.

// Each has less to bring than the one before, however much is written.
const ROUNDS = 20

export function protectStore(
  context: Needs,
  { password, trustDevice }: { password: string; trustDevice: boolean },
): Promise<{ backupPath: string; recoveryPhrase: string }> {
  const { backups, keyring, settings } = context
  return changeForm(context, async () => {
    if (keyring.isProtected()) throw new UserError('storage.alreadyProtected')
    requireLongEnough(password)
    const folder = (await backups.folders.reach()) ?? context.home.backups
    const backupPath = await writePortable(context, folder)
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
  const { backups, followers, home, keyring, search, store } = context
  const work = join(backups.workshop, randomId(12))
  const next = join(work, DATABASE)
  const notes = store.noteRows()
  let copy: FollowingCopy | undefined
  try {
    await mkdir(work, { recursive: true, mode: 0o700 })
    await recodeDatabase({ path: home.database, key: store.key }, { path: next, key })
    copy = new FollowingCopy({ path: next, key }, notes, bringWords)
    for (let round = 0; round < ROUNDS; round++) if (await copy.follow()) break
    await search.close()
    // From here on nobody else has a turn.
    copy.finish()
    step.before()
    replaceDatabase(store, home.database, next, join(work, 'former.db'), key)
    step.after()
    followers.tell('storeRecoded')
  } finally {
    notes.end()
    copy?.close()
    await rm(work, { recursive: true, force: true })
    removeFormerForms(home, keyring.isProtected())
    removeOpenFormers(home, keyring.isProtected())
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
