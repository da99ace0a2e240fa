import { z } from 'zod'
import { PAYLOAD_ID_MAX_CHARS } from '../limits'
import { request } from './channel'

// Notes of other programs become a project, or one e-mail a page. Pages know the sources by
// tokens only.

export type ImportSource = 'folder' | 'enex' | 'notion' | 'eml'

export interface ScanNode {
  // "asset": a file that goes with the pages that show it, or gets a page of its own.
  kind: 'folder' | 'page' | 'text' | 'diagram' | 'asset' | 'skip'
  name: string
  // Unique among its siblings.
  relPath: string
  children?: ScanNode[]
  alreadyImported?: boolean
  // Why it is left out.
  reason?: string
}

export interface ImportScan {
  rootName: string
  // The project that an earlier import of the same source made.
  resumeProjectId: string | null
  resumeProjectName?: string
  tree: ScanNode[]
  // What is there already counts as nothing else.
  counts: {
    pages: number
    textPages: number
    diagrams: number
    assets: number
    skipped: number
    alreadyImported: number
  }
  totalToImport: number
  runToken: string
}

export interface ImportReport {
  projectId: string
  pages: number
  textPages: number
  diagrams: number
  links: number
  attachments: number
  skipped: { relPath: string; reason: string }[]
  warnings: string[]
  cancelled: boolean
}

export interface ImportProgress {
  done: number
  total: number
  file: string
}

const token = z.string().max(PAYLOAD_ID_MAX_CHARS)
const pick = () => request().answers<{ token: string } | null>()

export const importChannels = {
  // Null: the user cancelled.
  'import:pick-folder': pick(),
  'import:pick-enex': pick(),
  'import:pick-notion': pick(),
  'import:pick-eml': pick(),
  'import:scan': request(z.object({ token })).answers<ImportScan>(),
  // The name counts for a first import only.
  'import:run': request(
    z.object({ runToken: token, projectName: z.string() }),
  ).answers<ImportReport>(),
  'import:cancel': request().answers<void>(),
  'import:preview-eml': request(z.object({ token })).answers<{
    subject: string
    from: string
    attachments: number
    runToken: string
  }>(),
  'import:run-eml': request(
    z.object({ runToken: token, projectId: z.string().max(PAYLOAD_ID_MAX_CHARS) }),
  ).answers<{ projectName: string }>(),
}

export type ImportEvents = { 'import:progress': ImportProgress }
