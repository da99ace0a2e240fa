/*
 * Runs the benchmarks: gathers the rows of all areas, picks those asked for on the command line
 * and measures them one after another, so that they don't compete for the machine. Each row gives
 * a line with its ratio and both figures.
 */
import { assistantRows } from './assistant-rows'
import { boardRows } from './board-rows'
import { calendarRows } from './calendar-rows'
import { captureRows } from './capture-rows'
import { diagramRows } from './diagram-rows'
import { documentRows } from './document-rows'
import { editorRows } from './editor-rows'
import { importRows } from './import-rows'
import type { Row } from './measure'
import { protectionRows } from './protection-rows'
import { searchRows } from './search-rows'
import { sidebarRows } from './sidebar-rows'
import { storeRows } from './store-rows'
import { syncRows } from './sync-rows'
import { versionRows } from './version-rows'
import { workspaceRows } from './workspace-rows'
import { yearsRows } from './years-rows'

const rows: Row[] = [
  ...storeRows,
  ...protectionRows,
  ...syncRows,
  ...editorRows,
  ...documentRows,
  ...workspaceRows,
  ...sidebarRows,
  ...boardRows,
  ...diagramRows,
  ...calendarRows,
  ...versionRows,
  ...searchRows,
  ...importRows,
  ...captureRows,
  ...assistantRows,
  ...yearsRows,
]

const wanted = process.argv.slice(2).map(word => word.toLowerCase())
/**
 * One matching word is enough, in any letter case, and without words all rows run.
 */
const chosen = rows.filter(
  row => wanted.length === 0 || wanted.some(word => row.name.toLowerCase().includes(word)),
)
for (const row of chosen) {
  const { oursMs, bareMs } = await row.measure()
  const { unit = 'ms' } = row
  const ratio = oursMs / bareMs
  console.log(
    `${ratio <= row.aim ? '✓' : '✗'} ${ratio.toFixed(2)} × (at most ${row.aim})  ${row.name}: ` +
      `${oursMs.toFixed(1)} ${unit}; ${row.against}: ${bareMs.toFixed(1)} ${unit}`,
  )
}
// Ends the process even if a row left something open; a ✗ shows in its line, not in the exit code.
process.exit(0)
