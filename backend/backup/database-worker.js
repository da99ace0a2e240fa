// Copies a database while the program goes on writing to it, and looks whether a copy is sound.
// Beside the main thread, and plain JavaScript, for Node runs this file as it stands when the
// program is started from its sources.
import { parentPort, workerData } from 'node:worker_threads'
import Database from 'better-sqlite3-multiple-ciphers'

const STEP_PAGES = 1000

const { from, to } = workerData

async function copy() {
  const source = new Database(from, { readonly: true, fileMustExist: true })
  try {
    // Holds on to one moment: later writes stay out, and none has to wait.
    source.exec('BEGIN')
    source.prepare('SELECT COUNT(*) FROM sqlite_schema').get()
    await source.backup(to, { progress: () => STEP_PAGES })
  } finally {
    source.close()
  }
}

// The copy becomes one file, without a log beside it. Answers which attachments it knows; null:
// it is damaged.
function check(path) {
  const database = new Database(path, { fileMustExist: true })
  try {
    database.pragma('journal_mode = DELETE')
    if (database.pragma('quick_check(1)', { simple: true }) !== 'ok') return null
    return database
      .prepare('SELECT hash FROM blobs UNION SELECT hash FROM named_blobs')
      .pluck()
      .all()
  } finally {
    database.close()
  }
}

if (from) await copy()
parentPort.postMessage(check(to))
