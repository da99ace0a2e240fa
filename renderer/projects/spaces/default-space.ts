import { DEFAULT_SPACE_ID, DEFAULT_SPACE_NAME } from '../../../shared/projects/spaces'
import type { Translate } from '../../../shared/translate'

// The built-in name follows the language; a name of the user's own stays.
export function localizedDefaultSpaceName(saved: string | null | undefined, t: Translate): string {
  const name = saved?.trim()
  return name && name !== DEFAULT_SPACE_NAME ? name : t('spaces.defaultName')
}

// The space folder of a new project. The default space has none.
export function resolveCreateProjectFolderId(activeSpaceId: string | null): string | null {
  return activeSpaceId === DEFAULT_SPACE_ID ? null : activeSpaceId
}

// Under which key the last used project of a space is remembered.
export function spaceMemoryKey(activeSpaceId: string | null): string | null {
  return resolveCreateProjectFolderId(activeSpaceId)
}
