import { useEffect, useMemo, useState } from 'react'
import { Virtuoso } from 'react-virtuoso'
import type { ItemVersion } from '../../shared/records'
import { alignDiffSideBySide, countDiffChanges } from '../../shared/text/text-diff'
import { useT } from '../ui'
import type { ComparedTexts, ComparedVersions } from './compare-worker'
import { DiffCell, DiffLine } from './diff-line'
import { ROOM_AT_ENDS } from './room-at-ends'
import { type ChangeFormat, summarizeVersionChanges } from './version-changes'

export type DiffLayout = 'inline' | 'split'

interface VersionDiffProps extends ComparedVersions {
  format: ChangeFormat
  layout: DiffLayout
}

// How the older version became the newer one.
export function VersionDiff({ older, newer, format, layout }: VersionDiffProps) {
  const t = useT()
  const lines = useTextDiff(older, newer)
  const { added, removed } = countDiffChanges(lines ?? [])
  return (
    <div className="flex h-full flex-col text-chrome-sm">
      <ul className="shrink-0 px-4 pt-3 pb-2">
        {summarizeVersionChanges(older, newer, format).map(phrase => (
          <li key={phrase}>· {phrase}</li>
        ))}
      </ul>
      {lines === undefined && <Note>{t('history.loading')}</Note>}
      {lines === null && <Note>{t('history.textDiffTooLarge')}</Note>}
      {lines && added + removed > 0 && (
        <>
          <p className="shrink-0 px-4 pb-2 text-muted">
            {t('history.textDiffStat', { added, removed })}
          </p>
          <DiffText lines={lines} layout={layout} />
        </>
      )}
    </div>
  )
}

function Note({ children }: { children: string }) {
  return <p className="px-4 text-subtle">{children}</p>
}

// Undefined until the texts are compared, null when they are too large for it.
function useTextDiff(older: ItemVersion, newer: ItemVersion): ComparedTexts | undefined {
  const [found, setFound] = useState<{ of: ItemVersion[]; lines: ComparedTexts }>()
  useEffect(() => {
    const worker = new Worker(new URL('./compare-worker.ts', import.meta.url), { type: 'module' })
    worker.onmessage = ({ data }: MessageEvent<ComparedTexts>) => {
      setFound({ of: [older, newer], lines: data })
      worker.terminate()
    }
    worker.postMessage({ older, newer } satisfies ComparedVersions)
    return () => worker.terminate()
  }, [older, newer])
  return found?.of[0] === older && found.of[1] === newer ? found.lines : undefined
}

// What stands above the first change when the comparison opens.
const LINES_BEFORE = 2

function DiffText({ lines, layout }: { lines: NonNullable<ComparedTexts>; layout: DiffLayout }) {
  const isSplit = layout === 'split'
  const rows = useMemo(
    () => (isSplit ? alignDiffSideBySide(lines) : lines.map(line => ({ left: line, right: line }))),
    [lines, isSplit],
  )
  const firstChange = rows.findIndex(({ left, right }) => (left ?? right)?.kind !== 'equal')
  return (
    <Virtuoso
      key={layout}
      className="min-h-0 flex-1 border-surface-border border-t bg-sunken font-code text-chrome-sm"
      components={ROOM_AT_ENDS}
      initialTopMostItemIndex={Math.max(0, firstChange - LINES_BEFORE)}
      totalCount={rows.length}
      itemContent={place => {
        const { left, right } = rows[place] ?? {}
        return isSplit ? (
          <div className="grid grid-cols-2 divide-x divide-surface-border">
            <DiffCell line={left} />
            <DiffCell line={right} />
          </div>
        ) : (
          <div className="px-4">{left && <DiffLine line={left} />}</div>
        )
      }}
    />
  )
}
