import { type ReactNode, useId, useState } from 'react'
import type { Item, ItemVersion } from '../../../shared/records'
import { DiagramPreview } from '../../diagrams'
import { PageEmbedPreview } from '../../document'
import { itemById, useItemsStore } from '../../items'
import { Button, cn, useT } from '../../ui'
import { LowDiffText, useTextDiff } from '../../versions'
import type { ComparedSides } from './use-comparison'

interface ConflictComparisonProps {
  sides: ComparedSides
  locked: boolean
  currentLabel: string
  otherLabel: string
}

// Both texts side by side, and on demand what differs in their words.
export function ConflictComparison(props: ConflictComparisonProps) {
  const { sides, locked, currentLabel, otherLabel } = props
  const t = useT()
  if (sides.kind === 'loading') return <Note>{t('syncConflict.loading')}</Note>
  if (sides.kind === 'failed') {
    return (
      <p role="alert" className="mt-2 text-chrome-xs text-danger">
        {sides.reason}
      </p>
    )
  }
  const { item, current, other } = sides
  return (
    <div className="mt-2 flex flex-col gap-2">
      <div className="grid gap-2 sm:grid-cols-2">
        <Pane label={currentLabel} item={item} version={current} locked={locked} />
        <Pane label={otherLabel} item={item} version={other} locked={locked} />
      </div>
      {!locked && item.type !== 'diagram' && <TextChanges current={current} other={other} />}
    </div>
  )
}

function Note({ children }: { children: ReactNode }) {
  return <p className="mt-2 text-chrome-xs text-subtle">{children}</p>
}

interface PaneProps {
  label: string
  item: Item
  version: ItemVersion
  locked: boolean
}

function Pane({ label, item, version, locked }: PaneProps) {
  const labelId = useId()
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

function titleOf(itemId: string): string | null {
  return itemById(useItemsStore.getState().items, itemId)?.title ?? null
}

function TextChanges({ current, other }: { current: ItemVersion; other: ItemVersion }) {
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  const lines = useTextDiff(current, other)
  if (lines === null) return <Note>{t('history.textDiffTooLarge')}</Note>
  if (!lines?.some(({ kind }) => kind !== 'equal')) return null
  return (
    <>
      <Button
        variant="text"
        size="xs"
        aria-expanded={isOpen}
        className="self-start text-chrome-xs"
        onClick={() => setOpen(!isOpen)}
      >
        {t(isOpen ? 'syncConflict.hideExactTextChanges' : 'syncConflict.showExactTextChanges')}
      </Button>
      {isOpen && <LowDiffText lines={lines} />}
    </>
  )
}
