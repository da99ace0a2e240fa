/*
 * Turns what was typed into the form for network storage into the selection that the wizard
 * checks. One set of fields serves the three tabs: networkSelection hands it to the builder of the
 * chosen tab, which gives back a descriptor or null. Yandex has no type of its own and becomes a
 * WebDAV descriptor with a fixed address. The functions keep no state, so the form can call them
 * again on each render.
 */
import type { SyncBackendDescriptor } from '../../../shared/channels/sync'
import type { Translate } from '../../../shared/translate'
import type { SyncWizardSelection } from './wizard-state'

export type NetworkTab = 'webdav' | 's3' | 'yandex'

// What was typed, the same for all tabs.
export interface NetworkFields {
  url: string
  username: string
  password: string
  endpoint: string
  bucket: string
  region: string
  accessKeyId: string
  secretAccessKey: string
  prefix: string
  allowInsecureTls: boolean
}

export const NO_FIELDS: NetworkFields = {
  url: '',
  username: '',
  password: '',
  endpoint: '',
  bucket: '',
  region: '',
  accessKeyId: '',
  secretAccessKey: '',
  prefix: '',
  allowInsecureTls: false,
}

export interface NetworkFormState {
  isShown: boolean
  tab: NetworkTab
  fields: NetworkFields
}

export const NO_FORM: NetworkFormState = { isShown: false, tab: 'webdav', fields: NO_FIELDS }

/**
 * Copies both levels, so the form that was passed in keeps its secrets. The user name and the
 * access key id stay in the copy.
 */
export function withoutSecrets(form: NetworkFormState): NetworkFormState {
  return { ...form, fields: { ...form.fields, password: '', secretAccessKey: '' } }
}

const YANDEX_DISK_URL = 'https://webdav.yandex.ru'

// Null while something that the tab needs is empty.
export function networkSelection(
  tab: NetworkTab,
  fields: NetworkFields,
  t: Translate,
): SyncWizardSelection | null {
  const descriptor = DESCRIPTORS[tab](fields)
  const labels = { webdav: 'WebDAV', s3: 'S3', yandex: t('syncWizard.yandexByLogin') }
  return descriptor && { kind: 'network', descriptor, label: labels[tab] }
}

// Whether everybody on the way to this server reads the password: WebDAV sends it with each request.
export function sendsPasswordOpenly(tab: NetworkTab, { url }: NetworkFields): boolean {
  const address = url.trim()
  // new URL below would throw on an address that is still half typed, so the text has to parse
  // first; until then the answer is false.
  if (tab !== 'webdav' || !/^http:/i.test(address) || !URL.canParse(address)) return false
  return !/^(?:localhost|127\..*|\[::1\])$/.test(new URL(address).hostname)
}

const DESCRIPTORS: Record<NetworkTab, (fields: NetworkFields) => SyncBackendDescriptor | null> = {
  // An optional setting that is empty is absent from the descriptor, not an empty string, because
  // spreading false or {} adds nothing. The password goes in as typed, since spaces may belong to
  // it.
  webdav({ url, username, password, prefix, allowInsecureTls }) {
    if (url === '') return null
    return {
      type: 'webdav',
      url: url.trim(),
      ...filled('username', username),
      ...(password !== '' && { password }),
      ...filled('prefix', prefix),
      ...(allowInsecureTls && { allowInsecureTls }),
    }
  },
  s3({ endpoint, bucket, region, accessKeyId, secretAccessKey, prefix }) {
    if ([endpoint, bucket, accessKeyId, secretAccessKey].includes('')) return null
    return {
      type: 's3',
      endpoint: endpoint.trim(),
      bucket: bucket.trim(),
      ...filled('region', region),
      accessKeyId: accessKeyId.trim(),
      secretAccessKey,
      forcePathStyle: true,
      ...filled('prefix', prefix),
    }
  },
  yandex({ username, password }) {
    if (username === '' || password === '') return null
    return { type: 'webdav', url: YANDEX_DISK_URL, username: username.trim(), password }
  },
}

/**
 * With 'prefix' and ' notes ' it gives { prefix: 'notes' }; with blanks alone it gives {}, and the
 * spread at the caller adds no key.
 */
function filled<Name extends string>(name: Name, text: string): { [name in Name]?: string } {
  const trimmed = text.trim()
  // An object with a computed key has only an index in its type.
  return trimmed === '' ? {} : ({ [name]: trimmed } as { [name in Name]?: string })
}
