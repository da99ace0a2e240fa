/*
 * Declares the deletion of a space, which must also name a second space.
 */
import { z } from 'zod'
import { CappedFolderId } from '../payload-caps'
import { request } from './channel'

export const spaceChannels = {
  'spaces:delete': request(
    z.object({ spaceId: CappedFolderId, transferToSpaceId: CappedFolderId }),
  ).answers<void>(),
}
