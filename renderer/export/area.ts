import { isPrintHotkey, registerArea, workspacePorts } from '../shell'
import { on, pageBridge } from '../ui'
import { PageExportModal } from './page-export-modal'
import { usePageExportStore } from './page-export-store'
import { isPrintablePage, onPrintPrepared, runPrintPage } from './print-page'

const unavailable = pageBridge()?.desktopOnlyChannels
const canExport = !unavailable?.has('export:page')
const canPrint = !unavailable?.has('print:page')

registerArea({
  id: 'export',
  overlays: [PageExportModal],
  commands: {
    ...(canExport && { exportPage: itemId => usePageExportStore.getState().open(itemId) }),
    ...(canPrint && { printPage: itemId => void runPrintPage(itemId) }),
  },
  hotkeys: [
    {
      action: 'hotkeys.global.printPage',
      matches: press => isPrintHotkey(press),
      isFree: () => canPrint,
      run({ repeat }) {
        const itemId = workspacePorts.activeTabId()
        if (!repeat && itemId && isPrintablePage(itemId)) void runPrintPage(itemId)
      },
    },
  ],
  listen: () => on('print:prepared', onPrintPrepared),
})
