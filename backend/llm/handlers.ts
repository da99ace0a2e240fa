/*
 * Ties each channel of the assistant to the function that does its work. A chat message is first
 * tried as a capture, and only what detectCapture does not recognise becomes a question for the
 * model. Such an answer runs under the page's id and the request's id, the same pair that a stop
 * passes on.
 */
import { detectCapture } from '../../shared/assistant/capture'
import type { llmChannels } from '../../shared/channels/llm'
import type { HandlersOf } from '../context'
import { applyAction, applyActions } from './apply'
import { capture } from './capture'
import { dropProposals } from './proposals'
import { setEndpoint } from './set-endpoint'
import { answerQuestion } from './turn'
import { undoActions } from './undo'

export const llmHandlers: HandlersOf<typeof llmChannels> = {
  'llm:chat': (request, context, sender) => {
    // This returns before assistant.run, so a capture is not registered as a running answer and
    // gets no signal.
    const captured = detectCapture(request.message)
    if (captured) return capture(context, captured, request.projectId)
    const { requestId } = request
    return context.assistant.run({ pageId: sender.id, requestId }, async signal => {
      try {
        return await answerQuestion(context, request, sender, signal)
      } finally {
        // The page hears no event of this answer once it has it: the last ones leave first.
        await new Promise(resolve => setImmediate(resolve))
      }
    })
  },

  'llm:stop': (payload, { assistant }, sender) => assistant.stop(sender.id, payload?.requestId),
  'llm:apply-action': ({ actionId }, context) => applyAction(context, actionId),
  'llm:apply-actions': ({ actionIds }, context) => applyActions(context, actionIds),
  'llm:cancel-action': ({ actionId }, { store }) => dropProposals(store, [actionId]),
  'llm:undo-actions': ({ undoToken }, context) => undoActions(context, undoToken),
  'llm:set-endpoint': (payload, context) => setEndpoint(context, payload),
}
