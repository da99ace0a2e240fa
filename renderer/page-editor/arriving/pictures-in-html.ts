import { Plugin } from 'prosemirror-state'
import {
  RASTER_MIME,
  rasterDimensions,
  sniffRasterFormat,
} from '../../../shared/attachments/raster'
import { invoke, translateCached, useToastStore } from '../../ui'
import { decodeDataImageUrl } from '../../workspace'
import { type PendingPastedImage, transformPastedImagesHtml } from './pasted-images'
import {
  expectPicture,
  forgetExpected,
  type PictureOutcome,
  type PictureRefusal,
  shownArrivals,
} from './pictures'
import { bytesOfDigits } from './rtf-pictures'

// Pictures in pasted HTML lie on the web or in the HTML itself. Placeholders take their
// places, and the pictures follow once they are stored here.
export function pendingImagesPlugin(itemId: string): Plugin {
  const expected = new Set<string>()
  let transfer: DataTransfer | null = null
  const take = (given: DataTransfer | null) => {
    transfer = given
    return false
  }
  return new Plugin({
    props: {
      handleDOMEvents: {
        paste: (_view, { clipboardData }) => take(clipboardData),
        drop: (_view, { dataTransfer }) => take(dataTransfer),
      },
      transformPastedHTML(pasted) {
        const sources = new Map<string, PendingPastedImage>()
        const readRtf = () => transfer?.getData('text/rtf') ?? ''
        const { html, tokens, refusals } = transformPastedImagesHtml(pasted, sources, readRtf)
        for (const [token, source] of sources) {
          expectPicture(token, { itemId, store: () => storePicture(source, itemId) })
          expected.add(token)
        }
        // The paste ends with this event; by then its placeholders stand in the page.
        if (tokens.length + refusals.length > 0) setTimeout(() => tellRefusals(refusals, tokens))
        return html
      },
    },
    view: () => ({ destroy: () => forgetExpected(expected) }),
  })
}

async function storePicture(source: PendingPastedImage, itemId: string): Promise<PictureOutcome> {
  if (source.kind === 'remote') {
    const answer = await invoke('attachments:fetch-remote', { itemId, url: source.url })
    if ('refused' in answer) return { kind: 'refused', reason: answer.refused }
    const { id, url, width, height } = answer
    return stored({ id, url }, width && height ? { width, height } : null)
  }
  const bytes = source.kind === 'digits' ? bytesOfDigits(source.digits) : bytesOf(source.dataUrl)
  const format = bytes && sniffRasterFormat(bytes)
  if (!format) return { kind: 'refused', reason: 'not-image' }
  try {
    const saved = await invoke('attachments:save', { itemId, mime: RASTER_MIME[format], bytes })
    return stored(saved, rasterDimensions(bytes))
  } catch (error) {
    console.error('pending image resolve failed', error)
    // No network was asked for it.
    return { kind: 'refused', reason: 'not-stored' }
  }
}

function stored(
  { id, url }: { id: string; url: string },
  size: { width: number; height: number } | null,
): PictureOutcome {
  const naturalWidth = size?.width ?? null
  const naturalHeight = size?.height ?? null
  return {
    kind: 'stored',
    picture: { attachmentId: id, src: url, naturalWidth, naturalHeight },
  }
}

function bytesOf(dataUrl: string): Uint8Array | null {
  try {
    return decodeDataImageUrl(dataUrl)
  } catch {
    return null
  }
}

// One message for all pictures of a paste.
async function tellRefusals(
  refusals: readonly PictureRefusal[],
  tokens: readonly string[],
): Promise<void> {
  const outcomes = await Promise.all(shownArrivals(tokens).map(({ arrived }) => arrived))
  const late = outcomes.flatMap(outcome => (outcome.kind === 'refused' ? [outcome.reason] : []))
  const [first, ...others] = [...refusals, ...late]
  if (!first) return
  const reason = translateCached(`pendingImages.refused.${first}`)
  const message = translateCached('pendingImages.refusedToast', {
    count: 1 + others.length,
    reason,
  })
  useToastStore.getState().push(message, 'warn')
}
