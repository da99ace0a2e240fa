import {
  isPrintHotkey,
  type PaletteEntry,
  registerArea,
  useAppStore,
  workspacePorts,
} from '../shell'
import { on, pageBridge, translateCached, useToastStore } from '../ui'
import { PageExportModal } from './page-export-modal'
import { usePageExportStore } from './page-export-store'
import { isPrintablePage, onPrintPrepared, runPrintPage } from './print-page'

const unavailable = pageBridge()?.desktopOnlyChannels
const canExport = !unavailable?.has('export:page')
const canPrint = !unavailable?.has('print:page')

// What is written is put together by modules that come with the first export.
const exportMarkdown = () => import('./markdown-command').then(module => module.exportMarkdown)

function printablePageId(): string | null {
  const itemId = workspacePorts.activeTabId()
  return isPrintablePage(itemId) ? itemId : null
}

const palette: readonly PaletteEntry[] = [
  {
    id: 'export-page',
    group: 'export',
    title: 'palette.exportPage',
    isApplicable: ({ activeTabType }) => canExport && /^(?:note|code)$/.test(activeTabType ?? ''),
    run() {
      const itemId = workspacePorts.activeTabId()
      if (itemId) usePageExportStore.getState().open(itemId)
    },
  },
  {
    id: 'print-page',
    group: 'export',
    title: 'palette.printPage',
    hotkey: {
      action: 'hotkeys.global.printPage',
      matches: press => isPrintHotkey(press),
    },
    isApplicable: () => canPrint && printablePageId() !== null,
    run() {
      const itemId = printablePageId()
      if (itemId && canPrint) void runPrintPage(itemId)
      else if (itemId) useToastStore.getState().push(translateCached('refusal.noWindow'), 'error')
    },
  },
  {
    id: 'export-project-md',
    group: 'export',
    title: 'palette.exportProjectMd',
    isApplicable: ({ currentProjectId }) => canExport && currentProjectId !== null,
    async run() {
      const projectId = useAppStore.getState().currentProjectId
      if (projectId) await (await exportMarkdown())({ mode: 'project', projectId })
    },
  },
  {
    id: 'export-all-md',
    group: 'export',
    title: 'palette.exportAllMd',
    isApplicable: () => canExport,
    run: async () => (await exportMarkdown())({ mode: 'all' }),
  },
  {
    id: 'export-all',
    group: 'export',
    title: 'palette.exportAllZip',
    run: async () => (await import('./export-all')).exportAll(),
  },
]

registerArea({
  id: 'export',
  overlays: [PageExportModal],
  palette,
  commands: {
    ...(canExport && {
      exportPage: itemId => usePageExportStore.getState().open(itemId),
      exportSite: async () => (await import('./site/export-site')).runSiteExport(),
    }),
    ...(canPrint && { printPage: itemId => void runPrintPage(itemId) }),
  },
  listen: () => on('print:prepared', onPrintPrepared),
})
