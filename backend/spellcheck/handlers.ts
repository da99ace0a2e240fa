/*
 * Answers from the same Spelling object that checks words, so a removed word is no longer excused
 * at the next check.
 */
import type { spellcheckChannels } from '../../shared/channels/spellcheck'
import type { Basis, HandlersOf } from '../basis'
import type { Spelling } from './spelling'

export const spellcheckHandlers: HandlersOf<
  typeof spellcheckChannels,
  Basis & { spelling: Spelling }
> = {
  'spellcheck:dictionary-status': (_payload, { spelling }) => spelling.status(),

  'spellcheck:list-words': (_payload, { spelling }) => spelling.ownWords.list(),

  'spellcheck:remove-word': ({ word }, { spelling, log }) => {
    try {
      spelling.ownWords.remove(word)
      // Also the answer for a word that wasn't in the list: nothing is written then.
      return { outcome: 'removed' }
    } catch (error) {
      log.error('spellcheck', error)
      return { outcome: 'failed' }
    }
  },
}
