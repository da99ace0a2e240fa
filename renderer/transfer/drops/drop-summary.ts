/*
 * Words the outcome of an import for a toast, and finds a title that is still free. The summary
 * names a few failures by file, while the longer list gives the reason for each one it shows; both
 * cut off at a fixed number and count the rest.
 */
import { translateCached as t, useToastStore } from '../../ui'

export interface DropBatchSummary {
  pages: number
  diagrams: number
  attachments: number
  firstCreatedId: string | null
}

export interface DropFailure {
  name: string
  reason: string
}

const NAMED = 3
const LISTED = 8
const LIST_MS = 15_000

export function summaryText(
  summary: DropBatchSummary,
  failedNames: readonly string[],
  skipped: number,
): string {
  const counts = [
    ['fileTransfer.createdPages', summary.pages],
    ['fileTransfer.createdDiagrams', summary.diagrams],
    ['fileTransfer.createdAttachments', summary.attachments],
  ] as const
  // A count of zero adds no words. If all are zero, the part about what was created is left out
  // too.
  const parts = counts.flatMap(([text, count]) => (count > 0 ? t(text, { count }) : []))
  return [
    parts.length > 0 && t('fileTransfer.created', { parts: parts.join(', ') }),
    failedNames.length > 0 && failedNamesTail(failedNames),
    skipped > 0 && t('fileTransfer.skipped', { count: skipped }),
  ]
    .filter(Boolean)
    .join('; ')
}

export function failedNamesTail(names: readonly string[]): string {
  // Five names: three are written out and 2 are counted.
  const more = names.length - NAMED
  const rest = more > 0 ? t('fileTransfer.andMore', { count: more }) : ''
  return t('fileTransfer.failed', { names: names.slice(0, NAMED).join(', ') + rest })
}

export function listFailures(failures: readonly DropFailure[]): void {
  const lines = failures.slice(0, LISTED).map(({ name, reason }) => `${name} — ${reason}`)
  // Ten failures give eight lines and a ninth for the other 2. With eight or fewer this is zero or
  // below, and nothing is added.
  const more = failures.length - LISTED
  if (more > 0) lines.push(t('fileTransfer.moreEntries', { count: more }))
  useToastStore.getState().push(lines.join('; '), 'warn', { durationMs: LIST_MS })
}

// The first free one: report.pdf, report (2).pdf, report (3).pdf.
export function dedupeTitle(taken: ReadonlySet<string>, proposed: string): string {
  if (!taken.has(proposed)) return proposed
  const dot = proposed.lastIndexOf('.')
  // The number goes before the last dot, but not when that dot is first or last: 'a.tar.gz'
  // becomes 'a.tar (2).gz', '.env' becomes '.env (2)'.
  const cut = dot > 0 && dot < proposed.length - 1 ? dot : proposed.length
  for (let number = 2; ; number++) {
    const title = `${proposed.slice(0, cut)} (${number})${proposed.slice(cut)}`
    if (!taken.has(title)) return title
  }
}
