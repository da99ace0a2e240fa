/*
 * Chooses a file's icon by its MIME type or its extension, either being enough, with spreadsheets
 * tried before text documents.
 */
import { File, FileSpreadsheet, FileText, type LucideIcon } from 'lucide-react'

export function fileIcon(mime: string | null, name: string): LucideIcon {
  const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
  if (/sheet|excel/.test(mime ?? '') || /^(xlsx?|ods)$/.test(extension)) return FileSpreadsheet
  return /pdf|word/.test(mime ?? '') || /^(pdf|docx?)$/.test(extension) ? FileText : File
}
