import { closeSync, readSync } from 'node:fs'
import { basename } from 'node:path'
import { z } from 'zod'
import { filesNamed, openSync, readFileSync, rmSync } from '../disk/own-files'
import { replaceFile } from '../disk/replace-file'
import type { Home } from '../home'
import { ID_BYTES } from '../store/connect'
import { StoreError } from '../store/open'
import { SecretWrapSchema, WrappedKeySchema } from './wrapped-key'

// One random key of the store, wrapped for each of those who may open it. `database` is how the
// file begins that it encrypts.
export const WrappedKeysSchema = z.object({
  database: z.string(),
  password: SecretWrapSchema,
  // The key of the page locks alone, for the user's other devices.
  pageLocks: SecretWrapSchema,
  phrase: SecretWrapSchema.nullable(),
  // It was shown, and nobody has said yet that he wrote it down. So far both open the store.
  newPhrase: SecretWrapSchema.optional(),
  // For what is written while the store is locked.
  address: z.base64().optional(),
  // Under a key that the system keeps for its user.
  device: WrappedKeySchema.nullable(),
  // The database came from a backup, and nobody has opened it since.
  isRestored: z.boolean().optional(),
})
export type WrappedKeys = z.infer<typeof WrappedKeysSchema>

// While a database takes the place of another one, the keys of both are there: only the rename of
// the database decides which of them count, whenever the program is killed.
const KeyFileSchema = z.object({ version: z.literal(1), keys: z.array(WrappedKeysSchema) })

// Null: the database is not encrypted, or nothing here opens it.
export function readKeys({ database, keys }: Home): WrappedKeys | null {
  const id = firstBytes(database)
  if (id === null || id === PLAIN) return null
  return readAll(keys).find(each => each.database === id) ?? null
}

export function writeKeys(home: Home, all: readonly (WrappedKeys | null)[]): void {
  const given = all.filter(each => each !== null)
  const isGiven = ({ database }: WrappedKeys) => given.some(each => each.database === database)
  const keys = [...given, ...keysOfFormer(home).filter(each => !isGiven(each))]
  if (keys.length === 0) rmSync(home.keys, { force: true })
  else replaceFile(home.keys, `${JSON.stringify({ version: 1, keys }, null, 2)}\n`)
}

// How the names of databases begin that a backup took the place of. Somebody may put them back.
export function formerName({ database }: Home): string {
  return `${basename(database)}.former-`
}

function keysOfFormer(home: Home): WrappedKeys[] {
  const formers = filesNamed(home.root, formerName(home)).map(firstBytes)
  if (formers.length === 0) return []
  return readAll(home.keys).filter(({ database }) => formers.includes(database))
}

export function opens({ database }: WrappedKeys, path: string): boolean {
  return firstBytes(path) === database
}

export function isEncrypted(path: string): boolean {
  const start = firstBytes(path)
  return start !== null && start !== PLAIN
}

const PLAIN = Buffer.from('SQLite format 3\0').toString('hex')

// Null: there is no such file, or it is empty. Never of a database that is open in this process: closing
// the file takes from SQLite all locks that it holds there, and the next program that only reads the
// database then deletes its log.
function firstBytes(path: string): string | null {
  let file: number
  try {
    file = openSync(path, 'r')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
  try {
    const bytes = Buffer.alloc(ID_BYTES)
    return readSync(file, bytes) === ID_BYTES ? bytes.toString('hex') : null
  } finally {
    closeSync(file)
  }
}

function readAll(path: string): WrappedKeys[] {
  try {
    return KeyFileSchema.parse(JSON.parse(readFileSync(path, 'utf8'))).keys
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return []
    throw error instanceof SyntaxError || error instanceof z.ZodError
      ? new StoreError('damaged', path)
      : error
  }
}
