/*
 * Draws the form for a storage on the network and starts its check. The chosen tab picks the lines
 * from FIELDS and the hint from HINTS; typing goes through change into the wizard's state and
 * comes back from there as the value of the input. On each render networkSelection makes a
 * selection of the same fields, or null, which disables the button. submit gives that selection to
 * runCheck, so what is checked is what the form shows.
 */
import { ArrowRight } from 'lucide-react'
import { type FormEvent, useId } from 'react'
import type { MessageKey } from '../../../../shared/messages'
import {
  Button,
  cn,
  DIALOG_BUTTON_CLASS,
  ICON_MD,
  Input,
  Labelled,
  SegmentedControl,
  Switch,
  useT,
} from '../../../ui'
import {
  type NetworkFields,
  type NetworkTab,
  networkSelection,
  sendsPasswordOpenly,
} from '../network-storage'
import { runCheck } from '../wizard'
import type { Wizard, WizardState } from '../wizard-state'

/**
 * allowInsecureTls is a boolean and can't be the value of a text input, so it gets a switch of its
 * own instead of a line in FIELDS.
 */
type TextField = Exclude<keyof NetworkFields, 'allowInsecureTls'>

interface FieldLine {
  name: TextField
  // A key of the catalogue, or words that are the same in all languages.
  label: { key: MessageKey } | { text: string }
  // Takes a line of its own.
  isWide?: boolean
}

/**
 * Partial, because WebDAV has no hint; the form then leaves the paragraph out.
 */
const HINTS: Partial<Record<NetworkTab, MessageKey>> = {
  s3: 'syncWizard.s3Hint',
  yandex: 'syncWizard.yandexHint',
}
/**
 * These lists decide what can be typed, while DESCRIPTORS decides what is used. A new field has to
 * be in both, or it is either shown without effect or never filled in.
 */
const FIELDS: Record<NetworkTab, readonly FieldLine[]> = {
  webdav: [
    { name: 'url', label: { text: 'URL (https://…/remote.php/dav/files/me)' }, isWide: true },
    { name: 'username', label: { key: 'syncWizard.webdavUserPlaceholder' } },
    { name: 'password', label: { key: 'syncWizard.webdavPasswordPlaceholder' } },
    { name: 'prefix', label: { key: 'syncWizard.webdavPrefixPlaceholder' }, isWide: true },
  ],
  s3: [
    { name: 'endpoint', label: { key: 'syncWizard.s3EndpointPlaceholder' }, isWide: true },
    { name: 'bucket', label: { key: 'syncWizard.s3BucketPlaceholder' } },
    { name: 'region', label: { key: 'syncWizard.s3RegionPlaceholder' } },
    { name: 'accessKeyId', label: { text: 'Access Key ID' } },
    { name: 'secretAccessKey', label: { text: 'Secret Access Key' } },
    { name: 'prefix', label: { key: 'syncWizard.s3PrefixPlaceholder' }, isWide: true },
  ],
  yandex: [
    { name: 'username', label: { key: 'syncWizard.yandexLoginPlaceholder' } },
    { name: 'password', label: { key: 'syncWizard.yandexPasswordPlaceholder' } },
  ],
}
/**
 * What is typed into these is hidden. withoutSecrets clears the same two by name and doesn't read
 * this list, so another secret has to be added in both places.
 */
const SECRETS: readonly TextField[] = ['password', 'secretAccessKey']

