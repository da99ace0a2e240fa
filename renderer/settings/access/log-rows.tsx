/*
 * Draws a short scrolling list of log lines, with the text cut to one line on the left and the
 * time relative to now on the right. The time is worked out while rendering, so it moves on with
 * the next render, not by itself.
 */
import { formatRelativeToNow } from '../../../shared/schedule/days'
import { useLocaleTag } from '../../ui'

interface LogRow {
  id: string
  ts: string
  text: string
  // Behind the time.
  mark?: string
}

export function LogRows({ rows }: { rows: readonly LogRow[] }) {
  const locale = useLocaleTag()
  return (
    <ul className="max-h-48 overflow-y-auto text-chrome-xs">
      {rows.map(({ id, mark, text, ts }) => (
        <li key={id} className="flex items-baseline gap-4 py-0.5">
          <span className="min-w-0 flex-1 truncate">{text}</span>
          <span className="shrink-0 text-subtle tabular-nums">
            {formatRelativeToNow(ts, locale)}
            {mark}
          </span>
        </li>
      ))}
    </ul>
  )
}
