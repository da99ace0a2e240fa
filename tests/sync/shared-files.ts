import { isSame, type SyncStorage } from '../../backend/sync/storages/storage'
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
  private snapshot = new Map<string, Uint8Array>()
  // As long as the folder has another name.
  private renamed: Map<string, Uint8Array> | null = null

  // `canRefuse`: it creates a file only where there is none, whoever writes at the same moment.
  constructor(
    private readonly random: Random,
    private readonly canRefuse = true,
  ) {}

  // As one device sees it. Its own folder is always up to date; those of others lag behind.
  seenBy(device: { node(): string; stepsToLive: number; meanwhile(): Promise<void> }): SyncStorage {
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
        if (!this.canRefuse) await device.meanwhile()
        write(path, content)
        return true
      },
      remove: async path => {
        step()
        this.files.delete(path)
      },
    }
  }
  rename(): void {
    const { files } = this
    this.files = this.renamed ?? new Map()
    this.renamed = this.renamed ? null : files
  }

  remember(): void {
    this.snapshot = new Map(this.files)
  }

  setBack(): void {
    if (this.snapshot.size > 0) this.files = new Map(this.snapshot)
  }

  harmOneFile(): void {
    const { files, random } = this
    const paths = [...files.keys()].filter(path => !path.startsWith('joins/'))
    if (paths.length === 0) return
    const path = random.pick(paths)
    const file = files.get(path)!
    const harm = random.below(5)
    // Cloud programs that find two versions of a file can keep the old one under its name.
    const older = this.snapshot.get(path)
    if (harm === 0) files.delete(path)
    else if (harm === 3 && older) files.set(path, older)
    else if (harm === 1) files.set(path, file.subarray(0, random.below(file.length)))
    else if (harm === 4) files.set(path, Buffer.alloc(file.length))
    else files.set(`${path} (1)`, file)
  }
}
