/*
 * Lists the kinds of block a page can take, with label, icon, search words and, where the page
 * alone is enough, the command that inserts it. The literal is turned once, at load, into an array
 * in the same order, and its keys become the type of the ids. From that array a view gets its map
 * of actions, to which a caller can add those for blocks without a command, such as images or
 * attached files. The insert menu then shows the entries that have an action and no button in the
 * toolbar at its present width.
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
import { isInTable } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { MERMAID_TEMPLATE_CATALOG, templateSource } from '../../../shared/code/mermaid-templates'
import type { MessageKey } from '../../../shared/messages'
import { DEFAULT_LOCALE } from '../../../shared/settings/record'
import { readCachedLocale } from '../../ui'
import {
  execBlockquote,
  execHeading,
  insertCallout,
  insertChecklist,
  insertCodeBlock,
  insertLayout,
  insertParagraphBreak,
  insertSection,
  insertTable,
  toggleBulletList,
  toggleOrderedList,
} from '../commands'

// The kinds of block that a page can take, for every menu that offers them.

interface Block {
  // Menus draw a line between groups.
  group: 'text' | 'object' | 'structure' | 'file'
  /**
   * A key and not a text: the catalogue is built once, so a translated label would stay in the
   * language of that moment.
   */
  labelKey: MessageKey
  hintKey?: MessageKey
  tipKey?: MessageKey
  icon: LucideIcon
  /**
   * Russian and English words stand together, whatever the language of the interface. A word may
   * belong to several blocks: "схема" finds both `mermaid` and `diagram`.
   */
  keywords: readonly string[]
  // The toolbar has a button of its own for it, or only while it is wide enough.
  isInToolbar?: true | 'when-wide'
  // None: it needs more than the page, and whoever shows the page does it.
  insert?(view: EditorView): void
}

/**
 * The order here is the order of the catalogue, since `Object.entries` keeps it for keys like
 * these. `satisfies` checks each entry against `Block` and still keeps the exact keys, from which
 * `BlockId` is made; a plain annotation as a record would widen them to `string`.
 */
const blocks = {
  h1: {
    group: 'text',
    labelKey: 'noteToolbar.heading1',
    icon: Heading1,
    keywords: ['h1', 'заголовок', 'heading', 'title', 'з1'],
    isInToolbar: true,
    // The level is a second argument, which callers of `insert` don't pass. Commands that need
    // only the view are named without a wrapper.
    insert: view => execHeading(view, 1),
  },
  h2: {
    group: 'text',
    labelKey: 'noteToolbar.heading2',
    icon: Heading2,
    keywords: ['h2', 'заголовок', 'heading', 'з2'],
    isInToolbar: true,
    insert: view => execHeading(view, 2),
  },
  h3: {
    group: 'text',
    labelKey: 'noteToolbar.heading3',
    icon: Heading3,
    keywords: ['h3', 'заголовок', 'heading', 'з3'],
    isInToolbar: true,
    insert: view => execHeading(view, 3),
  },
  ul: {
    group: 'text',
    labelKey: 'noteToolbar.bulletList',
    icon: List,
    keywords: ['список', 'list', 'bullet', 'ul', 'маркированный'],
    isInToolbar: true,
    insert: toggleBulletList,
  },
  ol: {
    group: 'text',
    labelKey: 'noteToolbar.numberedList',
    icon: ListOrdered,
    keywords: ['нумерованный', 'ordered', 'ol', 'number', 'номер'],
    isInToolbar: true,
    insert: toggleOrderedList,
  },
  checklist: {
    group: 'text',
    labelKey: 'noteToolbar.checklist',
    icon: SquareCheck,
    keywords: ['чек-лист', 'чеклист', 'checklist', 'todo', 'галочки'],
    isInToolbar: true,
    insert: insertChecklist,
  },
  quote: {
    group: 'text',
    labelKey: 'noteToolbar.quote',
    icon: Quote,
    keywords: ['цитата', 'quote', 'blockquote'],
    isInToolbar: true,
    insert: execBlockquote,
  },
  table: {
    group: 'object',
    labelKey: 'noteToolbar.table',
    icon: Table2,
    keywords: ['таблица', 'table', 'сетка', 'grid'],
    isInToolbar: 'when-wide',
    insert: insertTable,
  },
  image: {
    group: 'object',
    labelKey: 'noteToolbar.image',
    icon: ImagePlus,
    keywords: ['картинка', 'изображение', 'image', 'picture', 'фото'],
    isInToolbar: 'when-wide',
  },
  codeBlock: {
    group: 'object',
    labelKey: 'noteToolbar.codeBlock',
    icon: Braces,
    keywords: ['код', 'code', 'сниппет', 'snippet', 'блок кода'],
    insert: insertCodeBlock,
  },
  mermaid: {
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
    insert: insertMermaid,
  },
  diagram: {
    group: 'object',
    labelKey: 'noteToolbar.diagramMenu',
    hintKey: 'pmSlash.diagramHint',
    icon: Network,
    keywords: ['d', 'diagram', 'диаграмма', 'схема', 'скетч', 'excalidraw'],
  },
  page: {
    group: 'object',
    labelKey: 'noteToolbar.embedPageMenu',
    icon: FileSymlink,
    keywords: ['страница', 'page', 'встроить', 'embed'],
  },
  hr: {
    group: 'structure',
    labelKey: 'noteToolbar.divider',
    icon: Minus,
    keywords: ['разделитель', 'divider', 'hr', 'линия', 'line'],
    insert: insertParagraphBreak,
  },
  columns: {
    group: 'structure',
    labelKey: 'noteToolbar.columnsLayout',
    icon: LayoutTemplate,
    keywords: ['колонки', 'columns', 'макет', 'layout', 'столбцы'],
    insert: insertLayout,
  },
  section: {
    group: 'structure',
    labelKey: 'noteToolbar.section',
    icon: ListCollapse,
    keywords: ['секция', 'section', 'раздел', 'свернуть'],
    insert: insertSection,
  },
  callout: {
    group: 'structure',
    labelKey: 'noteToolbar.callout',
    icon: Info,
    keywords: ['выноска', 'callout', 'инфо', 'предупреждение', 'подсказка'],
    // A new callout starts as the `info` kind.
    insert: view => insertCallout(view, 'info'),
  },
  attachFile: {
    group: 'file',
    labelKey: 'noteToolbar.attachFile',
    tipKey: 'noteToolbar.attachFileHint',
    icon: Link2,
    keywords: ['файл', 'file', 'вложение', 'прикрепить'],
  },
  attachFolder: {
    group: 'file',
    labelKey: 'noteToolbar.attachFolder',
    tipKey: 'noteToolbar.attachFolderHint',
    icon: FolderSymlink,
    keywords: ['папка', 'folder', 'каталог', 'прикрепить'],
  },
} satisfies Record<string, Block>

