import { useEffect, useState } from 'react'
import { DEFAULT_PROXY_ENDPOINT, LLM_PROVIDERS } from '../../../shared/assistant/providers'
import type { LlmProvider, LlmSettings } from '../../../shared/settings/record'
import { Button, Input, invoke, Select, useT } from '../../ui'
import { saveNow } from '../draft'
import { NumberField } from '../number-field'
import type { TabProps } from '../tabs'
import {
  EnvStatusLine,
  Field,
  Hint,
  SettingsRow,
  SettingsSection,
  SettingsSwitchRow,
  TabHeader,
} from '../widgets'
import { loadModels, testConnection, useConnectionCheck } from './connection-check'
import { EndpointRow, EndpointStatusLine } from './endpoint-row'
import { CUSTOM_ENDPOINT_HINT, defaultEndpoint, endpointFieldMode } from './endpoints'
import { useEndpointApply } from './use-endpoint-apply'

const PROVIDERS: readonly LlmProvider[] = [
  'openai',
  'deepseek',
  'anthropic',
  'openrouter',
  'gigachat',
  'yandexgpt',
  'ollama',
  'custom',
]

type ChangeLlm = (patch: Partial<LlmSettings>) => void

export function ConnectionTab({ settings: { llm }, change }: TabProps) {
  const t = useT()
  const { result } = useConnectionCheck()
  const changeLlm: ChangeLlm = patch => change(now => ({ llm: { ...now.llm, ...patch } }))
  const isLocal =
    llm.provider === 'ollama' ||
    llm.provider === 'custom' ||
    (llm.endpoint ?? '').includes('localhost')
  return (
    <>
      <TabHeader title={t('settings.connTitle')} hint={t('settings.connHint')} />
      <div className="flex flex-col gap-3.5">
        <Server llm={llm} isLocal={isLocal} changeLlm={changeLlm} />
        <Key llm={llm} isLocal={isLocal} changeLlm={changeLlm} />
        <Model llm={llm} isLocal={isLocal} changeLlm={changeLlm} />
        <div className="flex flex-col items-start gap-2">
          <Button
            variant="outline"
            size="sm"
            className="px-3 text-chrome-sm"
            onClick={() => void testConnection()}
          >
            {t('settings.connTest')}
          </Button>
          <div role="status" className="wrap-anywhere select-text">
            {result && (
              <EnvStatusLine tone={result.isError ? 'error' : 'neutral'}>
                {result.text}
              </EnvStatusLine>
            )}
          </div>
        </div>
      </div>
      <Privacy llm={llm} changeLlm={changeLlm} />
    </>
  )
}

interface PartProps {
  llm: LlmSettings
  isLocal: boolean
  changeLlm: ChangeLlm
}

function Server({ llm, isLocal, changeLlm }: PartProps) {
  const t = useT()
  const endpoint = useEndpointApply('endpoint')
  const [isRevealed, setIsRevealed] = useState(false)
  const { provider } = llm
  const mode = endpointFieldMode(provider, llm.endpoint)

  async function choose(next: LlmProvider) {
    // The key in the field belongs to the provider that was chosen until now.
    await saveNow().catch(() => {})
    setIsRevealed(false)
    changeLlm({ provider: next, endpoint: defaultEndpoint(next) })
    await endpoint.apply(defaultEndpoint(next))
  }

  return (
    <>
      <Field label={t('settings.connProvider')}>
        <Select
          ariaLabel={t('settings.connProvider')}
          variant="subtle"
          className="max-w-80"
          value={provider}
          options={PROVIDERS.map(value =>
            value === 'custom'
              ? {
                  value,
                  label: t('settings.providerCustom'),
                  description: t('settings.providerCustomDesc'),
                }
              : { value, label: LLM_PROVIDERS[value].label },
          )}
          onChange={next => void choose(next)}
        />
      </Field>
      <Field label={t('settings.connEndpoint')}>
        {mode !== 'collapsed' || isRevealed ? (
          <div className="flex flex-col gap-1.5">
            <EndpointRow
              ariaLabel={t('settings.connEndpoint')}
              value={llm.endpoint ?? ''}
              placeholder={CUSTOM_ENDPOINT_HINT}
              endpoint={endpoint}
              onChange={address => {
                setIsRevealed(true)
                changeLlm({ endpoint: address })
              }}
            />
            {isLocal && (
              <Hint>
                {t('settings.connEndpointHintPre')}
                <code>/v1</code>
                {t('settings.connEndpointHintMid')}
                <code>{CUSTOM_ENDPOINT_HINT}</code>
              </Hint>
            )}
            {mode === 'required' && !llm.endpoint?.trim() && (
              <EnvStatusLine tone="error">{t('settings.connEndpointRequired')}</EnvStatusLine>
            )}
          </div>
        ) : (
          <>
            <p className="text-chrome-sm">
              <code className="select-text font-code">{defaultEndpoint(provider)}</code>
              {' · '}
              <button type="button" className="text-accent" onClick={() => setIsRevealed(true)}>
                {t('settings.connEndpointChange')}
              </button>
            </p>
            <EndpointStatusLine status={endpoint.status === 'applied' ? null : endpoint.status} />
          </>
        )}
      </Field>
    </>
  )
}

