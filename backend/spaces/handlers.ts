/*
 * Deletes a space other than the default one and names the space that takes its place, with both
 * looked up within the write itself.
 */
import type { spaceChannels } from '../../shared/channels/spaces'
import { DEFAULT_SPACE_ID } from '../../shared/projects/spaces'
import type { HandlersOf } from '../basis'
import { UserError } from '../errors'
import { dissolveSpace, isSpace } from '../folders/store'
import { writeWithRemap } from '../items/remap-cards'

export const spaceHandlers: HandlersOf<typeof spaceChannels> = {
  'spaces:delete': ({ spaceId, transferToSpaceId }, context) => {
    const { store } = context
    if (spaceId === DEFAULT_SPACE_ID) throw new UserError('refusal.mainSpaceStays')
    writeWithRemap(context, 'space', () => {
      // From here on null means the default space, which needs no lookup. A space named as its own
      // target is refused like an unknown one.
      const target = transferToSpaceId === DEFAULT_SPACE_ID ? null : transferToSpaceId
      const isKnown = isSpace(store, spaceId) && (target === null || isSpace(store, target))
      if (!isKnown || target === spaceId) throw new UserError('refusal.noSpace')
      dissolveSpace(context, spaceId, target)
    })
    context.emit('items:changed', {})
  },
}
