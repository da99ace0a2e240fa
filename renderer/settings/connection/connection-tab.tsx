/*
 * Renders the connection settings: server, key, model, a test of the connection, and below them
 * the limits and the proxy. Ordinary fields patch the llm part of the draft through change.
 * Addresses and the key take another way, through the endpoint functions, because an address
 * counts only once it is applied and a key may belong to a server that isn't in use yet. Loading
 * models and testing first apply what is typed, then ask the server, and their results come back
 * through the shared check store.
 */
import { useEffect, useState } from 'react'
import { DEFAULT_PROXY_ENDPOINT } from '../../../shared/assistant/providers'
import type { LlmSettings } from '../../../shared/settings/record'
import { Button, cn, Input, invoke, Select, useT } from '../../ui'
import { NumberField } from '../number-field'
import type { TabProps } from '../tabs'
import {
  bringIntoView,
  Field,
  Hint,
  SettingsRow,
  SettingsSection,
  SettingsSwitchRow,
  TabHeader,
} from '../widgets'
import { listModels, testConnection, useConnectionCheck } from './connection-check'
import {
  applyTypedEndpoints,
  switchProxy,
  typeKey,
  useShownEndpoint,
  useShownKey,
} from './endpoint-apply'
import { EndpointRow } from './endpoint-row'
import { ServerFields } from './server-fields'

/**
 * What the parts of this tab share: the llm settings, and a change that needs just the fields that
 * differ.
 */
export interface LlmPartProps {
  llm: LlmSettings
  change(patch: Partial<LlmSettings>): void
}

// Where the assistant asks, and how much of a conversation goes there.
export function ConnectionTab({ settings: { llm }, change }: TabProps) {
  const t = useT()
  // The address as typed, if one waits to be applied, or else the stored one. So the fields below
  // follow what the user sees.
  const address = useShownEndpoint('endpoint', llm)
  // A custom server counts as local whatever its address. This decides on the key's placeholder
  // and on the button that loads the models.
  const isLocal =
    llm.provider === 'ollama' || llm.provider === 'custom' || address.includes('localhost')
  // Merges into the newest llm part, so a patch of the model can't bring back an older value of
  // another field.
  const changeLlm = (patch: Partial<LlmSettings>) =>
    change(now => ({ llm: { ...now.llm, ...patch } }))
  const part = { llm, change: changeLlm }
  return (
    <>
      <TabHeader title={t('settings.connTitle')} hint={t('settings.connHint')} />
      <div className="flex flex-col gap-3.5">
        <ServerFields {...part} isLocal={isLocal} />
        <KeyField llm={llm} isLocal={isLocal} />
        <ModelField {...part} isLocal={isLocal} />
        <ConnectionTest />
      </div>
      <SettingsSection title={t('settings.connPrivacy')}>
        <Limits {...part} />
        <ProxyFields llm={llm} />
      </SettingsSection>
    </>
  )
}

/**
 * Typing goes to typeKey instead of change: while another server's address stands in the dialog
 * unapplied, the key is kept apart from the draft, so it isn't saved for the present server.
 */
function KeyField({ llm, isLocal }: Pick<LlmPartProps, 'llm'> & { isLocal: boolean }) {
  const t = useT()
  const apiKey = useShownKey(llm)
  const isKeptOpenly = useIsKeptOpenly()
  // A provider without an entry gives undefined, and no hint is rendered.
  const hint = (
    {
      gigachat: 'settings.connApiKeyHintGigachat',
      yandexgpt: 'settings.connApiKeyHintYandex',
    } as const
  )[llm.provider as string]
  return (
    <Field label={t('settings.connApiKey')}>
      <Input
        type="password"
        autoComplete="off"
        aria-label={t('settings.connApiKey')}
        placeholder={isLocal ? t('settings.connApiKeyPlaceholderLocal') : ''}
        value={apiKey}
        onChange={event => typeKey(event.target.value)}
      />
      {hint && <Hint className="mt-1">{t(hint)}</Hint>}
      {apiKey && isKeptOpenly && (
        <p className="mt-1 text-chrome-xs text-warning">{t('settings.apiKeyPlaintext')}</p>
      )}
    </Field>
  )
}

// The system has no place for secrets.
function useIsKeptOpenly(): boolean {
  // Begins as false, and a failed question leaves it so: the warning needs a definite answer that
  // secure storage isn't available.
  const [isKeptOpenly, setIsKeptOpenly] = useState(false)
  useEffect(() => {
    invoke('storage:status').then(
      status => setIsKeptOpenly(status.safeStorageAvailable === false),
      () => {},
    )
  }, [])
  return isKeptOpenly
}

/**
 * Shows a select once models are known, and a text field before that or while the field has the
 * focus. Swapping the field during typing would take the focus away. A model that isn't in the
 * list is still shown, as the select's placeholder.
 */
