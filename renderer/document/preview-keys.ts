/*
 * Turns messages from a preview's frame into events on the frame element, so that the page's own
 * listeners handle them as they bubble. Named search keys are looked up in a table, while other
 * hotkeys bring their press along.
 */
import {
  type PreviewKeyPress,
  parsePreviewHotkey,
  parsePreviewInteract,
  parsePreviewSearchKey,
} from '../../shared/pages/preview-messages'

const COMMAND = { ctrlKey: true, metaKey: false, shiftKey: false, altKey: false }
const NAMED = {
  find: { ...COMMAND, key: 'f', code: 'KeyF' },
  outline: { ...COMMAND, key: 'o', code: 'KeyO', shiftKey: true },
  escape: { ...COMMAND, key: 'Escape', code: 'Escape', ctrlKey: false },
} as const satisfies Record<string, PreviewKeyPress>

// What is pressed in a frame does what it would do in the page at its place. Answers how to stop.
export function passFramePresses(frame: HTMLIFrameElement): () => void {
  const receive = ({ source, data }: MessageEvent) => {
    // A frame outside the document has a null `contentWindow`, which a message without a source
    // would otherwise match.
    if (source === null || source !== frame.contentWindow) return
    const named = parsePreviewSearchKey(data)
    const press = named ? NAMED[named.key] : parsePreviewHotkey(data)?.press
    const options = { bubbles: true, cancelable: true }
    if (press) frame.dispatchEvent(new KeyboardEvent('keydown', { ...press, ...options }))
    const use = parsePreviewInteract(data)
    if (use) frame.dispatchEvent(new PointerEvent(use.kind, options))
  }
  window.addEventListener('message', receive)
  return () => window.removeEventListener('message', receive)
}
