/*
 * Passes the files and diagrams of an export on under its token, ahead of the write that uses
 * them.
 */
import type { ExportDiagram, ExportFile } from '../../shared/channels/export'
import { invoke } from '../ui'

const PART_CHARS = 500_000

// Hands over what the next write takes along, in parts that hold up nobody.
export async function sendFiles(token: string, files: readonly ExportFile[]): Promise<void> {
  let part: ExportFile[] = []
  let size = 0
  for (const file of files) {
    part.push(file)
    size += file.content.length
    // The size is checked after adding, and no file is split: two files of 300,000 characters go
    // out together as 600,000.
    if (size < PART_CHARS) continue
    await invoke('export:add', { token, files: part })
    part = []
    size = 0
  }
  if (part.length > 0) await invoke('export:add', { token, files: part })
}

export async function sendDiagram(token: string, diagram: ExportDiagram): Promise<void> {
  await invoke('export:add', { token, diagrams: [diagram] })
}
