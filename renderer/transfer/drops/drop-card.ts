/*
 * Turns the zone under the pointer and the counts of a preview into the one or two lines of the
 * drop card, and works out where a card of a given size stands. Nothing is drawn or measured here:
 * the caller passes in the sizes and sets the position, so both functions depend on their
 * arguments and, for the text, on the translations.
 */
import type { classifyIngestPreview } from '../../items'
import { translateCached as t } from '../../ui'
import type { OsDropZone } from './os-drop-zone'

export interface DropCardInfo {
  zone: OsDropZone['zone']
  ownerLabel: string | null
  pageEmpty: boolean
  preview: ReturnType<typeof classifyIngestPreview>
}

// What a drop would do, in a line or two. None: no card.
export function dropCardLines({ zone, ownerLabel, pageEmpty, preview }: DropCardInfo): string[] {
  const { fileCount: count, images, textLike } = preview
  if (count === 0) return []
  // The special wording is for a file on its own: two images give a count of 2 and get the plural
  // line.
  const isImage = count === 1 && images === 1
  const isText = count === 1 && textLike === 1
  switch (zone) {
    case 'doc-body':
      if (count > 1) return [t('fileTransfer.card.docMany', { count })]
      return [t(isImage ? 'fileTransfer.card.docImage' : 'fileTransfer.card.docOne')]
    case 'text-page':
      if (count > 1) return [t('fileTransfer.card.pageMany', { count })]
      if (!isText) return [t('fileTransfer.card.pageOne')]
      return [t(pageEmpty ? 'fileTransfer.card.pageLoad' : 'fileTransfer.card.pageReplace')]
    case 'sidebar':
    case 'window': {
      const place = ownerLabel
        ? t('fileTransfer.card.inOwner', { owner: ownerLabel })
        : t('fileTransfer.card.inCurrent')
      if (count > 1) {
        const files = t('fileTransfer.card.newMany', { count, place })
        return [files, t('fileTransfer.card.newManyHint')]
      }
      return [t(isText ? 'fileTransfer.card.newPage' : 'fileTransfer.card.newContainer', { place })]
    }
  }
}

const EDGE_PADDING = 8

interface Size {
  width: number
  height: number
}

// Beside the pointer, on the side where there is room.
export function placeDropCard(
  pointer: { x: number; y: number },
  card: Size,
  viewport: Size,
  offset = 20,
): { left: number; top: number } {
  const place = (at: number, size: number, room: number) => {
    // With the offset of 20, a card 200 wide and room of 1000: at 100 it starts at 120, at 900 it
    // would end at 1120, past 992, and starts at 680.
    const isTooFar = at + offset + size > room - EDGE_PADDING
    // The padding wins last: a card that fits on neither side starts at 8 and may run over the far
    // edge.
    return Math.max(EDGE_PADDING, isTooFar ? at - offset - size : at + offset)
  }
  return {
    left: place(pointer.x, card.width, viewport.width),
    top: place(pointer.y, card.height, viewport.height),
  }
}
