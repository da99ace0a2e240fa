import { z } from 'zod'
import { request } from './channel'
import { drawings } from './export'

export type PrintPageResult =
  { ok: true } | { ok: false; reason: 'no-printers' | 'busy' | 'locked' | 'failed' }

// What of a page doesn't come onto paper.
export interface PrintPrepared {
  dropped: string[]
  droppedAttachments: number
}

export const printChannels = {
  // Answers when the dialog has closed, whether the user printed or not.
  'print:page': request(
    z.object({ itemId: z.string().max(64), drawings }),
  ).answers<PrintPageResult>(),
}

export interface PrintEvents {
  // The dialog comes next.
  'print:prepared': PrintPrepared
}
