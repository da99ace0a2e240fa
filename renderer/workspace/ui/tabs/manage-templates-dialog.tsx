/*
 * Lists the saved page templates in a dialog and deletes them after a confirmation. The list
 * fetches its own data on mounting and moves between loading, failed and ready; a deletion goes to
 * the backend first and is then taken out of the local list without another fetch. The parent is
 * told only that the dialog closes, not what was deleted.
 */
import { Trash2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { PageTemplate } from '../../../../shared/channels/templates'
import { confirmAction } from '../../../shell'
import {
  Button,
  DIALOG_BUTTON_CLASS,
  ICON_SM,
  invoke,
  ModalShell,
  Tip,
  useT,
  useToastStore,
} from '../../../ui'

export interface ManageTemplatesDialogProps {
  open: boolean
  onClose(): void
}

export function ManageTemplatesDialog({ open, onClose }: ManageTemplatesDialogProps) {
  const t = useT()
  return (
    <ModalShell open={open} onClose={onClose} title={t('manageTemplates.title')} closeOnBackdrop>
      <TemplateList />
      <div className="mt-4 flex justify-end">
        <Button variant="outline" className={DIALOG_BUTTON_CLASS} onClick={onClose}>
          {t('manageTemplates.close')}
        </Button>
      </div>
    </ModalShell>
  )
}

/**
 * The templates exist only in the ready state, so the compiler demands that the other two are
 * dealt with before the list is read.
 */
type Loading =
  { kind: 'loading' } | { kind: 'failed' } | { kind: 'ready'; templates: readonly PageTemplate[] }

// Made anew each time the dialog opens, so that no answer of an earlier opening shows.
function TemplateList() {
  const t = useT()
  const [state, setState] = useState<Loading>({ kind: 'loading' })
  // The rejection is handled here as the second argument, so callers can drop the promise.
  const load = () =>
    invoke('templates:list').then(
      templates => setState({ kind: 'ready', templates }),
      () => setState({ kind: 'failed' }),
    )
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => void load(), [])

  async function remove({ id, name }: PageTemplate) {
    const isConfirmed = await confirmAction({
      title: t('manageTemplates.deleteTitle'),
      message: t('manageTemplates.deleteConfirm', { name }),
      confirmLabel: t('manageTemplates.deleteAction'),
      destructive: true,
    })
    // Declining leaves both the stored template and the row untouched.
    if (!isConfirmed) return
    try {
      await invoke('templates:delete', { id })
      // Works from the state at this moment, not from the one at the click. If templates 1 and 2
      // of three are deleted in overlapping calls, each answer removes its own row and only 3 is
      // left.
      setState(now =>
        now.kind === 'ready'
          ? { kind: 'ready', templates: now.templates.filter(template => template.id !== id) }
          : now,
      )
    } catch {
      // The row stays in the list, so the deletion can be tried again.
      useToastStore.getState().push(t('manageTemplates.deleteError'), 'error')
    }
  }

  if (state.kind === 'loading') return <p className="text-muted">{t('manageTemplates.loading')}</p>
  if (state.kind === 'failed') {
    return (
      <div className="flex items-center gap-3">
        <p className="flex-1 text-danger">{t('manageTemplates.loadError')}</p>
        <Button
          variant="outline"
          size="sm"
          className="px-2.5 text-chrome-sm"
          onClick={() => {
            // Going back to loading takes the retry button away, so a second click can't start
            // another fetch meanwhile.
            setState({ kind: 'loading' })
            void load()
          }}
        >
          {t('manageTemplates.retry')}
        </Button>
      </div>
    )
  }
  // Reached by an empty answer and also after the last row has been deleted.
  if (state.templates.length === 0) {
    return <p className="text-muted">{t('manageTemplates.empty')}</p>
  }
  return (
    <ul className="list-fade -mx-2 max-h-[50vh] overflow-y-auto">
      {state.templates.map(template => (
        <li
          key={template.id}
          className="flex h-control items-center gap-2 rounded-sm pr-0.5 pl-2 hover:bg-hover"
        >
          <span className="min-w-0 flex-1 truncate">{template.name}</span>
          <Tip content={t('manageTemplates.deleteTitle')}>
            <Button
              size="xs"
              aria-label={t('manageTemplates.deleteAria', { name: template.name })}
              onClick={() => void remove(template)}
            >
              <Trash2 aria-hidden size={ICON_SM} />
            </Button>
          </Tip>
        </li>
      ))}
    </ul>
  )
}
