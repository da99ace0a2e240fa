import { itemById, useItemsStore } from '../../items'
import { invoke, localizeIpcError, pageBridge, translateCached as t, useToastStore } from '../../ui'

const OFFER_MS = 12_000

// Whether a dropped file is an e-mail that can become a page of its own.
export function isMailToImport(file: File): boolean {
  return /\.eml$/i.test(file.name) && pageBridge()?.hasDroppedFilePath(file) === true
}

// Asks whether an e-mail dropped on a page should come into that page's project.
export async function offerMailImport(file: File, itemId: string): Promise<void> {
  const projectId = itemById(useItemsStore.getState().items, itemId)?.project_id
  const token = projectId && (await pageBridge()?.grantDroppedFile(file))
  if (!token) return
  try {
    const { attachments, from, runToken, subject } = await invoke('import:preview-eml', { token })
    const question = t('attachmentsPlugin.importPrompt', {
      subject: subject || t('attachmentsPlugin.emailFallback'),
      from: from && t('attachmentsPlugin.importFrom', { from }),
      attach:
        attachments > 0 ? t('attachmentsPlugin.importAttachments', { count: attachments }) : '',
    })
    useToastStore.getState().push(question, 'info', {
      durationMs: OFFER_MS,
      actions: [
        {
          label: t('attachmentsPlugin.import'),
          onClick: () => void importMail(runToken, projectId),
        },
        { label: t('attachmentsPlugin.notNow'), onClick() {} },
      ],
    })
  } catch (error) {
    report('eml preview', error)
  }
}

async function importMail(runToken: string, projectId: string): Promise<void> {
  try {
    const { projectName } = await invoke('import:run-eml', { runToken, projectId })
    const message = t('attachmentsPlugin.emailImported', { project: projectName })
    useToastStore.getState().push(message)
  } catch (error) {
    report('eml import', error)
  }
}

function report(context: string, error: unknown): void {
  console.error(context, error)
  const message = localizeIpcError(error, t('attachmentsPlugin.attachError'))
  useToastStore.getState().push(message, 'error')
}
