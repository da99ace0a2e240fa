import { create } from 'zustand'

// What was begun in a field for something new. It outlives the field, not the window.

interface Drafts {
  drafts: Readonly<Record<string, string>>
  pictures: Readonly<Record<string, PictureDraft>>
}

interface PictureDraft {
  // Counts what was attached and taken away: whoever prepares a picture sees by it whether it is
  // still wanted.
  seq: number
  isPending: boolean
  // Why the last one could not be attached.
  failure: string | null
  shot: ComposerShot | null
}

export interface ComposerShot {
  base64: string
  // Shows the picture as long as it is attached.
  url: string
}

const NO_PICTURE: PictureDraft = { seq: 0, isPending: false, failure: null, shot: null }

const useDrafts = create<Drafts>(() => ({ drafts: {}, pictures: {} }))

export function useComposerDraft(key: string) {
  const draft = useDrafts(state => state.drafts[key] ?? '')
  return {
    draft,
    setDraft: (text: string) => setComposerDraft(key, text),
    clearDraft: () => setComposerDraft(key, ''),
  }
}

// What could not be made comes back, before what was begun since.
export function restoreComposerDraft(key: string, sent: string): void {
  const begun = useDrafts.getState().drafts[key]
  setComposerDraft(key, begun ? `${sent}\n${begun}` : sent)
}

function setComposerDraft(key: string, text: string): void {
  const { [key]: _old, ...others } = useDrafts.getState().drafts
  useDrafts.setState({ drafts: text === '' ? others : { ...others, [key]: text } })
}

export function useComposerShot(key: string): PictureDraft {
  return useDrafts(state => state.pictures[key] ?? NO_PICTURE)
}

// The picture attached before stays until the new one is ready.
export function beginComposerShot(key: string): number {
  const { seq, shot } = pictureOf(key)
  setPicture(key, { seq: seq + 1, isPending: true, failure: null, shot })
  return seq + 1
}

type PreparedPicture<Reason extends string> =
  { ok: true; blob: Blob; base64: string } | { ok: false; reason: Reason }

// Does nothing when another one was attached, or this one taken away, since it began.
export function settleComposerShot<Reason extends string>(
  key: string,
  seq: number,
  result: PreparedPicture<Reason>,
): void {
  const picture = pictureOf(key)
  if (picture.seq !== seq) return
  if (!result.ok) {
    setPicture(key, { ...picture, isPending: false, failure: result.reason })
    return
  }
  const shot = { base64: result.base64, url: URL.createObjectURL(result.blob) }
  setPicture(key, { seq, isPending: false, failure: null, shot })
}

export function cancelComposerShot(key: string): void {
  setPicture(key, { ...NO_PICTURE, seq: pictureOf(key).seq + 1 })
}

// After something was sent: what belongs together goes together, and only if nothing of it was
// changed meanwhile.
export function clearComposerDraftsIfUnchanged(
  sentTexts: Readonly<Record<string, string>>,
  sentShotSeqs: Readonly<Record<string, number>>,
): void {
  const { drafts } = useDrafts.getState()
  const isUnchanged =
    Object.entries(sentTexts).every(([key, text]) => (drafts[key] ?? '') === text) &&
    Object.entries(sentShotSeqs).every(([key, seq]) => pictureOf(key).seq === seq)
  if (!isUnchanged) return
  for (const key in sentTexts) setComposerDraft(key, '')
  for (const key in sentShotSeqs) cancelComposerShot(key)
}

function pictureOf(key: string): PictureDraft {
  return useDrafts.getState().pictures[key] ?? NO_PICTURE
}

function setPicture(key: string, picture: PictureDraft): void {
  const { shot } = pictureOf(key)
  if (shot && shot !== picture.shot) URL.revokeObjectURL(shot.url)
  useDrafts.setState(({ pictures }) => ({ pictures: { ...pictures, [key]: picture } }))
}
