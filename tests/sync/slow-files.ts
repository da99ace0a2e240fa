import type { SyncStorage } from '../../backend/sync/storages/storage'
import type { Random } from './random'
import { SharedFiles } from './shared-files'

// A folder that some cloud program copies around: nothing fails, but what a device writes reaches
// each of the others a good while later.
export class SlowFiles extends SharedFiles {
  now = () => 0
  // How long it can take.
  longestMs = 0
  // What each path held, from when on.
  private readonly versions = new Map<string, { since: number; content: Uint8Array }[]>()

  constructor(private readonly chance: Random) {
    super(chance)
    this.isCalm = true
  }

  override seenBy(device: Parameters<SharedFiles['seenBy']>[0]): SyncStorage {
    const storage = super.seenBy(device)
    const isOwn = (path: string) => path.split('/')[1] === device.node()
    // When each version of a path arrives here.
    const arrivals = new Map<string, number[]>()
    return {
      ...storage,
      read: async (path, mostBytes) => {
        const versions = this.versions.get(path)
        if (isOwn(path) || !versions) return storage.read(path, mostBytes)
        const times = arrivals.get(path) ?? []
        for (const { since } of versions.slice(times.length)) {
          times.push(since + this.chance.below(this.longestMs + 1))
        }
        arrivals.set(path, times)
        return versions[times.findLastIndex(at => at <= this.now())]?.content ?? null
      },
      write: async (path, content) => {
        await storage.write(path, content)
        this.versions.set(path, [
          ...(this.versions.get(path) ?? []),
          { since: this.now(), content },
        ])
      },
    }
  }
}
