import { workspacePorts } from '../../workspace-ports'
import type { Slice } from '../slice'

export interface ConnectionsSlice {
  // From the first item to the one in focus; empty while the connections are closed.
  connectionsPath: readonly string[]

  openConnections(id: string): void
  focusConnections(id: string): void
  backConnections(): void
  closeConnections(): void
  // Without an entry in the history: it is what brings the path back.
  restoreConnections(path: readonly string[]): void
}

export const connectionsSlice: Slice<ConnectionsSlice> = (set, get) => {
  const show = (connectionsPath: readonly string[]) => {
    set({ connectionsPath })
    workspacePorts.captureLocation()
  }
  return {
    connectionsPath: [],

    openConnections(id) {
      // Whoever closes them comes back to the page below. Keys for tabs and panes make no entry for it.
      workspacePorts.captureLocation()
      show([id])
    },
    focusConnections: id => show(pushConnectionsFocus(get().connectionsPath, id)),
    backConnections() {
      const { connectionsPath } = get()
      show(connectionsPath.length > 1 ? connectionsPath.slice(0, -1) : connectionsPath)
    },
    closeConnections: () => show([]),
    restoreConnections: connectionsPath => set({ connectionsPath }),
  }
}

// The way through the connections view after `id` was focused: back to it where the way
// led over it already.
export function pushConnectionsFocus(path: readonly string[], id: string): string[] {
  const place = path.indexOf(id)
  return place < 0 ? [...path, id] : path.slice(0, place + 1)
}
