import { z } from 'zod'
import { request } from './channel'

const place = z.object({ r: z.number().int().min(0), c: z.number().int().min(0) })

// Amounts, percentages and days are numbers that a format shows as such.
const xlsxCell = z.union([
  z.string(),
  z.number(),
  z.object({ value: z.number(), format: z.string().max(200) }),
])
export type XlsxCell = z.infer<typeof xlsxCell>

const xlsxSheet = z.object({
  name: z.string(),
  rows: z.array(z.array(xlsxCell)),
  // Cells that are one, by their first and their last place.
  merges: z.array(z.object({ s: place, e: place })),
})
export type XlsxSheet = z.infer<typeof xlsxSheet>

// A place that the user chose. The token is good for one write there.
export interface ExportDestination {
  token: string
  destPath: string
}

// The warnings are for the user as they stand.
export interface ExportWritten {
  written: number
  warnings: string[]
}

// What the user is told of it.
export interface ExportOutcome extends ExportWritten {
  destPath: string
}

// Below the destination, with "/" between its steps on every system.
const relPath = z
  .string()
  .max(4096)
  .refine(
    path => !/[\\\0]/.test(path) && path.split('/').every(step => !/^\.{0,2}$/.test(step)),
    'Недопустимый путь в экспорте',
  )
const suggestedName = z.string().max(1000)
const token = z.string().max(128)
const files = z.array(z.object({ relPath, content: z.string() }))
export type ExportFile = z.infer<typeof files>[number]
const attachments = z.array(
  z.object({ itemId: z.string(), filename: z.string(), destRelPath: relPath }),
)
export type ExportAttachment = z.infer<typeof attachments>[number]
const png = z.custom<Uint8Array>(value => value instanceof Uint8Array)
const diagrams = z.array(z.object({ png, destRelPath: relPath }))
export type ExportDiagram = z.infer<typeof diagrams>[number]

// What the files hold, by the items of the store.
const items = z.array(z.object({ itemId: z.string(), relPath })).default([])

// Only a page can draw what Mermaid code says.
export const drawings = z.array(z.object({ source: z.string(), svg: z.string() })).default([])

const pageFormat = z.enum(['native', 'txt', 'html', 'pdf', 'png'])
export type PageExportFormat = z.infer<typeof pageFormat>

// Null: the user cancelled, or keeps what lies there.
export const exportChannels = {
  'export:md:pick-dest': request(
    z.discriminatedUnion('kind', [
      z.object({ kind: z.literal('file'), suggestedName }),
      z.object({ kind: z.literal('dir') }),
    ]),
  ).answers<ExportDestination | null>(),
  // Files for the coming write. One request with all of a large export would hold up the window.
  'export:add': request(
    z.object({ token, files: files.optional(), diagrams: diagrams.optional() }),
  ).answers<void>(),
  // Nothing of it is left at the chosen place.
  'export:drop': request(z.object({ token })).answers<void>(),
  'export:md:write': request(
    z.object({ token, files, attachments, diagrams, items }),
  ).answers<ExportOutcome | null>(),

  'export:page': request(
    z.object({ itemId: z.string().max(64), format: pageFormat, suggestedName, drawings }),
  ).answers<{ destPath: string; droppedAttachments?: number } | null>(),
  'export:xlsx': request(z.object({ suggestedName, sheets: z.array(xlsxSheet).min(1) })).answers<{
    destPath: string
  } | null>(),

  'export:site:pick-dest': request().answers<ExportDestination | null>(),
  // One archive with the files in it.
  'export:site:write': request(z.object({ token, files, attachments })).answers<ExportWritten>(),
  // The portable archive of everything that has no lock, which a restore reads again.
  'export:all': request(z.object({})).answers<{ filePath: string }>(),
}

export interface ExportEvents {
  // Records handled so far.
  'export:progress': { done: number }
  // The user has chosen the place, and the page is being drawn: a long one takes its time.
  'export:page-begun': Record<string, never>
}
