/*
 * Checks whether an attachment that an export names can be opened, and words the message for a
 * missing one in this device's language.
 */
import type { ExportAttachment } from '../../shared/channels/export'
import { t } from '../../shared/translate'
import { openAttachment } from '../attachments/open'

import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import type { Sync } from '../sync/service/sync'

type Needs = Basis & { blobs: BlobFiles; sync: Sync }

export function missingAttachment({ settings }: Basis, name: string): string {
  return t(settings.onDevice().uiLocale, 'refusal.noAttachmentNamed', { name })
}

export async function hasAttachment(
  context: Needs,
  { filename }: ExportAttachment,
): Promise<boolean> {
  const found = await openAttachment(context, filename)
  // Only its existence matters here, so the opened content is let go unread.
  found?.content.destroy()
  return found !== null
}
