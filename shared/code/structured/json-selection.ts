import type { Translate } from '../../translate'
import { parsesAsJson } from '../sniffing/json'
import { scanJson } from './json-scanner'
import { printJson, type TextTransformResult } from './json-tools'

// JSON that stands selected within another text.

export function isJsonSelection(text: string): boolean {
  return /^\s*[{[]/.test(text) && parsesAsJson(text.trim())
}

export function formatJsonSelection(text: string, t: Translate): TextTransformResult {
  const scan = scanJson(text.trim())
  return 'root' in scan && typeof scan.root !== 'string'
    ? { ok: true, text: printJson(scan.root, '  ') }
    : { ok: false, error: t('jsonTools.notObjectOrArray') }
}

// Of a string that holds JSON, with its quotes or without.
export function unescapeJsonSelection(text: string, t: Translate): TextTransformResult {
  const trimmed = text.trim()
  if (trimmed === '') return { ok: false, error: t('jsonTools.emptySelection') }
  const value = /\\["\\/bfnrtu]/.test(trimmed) ? stringOf(trimmed) : null
  if (value === null) return { ok: false, error: t('jsonTools.notEscapedJson') }
  const scan = scanJson(value)
  return 'root' in scan
    ? { ok: true, text: printJson(scan.root, '  ') }
    : { ok: false, error: t('jsonTools.unescapedNotJson') }
}

function stringOf(text: string): string | null {
  try {
    const value: unknown = JSON.parse(text.startsWith('"') ? text : `"${text}"`)
    return typeof value === 'string' ? value : null
  } catch {
    return null
  }
}
