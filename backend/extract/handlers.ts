/*
 * Routes the extract channels to the `extractions` object of the context and returns what it
 * answers. The id from the third argument goes first in every call, so no session or file id is
 * passed on without it.
 */
import type { extractChannels } from '../../shared/channels/extract'
import type { Basis, HandlersOf } from '../basis'
import type { Extractions } from './extractions'

export const extractHandlers: HandlersOf<
  typeof extractChannels,
  Basis & { extractions: Extractions }
> = {
  'extract:open': ({ fileId }, context, { id }) => context.extractions.open(id, fileId),
  'extract:run': ({ sessionId, query }, context, { id }) =>
    context.extractions.run(id, sessionId, query),
  'extract:cancel': ({ sessionId }, { extractions }, { id }) => extractions.cancel(id, sessionId),
  'extract:to-page': ({ sessionId, runId }, context, { id }) =>
    context.extractions.toPage(id, sessionId, runId),
  'extract:close': ({ sessionId }, { extractions }, { id }) => extractions.close(id, sessionId),
}
