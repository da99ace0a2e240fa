import type { ExtractResult } from '../../../shared/channels/extract'
import { useT } from '../../ui'
import { formatCount } from './search-file'

export function FileSearchResult({ query, stats, preview }: ExtractResult & { query: string }) {
  const t = useT()
  const { matches, written, truncated } = stats
  const counts = { written: formatCount(written), matches: formatCount(matches) }
  const summary =
    matches === 0 && query === ''
      ? t('extract.headOfFile')
      : t('extract.foundCount', { count: counts.matches })
  return (
    <>
      <p role="status" className="tabular-nums">
        {/* Of the beginning of a file nothing was counted. */}
        {truncated && matches > 0 ? `${summary} · ${t('extract.truncatedNote', counts)}` : summary}
      </p>
      <ol className="max-h-60 divide-y divide-surface-border overflow-y-auto rounded-md bg-sunken">
        {preview.map(({ offset, text, clipped }) => (
          <li
            key={offset}
            className="select-text whitespace-pre-wrap px-2.5 py-2 font-code text-chrome-xs wrap-anywhere"
          >
            {text}
            {clipped && ' …'}
          </li>
        ))}
      </ol>
    </>
  )
}
