import { useRef, useState } from 'react'
import type { SetEndpointAnswer } from '../../../shared/channels/llm'
import type { MessageKey } from '../../../shared/messages'
import { Button, cn, Input, invoke, useT } from '../../ui'
import { saveNow } from '../draft'
import { forgetConnectionCheck } from './connection-check'

type ApplyStatus = 'applied' | (SetEndpointAnswer & { ok: false })['reason']

const STATUS_TEXT: Record<ApplyStatus, MessageKey> = {
  applied: 'settings.connEndpointApplied',
  invalid: 'settings.connEndpointInvalid',
  declined: 'settings.connEndpointDeclined',
  busy: 'settings.connEndpointBusy',
  'dialog-failed': 'settings.connEndpointDialogFailed',
  error: 'settings.connEndpointSaveFailed',
}

// The address takes effect on its own: where the key goes is asked for outside of the page.
export function useEndpoint(field: 'endpoint' | 'proxyEndpoint') {
  const [status, setStatus] = useState<ApplyStatus | null>(null)
  const newest = useRef(0)
  return {
    status,
    async apply(address: string) {
      newest.current += 1
      const own = newest.current
      // A key that was typed just now is one for the present server.
      await saveNow().catch(() => {})
      const answer = await invoke('llm:set-endpoint', {
        field,
        value: address.trim() || null,
      }).catch((): SetEndpointAnswer => ({ ok: false, reason: 'error' }))
      // What it told was about the former server.
      if (answer.ok) forgetConnectionCheck()
      if (own === newest.current) setStatus(answer.ok ? 'applied' : answer.reason)
    },
    reset() {
      newest.current += 1
      setStatus(null)
    },
  }
}

export type Endpoint = ReturnType<typeof useEndpoint>

interface EndpointRowProps {
  label: string
  value: string
  placeholder: string
  endpoint: Endpoint
  onChange(address: string): void
}

export function EndpointRow({ label, value, placeholder, endpoint, onChange }: EndpointRowProps) {
  const t = useT()
  const apply = () => void endpoint.apply(value)
  return (
    <>
      <div className="flex gap-2">
        <Input
          aria-label={label}
          spellCheck={false}
          value={value}
          placeholder={placeholder}
          onChange={event => {
            endpoint.reset()
            onChange(event.target.value)
          }}
          onKeyDown={event => {
            if (event.key === 'Enter' && !event.nativeEvent.isComposing) apply()
          }}
        />
        <Button variant="outline" className="px-3 text-chrome-sm" onClick={apply}>
          {t('settings.connEndpointApply')}
        </Button>
      </div>
      <EndpointStatus status={endpoint.status} />
    </>
  )
}

export function EndpointStatus({ status }: { status: ApplyStatus | null }) {
  const t = useT()
  if (!status) return null
  return (
    <p
      role="status"
      className={cn('mt-1 text-chrome-xs', status === 'applied' ? 'text-subtle' : 'text-danger')}
    >
      {t(STATUS_TEXT[status])}
    </p>
  )
}
