import { CaptureUpdateAction } from '@excalidraw/excalidraw'
import type { ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'

export interface CanvasBackground {
  read(): string
  // "tick": while a colour is being looked for. "commit": it is chosen.
  set(color: string, phase: 'tick' | 'commit'): void
}

// However many colours one tries on the way, a choice is one step to undo, and none when it ends
// where it began.
export function createCanvasBackground(
  api: Pick<ExcalidrawImperativeAPI, 'getAppState' | 'updateScene'>,
): CanvasBackground {
  let before: string | null = null
  const read = () => api.getAppState().viewBackgroundColor || '#ffffff'
  const show = (viewBackgroundColor: string, isStep: boolean) =>
    api.updateScene({
      appState: { viewBackgroundColor },
      captureUpdate: isStep ? CaptureUpdateAction.IMMEDIATELY : CaptureUpdateAction.NEVER,
    })
  return {
    read,
    set(color, phase) {
      if (phase === 'tick') {
        before ??= read()
        show(color, false)
        return
      }
      if (before !== null) show(before, false)
      before = null
      if (color.toLowerCase() !== read().toLowerCase()) show(color, true)
    },
  }
}
