import { z } from 'zod'

// The release notes that the program carries, and when to show them.

export const SemverSchema = z
  .string()
  .regex(/^(0|[1-9]\d*)\.(0|[1-9]\d*)\.(0|[1-9]\d*)$/, 'версия должна быть X.Y.Z')

const LocalizedSchema = z.strictObject({ ru: z.string().min(1), en: z.string().min(1) })

const DownloadSchema = z.strictObject({
  file: z.string().regex(/^[A-Za-z0-9][A-Za-z0-9._-]*$/),
  // Absent until the build is published.
  sha256: z
    .string()
    .regex(/^[0-9a-f]{64}$/)
    .optional(),
})

const DownloadsSchema = z.strictObject({
  windows: DownloadSchema.optional(),
  deb: DownloadSchema.optional(),
  appImage: DownloadSchema.optional(),
  macos: DownloadSchema.optional(),
})

const DATE_RE = /^(\d{4})-(\d{2})-(\d{2})$/

const ReleaseEntrySchema = z.strictObject({
  kind: z.literal('release'),
  version: SemverSchema,
  date: z.string().refine(isRealIsoDate, 'несуществующая дата'),
  tag: LocalizedSchema.optional(),
  items: z.array(LocalizedSchema).min(1),
  downloads: DownloadsSchema.optional(),
})
export type ReleaseEntry = z.infer<typeof ReleaseEntrySchema>

// Sums up older versions.
const RollupEntrySchema = z.strictObject({
  kind: z.literal('rollup'),
  heading: LocalizedSchema,
  period: LocalizedSchema,
  items: z.array(LocalizedSchema).min(1),
})

const ChangelogEntrySchema = z.discriminatedUnion('kind', [ReleaseEntrySchema, RollupEntrySchema])
export type ChangelogEntry = z.infer<typeof ChangelogEntrySchema>

// Releases newest first, each once; roll-ups behind them.
export const ChangelogSchema = z.array(ChangelogEntrySchema).superRefine((entries, context) => {
  const versions = new Set<string>()
  let previous: string | undefined
  let hasRollup = false
  for (const [index, entry] of entries.entries()) {
    const complain = (message: string) =>
      context.addIssue({ code: 'custom', message, path: [index] })
    if (entry.kind === 'rollup') {
      hasRollup = true
      continue
    }
    const { version } = entry
    if (previous !== undefined && compareVersions(version, previous) > 0) {
      complain(`порядок не newest-first: ${version} после ${previous}`)
    }
    if (versions.has(version)) complain(`дубль версии ${version}`)
    if (hasRollup) complain(`release ${version} стоит ниже rollup`)
    versions.add(version)
    previous = version
  }
})

export function isRealIsoDate(iso: string): boolean {
  const found = DATE_RE.exec(iso)
  if (!found) return false
  const [year, month, day] = found.slice(1).map(Number) as [number, number, number]
  const date = new Date(Date.UTC(year, month - 1, day))
  // The calendar takes 0 to 99 for years of the last century.
  date.setUTCFullYear(year, month - 1, day)
  return (
    date.getUTCFullYear() === year && date.getUTCMonth() === month - 1 && date.getUTCDate() === day
  )
}

// Positive when `a` is newer.
export function compareVersions(a: string, b: string): number {
  const partsA = a.split('.').map(Number)
  const partsB = b.split('.').map(Number)
  for (const index of [0, 1, 2]) {
    const difference = (partsA[index] ?? 0) - (partsB[index] ?? 0)
    if (difference !== 0) return difference
  }
  return 0
}

export function releasesUpTo(
  entries: readonly ChangelogEntry[],
  current: string,
): ChangelogEntry[] {
  return entries.filter(
    entry => entry.kind === 'rollup' || compareVersions(entry.version, current) <= 0,
  )
}

function releasesSince(
  entries: readonly ChangelogEntry[],
  seen: string,
  current: string,
): ReleaseEntry[] {
  return entries
    .filter(entry => entry.kind === 'release')
    .filter(
      ({ version }) => compareVersions(version, seen) > 0 && compareVersions(version, current) <= 0,
    )
}

const RU_MONTHS =
  'января февраля марта апреля мая июня июля августа сентября октября ноября декабря'.split(' ')
const EN_MONTHS = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ')

export function formatChangelogDate(iso: string, locale: string): string {
  const found = DATE_RE.exec(iso)
  if (!found) return iso
  const [year, month, day] = found.slice(1).map(Number) as [number, number, number]
  return locale === 'ru'
    ? `${day} ${RU_MONTHS[month - 1]} ${year}`
    : `${EN_MONTHS[month - 1]} ${day}, ${year}`
}

export interface MarkupSegment {
  kind: 'text' | 'code' | 'strong'
  text: string
}

// `code` and **strong**; they do not nest.
export function splitInlineMarkup(text: string): MarkupSegment[] {
  const segments: MarkupSegment[] = []
  let plain = ''
  let at = 0
  while (at < text.length) {
    const marker = text[at] === '`' ? '`' : text.startsWith('**', at) ? '**' : ''
    if (marker === '') {
      plain += text[at]
      at += 1
      continue
    }
    const start = at + marker.length
    const end = text.indexOf(marker, start)
    if (end < 0) {
      plain += text.slice(at)
      break
    }
    at = end + marker.length
    if (end === start) {
      plain += marker + marker
      continue
    }
    if (plain !== '') segments.push({ kind: 'text', text: plain })
    plain = ''
    segments.push({ kind: marker === '`' ? 'code' : 'strong', text: text.slice(start, end) })
  }
  if (plain !== '') segments.push({ kind: 'text', text: plain })
  return segments
}

const CHANGELOG_PAGE = 'https://zelkora.app/changelog.html'

export function changelogPageUrl(version: string): string {
  return `${CHANGELOG_PAGE}?v=${version}`
}

export type WhatsNewDecision =
  | { kind: 'wait' }
  | { kind: 'none' }
  | { kind: 'stamp' }
  | { kind: 'show'; releases: ReleaseEntry[] }

// What the card after an update does. The first answer other than "wait" counts for
// the whole run.
export function decideWhatsNew(input: {
  entries: readonly ChangelogEntry[]
  appVersion: string | null
  settings: { onboardingComplete: boolean; changelogSeenVersion?: string | undefined } | null
  storageLocked: boolean | null
  onboardedThisSession: boolean
}): WhatsNewDecision {
  const { entries, appVersion, settings, storageLocked } = input
  if (appVersion === null || settings === null || storageLocked === null) return { kind: 'wait' }
  if (!settings.onboardingComplete) return { kind: 'none' }
  if (storageLocked) return { kind: 'wait' }
  const seen = settings.changelogSeenVersion
  if (seen === undefined) {
    if (input.onboardedThisSession) return { kind: 'none' }
    return showOrStamp(
      entries
        .filter(entry => entry.kind === 'release')
        .filter(entry => entry.version === appVersion),
    )
  }
  if (compareVersions(seen, appVersion) === 0) return { kind: 'none' }
  return showOrStamp(releasesSince(entries, seen, appVersion))
}

// After a downgrade there is nothing newer to show, and the stamp goes back too.
function showOrStamp(releases: ReleaseEntry[]): WhatsNewDecision {
  return releases.length > 0 ? { kind: 'show', releases } : { kind: 'stamp' }
}
