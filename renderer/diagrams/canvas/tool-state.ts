import type { AppState } from '@excalidraw/excalidraw/types'

export type ToolId = AppState['activeTool']['type']

// What the toolbar shows of the canvas.
export interface ToolState {
  tool: ToolId
  // The tool stays active after drawing.
  locked: boolean
  penMode: boolean
  penDetected: boolean
}