function Key({ llm: { apiKey = '', provider }, isLocal, changeLlm }: PartProps) {
  const t = useT()
  return (
    <Field label={t('settings.connApiKey')}>
      <div className="flex flex-col gap-1.5">
        <Input
          type="password"
          variant="subtle"
          aria-label={t('settings.connApiKey')}
          autoComplete="off"
          value={apiKey}
          placeholder={isLocal ? t('settings.connApiKeyPlaceholderLocal') : ''}
          onChange={event => changeLlm({ apiKey: event.target.value })}
        />
        {provider === 'gigachat' && <Hint>{t('settings.connApiKeyHintGigachat')}</Hint>}
        {provider === 'yandexgpt' && <Hint>{t('settings.connApiKeyHintYandex')}</Hint>}
        <PlaintextWarning hasKey={apiKey !== ''} />
      </div>
    </Field>
  )
}

function PlaintextWarning({ hasKey }: { hasKey: boolean }) {
  const t = useT()
  const [isPlain, setIsPlain] = useState(false)
  useEffect(() => {
    invoke('storage:status').then(
      status => setIsPlain(status.safeStorageAvailable === false),
      () => {},
    )
  }, [])
  if (!hasKey || !isPlain) return null
  return <EnvStatusLine tone="warn">{t('settings.apiKeyPlaintext')}</EnvStatusLine>
}

function Model({ llm: { model, provider }, isLocal, changeLlm }: PartProps) {
  const t = useT()
  const { isLoading, models } = useConnectionCheck()
  const offered = models.includes(model) || model === '' ? models : [model, ...models]
  return (
    <Field label={t('settings.connModel')}>
      <div className="flex flex-col items-start gap-1.5">
        {models.length > 0 ? (
          <Select
            ariaLabel={t('settings.connModel')}
            variant="subtle"
            value={model}
            options={offered.map(id => ({ value: id, label: id }))}
            onChange={next => changeLlm({ model: next })}
          />
        ) : (
          <Input
            variant="subtle"
            aria-label={t('settings.connModel')}
            spellCheck={false}
            value={model}
            placeholder="glm-4.7-flash:latest"
            onChange={event => changeLlm({ model: event.target.value })}
          />
        )}
        {provider === 'yandexgpt' && <Hint>{t('settings.connModelHintYandex')}</Hint>}
        {isLocal && (
          <button
            type="button"
            className="text-accent text-chrome-xs disabled:text-subtle"
            disabled={isLoading}
            onClick={() => void loadModels()}
          >
            {t(isLoading ? 'settings.connLoadingModels' : 'settings.connLoadModels')}
          </button>
        )}
      </div>
    </Field>
  )
}

const HISTORY_LIMITS = ['4', '8', '16', '32'] as const
const DEFAULT_HISTORY = 16
const DEFAULT_STEPS = 8

function Privacy({ llm, changeLlm }: Omit<PartProps, 'isLocal'>) {
  const t = useT()
  const proxy = useEndpointApply('proxyEndpoint')
  return (
    <SettingsSection title={t('settings.connPrivacy')}>
      <SettingsRow label={t('settings.connHistoryLimit')}>
        <Select
          ariaLabel={t('settings.connHistoryLimit')}
          variant="subtle"
          inputSize="xs"
          fullWidth={false}
          value={String(llm.chatHistoryLimit ?? DEFAULT_HISTORY)}
          options={HISTORY_LIMITS.map(value => ({ value, label: value }))}
          onChange={limit =>
            changeLlm({ chatHistoryLimit: Number(limit) as LlmSettings['chatHistoryLimit'] })
          }
        />
      </SettingsRow>
      <SettingsRow label={t('settings.connAgentSteps')}>
        <NumberField
          ariaLabel={t('settings.connAgentSteps')}
          className="w-16"
          value={llm.agentStepLimit}
          min={1}
          max={20}
          resolve={typed => Math.min(20, Math.max(1, Math.round(typed) || DEFAULT_STEPS))}
          onChange={agentStepLimit => changeLlm({ agentStepLimit })}
        />
      </SettingsRow>
      <SettingsSwitchRow
        label={t('settings.connUseProxy')}
        hint={t('settings.connUseProxyHint')}
        checked={llm.useProxy ?? false}
        onCheckedChange={useProxy => changeLlm({ useProxy })}
      />
      {llm.useProxy && (
        <div className="mt-2.5">
          <Field label={t('settings.connProxyEndpoint')}>
            <EndpointRow
              ariaLabel={t('settings.connProxyEndpoint')}
              value={llm.proxyEndpoint ?? ''}
              placeholder={DEFAULT_PROXY_ENDPOINT}
              endpoint={proxy}
              onChange={proxyEndpoint => changeLlm({ proxyEndpoint })}
            />
          </Field>
        </div>
      )}
    </SettingsSection>
  )
}
