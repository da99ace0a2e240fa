import { DEFAULT_SPACE_NAME } from '../../shared/projects/spaces'
import type { Translate } from '../ui'

// The built-in name follows the language; a name of the user's own stays.
export function localizedDefaultSpaceName(saved: string | null | undefined, t: Translate): string {
  const name = saved?.trim()
  return name && name !== DEFAULT_SPACE_NAME ? name : t('spaces.defaultName')
}
