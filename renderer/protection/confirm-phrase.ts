import type { Translate } from '../../shared/translate'
import { invoke, useToastStore } from '../ui'
import { refusalText } from './dialog-parts'

// The phrase is written down, so that the one before opens nothing any more. False: that could not be
// noted, and both go on.
export async function confirmPhrase(t: Translate): Promise<boolean> {
  try {
    await invoke('storage:confirm-recovery')
    return true
  } catch (failure) {
    const message = refusalText(failure, t('storagePwd.phraseCreateFailed'))
    useToastStore.getState().push(message, 'error')
    return false
  }
}
