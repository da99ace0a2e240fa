/*
 * Routes the page's calls on the llm channels to the modules that do the work. A chat message is
 * first tried as a capture, and only if it is none does it become a turn in the shared
 * AssistantMemory. Stopping goes through that same memory, while proposals are applied, dropped or
 * undone by the ids or the token that the page sends back.
 */
import { detectCapture } from '../../../shared/assistant/capture'
import type { llmChannels } from '../../../shared/channels/llm'
import type { Basis, HandlersOf } from '../../basis'
import type { OutsideDocuments } from '../../local-server/outside-documents'
import type { Search } from '../../search/search'
import type { WindowSettings } from '../../session/window-settings'
import { applyAction, applyActions } from '../proposals/apply'
import { dropProposals } from '../proposals/proposals'
import { undoActions } from '../proposals/undo'
import { capture } from './capture'
import type { AssistantMemory } from './memory'
import { setEndpoint } from './set-endpoint'
import { answerQuestion } from './turn'

type Needs = Basis & {
  assistant: AssistantMemory
  llmPatienceMs: number
  outsideDocuments: OutsideDocuments
  search: Search
  windowSettings: WindowSettings
}

export const llmHandlers: HandlersOf<typeof llmChannels, Needs> = {
  'llm:chat': (request, context, sender) => {
    // A capture is answered outside `run`, so it counts as no turn: `isAnswering` doesn't see it
    // and `llm:stop` can't abort it.
    const captured = detectCapture(request.message)
    if (captured) return capture(context, captured, request.projectId)
    const { requestId } = request
    // The `await` before `answerQuestion` matters: without it `finally` would start while the
    // answer is still being made.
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
