import { type BuildInfo, formatBuildDiagnostics } from '../../../../shared/app/build-info'
import type { AppDiagnostics } from '../../../../shared/channels/app'
import type { Locale } from '../../../../shared/settings/record'
import { countNoun } from '../../../../shared/translate'

export interface ReportParts {
  text: string
  replyTo: string
  build: BuildInfo
  locale: Locale
  theme: string
  // The window's size and scale.
  viewport: string
  // Null: not known.
  diagnostics: AppDiagnostics | null
}

// All that leaves the machine with a report, beside a picture: the user reads it before. What the
// program adds is in Russian in every interface language, for it is read by its makers.
export function buildFeedbackReport(parts: ReportParts): string {
  const replyTo = parts.replyTo.trim()
  return [
    parts.text,
    '',
    '--',
    formatBuildDiagnostics(parts.build),
    `Язык: ${parts.locale} · Тема: ${parts.theme} · Окно: ${parts.viewport}`,
    ...environmentLines(parts.diagnostics),
    ...(replyTo === '' ? [] : [`Ответить: ${replyTo}`]),
  ].join('\n')
}

const PROTECTION_LABELS = {
  protected: 'зашифровано',
  unprotected: 'не зашифровано',
  unknown: 'состояние не прочитано',
}
const SYNC_LABELS = { folder: 'Папка', s3: 'S3', webdav: 'WebDAV' }

function environmentLines(diagnostics: AppDiagnostics | null): string[] {
  if (!diagnostics) return ['Диагностика: недоступна']
  const { storageProtection, mcpEnabled, itemCountApprox } = diagnostics
  const facts = [
    `Хранилище: ${PROTECTION_LABELS[storageProtection]}`,
    `Синхронизация: ${formatSync(diagnostics)}`,
    `MCP: ${mcpEnabled ? 'вкл' : 'выкл'}`,
    `Ассистент: ${formatAssistant(diagnostics)}`,
  ]
  const items = countNoun('ru', itemCountApprox, 'элемент|элемента|элементов')
  return [facts.join(' · '), `Данные: ${itemCountApprox >= 100 ? '~' : ''}${items}`]
}

function formatSync({ syncBackend, syncEnabled }: AppDiagnostics): string {
  if (syncBackend === null) return 'выкл'
  return SYNC_LABELS[syncBackend] + (syncEnabled ? '' : ' (выключена)')
}

function formatAssistant({ llmConfigured, llmProvider, llmModel }: AppDiagnostics): string {
  if (!llmConfigured || llmProvider === null) return 'выкл'
  return llmModel === '' ? llmProvider : `${llmProvider}/${llmModel}`
}
