import { hkdfSync } from 'node:crypto'
import Database from 'better-sqlite3-multiple-ciphers'
import { requireOwnDatabase } from '../disk/own-database'

// 32 random bytes, or made of some. Null: the file is not encrypted.
export type DatabaseKey = Buffer | null

export interface DatabaseFile {
  path: string
  key: DatabaseKey
}

// AEGIS: each page is encrypted and sealed, and it costs the least of the sound ciphers.
const CIPHER = 'aegis'

export function connect(file: DatabaseFile, options?: Database.Options): Database.Database {
  return connectInWorker(forWorker(file), options)
}

// Without a cipher the file lies open.
export interface WorkerDatabase {
  path: string
  cipher?: { name: string; key: Uint8Array }
}

export function forWorker({ path, key }: DatabaseFile): WorkerDatabase {
  requireOwnDatabase(path)
  return { path, ...(key && { cipher: { name: CIPHER, key: cipherKey(key) } }) }
}

export function connectInWorker(
  { path, cipher }: WorkerDatabase,
  options?: Database.Options,
): Database.Database {
  const database = new Database(path, options)
  if (cipher) {
    database.pragma(`cipher = '${cipher.name}'`)
    database.key(Buffer.from(cipher.key))
  }
  return database
}

// As the cipher wants it, for which the key needs no further stretching.
function cipherKey(key: Buffer): Buffer {
  return Buffer.from(`raw:${key.toString('hex')}${databaseId(key)}`)
}

// How a file begins that is encrypted with this key: so it can be told which key opens it.
export function databaseId(key: Buffer): string {
  return Buffer.from(hkdfSync('sha256', key, '', 'zelkora database id', ID_BYTES)).toString('hex')
}

export const ID_BYTES = 16
