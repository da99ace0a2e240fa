import { useEffect, useState } from 'react'
import type { ImportSource } from '../../../shared/channels/import'
import { revealInSidebar, useAppStore } from '../../shell'
import { Button, DIALOG_BUTTON_CLASS, invoke, ModalShell, on, useT } from '../../ui'
import { PickStep, PreviewStep, ReportStep, RunningStep } from './steps'
import { SOURCE_TEXTS, type WizardStep } from './wizard-state'

const close = () => useAppStore.getState().setImportWizardOpen(false)

// Brings notes of other programs in as a project. Each opening begins anew.
export function ImportWizard() {
  const isOpen = useAppStore(state => state.importWizardOpen)
  return isOpen && <OpenWizard />
}

function OpenWizard() {
  const t = useT()
  const [step, setStep] = useState<WizardStep>({ kind: 'pick', isBusy: false, error: null })
  const [name, setName] = useState('')
  const isRunning = step.kind === 'running'

  useEffect(
    () =>
      on('import:progress', progress =>
        setStep(now => (now.kind === 'running' ? { ...now, progress } : now)),
      ),
    [],
  )

  async function pick(source: ImportSource) {
    setStep({ kind: 'pick', isBusy: true, error: null })
    try {
      const picked = await invoke(`import:pick-${source}`)
      if (!picked) {
        setStep({ kind: 'pick', isBusy: false, error: null })
        return
      }
      const scan = await invoke('import:scan', picked)
      setName(scan.resumeProjectName ?? scan.rootName)
      setStep({ kind: 'preview', source, scan, error: null })
    } catch (error) {
      const message = messageOf(error) || t(SOURCE_TEXTS[source].failure)
      setStep({ kind: 'pick', isBusy: false, error: message })
    }
  }

  async function run({ kind: _, ...preview }: Extract<WizardStep, { kind: 'preview' }>) {
    const { runToken, totalToImport: total } = preview.scan
    setStep({ kind: 'running', preview, progress: { done: 0, total, file: '' } })
    try {
      const report = await invoke('import:run', { runToken, projectName: name })
      setStep({ kind: 'report', report })
    } catch (error) {
      const message = messageOf(error) || t('import.failed')
      setStep({ kind: 'preview', ...preview, error: message })
    }
  }

  return (
    <ModalShell
      open
      titleBar
      title={t('import.title')}
      closeOnBackdrop
      closeDisabled={isRunning}
      testId="import-wizard"
      className="flex max-h-[80vh] max-w-[46rem] flex-col overflow-hidden"
      onClose={close}
    >
      <div className="min-h-0 flex-1 overflow-y-auto p-5">
        {step.kind === 'pick' && (
          <PickStep {...step} onPick={source => void pick(source)} onRestore={openRestore} />
        )}
        {step.kind === 'preview' && <PreviewStep {...step} name={name} onRename={setName} />}
        {step.kind === 'running' && <RunningStep progress={step.progress} />}
        {step.kind === 'report' && <ReportStep report={step.report} />}
      </div>
      {step.kind !== 'pick' && (
        <div className="flex shrink-0 justify-end gap-2 border-surface-border border-t px-5 py-3">
          {step.kind === 'preview' && (
            <>
              <Button
                className={DIALOG_BUTTON_CLASS}
                onClick={() => setStep({ kind: 'pick', isBusy: false, error: null })}
              >
                {t('import.back')}
              </Button>
              <Button
                autoFocus
                variant="primary"
                className={DIALOG_BUTTON_CLASS}
                disabled={step.scan.totalToImport === 0 || name.trim() === ''}
                onClick={() => void run(step)}
              >
                {t(step.scan.resumeProjectId === null ? 'import.run' : 'import.resume')}
              </Button>
            </>
          )}
          {step.kind === 'running' && (
            <Button
              className={DIALOG_BUTTON_CLASS}
              onClick={() => {
                invoke('import:cancel').catch(error => console.error('[import]', error))
              }}
            >
              {t('import.cancel')}
            </Button>
          )}
          {step.kind === 'report' && (
            <>
              <Button className={DIALOG_BUTTON_CLASS} onClick={close}>
                {t('common.close')}
              </Button>
              <Button
                autoFocus
                variant="primary"
                className={DIALOG_BUTTON_CLASS}
                onClick={() => {
                  const { projectId } = step.report
                  useAppStore.getState().setCurrentProjectId(projectId)
                  // Pages aren't on the board, and another one may be open.
                  revealInSidebar({ projectId, folderId: null })
                  close()
                }}
              >
                {t('import.openProject')}
              </Button>
            </>
          )}
        </div>
      )}
    </ModalShell>
  )
}

function openRestore(): void {
  close()
  useAppStore.getState().openSettings('data')
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : ''
}
