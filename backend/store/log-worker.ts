import { workerData } from 'node:worker_threads'
import { connectInWorker } from './connect'

// Takes the database's log into its file.
const database = connectInWorker(workerData, { fileMustExist: true })
try {
  // Waits for nobody, and nobody waits for it.
  database.pragma('wal_checkpoint(PASSIVE)')
} finally {
  database.close()
}
