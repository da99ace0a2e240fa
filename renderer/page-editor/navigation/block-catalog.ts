/*
 * Describes the blocks that menus can offer and picks those for the insert menu. The catalog holds
 * only fixed data: ids, groups, message keys, icons and search words. What a block does comes from
 * outside as a map of actions by id, and the two meet in the filter at the end, where an entry
 * without an action drops out.
 */
import {
  Braces,
  FileSymlink,
  FolderSymlink,
  Heading1,
  Heading2,
  Heading3,
  ImagePlus,
  Info,
  LayoutTemplate,
  Link2,
  List,
  ListCollapse,
  ListOrdered,
  type LucideIcon,
  Minus,
  Network,
  Quote,
  SquareCheck,
  Table2,
  Workflow,
} from 'lucide-react'
import type { MessageKey } from '../../../shared/messages'

// The kinds of block that a page can take, for every menu that offers them. What a kind
// does is told by the editor, an action for each id.

export type BlockId =
  | 'h1'
  | 'h2'
  | 'h3'
  | 'ul'
  | 'ol'
  | 'checklist'
  | 'quote'
  | 'table'
  | 'image'
  | 'codeBlock'
  | 'mermaid'
  | 'diagram'
  | 'page'
  | 'hr'
  | 'columns'
  | 'section'
  | 'callout'
  | 'attachFile'
  | 'attachFolder'

/**
 * Partial on purpose: a missing key says that the block can't be inserted here. The table action,
 * for one, is left out while the caret is in a table.
 */
export type BlockActions = Partial<Record<BlockId, () => void>>

export interface BlockCatalogEntry {
  /**
   * Joins an entry to its action, so it has to be unique in the catalog.
   */
  id: BlockId
  // Menus draw a line between groups.
  group: 'text' | 'object' | 'structure' | 'file'
  /**
   * A key and not the text itself, so that the label can be translated when it is shown.
   */
  labelKey: MessageKey
  /**
   * Set for mermaid and diagram only; whoever shows it must cope with its absence.
   */
  hintKey?: MessageKey
  /**
   * Separate from the hint: the two attach entries have a tip and no hint.
   */
  tipKey?: MessageKey
  /**
   * The component itself, not a drawn element, so each menu can give it its own size.
   */
  icon: LucideIcon
  /**
   * Russian and English words in lower case. A word may stand in several entries: "схема" belongs
   * to both mermaid and diagram, so it doesn't single one out.
   */
  keywords: readonly string[]
  // The toolbar has a button of its own for it.
  isInToolbar?: boolean
}

/**
 * The order matters. Entries of a group stand next to each other, and filtering keeps that order;
 * an entry put among those of another group would split that group in two where lines are drawn
 * between them.
 */
