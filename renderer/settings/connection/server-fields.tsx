/*
 * Lets the user pick the provider and, where that matters, edit its address. The shown address
 * decides through endpointFieldMode whether the field is open or folded to a line with a change
 * button; a local flag can open it besides. A new provider passes through chooseProvider, which
 * stores pending edits, changes the provider and then applies that provider's address. The status
 * comes from the shared store of typed endpoints.
 */
import { useState } from 'react'
import {
  DEFAULT_CUSTOM_ENDPOINT,
  LLM_PROVIDERS,
  providerEndpoint,
} from '../../../shared/assistant/providers'
import type { LlmProvider } from '../../../shared/settings/record'
import { Select, useT } from '../../ui'
import { saveNow } from '../draft'
import { Field, Hint } from '../widgets'
import type { LlmPartProps } from './connection-tab'
import {
  applyEndpoint,
  forgetTypedKey,
  useShownEndpoint,
  useTypedEndpoints,
} from './endpoint-apply'
import { EndpointRow, EndpointStatus } from './endpoint-row'

/**
 * Sets the order of the options and also tells which values chooseProvider accepts.
 */
const PROVIDERS: readonly LlmProvider[] = [
  ...(['openai', 'deepseek', 'anthropic', 'openrouter'] as const),
  ...(['gigachat', 'yandexgpt', 'ollama', 'custom'] as const),
]

// Who answers, and at which address.
export function ServerFields({ llm, change, isLocal }: LlmPartProps & { isLocal: boolean }) {
  const t = useT()
  // Picking a provider applies its address too, so the folded line leaves out the plain success
  // and tells of the other statuses.
  const isApplied = useTypedEndpoints(state => state.endpoint.status === 'applied')
  const [isRevealed, setIsRevealed] = useState(false)
  const address = useShownEndpoint('endpoint', llm)
  const mode = endpointFieldMode(llm.provider, address)
  const isOpen = mode !== 'collapsed' || isRevealed

  async function chooseProvider(value: string) {
    // The select gives a plain string. The lookup narrows it to LlmProvider, and an unknown value
    // changes nothing.
    const provider = PROVIDERS.find(each => each === value)
    if (!provider) return
    // A key that was typed just now is one for the provider before.
    forgetTypedKey()
    // What is pending belongs to the present provider and has to be stored before the switch. If
    // that fails, the provider stays as it was.
    const isStored = await saveNow().then(
      () => true,
      () => false,
    )
    if (!isStored) return
    change({ provider })
    // A field opened for the former provider folds again, unless the mode of the new one keeps it
    // open.
    setIsRevealed(false)
    await applyEndpoint('endpoint', addressOf(provider))
  }

  return (
    <>
      <Field label={t('settings.connProvider')}>
        <Select
          ariaLabel={t('settings.connProvider')}
          value={llm.provider}
          options={PROVIDERS.map(value =>
            value === 'custom'
              ? {
                  value,
                  label: t('settings.providerCustom'),
                  description: t('settings.providerCustomDesc'),
                }
              : { value, label: LLM_PROVIDERS[value].label },
          )}
          onChange={value => void chooseProvider(value)}
        />
      </Field>
      <Field label={t('settings.connEndpoint')}>
        {isOpen ? (
          <>
            <EndpointRow
              field="endpoint"
              label={t('settings.connEndpoint')}
              value={address}
              placeholder={DEFAULT_CUSTOM_ENDPOINT}
              // One that is typed back to the service's own doesn't close under the caret.
              onType={() => setIsRevealed(true)}
            />
            {isLocal && (
              <Hint className="mt-1">
                {t('settings.connEndpointHintPre')}
                <code>/v1</code>
                {t('settings.connEndpointHintMid')}
                <code>{DEFAULT_CUSTOM_ENDPOINT}</code>
              </Hint>
            )}
            {mode === 'required' && address.trim() === '' && (
              <p className="mt-1 text-chrome-xs text-danger">
                {t('settings.connEndpointRequired')}
              </p>
            )}
          </>
        ) : (
          <>
            <p className="text-chrome-xs text-muted">
              <code>{addressOf(llm.provider)}</code> ·{' '}
              <button
                type="button"
                className="text-accent hover:underline"
                onClick={() => setIsRevealed(true)}
              >
                {t('settings.connEndpointChange')}
              </button>
            </p>
            {!isApplied && <EndpointStatus field="endpoint" />}
          </>
        )}
      </Field>
    </>
  )
}

// The address of a hosted service is no question, unless the user has changed it.
export function endpointFieldMode(
  provider: LlmProvider,
  savedEndpoint: string,
): 'required' | 'visible' | 'collapsed' {
  if (provider === 'custom') return 'required'
  if (LLM_PROVIDERS[provider].isKeyless) return 'visible'
  // The preset still counts as unchanged with spaces around it or slashes at its end, and so does
  // an empty address.
  const address = savedEndpoint.trim().replace(/\/+$/, '')
  return address === '' || address === providerEndpoint(provider) ? 'collapsed' : 'visible'
}

/**
 * Falls back to the default custom address where a provider has none of its own.
 */
function addressOf(provider: LlmProvider): string {
  return providerEndpoint(provider) ?? DEFAULT_CUSTOM_ENDPOINT
}
