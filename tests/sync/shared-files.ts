import { isSame, type SyncStorage } from '../../backend/sync/storage'
import type { Random } from './random'

export class Killed extends Error {}
export class StorageFull extends Error {}

// What lies in the storage, and all that can go wrong on the way there.
export class SharedFiles {
  files = new Map<string, Uint8Array>()
  // Once it is calm, everything arrives whole and at once.
  isCalm = false
  writes = 0
  reads: string[] = []

  constructor(private readonly random: Random) {}

  // As one device sees it. Its own folder is always up to date; those of others lag behind.
  seenBy(device: { node(): string; stepsToLive: number }): SyncStorage {
    const lateView = new Map<string, Uint8Array | null>()
    const step = () => {
      if (device.stepsToLive-- <= 0) throw new Killed()
    }
    const isOwn = (path: string) => path.split('/')[1] === device.node()
    const write = (path: string, content: Uint8Array) => {
      step()
      if (!this.isCalm && this.random.oneIn(60)) throw new StorageFull()
      this.files.set(path, content)
      this.writes++
      step()
    }
    return {
      list: async folder => {
        step()
        return [...this.files]
          .filter(([path]) => path.startsWith(`${folder}/`))
          .map(([path, { length }]) => ({ name: path.slice(folder.length + 1), length }))
      },
      read: async path => {
        step()
        this.reads.push(path)
        const file = this.files.get(path) ?? null
        if (this.isCalm || isOwn(path) || !path.includes('/')) return file
        if (this.random.oneIn(4)) return lateView.get(path) ?? null
        lateView.set(path, file)
        return file && this.random.oneIn(20) ? file.subarray(0, file.length / 2) : file
      },
      write: async (path, content) => write(path, content),
      writeIfAbsent: async (path, content) => {
        const there = this.files.get(path)
        if (there) return isSame(there, content)
        write(path, content)
        return true
      },
      remove: async path => {
        step()
        this.files.delete(path)
      },
    }
  }
}
