import { useEditorStore } from '../editor-store'

// An open raises the editor over the board before anything is loaded. When nothing comes
// of it, the board comes back. Opens that overlap are one series: it ends with the first
// success, or with the last failure.

interface Series {
  minimizedBefore: boolean
  inFlight: number
  knownTabIds: Set<string>
}

let current: Series | null = null
// How the editor lay when a placeholder raised it, before its open joined.
let pendingBaseline: boolean | null = null

export function noteSurfaceBeforeRaise(): void {
  if (!current) pendingBaseline ??= useEditorStore.getState().editorMinimized
}

// Answers how to settle: with true when the item was opened.
export function joinOpenSeries(itemId: string): (isOpened: boolean) => void {
  const { editorMinimized, tabs } = useEditorStore.getState()
  current ??= {
    minimizedBefore: pendingBaseline ?? editorMinimized,
    inFlight: 0,
    knownTabIds: new Set(tabs.map(tab => tab.itemId)),
  }
  pendingBaseline = null
  const series = current
  series.inFlight += 1
  series.knownTabIds.add(itemId)
  return isOpened => {
    series.inFlight -= 1
    if (current !== series || (!isOpened && series.inFlight > 0)) return
    current = null
    if (!isOpened) giveBoardBack(series)
  }
}

function giveBoardBack({ minimizedBefore, knownTabIds }: Series): void {
  const { editorMinimized, minimizeEditor, tabs } = useEditorStore.getState()
  const hasNewTab = tabs.some(tab => !knownTabIds.has(tab.itemId))
  if (minimizedBefore && !editorMinimized && !hasNewTab) minimizeEditor()
}
