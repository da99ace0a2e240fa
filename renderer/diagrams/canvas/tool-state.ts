import type { AppState } from '@excalidraw/excalidraw/types'

export type ToolId = AppState['activeTool']['type']

// What the page around the canvas shows of it.
export interface ToolState {
  tool: ToolId
  // The tool stays active after drawing.
  locked: boolean
  penMode: boolean
  penDetected: boolean
  // The name of the one that is open.
  sidebar: string | null
  isBlank: boolean
  // A text, on the canvas itself.
  isWriting: boolean
}

export function toolStateOf(
  { activeTool, editingTextElement, penMode, penDetected, openSidebar }: AppState,
  elements: readonly { isDeleted: boolean }[],
): ToolState {
  return {
    tool: activeTool.type,
    locked: activeTool.locked,
    penMode,
    penDetected,
    sidebar: openSidebar?.name ?? null,
    isBlank: elements.every(element => element.isDeleted),
    isWriting: editingTextElement !== null,
  }
}

export function isSameToolState(a: ToolState, b: ToolState): boolean {
  return (Object.keys(a) as (keyof ToolState)[]).every(key => a[key] === b[key])
}
