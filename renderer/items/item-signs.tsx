/*
 * Maps page formats, item types and sidebar rows to their icons. The later tables take theirs from
 * the earlier ones, so replacing the icon of a format changes it in all of them.
 */
import { FileCode, Folder, ListTodo, type LucideIcon, Network, StickyNote } from 'lucide-react'
import type { MessageKey } from '../../shared/messages'
import type { ItemBodyFormat, ItemType } from '../../shared/records'

// How items and projects are marked everywhere.

export const PAGE_FORMAT_SIGN: Record<ItemBodyFormat, { icon: LucideIcon; labelKey: MessageKey }> =
  {
    html: { icon: StickyNote, labelKey: 'format.document' },
    text: { icon: FileCode, labelKey: 'format.plain' },
  }

/**
 * Stands for notes as a type, whatever their format.
 */
export const PAGE_ICON = PAGE_FORMAT_SIGN.html.icon

// Wherever kinds of items are told apart.
export const TYPE_ICONS: Record<ItemType, LucideIcon> = {
  note: PAGE_ICON,
  task: ListTodo,
  diagram: Network,
}

// The rows of the sidebar.
export const ICONS = {
  'note-text': PAGE_FORMAT_SIGN.text.icon,
  'note-doc': PAGE_FORMAT_SIGN.html.icon,
  diagram: TYPE_ICONS.diagram,
  folder: Folder,
} satisfies Record<string, LucideIcon>

/**
 * Any mode other than "code", an unknown one included, counts as a document.
 */
export function pageFormatOfViewMode(viewMode: string): ItemBodyFormat {
  return viewMode === 'code' ? 'text' : 'html'
}
