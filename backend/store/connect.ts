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

export function connect(
  { path, key }: DatabaseFile,
  options?: Database.Options,
): Database.Database {
  requireOwnDatabase(path)
  const database = new Database(path, options)
  if (key) {
    database.pragma(`cipher = '${CIPHER}'`)
    database.key(cipherKey(key))
  }
  return database
}

// For a worker in plain JavaScript.
export function forWorker({ path, key }: DatabaseFile): {
  path: string
  cipher?: { name: string; key: Buffer }
} {
  requireOwnDatabase(path)
  return { path, ...(key && { cipher: { name: CIPHER, key: cipherKey(key) } }) }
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
