import { type EditorState, NodeSelection, Plugin } from 'prosemirror-state'
import { invoke } from '../../ui'
import { addPicturesWhenCopied } from './copied-pictures'

// Copied pictures can be pasted into other programs too, which don't know the addresses of ours. The
// clipboard has the page's own copy at once, and what they show a moment later: of one alone its
// pixels, and those among text stand in it.
export function imageCopyPlugin(): Plugin {
  return new Plugin({
    props: {
      handleDOMEvents: {
        copy(view) {
          const url = copyableImageUrl(view.state)
          // The page's copy is written when this event is over, and would replace the pixels.
          if (url) setTimeout(() => copyPixels(url))
          else addPicturesWhenCopied('copy')
          return false
        },
        cut() {
          addPicturesWhenCopied('cut')
          return false
        },
      },
    },
  })
}

export function copyableImageUrl({ selection }: EditorState): string | null {
  if (!(selection instanceof NodeSelection) || selection.node.type.name !== 'image_figure') {
    return null
  }
  const { attachmentId, src, pendingToken } = selection.node.attrs
  const isStored = !pendingToken && attachmentId && src.startsWith('zelkora-attachment://')
  return isStored ? src : null
}

function copyPixels(url: string): void {
  invoke('attachments:copy-image', { url }).catch(error =>
    console.warn('attachments:copy-image failed', error),
  )
}
