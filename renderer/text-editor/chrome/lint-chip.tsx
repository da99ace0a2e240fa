/*
 * Shows the lint result of one text page in the status bar. The chip reads the status stored for
 * the item: no status shows nothing, an empty list of diagnostics shows a tick, and otherwise
 * there is a list of errors that leads to their places. JSON with errors also gets a repair
 * button.
 */
import { useState } from 'react'
import { countNoun } from '../../../shared/translate'
import { MENU_ITEM_CLASS, Popover, Tip, useLocaleTag, useT, useToastStore } from '../../ui'
import { StatusBarButton } from '../../workspace'
import { getCodeEditorForItem } from '../editor/code-editor-handle'
import { type CodeLintStatus, useCodeLintStore } from '../structure/lint'
import { jumpToLintError, repairJsonForItem } from '../structure/lint-actions'

// Tells whether the JSON, XML or YAML of a text page is sound, and leads to what isn't.
export function CodeLintChip({ itemId }: { itemId: string }) {
  const t = useT()
  const status = useCodeLintStore(({ byItem }) => byItem.get(itemId))
  if (!status) return null
  // No errors in JSON gives ✓ JSON; a status has to exist for that, so an unchecked page makes no
  // such claim.
  if (status.diagnostics.length === 0) {
    return (
      <Tip content={t('editorStatusBar.syntaxValid')}>
        <span className="shrink-0 px-1.5">{`✓ ${status.language.toUpperCase()}`}</span>
      </Tip>
    )
  }
  return (
    <>
      <ErrorList itemId={itemId} status={status} />
      {status.language === 'json' && (
        <Tip content={t('editorStatusBar.repairJsonTip')}>
          <StatusBarButton onClick={() => void repair(itemId)}>
            {t('editorStatusBar.repairJson')}
          </StatusBarButton>
        </Tip>
      )}
    </>
  )
}

function ErrorList({ itemId, status }: { itemId: string; status: CodeLintStatus }) {
  const t = useT()
  const locale = useLocaleTag()
  const [isOpen, setOpen] = useState(false)
  const { diagnostics } = status
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      align="right"
      label={t('editorStatusBar.docErrors')}
      tip={t('editorStatusBar.showErrors')}
      contentClassName="w-80 max-h-80"
      trigger={
        <StatusBarButton className="text-danger hover:text-danger">
          {countNoun(locale, diagnostics.length, t('editorStatusBar.errorForms'))}
        </StatusBarButton>
      }
    >
      {diagnostics.map(({ from, to, message }) => (
        <button
          key={`${from} ${message}`}
          type="button"
          className={MENU_ITEM_CLASS}
          onClick={() => {
            // Takes offsets, not the line and column shown in the row, which are for reading only.
            jumpToLintError(itemId, from, to)
            setOpen(false)
          }}
        >
          <span className="shrink-0 font-code text-subtle tabular-nums">
            {placeOf(itemId, from)}
          </span>
          <span className="min-w-0 break-all">{message}</span>
        </button>
      ))}
    </Popover>
  )
}

function placeOf(itemId: string, at: number): string {
  const doc = getCodeEditorForItem(itemId)?.getView()?.state.doc
  if (!doc) return ''
  // The text may have become shorter since it was checked, and lineAt throws for a position beyond
  // the end.
  const position = Math.min(at, doc.length)
  const line = doc.lineAt(position)
  return `${line.number}:${position - line.from + 1}`
}

/**
 * Success needs no message; a failure is shown as a toast with its reason.
 */
async function repair(itemId: string): Promise<void> {
  const result = await repairJsonForItem(itemId)
  if (!result.ok) useToastStore.getState().push(result.error, 'error')
}
