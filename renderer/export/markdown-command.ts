/*
 * Runs a Markdown export and reports it as a toast: a warning with the count if there were any,
 * otherwise plain information. Null stays silent, and errors are caught here, so callers needn't
 * handle them.
 */
import { localizeIpcError, translateCached as t, useToastStore } from '../ui'
import { type MarkdownExportScope, runMarkdownExport } from './markdown/export-markdown'

const tell = useToastStore.getState().push

export async function exportMarkdown(scope: MarkdownExportScope): Promise<void> {
  try {
    const outcome = await runMarkdownExport(scope)
    if (!outcome) return
    const { length: count } = outcome.warnings
    const suffix = count > 0 ? t('palette.warningsSuffix', { count }) : ''
    const message = t('palette.markdownSaved', { path: outcome.destPath, suffix })
    tell(message, count > 0 ? 'warn' : 'info')
  } catch (error) {
    console.error('[export]', error)
    tell(localizeIpcError(error, t('palette.exportFailed')), 'error')
  }
}
