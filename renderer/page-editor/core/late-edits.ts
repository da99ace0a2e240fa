import type { EditorView } from 'prosemirror-view'

// What is typed in a block with an editor of its own comes into the page a moment later: the
// letter is painted first. Nobody sees the page without it, since reading the state of the view
// lets in what waits.

const LATEST_MS = 150

const editsOf = new WeakMap<EditorView, LateEdits>()

// Edits that are to be made before anybody types.
export class LateEdits {
  private readonly waiting = new Set<() => void>()
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    view: EditorView,
    private readonly onEdit: () => void,
  ) {
    let { state } = view
    Object.defineProperty(view, 'state', {
      get: () => {
        this.letIn()
        return state
      },
      set(next) {
        state = next
      },
    })
    editsOf.set(view, this)
  }

  add(write: () => void): void {
    this.waiting.add(write)
    this.timer ??= setTimeout(() => this.letIn(), LATEST_MS)
    this.onEdit()
  }

  // Done as soon as anybody reads the state.
  beforeReading(act: () => void): void {
    this.letIn()
    this.waiting.add(act)
  }

  letIn(): void {
    if (this.waiting.size === 0) return
    clearTimeout(this.timer)
    this.timer = undefined
    const writes = [...this.waiting]
    this.waiting.clear()
    for (const write of writes) write()
  }
}

export function writeLater(view: EditorView, write: () => void): void {
  editsOf.get(view)?.add(write)
}

// For whoever keeps a copy of what the page holds.
export function letInLateEdits(view: EditorView): void {
  editsOf.get(view)?.letIn()
}
