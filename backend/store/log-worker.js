// Takes the database's log into its file. Plain JavaScript, for Node runs this file as it stands when
// the program is started from its sources.
import { workerData } from 'node:worker_threads'
import Database from 'better-sqlite3-multiple-ciphers'

const { path, cipher } = workerData
const database = new Database(path, { fileMustExist: true })
try {
  if (cipher) {
    database.pragma(`cipher = '${cipher.name}'`)
    database.key(Buffer.from(cipher.key))
  }
  // Waits for nobody, and nobody waits for it.
  database.pragma('wal_checkpoint(PASSIVE)')
} finally {
  database.close()
}
