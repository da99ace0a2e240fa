/*
 * Hands each event from the page to `Telemetry` and answers ok, even when the event was dropped or
 * couldn't be written.
 */
import type { telemetryChannels } from '../../shared/channels/telemetry'
import type { Basis, HandlersOf } from '../basis'
import type { Telemetry } from './telemetry'

export const telemetryHandlers: HandlersOf<
  typeof telemetryChannels,
  Basis & { telemetry: Telemetry }
> = {
  'telemetry:record': (event, { telemetry }) => {
    telemetry.record(event)
    return { ok: true }
  },
}
