import { countDiffChanges } from '../../shared/text/text-diff'
import { useT } from '../ui'
import type { ComparedVersions } from './compare-worker'
import { type DiffLayout, DiffText } from './diff-text'
import { useTextDiff } from './use-text-diff'
import { type ChangeFormat, summarizeVersionChanges } from './version-changes'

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
