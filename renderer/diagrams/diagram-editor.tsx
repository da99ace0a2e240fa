import { lazy, Suspense, useState } from 'react'
import { parseDiagramItemBody } from '../../shared/pages/diagram-body'
import { useT } from '../ui'
import { EditorToolbar, type ItemEditorProps } from '../workspace'
import { LegacySource } from './legacy-source'

// Large, and needed by those alone who draw.
const DiagramCanvas = lazy(() => import('./canvas/diagram-canvas'))

// A diagram in a pane. It is mounted anew for each body that comes from outside.
export function DiagramEditor(props: ItemEditorProps) {
  const [scene] = useState(() => parseDiagramItemBody(props.body))
  if (scene.kind === 'legacy') return <LegacySource {...props} />
  return (
    <Suspense fallback={<Loading pageActions={props.pageActions} />}>
      <DiagramCanvas {...props} stored={scene.payload} />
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
