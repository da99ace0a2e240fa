import { existsSync } from '../disk/own-files'
import { startThread } from '../threads/start-thread'
import { type DatabaseFile, forWorker } from './connect'

// What was written stands in a log at first. To take that into the file of the database can last a
// second, so it is done beside the main thread.
export class LogKeeper {
  private running: Promise<void> | null = null

  constructor(private readonly fail: (error: unknown) => void) {}

  // Joins a run that is under way.
  takeIn(file: DatabaseFile): Promise<void> {
    this.running ??= this.run(file)
      .catch(this.fail)
      .finally(() => {
        this.running = null
      })
    return this.running
  }

  // Before the database is closed or exchanged.
  async settle(): Promise<void> {
    while (this.running) await this.running
  }

  get isAtWork(): boolean {
    return this.running !== null
  }

  private run(file: DatabaseFile): Promise<void> {
    return new Promise(resolve => {
      const worker = startThread('log-worker', { workerData: forWorker(file) })
      worker.once('error', error => {
        // That its folder is gone, the store tells by itself.
        if (existsSync(file.path)) this.fail(error)
      })
      worker.once('exit', () => resolve())
    })
  }
}
