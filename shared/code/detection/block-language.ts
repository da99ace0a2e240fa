import { decodeHtmlEntities } from '../../items/links'
import { isNoteCodeLanguage, type NoteCodeLanguage } from '../languages'
import { detectNoteCodeLanguageFromBody } from './body-language'

export const NOTE_CODE_FALLBACK_LANGUAGE = 'plaintext'

// A text in one of these is told without doubt.
export const STRUCTURED_NOTE_CODE_LANGS: ReadonlySet<NoteCodeLanguage> = new Set(['json', 'xml'])

export interface CodeBlockText {
  source?: string | null
  declaredLang?: string | null
  // Chosen by the user from the menu.
  userPinned?: boolean
}

export interface ResolveOptions {
  // A known language that the block already has stays, whatever the source says.
  keepValidDeclared?: boolean
  // JSON and XML win even over a language that the user chose.
  inferStructuredOnSave?: boolean
}

export function resolveNoteCodeLanguage(
  block: CodeBlockText,
  options: ResolveOptions = {},
): NoteCodeLanguage {
  const { declaredLang, userPinned } = block
  const source = block.source ?? ''
  const declared = isNoteCodeLanguage(declaredLang) ? declaredLang : null
  if (isNoteCodePlaceholderSource(source)) return declared ?? NOTE_CODE_FALLBACK_LANGUAGE
  if (declared && options.keepValidDeclared) return declared
  // Detecting reads the whole source: only where its answer counts.
  if (declared && userPinned && !options.inferStructuredOnSave) return declared
  const detected = detectNoteCodeLanguageFromBody(normalizeMarkupForLanguageDetection(source))
  const isCertain = detected !== null && STRUCTURED_NOTE_CODE_LANGS.has(detected)
  if (isCertain && options.inferStructuredOnSave) return detected
  if (declared && userPinned) return declared
  return detected ?? declared ?? NOTE_CODE_FALLBACK_LANGUAGE
}

export function isNoteCodePlaceholderSource(source: string): boolean {
  return ['', '{}'].includes(source.trim())
}

// Markup that was pasted escaped: "&lt;div&gt;".
export function normalizeMarkupForLanguageDetection(text: string): string {
  return /&(?:lt|gt|amp);/.test(text) ? decodeHtmlEntities(text) : text
}
