import type { ExportAttachment } from '../../shared/channels/export'
import { t } from '../../shared/translate'
import { openAttachment } from '../attachments/open'
import type { Context } from '../context'

export function missingAttachment({ settings }: Context, name: string): string {
  return t(settings.onDevice().uiLocale, 'refusal.noAttachmentNamed', { name })
}

export async function hasAttachment(
  context: Context,
  { filename }: ExportAttachment,
): Promise<boolean> {
  const found = await openAttachment(context, filename)
  found?.content.destroy()
  return found !== null
}
