import { z } from 'zod'
import { ITEM_BODY_MAX_CHARS, PAYLOAD_ID_MAX_CHARS } from '../limits'
import { request } from './channel'

export interface CaptureProject {
  id: string
  name: string
}

// What is not saved yet.
export const CaptureDraftSchema = z.object({
  // Of the field.
  text: z.string().max(ITEM_BODY_MAX_CHARS),
  // What could not be saved and has no place in the field any more.
  leftOver: z.string().max(ITEM_BODY_MAX_CHARS).nullable(),
})
export type CaptureDraft = z.infer<typeof CaptureDraftSchema>

// The window for a quick note.
export const captureChannels = {
  // Brings it to the front.
  'capture:show': request().answers<void>(),
  // The page tells that it stands there.
  'capture:ready': request().answers<void>(),
  'capture:hide': request().answers<void>(),
  'capture:projects': request().answers<{
    projects: CaptureProject[]
    targetProjectId: string | null
  }>(),
  // What former windows have left: it is this one's from now on.
  'capture:take-drafts': request().answers<CaptureDraft>(),
  // A draft is kept also while the store is locked.
  'capture:keep-draft': request(CaptureDraftSchema).answers<void>(),
  // Answers when the note is on disk, and else rejects.
  'capture:save': request(
    z.object({
      text: z.string().trim().min(1).max(ITEM_BODY_MAX_CHARS),
      projectId: z.string().max(PAYLOAD_ID_MAX_CHARS).optional(),
    }),
  ).answers<true>(),
  // By which the desktop opens it, as a terminal takes it.
  'capture:command': request().answers<string>(),
}
