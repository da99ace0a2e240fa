import { restoreElements } from '@excalidraw/excalidraw'
import type { ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'
import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import {
  type ExcalidrawScenePayload,
  prepareExcalidrawAppStateForLoad,
} from '../../../shared/pages/diagram-body'
import { ESC_OWNER_ATTR, translateCached, useToastStore } from '../../ui'
import { EditorToolbar, type ItemEditorProps, useCompactMode } from '../../workspace'
import { CanvasEditor, type CanvasScene } from './canvas-editor'
import { DiagramToolbar } from './diagram-toolbar'
import type { SceneSnapshot } from './save-gate'
import { createSceneSaving } from './scene-saving'
import type { ToolState } from './tool-state'

const TOOLBAR_COMPACT_BELOW_PX = 695

export interface DiagramCanvasProps extends ItemEditorProps {
  stored: ExcalidrawScenePayload
}

// The canvas of one diagram with its tools. Nobody can draw on it before it has loaded: what it
// changes on its own until then is no edit.
export default function DiagramCanvas(props: DiagramCanvasProps) {
  const { itemId, editable, pageActions } = props
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })

  const host = useRef<HTMLDivElement>(null)
  const { ref: rowRef, compact } = useCompactMode(TOOLBAR_COMPACT_BELOW_PX)
  const [api, setApi] = useState<ExcalidrawImperativeAPI | null>(null)
  const [tools, setTools] = useState<ToolState | null>(null)
  const [isSettled, setSettled] = useState(false)
  const [scene] = useState(() => canvasScene(props.stored))
  const [saving] = useState(() =>
    createSceneSaving({
      stored: scene,
      body: props.body,
      onBody: body => latest.current.onChange(body),
      onPendingEdit: () => latest.current.onPendingEdit(),
      onSettled: () => setSettled(true),
      onRefused: () => useToastStore.getState().push(translateCached('tabBar.saveFailed'), 'error'),
      whenFontsAreReady: () => document.fonts.ready,
    }),
  )
  const onReport = useCallback((snapshot: SceneSnapshot) => saving.report(snapshot), [saving])

  useLayoutEffect(() => saving.start(), [saving])
  useLayoutEffect(() => {
    const { registerHandle } = latest.current
    registerHandle({
      itemId,
      readBody: saving.readBody,
      focus: () => focusCanvas(host.current),
    })
    return () => registerHandle(null)
  }, [itemId, saving])

  return (
    <div ref={rowRef} className="flex h-full flex-col">
      <EditorToolbar end={pageActions}>
        {api && tools && isSettled ? (
          <DiagramToolbar
            api={api}
            state={tools}
            compact={compact}
            onDone={() => focusCanvas(host.current)}
          />
        ) : (
          <span />
        )}
      </EditorToolbar>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the canvas inside takes the presses */}
      <div
        ref={host}
        {...{ [ESC_OWNER_ATTR]: '' }}
        data-canvas-surface="page"
        data-fonts-settled={isSettled}
        className="relative min-h-0 flex-1"
        inert={!isSettled || !editable}
        // The pane would take the keyboard from what is being written on the canvas.
        onMouseDown={event => event.stopPropagation()}
      >
        <CanvasEditor scene={scene} onApi={setApi} onToolState={setTools} onReport={onReport} />
      </div>
    </div>
  )
}

// Restored here already: what the canvas drops or renumbers at loading is then no loss to the
// gate that compares the two.
function canvasScene({ elements, appState, files }: ExcalidrawScenePayload): CanvasScene {
  return {
    // Any program may have written them; the canvas mends what it can.
    elements: restoreElements(elements as Parameters<typeof restoreElements>[0], null, {
      repairBindings: true,
    }),
    appState: prepareExcalidrawAppStateForLoad(appState, NEW_SHAPES),
    files: files as CanvasScene['files'],
  }
}

// Smooth lines in place of sketchy ones.
const NEW_SHAPES = { currentItemRoughness: 0 }

function focusCanvas(host: HTMLElement | null): void {
  host?.querySelector<HTMLElement>('.excalidraw-container')?.focus()
}
