import { parseAttachmentUrl } from '../../../shared/attachments/names'
import type { ExportAttachment, ExportFile } from '../../../shared/channels/export'
import type { AttachedFile } from '../../../shared/channels/files'
import { hrefBetween, joinPath, NamePool, pathStep, splitName } from '../file-names'

// What an export writes, before any of it is written. Paths lead from the destination on.
export interface ExportPlan {
  files: ExportFile[]
  attachments: ExportAttachment[]
  diagrams: DiagramPicture[]
  warnings: string[]
}

export interface DiagramPicture {
  itemId: string
  destRelPath: string
}

// Collects it. What several pages show goes along once.
export class ExportPlanBuilder {
  private files: ExportFile[] = []
  private readonly attachments = new Map<string, ExportAttachment>()
  private diagrams = new Map<string, DiagramPicture>()
  private readonly warnings = new Set<string>()
  private readonly names = new NamePool()

  addFile(relPath: string, content: string): void {
    this.files.push({ relPath, content })
  }

  addDiagram(itemId: string, destRelPath: string): void {
    this.diagrams.set(destRelPath, { itemId, destRelPath })
  }

  warn(text: string): void {
    this.warnings.add(text)
  }

  // Where the attachment at this address will be, seen from a file. Null: it is none of ours.
  attach(fromFile: string, assetsRoot: string, address: string): string | null {
    const ref = parseAttachmentUrl(address)
    if (!ref) return null
    const destRelPath = joinPath(assetsRoot, pathStep(ref.itemId), pathStep(ref.filename))
    this.attachments.set(destRelPath, { ...ref, destRelPath })
    return hrefBetween(fromFile, destRelPath)
  }

  // The same for an attached file, which keeps the name that the user knows.
  attachFile(fromFile: string, assetsRoot: string, { id, name, url }: AttachedFile): string | null {
    const ref = url && parseAttachmentUrl(url)
    if (!ref) return null
    const key = `${assetsRoot}/${id}`
    let attachment = this.attachments.get(key)
    if (!attachment) {
      const { base, extension } = splitName(pathStep(name))
      const folder = joinPath(assetsRoot, pathStep(ref.itemId))
      attachment = { ...ref, destRelPath: this.names.take(folder, base, extension) }
      this.attachments.set(key, attachment)
    }
    return hrefBetween(fromFile, attachment.destRelPath)
  }

  // What a page brought, so that it needn't be kept until the last one is read.
  takePage(): Pick<ExportPlan, 'files' | 'diagrams'> {
    const { files, diagrams } = this.build()
    this.files = []
    this.diagrams = new Map()
    return { files, diagrams }
  }

  build(): ExportPlan {
    return {
      files: this.files,
      attachments: [...this.attachments.values()],
      diagrams: [...this.diagrams.values()],
      warnings: [...this.warnings],
    }
  }
}
