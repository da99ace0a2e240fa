import type { SyncStorage } from '../../backend/sync/storages/storage'
import type { Random } from './random'
import { SharedFiles } from './shared-files'

// A folder that some cloud program copies around: nothing fails, but what a device writes reaches
// the others a good while later.
export class SlowFiles extends SharedFiles {
  now = () => 0
  // How long it can take.
  longestMs = 0
  // What each path held, from when on the others can see it.
  private readonly arrivals = new Map<string, { at: number; content: Uint8Array }[]>()

  constructor(private readonly chance: Random) {
    super(chance)
    this.isCalm = true
  }

  override seenBy(device: Parameters<SharedFiles['seenBy']>[0]): SyncStorage {
    const storage = super.seenBy(device)
    const isOwn = (path: string) => path.split('/')[1] === device.node()
    return {
      ...storage,
      read: async (path, mostBytes) => {
        if (isOwn(path)) return storage.read(path, mostBytes)
        const there = this.arrivals.get(path)
        if (!there) return storage.read(path, mostBytes)
        return there.findLast(({ at }) => at <= this.now())?.content ?? null
      },
      write: async (path, content) => {
        await storage.write(path, content)
        const at = this.now() + this.chance.below(this.longestMs + 1)
        this.arrivals.set(path, [...(this.arrivals.get(path) ?? []), { at, content }])
      },
    }
  }
}
