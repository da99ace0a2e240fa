import type { RemoteImageRefusal } from '../../../shared/channels/attachments'
import { writeIntoLeftPage } from './left-pages'

// Pictures on their way into pages. A page shows a placeholder with a token until its
// picture is stored. This goes on while the user writes, undoes or opens another tab, and
// the outcome waits for the placeholder as long as the window lives.

const MAX_CONCURRENT = 3

export interface StoredPicture {
  attachmentId: string
  src: string
  width?: number | null
  naturalWidth?: number | null
  naturalHeight?: number | null
}

export type PictureOutcome =
  { kind: 'stored'; picture: StoredPicture } | { kind: 'refused'; reason: RemoteImageRefusal }

export interface PictureArrival {
  // Null until it is known.
  outcome: PictureOutcome | null
  arrived: Promise<PictureOutcome>
}

interface ExpectedPicture {
  itemId: string
  store(): Promise<PictureOutcome>
}

const expected = new Map<string, ExpectedPicture>()
const arrivals = new Map<string, PictureArrival>()
// On their way until they stand in their pages.
const unplaced = new Set<Promise<void>>()
const waiting: (() => void)[] = []
let running = 0

// Nothing is fetched before the placeholder stands in a page: whoever takes a paste may
// leave its pictures out.
export function expectPicture(token: string, picture: ExpectedPicture): void {
  expected.set(token, picture)
}

// Asked by the placeholder, which is the sign to begin. Null: its picture is lost.
export function pictureArrival(token: string): PictureArrival | null {
  const picture = expected.get(token)
  if (!picture) return arrivals.get(token) ?? null
  expected.delete(token)
  const arrival: PictureArrival = {
    outcome: null,
    arrived: inTurn(picture.store).then(outcome => {
      arrival.outcome = outcome
      return outcome
    }),
  }
  arrivals.set(token, arrival)
  const placed = place(picture.itemId, token, arrival).finally(() => unplaced.delete(placed))
  unplaced.add(placed)
  return arrival
}

async function place(itemId: string, token: string, { arrived }: PictureArrival): Promise<void> {
  const outcome = await arrived
  // First those who show its placeholder.
  await null
  if (outcome.kind === 'refused') return
  await writeIntoLeftPage(itemId, token, outcome.picture).catch(error =>
    console.error('A picture could not be written into the page that was left:', error),
  )
}

// Of those whose placeholders stand in a page, or did.
export function shownArrivals(tokens: readonly string[]): PictureArrival[] {
  return tokens.flatMap(token => arrivals.get(token) ?? [])
}

export function forgetExpected(tokens: Iterable<string>): void {
  for (const token of tokens) expected.delete(token)
}

// For whoever is about to close a page. What comes from this machine is stored within
// moments; a slow web site keeps nobody waiting, its picture stays behind as a link.
export async function picturesArrived(longestWaitMs = 3000): Promise<void> {
  if (unplaced.size === 0) return
  await Promise.race([
    Promise.all(unplaced),
    new Promise(resolve => setTimeout(resolve, longestWaitMs)),
  ])
}

async function inTurn(store: () => Promise<PictureOutcome>): Promise<PictureOutcome> {
  if (running < MAX_CONCURRENT) running += 1
  else await new Promise<void>(resolve => waiting.push(resolve))
  try {
    return await store()
  } catch (error) {
    console.error('pending image resolve failed', error)
    return { kind: 'refused', reason: 'network' }
  } finally {
    // The place goes straight to the next.
    const next = waiting.shift()
    if (next) next()
    else running -= 1
  }
}
