export * from './block-language'
export { detectNoteCodeLanguageFromBody } from './body-language'
export {
  detectStructuredLanguageFromText,
  jsonFillsTail,
  looksLikeJson,
  type StructuredLanguage,
} from './json-like'
export { noteCodeLangLabel } from './labels'
export { hasMarkdownSignals, looksLikeMarkdownOverYaml } from './markdown'
export { detectCodeLanguage, extensionFromTitle, pageFenceLanguage } from './page-language'
export { looksLikeBatch, looksLikePowerShell } from './windows-scripts'
