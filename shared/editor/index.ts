export {
  canonicalizeNoteDocForPersist,
  docToHtml,
} from './canonical'
export * from './markdown/escapes'
export * from './markdown/front-matter'
export * from './markdown/link-targets'
export { markdownToDoc, readMarkdown } from './markdown/markdown-doc'
export * from './markdown/read-markdown'
export * from './markdown/write-markdown'
export { NoteReader } from './read-html'
export * from './schema/atom-nodes'
export { zelkoraSchema } from './schema/schema'
export { writeBlock } from './write-html'
