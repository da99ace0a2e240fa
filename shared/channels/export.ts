import { z } from 'zod'
import { request } from './channel'

const place = z.object({ r: z.number().int().min(0), c: z.number().int().min(0) })

const xlsxSheet = z.object({
  name: z.string(),
  rows: z.array(z.array(z.union([z.string(), z.number()]))),
  // Cells that are one, by their first and their last place.
  merges: z.array(z.object({ s: place, e: place })),
})
export type XlsxSheet = z.infer<typeof xlsxSheet>

export const exportChannels = {
  // Null: the user cancelled.
  'export:xlsx': request(
    z.object({ suggestedName: z.string().max(1000), sheets: z.array(xlsxSheet).min(1) }),
  ).answers<{ destPath: string } | null>(),
  // The portable archive of everything that has no lock, which a restore reads again.
  'export:all': request(z.object({})).answers<{ filePath: string }>(),
}

export interface ExportEvents {
  // Records handled so far.
  'export:progress': { done: number }
}
