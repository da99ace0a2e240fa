export { ANCHOR_CAPABLE_NODES, findAnchorPos, readAnchorId } from './anchors'
export {
  canonicalizeNoteDocForPersist,
  docToHtml,
  isAtomBlockType,
  isTextBlockType,
} from './canonical'
export { cssColor, cssSize, styleOf } from './css-value'
export { escapeAttribute, escapeText } from './html-text'
export * from './markdown/escapes'
export * from './markdown/front-matter'
export * from './markdown/link-targets'
export { markdownToDoc } from './markdown/markdown-doc'
export * from './markdown/read-markdown'
export * from './markdown/write-markdown'
export { emptyDoc, NoteReader } from './read-html'
export { isAllowedHref, isAllowedSrc } from './safe-address'
export * from './schema/atom-nodes'
export {
  CODE_BLOCK_CLASS,
  CODE_STORE_CLASS,
  type CodeBlockAttrs,
  parseCodeBlockAttrs,
} from './schema/code-block'
export { parseLayoutColSizes } from './schema/container-nodes'
export { compareHtml, PRESERVED_ATTR } from './schema/html-block'
export {
  CHECKLIST_CLASS,
  isChecklistItemDone,
  normalizeOrderedListStart,
} from './schema/list-nodes'
export {
  DATA_ZELKORA_ITEM_ID,
  DEFAULT_HIGHLIGHT,
  ZELKORA_ITEM_LINK_CLASS,
  zelkoraMarks,
} from './schema/marks'
export { zelkoraNodes, zelkoraSchema } from './schema/schema'
export {
  parseZelkoraTableDomAttrs,
  type TableFeatures,
  ZELKORA_TABLE_FEATURE_ATTRS,
  zelkoraTableDomAttrs,
} from './schema/table-nodes'
export { readBlockAlign } from './schema/text-nodes'
