/*
 * Changes one address field of the model connection and announces the change by an event. The
 * address is classified first: an invalid one ends there, and a new one of the custom kind is
 * stored only after the user agrees. Refusals and errors while saving come back as an answer with
 * a reason.
 */
import { classifyLlmEndpoint } from '../../../shared/assistant/providers'
import type { ParsedPayloadOf } from '../../../shared/channels/channel'
import type { llmChannels, SetEndpointAnswer } from '../../../shared/channels/llm'
import { t } from '../../../shared/translate'
import type { Basis } from '../../basis'
import { changedConnection } from './connection'
import type { AssistantMemory } from './memory'

type Wish = ParsedPayloadOf<(typeof llmChannels)['llm:set-endpoint']>

// Where the questions go, with all that the model reads. For a server that nobody knows the user
// is asked in a dialog of the desktop: a page could answer one of its own.
export async function setEndpoint(
  context: Basis & { assistant: AssistantMemory },
  { field, value }: Wish,
): Promise<SetEndpointAnswer> {
  const { assistant, emit, host, log, settings } = context
  const question = (address: string) =>
    t(settings.onDevice().uiLocale, 'settings.connEndpointQuestion', { address })
  const endpoint = value === null ? null : classifyLlmEndpoint(value)
  if (endpoint?.kind === 'invalid') return { ok: false, reason: 'invalid' }
  try {
    // Compares the classified href, so storing the same address again opens no dialog. Neither
    // does null, which clears the field.
    const isNew = endpoint && endpoint.href !== settings.onDevice().llm[field]
    if (isNew && endpoint.kind === 'custom') {
      if (assistant.isAsking) return { ok: false, reason: 'busy' }
      // Nothing is awaited between the check and this line, so two requests can't both open a
      // dialog.
      assistant.isAsking = true
      const isAllowed = await host.dialogs.confirm(question(endpoint.href)).finally(() => {
        assistant.isAsking = false
      })
      if (isAllowed === null) return { ok: false, reason: 'dialog-failed' }
      if (!isAllowed) return { ok: false, reason: 'declined' }
    }
    // Read again, since the settings may have changed while the dialog was open.
    const { llm } = settings.onDevice()
    settings.save({ llm: changedConnection(llm, { [field]: endpoint?.href }) })
    emit('settings:llm-changed', undefined)
    return { ok: true }
  } catch (error) {
    log.error('llm:set-endpoint', error)
    return { ok: false, reason: 'error' }
  }
}
