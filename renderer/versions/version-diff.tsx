/*
 * Shows how one version became another: first phrases for the changed properties, then for a
 * diagram both drawings one above the other, then the changed text with its counts. The caller
 * must pass the versions in order of time, since nothing here sorts them. The text comparison
 * comes from a hook and can arrive later than the rest, which is drawn at once.
 */
import type { ItemVersion } from '../../shared/records'
import { countDiffChanges } from '../../shared/text/text-diff'
import { useT } from '../ui'
import { itemEditorOf } from '../workspace'
import type { ComparedVersions } from './compare-worker'
import { type DiffLayout, DiffText } from './diff-text'
import { LIVE_ID } from './item-on-screen'
import { useTextDiff } from './use-text-diff'
import { type ChangeFormat, summarizeVersionChanges } from './version-changes'
import { formatVersionWhen } from './version-rules'

/**
 * Takes the pair as `older` and `newer`, so a loaded comparison can be spread straight into the
 * props.
 */
interface VersionDiffProps extends ComparedVersions {
  format: ChangeFormat
  layout: DiffLayout
}

// How the older version became the newer one.
export function VersionDiff({ older, newer, format, layout }: VersionDiffProps) {
  const t = useT()
  // Undefined while it is being worked out, null when the text is too large, otherwise the lines.
  const lines = useTextDiff(older, newer)
  // Zero for both where there are no lines. Equal texts give zero too, and the whole text part is
  // then left out.
  const { added, removed } = countDiffChanges(lines ?? [])
  return (
    <div className="flex h-full flex-col text-chrome-sm">
      <ul className="shrink-0 px-4 pt-3 pb-2">
        {summarizeVersionChanges(older, newer, format).map(phrase => (
          <li key={phrase}>· {phrase}</li>
        ))}
      </ul>
      {newer.item_type === 'diagram' && (
        <div className="grid min-h-0 flex-2 grid-rows-2 gap-2 px-4 pb-3">
          <Drawing version={older} format={format} />
          <Drawing version={newer} format={format} />
        </div>
      )}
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

/**
 * The present state is known by its id and captioned as such, because its time can be that of the
 * active version. Others show their label, or their time if they have none.
 */
function Drawing({ version, format }: { version: ItemVersion; format: ChangeFormat }) {
  const { id, label, created_at, body } = version
  // An editor without a preview leaves the frame empty, and the caption still stands.
  const Preview = itemEditorOf('diagram')?.preview
  const when = formatVersionWhen(created_at, format.locale)
  return (
    <figure className="flex min-h-0 flex-col gap-1">
      <figcaption className="truncate text-chrome-xs text-subtle">
        {id === LIVE_ID ? format.t('history.currentState') : (label ?? when)}
      </figcaption>
      <div className="min-h-0 flex-1 rounded-md border border-surface-border bg-editor-bg">
        {Preview && <Preview body={body ?? null} />}
      </div>
    </figure>
  )
}

function Note({ children }: { children: string }) {
  return <p className="px-4 text-subtle">{children}</p>
}
