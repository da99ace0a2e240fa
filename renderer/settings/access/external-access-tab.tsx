import { useT } from '../../ui'
import { TabHeader } from '../widgets'
import { CaptureChannelSettings } from './capture/capture-channel'
import { McpServerSettings } from './mcp/mcp-server'

// What other programs on this machine may write and read. Both cards store by themselves.
export function ExternalAccessSettings() {
  const t = useT()
  return (
    <>
      <TabHeader title={t('externalAccess.title')} hint={t('externalAccess.hint')} />
      <div className="flex flex-col gap-4">
        <CaptureChannelSettings />
        <McpServerSettings />
      </div>
    </>
  )
}
