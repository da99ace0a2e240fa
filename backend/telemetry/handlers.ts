import type { telemetryChannels } from '../../shared/channels/telemetry'
import type { HandlersOf } from '../context'

export const telemetryHandlers: HandlersOf<typeof telemetryChannels> = {
  'telemetry:record': (event, { telemetry }) => {
    telemetry.record(event)
    return { ok: true }
  },
}
