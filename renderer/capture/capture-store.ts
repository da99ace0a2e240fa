import { create } from 'zustand'
import type { CaptureDraft, CaptureProject } from '../../shared/channels/capture'
import { invoke, translateCached as t } from '../ui'
import { keepDraft, keepLastDraft, takeDrafts } from './draft'

// The one rule here: a text leaves the field only when it is stored, and a text that was not
// stored never leaves the window.

interface CaptureState {
  // Of the field. Answers are compared with this, never with what was drawn last.
  text: string
  status: CaptureStatus
  // What is being saved, as it stood in the field.
  sent: string | null
  // What was saved and leaves the field in a moment.
  confirmed: string | null
  // What could not be saved and has no place in the field any more.
  leftOver: string | null
  // What was written before the store was locked. It comes back when that is open again.
  hidden: CaptureDraft | null
  // What earlier windows have left is here.
  areDraftsTaken: boolean
  projects: readonly CaptureProject[]
  // A locked store doesn't tell its projects.
  areProjectsKnown: boolean
  targetId: string | null
}

export type CaptureStatus =
  { kind: 'idle' | 'saving' | 'saved' | 'saved-stale' } | { kind: 'error'; message: string }

// How long "saved" stands there before the window goes.
const CONFIRM_MS = 150

export const useCapture = create<CaptureState>(() => ({
  text: '',
  leftOver: null,
  hidden: null,
  areDraftsTaken: false,
  status: { kind: 'idle' },
  sent: null,
  confirmed: null,
  projects: [],
  areProjectsKnown: false,
  targetId: null,
}))

const { getState: get, setState: set } = useCapture

useCapture.subscribe((state, before) => {
  const draft = draftOf(state)
  const { text, leftOver } = draftOf(before)
  if (draft.text !== text || draft.leftOver !== leftOver) keepDraft(draft)
})

// All that is not saved yet.
function draftOf({ text, leftOver, hidden, sent, confirmed }: CaptureState): CaptureDraft {
  const left = sent === null || text.includes(sent) ? leftOver : joined(leftOver, sent)
  return together(hidden, { text: text === confirmed ? '' : text, leftOver: left })
}

// Where the text begins that was typed since the window came.
let typedFrom = 0

export function markArrival(): void {
  typedFrom = get().text.length
}

// Letters that were typed before the window came stand before what was typed since.
export function addLetters(letters: string): void {
  const { text } = get()
  set({ text: text.slice(0, typedFrom) + letters + text.slice(typedFrom) })
}

export const setText = (text: string) => set({ text })
export const pickTarget = (targetId: string) => set({ targetId })

export function hide(): void {
  invoke('capture:hide').catch(() => {})
  // At a locked store the next one may be somebody else.
  if (!get().areProjectsKnown) hideContent()
}

// Each time the window comes to the front.
export async function arrive(): Promise<void> {
  const drafts = get().areDraftsTaken
    ? keepLastDraft()
    : // What was typed meanwhile comes after them.
      takeDrafts(draft => {
        set({ ...withBefore(draft), areDraftsTaken: true })
      })
  await Promise.all([drafts, loadProjects()])
}

function withBefore(draft: CaptureDraft | null): CaptureDraft {
  const { text, leftOver } = get()
  const whole = together(draft, { text, leftOver })
  typedFrom += whole.text.length - text.length
  return whole
}

// The target stays what it is as long as it is there.
async function loadProjects(): Promise<void> {
  const answer = await invoke('capture:projects').catch(() => null)
  if (!answer) return
  set({ ...withBefore(get().hidden), hidden: null })
  const { projects, targetProjectId } = answer
  set(({ targetId }) => ({
    projects,
    areProjectsKnown: true,
    targetId: projects.some(({ id }) => id === targetId) ? targetId : targetProjectId,
  }))
}

// The store was locked.
export function hideContent(): void {
  const hidden = draftOf(get())
  set({ projects: [], areProjectsKnown: false, hidden, text: '', leftOver: null })
  typedFrom = 0
}

// Another store has come, which doesn't have what was kept in the one before.
export function keepInNewStore(): void {
  const draft = draftOf(get())
  if (draft.text || draft.leftOver) keepDraft(draft)
}

export function cycleTarget(step: 1 | -1): void {
  const { projects, targetId } = get()
  if (projects.length < 2) return
  const place = projects.findIndex(({ id }) => id === targetId)
  const next = place < 0 ? 0 : (place + step + projects.length) % projects.length
  set({ targetId: projects[next]?.id ?? null })
}

let confirming: ReturnType<typeof setTimeout> | undefined

export async function save(): Promise<void> {
  const { text, sent, confirmed, targetId } = get()
  if (sent !== null) return
  const trimmed = text.trim()
  // Pressed again while it says that the note is saved.
  if (confirmed !== null && trimmed === confirmed.trim()) return
  clearTimeout(confirming)
  if (trimmed === '') {
    set({ confirmed: null, status: { kind: 'idle' } })
    hide()
    return
  }
  set({ sent: text, confirmed: null, status: { kind: 'saving' } })
  try {
    const isStored = await invoke('capture:save', {
      text: trimmed,
      ...(targetId !== null && { projectId: targetId }),
    })
    if (!isStored) throw new Error()
    confirm(text)
  } catch (error) {
    fail(text, error)
  }
}

function confirm(saved: string): void {
  // The user went on writing.
  if (get().text !== saved) {
    set({ sent: null, status: { kind: 'saved-stale' } })
    return
  }
  set({ sent: null, confirmed: saved, status: { kind: 'saved' } })
  confirming = setTimeout(() => {
    const isDone = get().text === saved
    set({
      confirmed: null,
      status: { kind: isDone ? 'idle' : 'saved-stale' },
      ...(isDone && { text: '' }),
    })
    if (isDone) hide()
  }, CONFIRM_MS)
}

function fail(unsaved: string, error: unknown): void {
  const message = (error instanceof Error && error.message) || t('capture.failed')
  set(({ text, leftOver }) => ({
    sent: null,
    status: { kind: 'error', message },
    ...(!text.includes(unsaved) &&
      (text === '' ? { text: unsaved } : { leftOver: joined(leftOver, unsaved) })),
  }))
  // The project may be gone.
  void loadProjects()
  // Whoever has turned away by now takes the note for saved.
  if (!document.hasFocus()) invoke('capture:show').catch(() => {})
}

export function putBack(): void {
  set(({ text, leftOver }) => ({ text: joined(text, leftOver), leftOver: null }))
}

function together(earlier: CaptureDraft | null, { text, leftOver }: CaptureDraft): CaptureDraft {
  return {
    text: joined(earlier?.text ?? '', text),
    leftOver: joined(earlier?.leftOver ?? null, leftOver) || null,
  }
}

function joined(...texts: (string | null)[]): string {
  return texts.filter(Boolean).join('\n\n')
}
