import {
  buildZoneId,
  type DragSurface,
  type DropZoneId,
  parseNoteEditorDropTarget,
} from '../../dnd'
import { localizeIpcError, translateCached as t, useToastStore } from '../../ui'

// A diagram from the tree that is dropped onto an open page becomes part of it. Each open page
// says here what its element is, and takes the diagram unless it can only be read.

export interface NoteEditorEmbedPayload {
  diagramId: string
  clientX: number
  clientY: number
}

export type NoteEditorEmbed = (payload: NoteEditorEmbedPayload) => void | Promise<void>
export type NoteEditorSurface = () => readonly (Element | null)[]

const surfaces = new Map<string, NoteEditorSurface>()
const embeds = new Map<string, NoteEditorEmbed>()

export function registerNoteEditorSurface(itemId: string, get: NoteEditorSurface | null): void {
  if (get) surfaces.set(itemId, get)
  else surfaces.delete(itemId)
}

export function registerNoteEditorEmbedTarget(itemId: string, embed: NoteEditorEmbed | null): void {
  if (embed) embeds.set(itemId, embed)
  else embeds.delete(itemId)
}

export const pageSurface: DragSurface = {
  hitTest({ kind }, { x, y }) {
    const hoveredZoneId = kind === 'diagram-root' ? findNoteEditorZoneAtPoint(x, y) : null
    return hoveredZoneId ? { hoveredZoneId, insertIndex: 0, band: null } : null
  },
  take({ source, hoveredZoneId, pointer }) {
    const embed = embeds.get(parseNoteEditorDropTarget(hoveredZoneId) ?? '')
    const payload = { diagramId: source.id, clientX: pointer.x, clientY: pointer.y }
    return { commit: embed ? () => commitNoteEditorEmbedDrop(embed, payload) : null }
  },
}

function findNoteEditorZoneAtPoint(x: number, y: number): DropZoneId | null {
  // A page behind the board keeps its size, but isn't under the pointer.
  const top = document.elementFromPoint(x, y)
  if (!top) return null
  const pageAround = (isPart: (surface: Element) => boolean) =>
    [...surfaces].find(([, elements]) => elements().some(each => each && isPart(each)))?.[0]
  // Toolbar and margins stand for the page, as long as it is the only one.
  const frame = surfaces.size === 1 ? top.closest(PAGE_FRAME) : null
  const itemId =
    pageAround(surface => surface.contains(top)) ??
    pageAround(surface => !!frame?.contains(surface))
  return itemId ? buildZoneId({ kind: 'note-editor', itemId }) : null
}

const PAGE_FRAME = '[data-workspace-pane], [data-note-workspace], [data-item-panel]'

async function commitNoteEditorEmbedDrop(
  embed: NoteEditorEmbed,
  payload: NoteEditorEmbedPayload,
): Promise<void> {
  try {
    await embed(payload)
  } catch (error) {
    useToastStore.getState().push(localizeIpcError(error, t('item.moveFailed')), 'error')
  }
}
