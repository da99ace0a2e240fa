/*
 * Gives the display name of a code language. The table's type demands an entry for each language
 * except plain text, so a newly added language fails to compile until it is labelled. Plain text
 * alone is translated.
 */
import type { Translate } from '../../translate'
import { isNoteCodeLanguage, type NoteCodeLanguage } from '../languages'

// The same in both languages of the interface.
const labels: Record<Exclude<NoteCodeLanguage, 'plaintext'>, string> = {
  json: 'JSON',
  yaml: 'YAML',
  toml: 'TOML',
  xml: 'XML',
  html: 'HTML',
  css: 'CSS',
  markdown: 'Markdown',
  javascript: 'JavaScript',
  typescript: 'TypeScript',
  python: 'Python',
  php: 'PHP',
  ruby: 'Ruby',
  java: 'Java',
  go: 'Go',
  rust: 'Rust',
  cpp: 'C/C++',
  sql: 'SQL',
  bash: 'Bash',
  powershell: 'PowerShell',
  batch: 'BAT/CMD',
  dockerfile: 'Dockerfile',
  ini: 'INI',
  mermaid: 'Mermaid',
}

/**
 * Returns null for a name that is not a known language, so the caller must supply its own wording.
 */
export function noteCodeLangLabel(language: string, t: Translate): string | null {
  if (!isNoteCodeLanguage(language)) return null
  return language === 'plaintext' ? t('codeLanguage.plainText') : labels[language]
}
