/*
 * Pins down the report's text. The first test compares a complete report letter by letter, so any
 * change in wording or order must be repeated there; the table then alters a few diagnostics at a
 * time and looks for the one line they affect.
 */
import { expect, it } from 'vitest'
import type { AppDiagnostics } from '../../../../shared/channels/app'
import { buildFeedbackReport, type ReportParts } from './report'

/**
 * Everything is switched on here, so a case below needs to name only what it turns off or changes.
 */
const diagnostics: AppDiagnostics = {
  storageProtection: 'protected',
  syncBackend: 'folder',
  syncEnabled: true,
  mcpEnabled: true,
  llmConfigured: true,
  llmProvider: 'ollama',
  llmModel: 'llama3',
  itemCountApprox: 250,
}
/**
 * The text has two lines and the address has blanks around it, to show that the first is kept as
 * written and the second trimmed.
 */
const parts: ReportParts = {
  text: 'Не открылась схема.\nДважды.',
  replyTo: ' ann@example.org ',
  build: {
    appVersion: '1.2.3',
    packaged: false,
    shellVersion: '1.2.3',
    engineVersion: '120.0',
    runtimeVersion: '20.1',
    scriptEngineVersion: '11.3',
    platform: 'linux',
    osVersion: '6.1',
    arch: 'x64',
    autoUpdateSupported: false,
  },
  locale: 'en',
  theme: 'dark',
  viewport: '1280×720 @125%',
  diagnostics,
}

it('holds what the user wrote and the facts that he is shown, in Russian for its readers', () => {
  expect(buildFeedbackReport(parts)).toBe(
    [
      'Не открылась схема.',
      'Дважды.',
      '',
      '--',
      'Zelkora 1.2.3 (dev)',
      'Zelkora Host 1.2.3 · Chromium 120.0 · Node.js 20.1 · V8 11.3',
      'Платформа: linux 6.1 (x64)',
      'Язык: en · Тема: dark · Окно: 1280×720 @125%',
      'Хранилище: зашифровано · Синхронизация: Папка · MCP: вкл · Ассистент: ollama/llama3',
      'Данные: ~250 элементов',
      'Ответить: ann@example.org',
    ].join('\n'),
  )
})

// The ends of the expected strings matter: the line break after "ollama" proves that no slash and
// model follow. The count 22 is given exactly, while the 250 above gets a "~", which starts at
// 100.
it.each<[string, Partial<AppDiagnostics> | null, string]>([
  ['sync that is switched off', { syncEnabled: false }, 'Синхронизация: Папка (выключена) ·'],
  ['no sync', { syncBackend: null, syncEnabled: false }, 'Синхронизация: выкл ·'],
  ['an assistant without a model', { llmModel: '' }, 'Ассистент: ollama\n'],
  ['no assistant', { llmConfigured: false }, 'Ассистент: выкл\n'],
  ['few items', { itemCountApprox: 22 }, 'Данные: 22 элемента'],
  ['nothing known', null, '@125%\nДиагностика: недоступна'],
])('tells of %s', (_name, changes, line) => {
  // Null stays null and stands for unknown diagnostics; an object is laid over the full set.
  const changed = changes && { ...diagnostics, ...changes }
  // A reply address of blanks counts as none, so its line must be missing.
  const report = buildFeedbackReport({ ...parts, replyTo: ' ', diagnostics: changed })
  expect(report).toContain(line)
  expect(report).not.toContain('Ответить')
})
