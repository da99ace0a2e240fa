import type {
  EditorContextAction,
  EditorContextMenuRequest,
  EditorMenuPress,
} from '../shared/channels/editor'
import { wordAt } from '../shared/text/word-at'
import type { Connection } from './connection'

// Text fields and editors get the page's own context menu. The browser's is held back,
// the backend says what is wrong with the word under the pointer, and the page hears of
// it as of any event. A chosen suggestion is put in here, where the word was found.
export function offerEditorMenu(connection: Connection): Connection {
  let isKeyboard = false
  let latest: { menu: EditorContextMenuRequest; word: Word } | null = null

  // The event itself doesn't tell on every system what it comes from.
  window.addEventListener('pointerdown', () => (isKeyboard = false), true)
  window.addEventListener('keydown', () => (isKeyboard = true), true)

  // After the handlers of the page: menus of its own cancel the event.
  window.addEventListener('contextmenu', async event => {
    const place = event.defaultPrevented ? null : editingPlace(event.target)
    if (!place) return
    event.preventDefault()
    const word = isChecked(event.target) ? findWord(place, event, isKeyboard) : null
    const press: EditorMenuPress = {
      x: event.clientX,
      y: event.clientY,
      keyboardGesture: isKeyboard,
      ...abilities(place),
      word: word && word.text.length <= MAX_WORD_CHARS ? word.text : '',
    }
    try {
      const menu = (await connection.request(
        'editor:context-press',
        press,
      )) as EditorContextMenuRequest
      latest = word && { menu, word }
      connection.deliver('editor:context-menu', menu)
    } catch {
      // Without the backend there is no menu. The next press asks again.
    }
  })

  return {
    ...connection,
    request(channel, payload) {
      if (channel === 'editor:context-action') {
        const action = payload as EditorContextAction
        // At once: the page has just made sure that its text is still the same.
        if (action.action === 'replaceMisspelling' && latest?.menu.token === action.token) {
          const suggestion = latest.menu.suggestions[action.suggestionIndex]
          if (suggestion && Date.now() <= latest.menu.expiresAt) replace(latest.word, suggestion)
          latest = null
        }
      }
      return connection.request(channel, payload)
    },
  }
}

const MAX_WORD_CHARS = 256

type Field = HTMLInputElement | HTMLTextAreaElement
type Place = { field: Field } | { editor: HTMLElement }
type Word = { text: string } & ({ field: Field; start: number; end: number } | { range: Range })

function editingPlace(target: EventTarget | null): Place | null {
  if (!(target instanceof Element)) return null
  if (target instanceof HTMLTextAreaElement) return { field: target }
  if (target instanceof HTMLInputElement) return isTextInput(target) ? { field: target } : null
  // Things in a page that can't be typed into belong to its editor all the same.
  const editor = target.closest<HTMLElement>('[contenteditable]:not([contenteditable="false"])')
  return editor && { editor }
}

function isTextInput({ type }: HTMLInputElement): boolean {
  return ['text', 'search', 'url', 'email', 'password', 'tel', 'number'].includes(type)
}

function isChecked(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && target.spellcheck
}

function abilities(place: Place) {
  if ('editor' in place) {
    const hasSelection = !(getSelection()?.isCollapsed ?? true)
    const canSelectAll = place.editor.textContent !== ''
    return { canCut: hasSelection, canCopy: hasSelection, canPaste: true, canSelectAll }
  }
  const { field } = place
  const canWrite = !field.readOnly && !field.disabled
  // Some kinds of fields don't say what is selected in them.
  const hasSelection = field.selectionStart !== field.selectionEnd || field.selectionStart === null
  const canCopy = hasSelection && field.type !== 'password'
  return {
    canCut: canCopy && canWrite,
    canCopy,
    canPaste: canWrite,
    canSelectAll: field.value !== '',
  }
}

function findWord(place: Place, event: MouseEvent, isKeyboard: boolean): Word | null {
  const point = isKeyboard ? null : document.caretPositionFromPoint?.(event.clientX, event.clientY)
  if ('field' in place) {
    const { field } = place
    if (field.type === 'password' || field.readOnly) return null
    const offset = point?.offsetNode === field ? point.offset : field.selectionStart
    const found = offset === null ? null : wordAt(field.value, offset)
    return found && { field, ...found, text: field.value.slice(found.start, found.end) }
  }
  const selection = getSelection()
  const node = point ? point.offsetNode : selection?.focusNode
  const offset = point ? point.offset : selection?.focusOffset
  if (!(node instanceof Text) || offset === undefined || !place.editor.contains(node)) return null
  return wordInLine(node, offset)
}

// A word can change its look in the middle, so it is looked for in the whole line.
function wordInLine(node: Text, offset: number): Word | null {
  let line: Element | null = node.parentElement
  while (line && getComputedStyle(line).display.startsWith('inline')) line = line.parentElement
  if (!line) return null
  const pieces: { node: Text; start: number }[] = []
  let text = ''
  const walker = document.createTreeWalker(line, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT)
  for (let next = walker.nextNode(); next; next = walker.nextNode()) {
    if (next instanceof Text) {
      pieces.push({ node: next, start: text.length })
      text += next.data
      // A break or a picture parts words.
    } else if (!next.hasChildNodes()) text += '\n'
  }
  const here = pieces.find(piece => piece.node === node)
  const found = here && wordAt(text, here.start + offset)
  if (!found) return null
  const first = pieces.findLast(piece => piece.start <= found.start)
  const last = pieces.findLast(piece => piece.start < found.end)
  if (!first || !last) return null
  const range = document.createRange()
  range.setStart(first.node, found.start - first.start)
  range.setEnd(last.node, found.end - last.start)
  return { text: text.slice(found.start, found.end), range }
}

// As if it were typed: the editor writes it into its undo history.
function replace(word: Word, suggestion: string): void {
  if ('field' in word) {
    const { field, start, end, text } = word
    if (field.value.slice(start, end) !== text) return
    field.focus()
    field.setSelectionRange(start, end)
  } else {
    if (word.range.toString() !== word.text) return
    const selection = getSelection()
    selection?.removeAllRanges()
    selection?.addRange(word.range)
  }
  document.execCommand('insertText', false, suggestion)
}
