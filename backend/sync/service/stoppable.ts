import type { SyncStorage } from '../storages/storage'

// From the moment when `signal` says so nothing waits for the storage any more: whatever uses it
// ends, as if the program had been killed there.
export function stoppable(storage: SyncStorage, signal: AbortSignal): SyncStorage {
  return {
    list: folder => unlessStopped(signal, () => storage.list(folder)),
    read: (...asked) => unlessStopped(signal, () => storage.read(...asked)),
    write: (path, content) => unlessStopped(signal, () => storage.write(path, content)),
    writeIfAbsent: (path, content) =>
      unlessStopped(signal, () => storage.writeIfAbsent(path, content)),
    remove: path => unlessStopped(signal, () => storage.remove(path)),
    isThere: () => unlessStopped(signal, async () => (await storage.isThere?.()) ?? true),
  }
}

function unlessStopped<Done>(signal: AbortSignal, work: () => Promise<Done>): Promise<Done> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted()
    const stop = () => reject(signal.reason)
    signal.addEventListener('abort', stop, { once: true })
    work()
      .then(resolve, reject)
      .finally(() => signal.removeEventListener('abort', stop))
  })
}
