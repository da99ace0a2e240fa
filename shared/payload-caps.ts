import { z } from 'zod'
import {
  BOARD_REORDER_MAX_GROUPS,
  COLLECTION_MAX_IDS,
  ITEM_BODY_MAX_CHARS,
  ITEM_TITLE_MAX_CHARS,
  PAYLOAD_ID_MAX_CHARS,
  REORDER_MAX_GROUPS,
  REORDER_MAX_IDS,
} from './limits'

// Hard limits on everything that a page can send. The cheap test of a raw list's length
// comes first, then its entries one by one up to the first bad one: a payload of any
// size costs little before it is refused.

const IPC_ERROR_MAX_ISSUES = 8

// A string with a hard limit. Nothing else looks at one that is too long, so that its
// message stands alone and costs nothing.
export function cappedText(max: number, message: string) {
  return z.string().max(max, { error: message, abort: true })
}

export function cappedId(kind: string) {
  return cappedText(PAYLOAD_ID_MAX_CHARS, `идентификатор ${kind} длиннее допустимого`)
}

export const CappedProjectId = cappedId('проекта')
export const CappedFolderId = cappedId('папки')
export const CappedItemId = cappedId('элемента')
// A task's status is the id of its column. Neither it nor the priority is ever empty.
export const CappedColumnId = cappedId('колонки').min(1)

export const CappedTitle = cappedText(ITEM_TITLE_MAX_CHARS, 'заголовок длиннее допустимого')
export const CappedBody = cappedText(ITEM_BODY_MAX_CHARS, 'тело элемента длиннее допустимого')

// Looks at a value that nobody has checked yet; what it can't judge is left to the schema.
export type OverflowTest = (raw: unknown) => string | undefined

// Refuses an overflowing value with the reason alone: `inner` never sees it.
export function withPayloadCap<Inner extends z.ZodType>(inner: Inner, overflow: OverflowTest) {
  return z
    .unknown()
    .superRefine((raw, context) => {
      const message = overflow(raw)
      if (message !== undefined) context.addIssue({ code: 'custom', message, continue: false })
    })
    .pipe(inner as unknown as z.ZodType<z.output<Inner>, unknown>) as unknown as z.ZodType<
    z.output<Inner>,
    z.input<Inner>
  >
}

export function countOverflow(max: number, reason: string): OverflowTest {
  return raw => (Array.isArray(raw) && raw.length > max ? reason : undefined)
}

// Repeats are refused, not merged: else copies of one id would slip past the count.
export function orderedIdsOverflow(max: number, tooMany: string, duplicate: string): OverflowTest {
  return raw => {
    if (!Array.isArray(raw)) return undefined
    if (raw.length > max) return tooMany
    const seen = new Set<string>()
    for (const id of raw) {
      if (typeof id !== 'string' || id.length > PAYLOAD_ID_MAX_CHARS) continue
      if (seen.has(id)) return duplicate
      seen.add(id)
    }
    return undefined
  }
}

export function failFastArray<Element extends z.ZodType>(
  element: Element,
  { min = 0 }: { min?: number } = {},
): z.ZodType<z.output<Element>[], z.input<Element>[]> {
  return z.unknown().transform((raw, context) => {
    if (!Array.isArray(raw)) {
      context.addIssue({ code: 'invalid_type', expected: 'array', input: raw })
      return z.NEVER
    }
    if (raw.length < min) {
      context.addIssue({
        code: 'too_small',
        origin: 'array',
        minimum: min,
        inclusive: true,
        input: raw,
      })
      return z.NEVER
    }
    const entries: z.output<Element>[] = []
    for (const [index, entry] of raw.entries()) {
      const parsed = element.safeParse(entry)
      if (!parsed.success) {
        addNestedIssues(context, parsed.error.issues, [index])
        return z.NEVER
      }
      entries.push(parsed.data)
    }
    return entries
  }) as unknown as z.ZodType<z.output<Element>[], z.input<Element>[]>
}

function addNestedIssues(
  context: z.RefinementCtx,
  issues: readonly z.core.$ZodIssue[],
  prefix: PropertyKey[],
): void {
  for (const issue of issues.slice(0, IPC_ERROR_MAX_ISSUES)) {
    context.addIssue({ ...issue, path: [...prefix, ...issue.path] })
  }
}

export const reorderUpdatesOverflow = groupsOverflow(
  'project_ids',
  REORDER_MAX_GROUPS,
  `групп в перестановке больше ${REORDER_MAX_GROUPS}`,
  REORDER_MAX_IDS,
  `проектов в перестановке больше ${REORDER_MAX_IDS}`,
)

export const boardReorderUpdatesOverflow = groupsOverflow(
  'item_ids',
  BOARD_REORDER_MAX_GROUPS,
  `колонок в перестановке больше ${BOARD_REORDER_MAX_GROUPS}`,
  COLLECTION_MAX_IDS,
  `карточек в перестановке больше ${COLLECTION_MAX_IDS}`,
)

function groupsOverflow(
  key: string,
  maxGroups: number,
  tooManyGroups: string,
  maxIds: number,
  tooManyIds: string,
): OverflowTest {
  return raw => {
    if (!Array.isArray(raw)) return undefined
    if (raw.length > maxGroups) return tooManyGroups
    let total = 0
    for (const group of raw) {
      const ids = typeof group === 'object' && group !== null ? group[key] : undefined
      if (Array.isArray(ids)) total += ids.length
      if (total > maxIds) return tooManyIds
    }
    return undefined
  }
}
