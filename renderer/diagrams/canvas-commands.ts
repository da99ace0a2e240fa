// What the menu of a page can ask of the canvas that shows it.
export interface CanvasCommands {
  copyPng(): void
  exportSvg(): void
  exportPng(): void
  exportScene(): void
  importScene(): void
  clear(): void
  search(): void
  background: {
    read(): string
    // "tick": while a colour is being looked for. "commit": it is chosen.
    set(color: string, phase: 'tick' | 'commit'): void
  }
  focus(): void
}

// Those of the canvases that have loaded.
const canvases = new Map<string, CanvasCommands>()

export function canvasCommandsOf(itemId: string): CanvasCommands | undefined {
  return canvases.get(itemId)
}

// Answers how to withdraw them.
export function offerCanvasCommands(itemId: string, commands: CanvasCommands): () => void {
  canvases.set(itemId, commands)
  return () => {
    if (canvases.get(itemId) === commands) canvases.delete(itemId)
  }
}
