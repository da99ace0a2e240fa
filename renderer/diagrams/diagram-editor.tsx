import { lazy, Suspense, useEffect, useState } from 'react'
import { parseDiagramItemBody } from '../../shared/pages/diagram-body'
import { useT } from '../ui'
import { EditorToolbar, type ItemEditorProps, useEditorStore } from '../workspace'
import { LegacySource } from './legacy-source'

// Large, and needed by those alone who draw.
const DiagramCanvas = lazy(() => import('./canvas/diagram-canvas'))

// A diagram in a pane. The canvas takes in what comes from outside.
export function DiagramEditor(props: ItemEditorProps) {
  const { body, itemId } = props
  // The canvas comes a moment later. What the tab holds by then is news to it.
  const [opened] = useState(body)
  const [scene] = useState(() => parseDiagramItemBody(opened))
  const isLegacy = scene.kind === 'legacy'
  useEffect(() => {
    if (!isLegacy || parseDiagramItemBody(body).kind === 'legacy') return
    useEditorStore.getState().bumpDiagramBodyEpoch(itemId)
  }, [isLegacy, itemId, body])
  if (scene.kind === 'legacy') return <LegacySource {...props} />
  return (
    <Suspense fallback={<Loading pageActions={props.pageActions} />}>
      <DiagramCanvas {...props} opened={opened} stored={scene.payload} />
    </Suspense>
  )
}

function Loading({ pageActions }: Pick<ItemEditorProps, 'pageActions'>) {
  const t = useT()
  return (
    <div className="flex h-full flex-col">
      <EditorToolbar end={pageActions}>
        <span />
      </EditorToolbar>
      <p className="m-auto text-chrome-sm text-subtle">{t('excalidrawCanvas.loadingEditor')}</p>
    </div>
  )
}
