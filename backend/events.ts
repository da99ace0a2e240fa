import type { EventName, Events } from '../shared/channels/index'
import type { ChangedItem } from '../shared/channels/items'

export type Emit = <Name extends EventName>(
  name: Name,
  payload: Events[Name],
  // Absent: for every page.
  pageId?: string,
) => void

export type EventListener = (name: string, payload: unknown, pageId?: string) => void

// Events wait for the end of the running work, so that the answer to a write
// leaves before the events it causes. A burst of `items:changed` becomes one:
// each costs every page six requests and one more for each open tab.
export class EventQueue {
  private readonly listeners = new Set<EventListener>()
  private queued: { name: string; payload: unknown; pageId?: string | undefined }[] = []
  private change: Change | null = null
  private changeTimer: NodeJS.Timeout | null = null
  private lastChangeAt = Number.NEGATIVE_INFINITY

  readonly emit: Emit = (name, payload, pageId) => {
    if (name === ('items:changed' satisfies EventName)) {
      this.emitChange(payload as Change)
      return
    }
    // Nobody can look at what changed before.
    if (name === ('storage:locked' satisfies EventName)) this.dropChange()
    if (this.queued.length === 0) setImmediate(() => this.flush())
    this.queued.push({ name, payload, pageId })
  }

  listen(listener: EventListener): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  close(): void {
    this.dropChange()
    this.listeners.clear()
  }

  private dropChange(): void {
    if (this.changeTimer) clearTimeout(this.changeTimer)
    this.changeTimer = null
    this.change = null
  }

  private emitChange(payload: Change): void {
    this.change = this.change ? merge(this.change, payload) : payload
    if (this.changeTimer) return
    const waitMs = Math.max(0, this.lastChangeAt + CHANGE_INTERVAL_MS - performance.now())
    this.changeTimer = setTimeout(() => {
      this.changeTimer = null
      this.lastChangeAt = performance.now()
      const change = this.change ?? {}
      this.change = null
      this.send('items:changed', change)
    }, waitMs)
  }

  private flush(): void {
    const events = this.queued
    this.queued = []
    for (const { name, pageId, payload } of events) this.send(name, payload, pageId)
  }

  private send(name: string, payload: unknown, pageId?: string): void {
    for (const listener of this.listeners) listener(name, payload, pageId)
  }
}

const CHANGE_INTERVAL_MS = 100
const ITEMS_MAX = 20

type Change = Events['items:changed']

// Says of both changes what holds for both.
function merge(earlier: Change, later: Change): Change {
  const { projectId } = later
  const items = earlier.items && later.items && mergeItems(earlier.items, later.items)
  return {
    ...(projectId !== undefined && projectId === earlier.projectId && { projectId }),
    ...(items && items.length <= ITEMS_MAX && { items }),
  }
}

function mergeItems(earlier: readonly ChangedItem[], later: readonly ChangedItem[]): ChangedItem[] {
  const items = new Map(earlier.map(item => [item.id, item]))
  for (const item of later) {
    const fields = new Set([...(items.get(item.id)?.fields ?? []), ...item.fields])
    items.set(item.id, { ...item, fields: [...fields] })
  }
  return [...items.values()]
}
