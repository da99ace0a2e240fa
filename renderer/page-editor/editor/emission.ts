// When an edited page tells its new text. Small pages do at every change; in large ones
// typing waits for a pause, and everything else sends what waits first.

const NOTE_DEFERRED_EMIT_MS = 300

interface EmissionPorts {
  serialize(): string
  onChange(html: string): void
  // True while there are edits that nobody was told of.
  onPending(isPending: boolean): void
  isComposing(): boolean
}

export class Emission {
  private timer: ReturnType<typeof setTimeout> | undefined
  // Told, and not handed back yet by the owner.
  private unconfirmed: string[] = []

  // `last` is the text that page and owner agree on.
  constructor(
    private readonly ports: EmissionPorts,
    public last: string,
  ) {}

  emit({ force = false } = {}): void {
    // It may bring what was typed in a block a moment ago.
    const html = this.ports.serialize()
    this.cancel()
    if (html === this.last && !force) {
      this.ports.onPending(false)
      return
    }
    if (html !== this.last) this.unconfirmed.push(html)
    this.last = html
    this.ports.onChange(html)
  }

  emitLater(): void {
    if (this.timer === undefined) this.ports.onPending(true)
    clearTimeout(this.timer)
    this.timer = setTimeout(() => {
      if (this.ports.isComposing()) this.emitLater()
      else this.emit()
    }, NOTE_DEFERRED_EMIT_MS)
  }

  // Sends what waits.
  flush(): void {
    if (this.timer !== undefined) this.emit()
  }

  cancel(): void {
    clearTimeout(this.timer)
    this.timer = undefined
  }

  // An owner that draws late hands back what was told a moment ago. Such a text is no news:
  // taking it would bring back what has been edited since.
  isEcho(html: string): boolean {
    if (html === this.last) {
      this.unconfirmed = []
      return true
    }
    const told = this.unconfirmed.indexOf(html)
    if (told >= 0) this.unconfirmed.splice(0, told + 1)
    return told >= 0
  }

  // The owner's text holds.
  accept(html: string): void {
    this.cancel()
    this.unconfirmed = []
    this.last = html
  }
}
