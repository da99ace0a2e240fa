import { generateKeyBetween, generateNKeysBetween } from 'fractional-indexing'
import { longestRise } from '../lists/longest-rise'
import type { Item } from '../records'
import { compareUnits } from '../text/compare-units'

// Cards and tree rows stand by fractional keys: between two neighbours there is
// always room for another, so a move gives one card a new key and renumbers none.
// Keys compare by code units, never by a language's rules.

export function isValidOrderKey(key: unknown): key is string {
  // The generator takes letters of other alphabets and makes nonsense of them.
  if (typeof key !== 'string' || !/^[0-9A-Za-z]+$/.test(key)) return false
  try {
    generateKeyBetween(key, null)
    return true
  } catch {
    return false
  }
}

// The key behind the given one; null stands for an empty list.
export function keyAfter(last: string | null): string {
  return generateKeyBetween(last, null)
}

type Ranked = Pick<Item, 'id'> & { board_rank?: string | null | undefined }

// Cards without a rank stand last; equal ones stand by id.
function compareBoardRank(a: Ranked, b: Ranked): number {
  const rankA = a.board_rank ?? null
  const rankB = b.board_rank ?? null
  if (rankA !== rankB) {
    if (rankA === null) return 1
    if (rankB === null) return -1
    return compareUnits(rankA, rankB)
  }
  return compareUnits(a.id, b.id)
}

export function sortBoardItems<Card extends Ranked>(items: readonly Card[]): Card[] {
  return [...items].sort(compareBoardRank)
}

// New keys for as few cards as possible, so that all stand in the wanted order.
export function assignBoardRanks(
  desiredIds: readonly string[],
  rankById: ReadonlyMap<string, string | null | undefined>,
): Map<string, string> {
  const ranks = desiredIds.map(id => {
    const rank = rankById.get(id)
    return isValidOrderKey(rank) ? rank : null
  })
  const kept = longestRise(ranks)
  const assigned = new Map<string, string>()
  let start = 0
  while (start < desiredIds.length) {
    if (kept.has(start)) {
      start += 1
      continue
    }
    let end = start
    while (end < desiredIds.length && !kept.has(end)) end += 1
    const keys = generateNKeysBetween(ranks[start - 1] ?? null, ranks[end] ?? null, end - start)
    for (const [offset, key] of keys.entries()) {
      assigned.set(desiredIds[start + offset] as string, key)
    }
    start = end
  }
  return assigned
}

export function boardRankAfterLast(
  items: readonly Pick<Item, 'on_board' | 'project_id' | 'status' | 'board_rank'>[],
  projectId: string,
  columnId: string,
): string {
  let last: string | null = null
  for (const item of items) {
    if (!item.on_board || item.project_id !== projectId || item.status !== columnId) continue
    const rank = item.board_rank
    if ((last === null || (rank ?? '') > last) && isValidOrderKey(rank)) last = rank
  }
  return keyAfter(last)
}