export type BlockId = keyof typeof blocks
/**
 * A missing key means that the block can't be inserted here, and `insertMenuBlocks` leaves it out.
 */
export type BlockActions = Partial<Record<BlockId, () => void>>

export interface BlockCatalogEntry extends Block {
  id: BlockId
}

/**
 * `Object.entries` gives its keys as plain strings, so the cast brings back `BlockId`. It holds
 * because `blocks` is the only source.
 */
export const BLOCK_CATALOG = Object.entries<Block>(blocks).map(
  ([id, block]) => ({ id, ...block }) as BlockCatalogEntry,
)

// The blocks that need nothing but the page.
export function textBlockActions(view: EditorView): BlockActions {
  // The table is judged by the selection at the time of this call. Once the caret has moved into
  // or out of a table, the actions have to be asked for again.
  const actions: BlockActions = {}
  for (const { id, insert } of BLOCK_CATALOG) {
    // Tables don't stand in tables.
    const isOffered = id !== 'table' || !isInTable(view.state)
    // Blocks without `insert` get no key, so whoever can do them has to add an action of its own.
    if (insert && isOffered) actions[id] = () => insert(view)
  }
  return actions
}

/**
 * `blocks` names this function further up, while the module loads. That works because a function
 * declaration is hoisted; a `const` here would not be set yet.
 */
function insertMermaid(view: EditorView): void {
  const [first] = MERMAID_TEMPLATE_CATALOG
  // An empty list of templates gives no source, and the block is then inserted without one. Until
  // a locale is cached, the default one decides which text the template has.
  const source = first && templateSource(first, readCachedLocale() ?? DEFAULT_LOCALE)
  // Pinned, the language stays `mermaid` whatever is written into the block later.
  insertCodeBlock(view, source, { language: 'mermaid', langPinned: true })
}

export function insertMenuBlocks(actions: BlockActions, isNarrow: boolean): BlockCatalogEntry[] {
  return BLOCK_CATALOG.filter(({ id, isInToolbar }) => {
    // For `table`, marked `when-wide`, this is false in a wide toolbar and true in a narrow one.
    // For `h1`, marked `true`, it is false in both, and for `codeBlock`, which has no mark, true
    // in both.
    const isMissing = !isInToolbar || (isNarrow && isInToolbar === 'when-wide')
    return isMissing && actions[id]
  })
}
