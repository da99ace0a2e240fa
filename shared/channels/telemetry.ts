/*
 * Defines the one request that carries the page's reports: an error, a long task or a start. The
 * value of `kind` selects which fields are required, and the exported event type is inferred from
 * that same schema, so the two cannot drift apart.
 */
import { z } from 'zod'
import { request } from './channel'

const src = z.literal('renderer')

const RendererEventSchema = z.discriminatedUnion('kind', [
  z.object({
    src,
    kind: z.literal('renderer-error'),
    scope: z.string(),
    msg: z.string(),
    stack: z.string().optional(),
    componentStack: z.string().optional(),
  }),
  z.object({ src, kind: z.literal('longtask'), ms: z.number(), name: z.string() }),
  z.object({ src, kind: z.literal('renderer-boot'), mode: z.string(), tabs: z.number() }),
])
export type RendererEvent = z.infer<typeof RendererEventSchema>

export const telemetryChannels = {
  // `ok` false switches the page's sending off until its next load.
  'telemetry:record': request(RendererEventSchema).answers<{ ok: boolean }>(),
}