// A storage that is reached over the network, without a program that copies a folder.
export function NetworkForm({ wizard, state }: { wizard: Wizard; state: WizardState }) {
  const t = useT()
  const { busy, networkForm } = state
  const { tab, fields } = networkForm
  // The patch is laid over the fields of the last render, and both levels are spread because
  // networkForm is replaced as a whole. Changes that belong together go into one patch: a second
  // call from the same render would start from the old fields and drop the first.
  const change = (patch: Partial<NetworkFields>) =>
    wizard.setState({ networkForm: { ...networkForm, fields: { ...fields, ...patch } } })
  const selection = networkSelection(tab, fields, t)
  const hint = HINTS[tab]

  function submit(event: FormEvent) {
    // The browser would otherwise send the form by itself and load a page.
    event.preventDefault()
    // The button is disabled in the same two cases, but the test also tells the compiler that
    // runCheck doesn't get null.
    if (selection && !busy) void runCheck(wizard, selection)
  }

  // Changing the tab leaves the fields alone, so a user name and password typed for WebDAV are
  // there under Yandex too, and an endpoint typed for S3 is back when that tab is. The warning
  // about an open password doesn't block the button.
  return (
    <form className="mt-3 flex flex-col gap-2" onSubmit={submit}>
      <SegmentedControl
        ariaLabel={t('syncWizard.manualBackend')}
        className="mb-1 w-full"
        itemClassName="flex-1"
        items={[
          { id: 'webdav', label: 'WebDAV' },
          { id: 's3', label: 'S3 / R2' },
          { id: 'yandex', label: t('syncWizard.tabYandex') },
        ]}
        value={tab}
        onChange={tab => wizard.setState({ networkForm: { ...networkForm, tab } })}
      />
      {hint && <p className="mb-1 text-pretty text-chrome-xs text-subtle">{t(hint)}</p>}
      <div className="grid grid-cols-2 gap-x-3 gap-y-2.5">
        {FIELDS[tab].map(({ name, label, isWide }) => {
          // For example, the user name is translated by its key, while 'Access Key ID' is shown as
          // it stands.
          const text = 'key' in label ? t(label.key) : label.text
          const isSecret = SECRETS.includes(name)
          // The name is the key of the line, so a field that two tabs have in common keeps its
          // input when the tab changes. It is also the key that change writes to, so value and
          // onChange stay with the same field.
          return (
            <Labelled key={name} label={text} className={cn(isWide && 'col-span-2')}>
              <Input
                type={isSecret ? 'password' : 'text'}
                // "off" alone doesn't keep the browser from filling in a password it knows.
                autoComplete={isSecret ? 'new-password' : 'off'}
                spellCheck={false}
                // Programs that fill in forms read it; people read the label.
                placeholder={text}
                className="placeholder:text-transparent"
                value={fields[name]}
                onChange={event => change({ [name]: event.target.value })}
              />
            </Labelled>
          )
        })}
      </div>
      {sendsPasswordOpenly(tab, fields) && (
        <p role="status" className="text-pretty text-chrome-xs text-warning">
          {t('syncWizard.passwordInTheOpen')}
        </p>
      )}
      {tab === 'webdav' && (
        <InsecureSwitch
          checked={fields.allowInsecureTls}
          onCheckedChange={allowInsecureTls => change({ allowInsecureTls })}
        />
      )}
      <Button
        type="submit"
        variant="primary"
        className={`${DIALOG_BUTTON_CLASS} mt-1 self-end`}
        disabled={busy || selection === null}
      >
        {t('syncWizard.testConnection')}
        <ArrowRight aria-hidden size={ICON_MD} />
      </Button>
    </form>
  )
}

/**
 * Belongs to the WebDAV tab. The builders for the other two don't read allowInsecureTls, so a
 * switch left on has no effect there, though it is still on when the user comes back.
 */
function InsecureSwitch(props: { checked: boolean; onCheckedChange(checked: boolean): void }) {
  const t = useT()
  const hintId = useId()
  const label = t('syncWizard.allowSelfSignedLabel')
  // The label element wraps the hint too, so a click on either text reaches the switch. That would
  // make the hint part of the name of the switch; aria-label keeps the name short, and
  // aria-describedby gives the hint as its description.
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is an input
    <label className="flex items-center gap-4 py-1">
      <span className="min-w-0 flex-1">
        <span className="block">{label}</span>
        <span id={hintId} className="block text-pretty text-chrome-xs text-subtle">
          {t('syncWizard.allowSelfSignedHint')}
        </span>
      </span>
      <Switch aria-label={label} aria-describedby={hintId} {...props} />
    </label>
  )
}