function ModelField({ llm, change, isLocal }: LlmPartProps & { isLocal: boolean }) {
  const t = useT()
  const { isListing, models } = useConnectionCheck()
  const [isTyping, setIsTyping] = useState(false)
  const label = t('settings.connModel')
  return (
    <Field label={label}>
      {models.length > 0 && !isTyping ? (
        <Select
          ariaLabel={label}
          value={llm.model}
          placeholder={llm.model}
          options={models.map(value => ({ value, label: value }))}
          onChange={model => change({ model })}
        />
      ) : (
        <Input
          aria-label={label}
          spellCheck={false}
          placeholder="glm-4.7-flash:latest"
          value={llm.model}
          // A list that comes meanwhile takes the field's place when it is left.
          onFocus={() => setIsTyping(true)}
          onBlur={() => setIsTyping(false)}
          onChange={event => change({ model: event.target.value })}
        />
      )}
      {llm.provider === 'yandexgpt' && (
        <Hint className="mt-1">{t('settings.connModelHintYandex')}</Hint>
      )}
      {isLocal && (
        <button
          type="button"
          disabled={isListing}
          className="mt-1 text-accent text-chrome-xs hover:underline disabled:text-subtle"
          onClick={() => void withTypedAddress(listModels)}
        >
          {t(isListing ? 'settings.connLoadingModels' : 'settings.connLoadModels')}
        </button>
      )}
    </Field>
  )
}

function ConnectionTest() {
  const t = useT()
  // Subscribes to the outcome alone, so a new list of models doesn't render this part again.
  const outcome = useConnectionCheck(state => state.outcome)
  // The text serves as key: a different outcome mounts a new paragraph, and its ref runs again,
  // while the same text keeps the old one.
  return (
    <div>
      <Button
        variant="outline"
        className="h-control-lg px-3 text-chrome-sm"
        onClick={() => void withTypedAddress(testConnection)}
      >
        {t('settings.connTest')}
      </Button>
      {outcome && (
        <p
          ref={bringIntoView}
          key={outcome.text}
          role="status"
          className={cn(
            'mt-1.5 scroll-my-3 text-chrome-xs wrap-anywhere',
            outcome.isFailure ? 'text-danger' : 'text-subtle',
          )}
        >
          {outcome.text}
        </p>
      )}
    </div>
  )
}

// At the address that stands there. One that can't be applied says so itself.
async function withTypedAddress(check: () => Promise<void>): Promise<void> {
  // Applying comes first, because a successful one clears the check store and would wipe the
  // result. An address that was refused before is tried again here. If one can't be applied, the
  // server isn't asked at all.
  if (await applyTypedEndpoints({ withRefused: true })) await check()
}

const HISTORY_LIMITS = [4, 8, 16, 32] as const
/**
 * Shown while no limit is stored; it has to be one of the limits above to appear as a choice.
 */
const DEFAULT_HISTORY_LIMIT = 16
const AGENT_STEPS = { min: 1, max: 20, default: 8 }

/**
 * Both limits patch the llm part. Typed agent steps are rounded and kept between 1 and 20: 2.6
 * becomes 3, 25 becomes 20 and -3 becomes 1. A 0 or something that isn't a number falls to the
 * default of 8, since the fallback comes before the bounds.
 */
function Limits({ llm, change }: LlmPartProps) {
  const t = useT()
  return (
    <>
      <SettingsRow label={t('settings.connHistoryLimit')}>
        <Select
          ariaLabel={t('settings.connHistoryLimit')}
          variant="subtle"
          inputSize="xs"
          fullWidth={false}
          value={String(llm.chatHistoryLimit ?? DEFAULT_HISTORY_LIMIT)}
          options={HISTORY_LIMITS.map(String).map(value => ({ value, label: value }))}
          onChange={value => {
            // Looks the text up among the limits instead of converting it, which gives the exact
            // literal type and ignores a value that isn't offered.
            const chatHistoryLimit = HISTORY_LIMITS.find(limit => String(limit) === value)
            if (chatHistoryLimit) change({ chatHistoryLimit })
          }}
        />
      </SettingsRow>
      <SettingsRow label={t('settings.connAgentSteps')}>
        <NumberField
          ariaLabel={t('settings.connAgentSteps')}
          className="w-16"
          min={AGENT_STEPS.min}
          max={AGENT_STEPS.max}
          value={llm.agentStepLimit}
          resolve={typed =>
            Math.min(
              AGENT_STEPS.max,
              Math.max(AGENT_STEPS.min, Math.round(typed) || AGENT_STEPS.default),
            )
          }
          onChange={agentStepLimit => change({ agentStepLimit })}
        />
      </SettingsRow>
    </>
  )
}

/**
 * The switch doesn't use change, since the proxy is a different server: switchProxy first settles
 * a key that waits for a typed address, then saves, and only then flips the setting. An unset
 * useProxy counts as off.
 */
function ProxyFields({ llm }: Pick<LlmPartProps, 'llm'>) {
  const t = useT()
  const address = useShownEndpoint('proxyEndpoint', llm)
  return (
    <>
      <SettingsSwitchRow
        label={t('settings.connUseProxy')}
        hint={t('settings.connUseProxyHint')}
        checked={llm.useProxy ?? false}
        onCheckedChange={useProxy => void switchProxy(useProxy)}
      />
      {llm.useProxy && (
        <div className="mt-3">
          <Field label={t('settings.connProxyEndpoint')}>
            <EndpointRow
              field="proxyEndpoint"
              label={t('settings.connProxyEndpoint')}
              value={address}
              placeholder={DEFAULT_PROXY_ENDPOINT}
            />
          </Field>
        </div>
      )}
    </>
  )
}
