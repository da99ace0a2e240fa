/*
 * Draws the two versions of a conflicting page next to each other, and below them the differences
 * in their text. The caller passes a state that is loading, failed or ready; only the ready one
 * carries the item and both versions. Each side goes through the same pane, which picks a diagram
 * or a page preview.
 */
import { Suspense, useId } from 'react'
import type { Item, ItemVersion } from '../../../shared/records'
import { DiagramPreview } from '../../diagrams'
import { PageEmbedPreview } from '../../document'
import { itemById, useItemsStore } from '../../items'
import { cn, useT } from '../../ui'
import { TextChanges } from '../../versions'
import type { ComparedSides } from './use-comparison'

interface ConflictComparisonProps {
  sides: ComparedSides
  /**
   * Only a starting point: it takes effect while the other version's body is null.
   */
  locked: boolean
  currentLabel: string
  otherLabel: string
}

// Both texts side by side, and on demand what differs in their words.
export function ConflictComparison(props: ConflictComparisonProps) {
  const { sides, currentLabel, otherLabel } = props
  const t = useT()
  if (sides.kind === 'loading') {
    return <p className="mt-2 text-chrome-xs text-subtle">{t('syncConflict.loading')}</p>
  }
  if (sides.kind === 'failed') {
    return (
      <p role="alert" className="mt-2 text-chrome-xs text-danger">
        {sides.reason}
      </p>
    )
  }
  // From here on the kinds loading and failed are ruled out, so TypeScript lets these three be
  // read. The current version counts as the older text in the comparison below, the other one as
  // the newer.
  const { item, current, other } = sides
  // Whoever has opened the page with its password may read both.
  const locked = props.locked && other.body === null
  return (
    <div className="mt-2 flex flex-col gap-2">
      <div className="grid gap-2 sm:grid-cols-2">
        <Pane label={currentLabel} item={item} version={current} locked={locked} />
        <Pane label={otherLabel} item={item} version={other} locked={locked} />
      </div>
      {!locked && item.type !== 'diagram' && (
        // What lies below stays in its place while the texts are compared.
        <div className="flex min-h-control-sm flex-col gap-2">
          <Suspense>
            <TextChanges older={current} newer={other} />
          </Suspense>
        </div>
      )}
    </div>
  )
}

interface PaneProps {
  label: string
  item: Item
  version: ItemVersion
  locked: boolean
}

/**
 * A missing body is handed to either preview as null.
 */
function Pane({ label, item, version, locked }: PaneProps) {
  const labelId = useId()
  // A locked diagram goes to the page preview instead, since only that one is told about the lock.
  // A drawing gets a fixed height, while text grows up to the same limit and then scrolls.
  const isDrawing = item.type === 'diagram' && !locked
  return (
    <figure aria-labelledby={labelId} className="flex min-w-0 flex-col">
      <figcaption id={labelId} className="mb-1 text-chrome-xs text-subtle wrap-anywhere">
        {label}
      </figcaption>
      <div
        className={cn(
          'select-text overflow-y-auto rounded-md border border-surface-border bg-editor-bg',
          isDrawing ? 'h-72' : 'max-h-72 flex-1',
        )}
      >
        {isDrawing ? (
          <DiagramPreview body={version.body ?? null} />
        ) : (
          <PageEmbedPreview
            body={version.body ?? null}
            // The page may have become a plain text on one side only.
            bodyFormat={version.snapshot?.body_format ?? item.body_format ?? null}
            locked={locked}
            resolveEmbedTitle={titleOf}
          />
        )}
      </div>
    </figure>
  )
}

/**
 * Reads the store at the moment of the call, without subscribing; an item that isn't there gives
 * null.
 */
function titleOf(itemId: string): string | null {
  return itemById(useItemsStore.getState().items, itemId)?.title ?? null
}
