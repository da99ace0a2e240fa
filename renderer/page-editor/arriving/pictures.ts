import type { RemoteImageRefusal } from '../../../shared/channels/attachments'
import { followArrival } from '../../transfer'
import { bringPictureToLeftPage } from './left-pages'

// Pictures on their way into pages. A page shows a placeholder with a token until its
// picture is stored. This goes on while the user writes, undoes or opens another tab, and
// the outcome waits for the placeholder as long as the window lives.

const MAX_CONCURRENT = 3
// A slow web site keeps nobody waiting: its picture stays behind as a link.
const PATIENCE_MS = 3000

export interface StoredPicture {
  attachmentId: string
  src: string
  width?: number | null
  naturalWidth?: number | null
  naturalHeight?: number | null
}

export type PictureOutcome =
  { kind: 'stored'; picture: StoredPicture } | { kind: 'refused'; reason: PictureRefusal }

// Pictures that lie in the HTML itself can fail to be stored too, as on a full disk.
export type PictureRefusal = RemoteImageRefusal | 'not-stored'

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
  void followArrival(place(picture.itemId, token, arrival), PATIENCE_MS)
  return arrival
}

async function place(itemId: string, token: string, { arrived }: PictureArrival): Promise<void> {
  const outcome = await arrived
  // First those who show its placeholder.
  await null
  if (outcome.kind === 'refused') return
  await bringPictureToLeftPage(itemId, token, outcome.picture)
}

// Of those whose placeholders stand in a page, or did.
export function shownArrivals(tokens: readonly string[]): PictureArrival[] {
  return tokens.flatMap(token => arrivals.get(token) ?? [])
}

export function forgetExpected(tokens: Iterable<string>): void {
  for (const token of tokens) {
    expected.delete(token)
  }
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
