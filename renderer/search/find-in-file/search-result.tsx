/*
 * Sums up the findings of one search and lists their fragments with the matches marked. One
 * pattern is built from the query that was searched with and handed to each Fragment, which cuts
 * the text before the first match and marks the rest. A query without words gives no pattern, and
 * the texts are shown as they came.
 */
import type { ExtractQuery, ExtractResult } from '../../../shared/channels/extract'
import { useT } from '../../ui'
import { formatCount } from './search-file'

export function FileSearchResult({
  searched,
  stats,
  preview,
}: ExtractResult & { searched: ExtractQuery }) {
  const t = useT()
  const matchPattern = patternOf(searched)
  const { matches, written, truncated } = stats
  const counts = { written: formatCount(written), matches: formatCount(matches) }
  const summary =
    matches === 0 && searched.query === ''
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
            <Fragment text={text} matchPattern={matchPattern} />
            {clipped && ' …'}
          </li>
        ))}
      </ol>
    </>
  )
}

// Of the text before a match only so much is shown that the match is in sight.
const BEFORE_CHARS = 80

function Fragment({ text, matchPattern }: { text: string; matchPattern: RegExp | null }) {
  if (!matchPattern) return text
  // The pattern's capturing group makes split keep the matches: "a foo b" gives "a ", "foo", " b",
  // with matches at the odd places.
  const [before = '', ...rest] = text.split(matchPattern)
  const lineStart = before.lastIndexOf('\n') + 1
  // Never reaches back over a line break. With 200 characters before the match and the last break
  // at 50, it is the greater of 51 and 120, so 120.
  const start = Math.max(lineStart, before.length - BEFORE_CHARS)
  // Without a match `before` is the whole text and stays uncut.
  const parts = rest.length > 0 ? [before.slice(start), ...rest] : [before]
  return (
    <>
      {rest.length > 0 && start > 0 && '… '}
      {parts.map((part, place) =>
        place % 2 === 1 ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: the parts have no other name
          <mark key={place} className="rounded-sm bg-match text-fg">
            {part}
          </mark>
        ) : (
          part
        ),
      )}
    </>
  )
}

// Splits a text so that each second part is a match.
function patternOf({ query, allWords, caseSensitive }: ExtractQuery): RegExp | null {
  // An empty word must go, as it would match at every place.
  const wanted = (allWords ? query.split(/\s+/) : [query]).filter(Boolean)
  if (wanted.length === 0) return null
  // Makes "a.b" find a real dot. Only syntax characters may be escaped here: under the 'u' flag an
  // escaped hyphen, for one, would make the pattern invalid.
  const escaped = wanted.map(text => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'))
  return new RegExp(`(${escaped.join('|')})`, caseSensitive ? 'u' : 'iu')
}
