/*
 * Registers exporting and printing with the shell: palette entries, commands, the export overlay
 * and a listener for prepared prints. Palette entries look up the active tab or current project
 * when they run, while the page commands are given an id. The Markdown, archive and site exports
 * sit behind dynamic imports, requested when one of them is run.
 */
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

/**
 * Worked out once, when the module loads. Without a bridge the optional chain gives undefined, so
 * printing counts as possible; it doesn't when the bridge lists the channel as desktop-only.
 */
const canPrint = !pageBridge()?.desktopOnlyChannels.has('print:page')

// What is written is put together by modules that come with the first export.
const exportMarkdown = () => import('./markdown-command').then(module => module.exportMarkdown)

function printablePageId(): string | null {
  const itemId = workspacePorts.activeTabId()
  return isPrintablePage(itemId) ? itemId : null
}

/**
 * Where printing isn't possible the command still answers, with an error toast.
 */
function printPage(itemId: string): void {
  if (canPrint) void runPrintPage(itemId)
  else useToastStore.getState().push(translateCached('refusal.noWindow'), 'error')
}

const palette: readonly PaletteEntry[] = [
  {
    id: 'export-page',
    group: 'export',
    title: 'palette.exportPage',
    // The pattern is anchored at both ends, so a longer type name containing "note" doesn't match,
    // and neither does a missing type.
    isApplicable: ({ activeTabType }) => /^(?:note|code)$/.test(activeTabType ?? ''),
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
    isApplicable: () => printablePageId() !== null,
    run() {
      // Asked again, because the active tab may have changed since isApplicable was evaluated.
      const itemId = printablePageId()
      if (itemId) printPage(itemId)
    },
  },
  {
    id: 'export-project-md',
    group: 'export',
    title: 'palette.exportProjectMd',
    isApplicable: ({ currentProjectId }) => currentProjectId !== null,
    async run() {
      const projectId = useAppStore.getState().currentProjectId
      if (projectId) await (await exportMarkdown())({ mode: 'project', projectId })
    },
  },
  {
    id: 'export-all-md',
    group: 'export',
    title: 'palette.exportAllMd',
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
    exportPage: itemId => usePageExportStore.getState().open(itemId),
    exportSite: async () => (await import('./site/export-site')).runSiteExport(),
    printPage,
  },
  listen: () => on('print:prepared', onPrintPrepared),
})
