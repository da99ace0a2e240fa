/*
 * Marks errors in JSON, XML or YAML while the text is edited, and tells listeners held in the
 * editor's state of the same findings. After a pause in the typing the linter passes the text to
 * `structuredDiagnostics` and shows what comes back. Listeners hear null for a text too long to
 * check, and an empty list for one without errors.
 */
import { linter } from '@codemirror/lint'
import type { Extension } from '@codemirror/state'
import { describeJsonValidation } from '../../../shared/code/structured/json-tools'
import { locateXmlError } from '../../../shared/code/structured/xml-tools'
import { translateCached } from '../../ui'
import { type CodeDiagnostic, type LintLanguage, lintListeners } from './lint'
import { checkJson } from './text-work'
import { tooltipTheme } from './tooltip-theme'
import { yamlErrors } from './yaml-work'

// In characters.
export const CODE_LINT_MAX_CHARS = 2 * 1024 * 1024
const LINT_DELAY_MS = 500

export function structureLinter(language: LintLanguage): Extension {
  const lint = linter(
    async view => {
      // Documents are immutable, so comparing this one by identity after the wait shows whether an
      // edit came in between.
      const { doc } = view.state
      const listeners = view.state.facet(lintListeners)
      // Measured before `toString`, so a text that is too long is never put together.
      if (doc.length > CODE_LINT_MAX_CHARS) {
        for (const { tell } of listeners) tell(null)
        return []
      }
      const diagnostics = await structuredDiagnostics(language, doc.toString())
      // Another check follows a change.
      if (view.state.doc === doc) for (const { tell } of listeners) tell({ language, diagnostics })
      return diagnostics.map(diagnostic => ({ ...diagnostic, severity: 'error' as const }))
    },
    { delay: LINT_DELAY_MS },
  )
  return [lint, tooltipTheme]
}

export async function structuredDiagnostics(
  language: LintLanguage,
  text: string,
): Promise<CodeDiagnostic[]> {
  // An empty page is not reported, though strictly it is no valid JSON.
  if (text.trim() === '') return []
  if (language === 'json') {
    const validation = await checkJson(text)
    if (validation.ok) return []
    const { at } = validation
    const message = describeJsonValidation(validation, translateCached)
    // Marks one character: offset 8 gives 8 to 9. An error at the very end, as at 2 in "[1", gives
    // the empty range 2 to 2 rather than one beyond the text.
    return [{ from: at, to: Math.min(at + 1, text.length), message }]
  }
  if (language === 'xml') {
    const error = locateXmlError(text, translateCached)
    if (!error) return []
    const message = translateCached('codeLint.xmlError', { error: error.message })
    return [{ ...error, message }]
  }
  // YAML can yield several errors, where JSON and XML stop at one.
  return (await yamlErrors(text)).map(({ from, to, reason }) => ({
    from,
    to,
    message: translateCached('codeLint.yamlError', { error: reason }),
  }))
}
