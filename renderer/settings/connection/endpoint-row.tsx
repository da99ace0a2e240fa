/*
 * Renders the input, the apply button and the status line of an endpoint address. The text isn't
 * kept here: each change goes out through typeEndpoint, and what is shown comes back in as value.
 * Applying hands that value to applyEndpoint, whose outcome EndpointStatus reads by field from the
 * shared store of typed endpoints. So the status line can also stand without the row.
 */
import type { MessageKey } from '../../../shared/messages'
import { Button, cn, Input, useT } from '../../ui'
import { bringIntoView } from '../widgets'
import {
  type ApplyStatus,
  applyEndpoint,
  type EndpointField,
  typeEndpoint,
  useTypedEndpoints,
} from './endpoint-apply'

/**
 * As a Record over ApplyStatus it doesn't compile while a status has no text.
 */
const STATUS_TEXT: Record<ApplyStatus, MessageKey> = {
  typed: 'settings.connEndpointTyped',
  applied: 'settings.connEndpointApplied',
  invalid: 'settings.connEndpointInvalid',
  declined: 'settings.connEndpointDeclined',
  busy: 'settings.connEndpointBusy',
  'dialog-failed': 'settings.connEndpointDialogFailed',
  error: 'settings.connEndpointSaveFailed',
}

interface EndpointRowProps {
  field: EndpointField
  label: string
  value: string
  placeholder: string
  onType?(): void
}

export function EndpointRow({ field, label, value, placeholder, onType }: EndpointRowProps) {
  const t = useT()
  const apply = () => void applyEndpoint(field, value)
  return (
    <>
      <div className="flex gap-2">
        <Input
          aria-label={label}
          spellCheck={false}
          value={value}
          placeholder={placeholder}
          onChange={event => {
            typeEndpoint(field, event.target.value)
            onType?.()
          }}
          onKeyDown={event => {
            // An Enter that just confirms an input method's composition, as in typing Japanese,
            // must not apply a half-typed address.
            if (event.key === 'Enter' && !event.nativeEvent.isComposing) apply()
          }}
        />
        <Button variant="outline" className="px-3 text-chrome-sm" onClick={apply}>
          {t('settings.connEndpointApply')}
        </Button>
      </div>
      <EndpointStatus field={field} />
    </>
  )
}

export function EndpointStatus({ field }: { field: EndpointField }) {
  const t = useT()
  const status = useTypedEndpoints(state => state[field].status)
  if (!status) return null
  // What is neither applied nor typed counts as a failure: busy and declined turn red and come
  // into view just as error does.
  const isFailure = status !== 'applied' && status !== 'typed'
  return (
    <p
      // Whoever pressed something further below would miss it.
      ref={isFailure ? bringIntoView : null}
      role="status"
      className={cn('mt-1 scroll-my-3 text-chrome-xs', isFailure ? 'text-danger' : 'text-subtle')}
    >
      {t(STATUS_TEXT[status])}
    </p>
  )
}
