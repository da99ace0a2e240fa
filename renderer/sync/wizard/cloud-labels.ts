/*
 * Words the name and the warning of a detected cloud folder in the user's language where a
 * translation exists.
 */
import type { DetectedCloud } from '../../../shared/channels/sync'
import type { MessageKey, Translate } from '../../../shared/translate'

const CLOUD_VENDOR_LABEL_KEY: Partial<Record<string, MessageKey>> = {
  gdrive: 'cloudVendor.gdrive',
  yandex: 'cloudVendor.yandex',
  dropbox: 'cloudVendor.dropbox',
  onedrive: 'cloudVendor.onedrive',
  icloud: 'cloudVendor.icloud',
}

export function localizedCloudLabel({ vendor, label }: DetectedCloud, t: Translate): string {
  // A vendor that isn't in the table keeps the label it came with.
  const key = CLOUD_VENDOR_LABEL_KEY[vendor]
  return key ? t(key) : label
}

export function localizedCloudWarning(
  { vendor, warning }: DetectedCloud,
  t: Translate,
): string | undefined {
  // For gdrive only the presence of a warning counts, and its text is replaced; other warnings
  // pass unchanged.
  return warning && vendor === 'gdrive' ? t('cloudVendor.gdriveWarning') : warning
}
