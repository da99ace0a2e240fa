import { Button, Input, useT } from '../../ui'
import { EnvStatusLine } from '../widgets'
import type { EndpointApply, EndpointStatus } from './use-endpoint-apply'

const STATUS_KEYS = {
  applied: 'settings.connEndpointApplied',
  invalid: 'settings.connEndpointInvalid',
  declined: 'settings.connEndpointDeclined',
  busy: 'settings.connEndpointBusy',
  'dialog-failed': 'settings.connEndpointDialogFailed',
  error: 'settings.connEndpointSaveFailed',
} as const satisfies Record<EndpointStatus, string>

interface EndpointRowProps {
  ariaLabel: string
  value: string
  placeholder: string
  endpoint: EndpointApply
  onChange(value: string): void
}

export function EndpointRow({
  ariaLabel,
  value,
  placeholder,
  endpoint,
  onChange,
}: EndpointRowProps) {
  const t = useT()
  const apply = () => void endpoint.apply(value)
  return (
    <>
      <div className="flex items-center gap-2">
        <Input
          variant="subtle"
          aria-label={ariaLabel}
          className="min-w-0 flex-1 font-code"
          spellCheck={false}
          value={value}
          placeholder={placeholder}
          onChange={event => {
            onChange(event.target.value)
            endpoint.reset()
          }}
          onKeyDown={event => {
            if (event.key === 'Enter' && !event.nativeEvent.isComposing) apply()
          }}
        />
        <Button
          variant="outline"
          size="sm"
          className="shrink-0 px-3 text-chrome-sm"
          onClick={apply}
        >
          {t('settings.connEndpointApply')}
        </Button>
      </div>
      <EndpointStatusLine status={endpoint.status} />
    </>
  )
}

export function EndpointStatusLine({ status }: { status: EndpointStatus | null }) {
  const t = useT()
  return (
    <div role="status">
      {status && (
        <EnvStatusLine tone={status === 'applied' ? 'neutral' : 'error'}>
          {t(STATUS_KEYS[status])}
        </EnvStatusLine>
      )}
    </div>
  )
}
