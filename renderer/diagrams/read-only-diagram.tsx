/*
 * Stands in for a diagram with an icon and its title, and never parses or loads the drawing.
 */
import { Network } from 'lucide-react'
import { itemById, useItemsStore } from '../items'
import { useT } from '../ui'
import { EditorToolbar, type ItemEditorProps } from '../workspace'

// Says which diagram this is. Its text is nothing to read.
export function ReadOnlyDiagram({ itemId, pageActions }: ItemEditorProps) {
  const t = useT()
  // Selecting just the title means that other changes to the items don't render this again. A
  // missing item or an empty title gives the fallback text.
  const title = useItemsStore(state => itemById(state.items, itemId)?.title)
  return (
    <div className="flex h-full flex-col bg-surface">
      <EditorToolbar end={pageActions} />
      <div className="flex min-h-0 flex-1 flex-col items-center justify-center gap-3 p-6 text-subtle">
        <Network aria-hidden size={28} />
        <p className="max-w-full truncate text-chrome-md">
          {title || t('workspacePane.diagramFallback')}
        </p>
      </div>
    </div>
  )
}
