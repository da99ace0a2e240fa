/*
 * Shows the persona and the modes of the assistant, with the raw prompt file folded away beneath
 * them. Mounting the tab starts the read of the configuration, and `Persona` and `Modes` wait for
 * it behind a loading hint. Both then read their own store, edit it through an updater and ask it
 * to save; a store without a usable value gets an alert in place of its fields.
 */
import { Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import { resolveModes } from '../../../shared/assistant/modes'
import { Disclosure } from '../../item-panel'
import { Button, ICON_SM, onSingleClick, Textarea, useT } from '../../ui'
import { Hint, SettingsSection, TabHeader } from '../widgets'
import { modes, persona, readAssistantConfig } from './assistant-config'
import { addMode, canReset } from './mode-edits'
import { ModeRow } from './mode-row'
import { PromptFile } from './prompt-file'

// How the assistant behaves.
export function PromptTab() {
  const t = useT()
  useEffect(readAssistantConfig, [])
  // Only `undefined` counts as loading. Any other value that isn't a string passes on to
  // `Persona`, which shows its alert for it.
  const isLoading = persona.useValue() === undefined
  return (
    <>
      <TabHeader
        title={t('settings.assistantTitle')}
        hint={
          <>
            {t('settings.assistantHintPre')}
            <code>llm.md</code>
            {t('settings.assistantHintPost')}
          </>
        }
      />
      {isLoading ? (
        <Hint>{t('assistantConfig.loading')}</Hint>
      ) : (
        <>
          <Persona />
          <Modes />
        </>
      )}
      <div className="mt-5">
        <Disclosure label={t('settings.promptAdvanced')}>
          <PromptFile />
        </Disclosure>
      </div>
    </>
  )
}

function Persona() {
  const t = useT()
  const text = persona.useValue()
  return (
    <SettingsSection title={t('assistantConfig.personaHeading')}>
      {typeof text !== 'string' ? (
        <Unavailable text={t('assistantConfig.personaUnavailable')} />
      ) : (
        <>
          <Hint className="mb-1.5">{t('assistantConfig.personaDescription')}</Hint>
          {/* biome-ignore lint/a11y/noStaticElementInteractions: it only hears of the field */}
          <div onBlur={persona.saveSoon}>
            <Textarea
              rows={4}
              className="resize-y"
              aria-label={t('assistantConfig.personaHeading')}
              placeholder={t('assistantConfig.personaPlaceholder')}
              value={text}
              onChange={event => persona.edit(() => event.target.value)}
            />
          </div>
        </>
      )}
    </SettingsSection>
  )
}

function Modes() {
  const t = useT()
  const state = modes.useValue()
  const [addedId, setAddedId] = useState<string | null>(null)
  // The section keeps its heading but loses the add button here, since there is no state that a
  // new mode could be added to.
  if (!state) {
    return (
      <SettingsSection title={t('assistantConfig.modesHeading')}>
        <Unavailable text={t('assistantConfig.modesUnavailable')} />
      </SettingsSection>
    )
  }
  const all = resolveModes(state)
  function add() {
    // The first eight characters of a UUID are hex digits, so an id looks like `mode-3f2a9c01`.
    const id = `mode-${crypto.randomUUID().slice(0, 8)}`
    const label = t('assistantConfig.newModeLabel')
    // The list as rendered gives the order: with three modes shown, the new one gets 3. The
    // updater receives the current state, so edits made since that render are kept.
    modes.edit(now => addMode(now, { id, label, order: all.length }))
    // Saved from here because a click on the button leaves no field whose blur would ask for it.
    modes.saveSoon()
    // Marks one row as new; adding another mode moves the mark to that one.
    setAddedId(id)
  }
  return (
    <SettingsSection
      title={t('assistantConfig.modesHeading')}
      action={
        <Button size="xs" className="-mr-1.5 px-1.5 text-chrome-xs" onClick={onSingleClick(add)}>
          <Plus aria-hidden size={ICON_SM} />
          {t('assistantConfig.addMode')}
        </Button>
      }
    >
      <ul className="flex flex-col gap-2">
        {all.map(mode => (
          <ModeRow
            key={mode.id}
            mode={mode}
            canReset={canReset(state, mode.id)}
            isNew={mode.id === addedId}
          />
        ))}
      </ul>
    </SettingsSection>
  )
}

function Unavailable({ text }: { text: string }) {
  return (
    <p role="alert" className="text-chrome-xs text-danger">
      {text}
    </p>
  )
}
