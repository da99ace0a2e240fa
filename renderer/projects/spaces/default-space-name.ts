import { DEFAULT_SPACE_NAME } from '../../../shared/spaces'
import type { Translate } from '../../../shared/translate'

// The built-in name follows the language; a name of the user's own stays.
export function localizedDefaultSpaceName(saved: string | null | undefined, t: Translate): string {
  const name = saved?.trim()
  return name && name !== DEFAULT_SPACE_NAME ? name : t('spaces.defaultName')
}