export const BLOCK_CATALOG: readonly BlockCatalogEntry[] = [
  {
    id: 'h1',
    group: 'text',
    labelKey: 'noteToolbar.heading1',
    icon: Heading1,
    keywords: ['h1', 'заголовок', 'heading', 'title', 'з1'],
    isInToolbar: true,
  },
  {
    id: 'h2',
    group: 'text',
    labelKey: 'noteToolbar.heading2',
    icon: Heading2,
    keywords: ['h2', 'заголовок', 'heading', 'з2'],
    isInToolbar: true,
  },
  {
    id: 'h3',
    group: 'text',
    labelKey: 'noteToolbar.heading3',
    icon: Heading3,
    keywords: ['h3', 'заголовок', 'heading', 'з3'],
    isInToolbar: true,
  },
  {
    id: 'ul',
    group: 'text',
    labelKey: 'noteToolbar.bulletList',
    icon: List,
    keywords: ['список', 'list', 'bullet', 'ul', 'маркированный'],
    isInToolbar: true,
  },
  {
    id: 'ol',
    group: 'text',
    labelKey: 'noteToolbar.numberedList',
    icon: ListOrdered,
    keywords: ['нумерованный', 'ordered', 'ol', 'number', 'номер'],
    isInToolbar: true,
  },
  {
    id: 'checklist',
    group: 'text',
    labelKey: 'noteToolbar.checklist',
    icon: SquareCheck,
    keywords: ['чек-лист', 'чеклист', 'checklist', 'todo', 'галочки'],
    isInToolbar: true,
  },
  {
    id: 'quote',
    group: 'text',
    labelKey: 'noteToolbar.quote',
    icon: Quote,
    keywords: ['цитата', 'quote', 'blockquote'],
    isInToolbar: true,
  },
  {
    id: 'table',
    group: 'object',
    labelKey: 'noteToolbar.table',
    icon: Table2,
    keywords: ['таблица', 'table', 'сетка', 'grid'],
    isInToolbar: true,
  },
  {
    id: 'image',
    group: 'object',
    labelKey: 'noteToolbar.image',
    icon: ImagePlus,
    keywords: ['картинка', 'изображение', 'image', 'picture', 'фото'],
    isInToolbar: true,
  },
  {
    id: 'codeBlock',
    group: 'object',
    labelKey: 'noteToolbar.codeBlock',
    icon: Braces,
    keywords: ['код', 'code', 'сниппет', 'snippet', 'блок кода'],
  },
  {
    id: 'mermaid',
    group: 'object',
    labelKey: 'pmSlash.mermaid',
    hintKey: 'pmSlash.mermaidHint',
    icon: Workflow,
    keywords: [
      'схема',
      'mermaid',
      'flowchart',
      'блок-схема',
      'граф',
      'sequence',
      'gantt',
      'mindmap',
    ],
  },
  {
    id: 'diagram',
    group: 'object',
    labelKey: 'noteToolbar.diagramMenu',
    hintKey: 'pmSlash.diagramHint',
    icon: Network,
    keywords: ['d', 'diagram', 'диаграмма', 'схема', 'скетч', 'excalidraw'],
  },
  {
    id: 'page',
    group: 'object',
    labelKey: 'noteToolbar.embedPageMenu',
    icon: FileSymlink,
    keywords: ['страница', 'page', 'встроить', 'embed'],
  },
  {
    id: 'hr',
    group: 'structure',
    labelKey: 'noteToolbar.divider',
    icon: Minus,
    keywords: ['разделитель', 'divider', 'hr', 'линия', 'line'],
  },
  {
    id: 'columns',
    group: 'structure',
    labelKey: 'noteToolbar.columnsLayout',
    icon: LayoutTemplate,
    keywords: ['колонки', 'columns', 'макет', 'layout', 'столбцы'],
  },
  {
    id: 'section',
    group: 'structure',
    labelKey: 'noteToolbar.section',
    icon: ListCollapse,
    keywords: ['секция', 'section', 'раздел', 'свернуть'],
  },
  {
    id: 'callout',
    group: 'structure',
    labelKey: 'noteToolbar.callout',
    icon: Info,
    keywords: ['выноска', 'callout', 'инфо', 'предупреждение', 'подсказка'],
  },
  {
    id: 'attachFile',
    group: 'file',
    labelKey: 'noteToolbar.attachFile',
    tipKey: 'noteToolbar.attachFileHint',
    icon: Link2,
    keywords: ['файл', 'file', 'вложение', 'прикрепить'],
  },
  {
    id: 'attachFolder',
    group: 'file',
    labelKey: 'noteToolbar.attachFolder',
    tipKey: 'noteToolbar.attachFolderHint',
    icon: FolderSymlink,
    keywords: ['папка', 'folder', 'каталог', 'прикрепить'],
  },
]

export function insertMenuBlocks(actions: BlockActions): BlockCatalogEntry[] {
  // Both conditions must hold. Given only the text block actions, the result is codeBlock,
  // mermaid, hr, columns, section and callout: h1 has an action but also a toolbar button, and
  // diagram has no action.
  return BLOCK_CATALOG.filter(({ id, isInToolbar }) => !isInToolbar && actions[id])
}
