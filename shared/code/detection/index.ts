export * from './block-language'
export { detectNoteCodeLanguageFromBody } from './body-language'
export { detectCodeLanguage } from './page-language'
