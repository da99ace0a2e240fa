/*
 * Puts the header of the tab above the encryption section and passes all of its props on to it.
 */
import { useT } from '../../ui'
import type { TabProps } from '../tabs'
import { TabHeader } from '../widgets'
import { EncryptionSection } from './encryption-section'

export function ProtectionTab(props: TabProps) {
  const t = useT()
  return (
    <>
      <TabHeader title={t('settings.protectionTitle')} hint={t('settings.protectionHint')} />
      <EncryptionSection {...props} />
    </>
  )
}
