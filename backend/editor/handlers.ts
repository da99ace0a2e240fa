import type { editorChannels } from '../../shared/channels/editor'
import type { Basis, HandlersOf } from '../basis'
import type { Spelling } from '../spellcheck/spelling'
import type { MenuTokens } from './menu-tokens'

type Needs = Basis & { editorMenus: MenuTokens; spelling: Spelling }

export const editorHandlers: HandlersOf<typeof editorChannels, Needs> = {
  'editor:context-press': async ({ word, ...press }, { editorMenus, spelling }) => {
    const { isCorrect, suggestions } = await spelling.check(word)
    const misspelledWord = isCorrect ? '' : word
    return { ...press, ...editorMenus.open(misspelledWord), misspelledWord, suggestions }
  },

  // Only the page can read the clipboard and change its text: the bridge puts a
  // suggestion in, and a paste is approved while its menu is good.
  'editor:context-action': ({ token, action }, { editorMenus, spelling }) => {
    const menu = editorMenus.take(token)
    if (action === 'paste') return menu ? { ok: true } : { ok: false, reason: 'expired' }
    if (action === 'addToDictionary' && menu) spelling.ownWords.add(menu.word)
  },

  'editor:context-dismiss': ({ token }, { editorMenus }) => {
    editorMenus.take(token)
  },
}
