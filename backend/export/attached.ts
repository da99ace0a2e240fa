import type { ExportAttachment } from '../../shared/channels/export'
import { openAttachment } from '../attachments/open'
import type { Context } from '../context'

export function missingAttachment(filename: string): string {
  return `Вложение не найдено: ${filename}`
}

export async function hasAttachment(
  context: Context,
  { filename }: ExportAttachment,
): Promise<boolean> {
  const found = await openAttachment(context, filename)
  found?.content.destroy()
  return found !== null
}
