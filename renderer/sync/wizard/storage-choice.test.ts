/*
 * Checks the decisions the sync wizard takes about a storage, without drawing anything: the
 * verdict on a probe, the descriptor made from the network form, whether a phrase is complete,
 * whether a password would travel unencrypted, and which text warns of a cloud. Tables of cases
 * feed the functions directly. The probes are made by spreading small changes over a `folder` or a
 * `server` that is in order, so each case shows just what sets it apart. Labels are compared as
 * Russian text, because `t` is bound to that language here.
 */
import { describe, expect, it } from 'vitest'
import type { Translate } from '../../../shared/translate'
import { t as translate } from '../../../shared/translate'
import { localizedCloudWarning } from './cloud-labels'
import {
  type NetworkFields,
  NO_FIELDS,
  networkSelection,
  sendsPasswordOpenly,
} from './network-storage'
import { checkRows, evalProbe, isCleanCheck } from './storage-verdict'
import { phraseWordsOk, type SyncWizardSelection, stepAfterCheck } from './wizard-state'

const t: Translate = (key, params) => translate('ru', key, params)

const contents = { formatTooNew: false, manifestExists: false, hasOpenKey: false }
/**
 * `folder` has no `ok` and `server` has one. That key is what `evalProbe` tells the two kinds of
 * probe apart by, so it must not slip into the shared `contents`.
 */
const folder = { writable: true, ...contents }
const server = { ok: true, conditionalWrites: true, ...contents }
const taken = { manifestExists: true }

describe('the verdict on a storage', () => {
  // `states` lists the rows in order, access first and contents second. A folder that is only read
  // still has its contents judged and gives two rows, 'fail ok', while a server that refuses gives
  // the single row 'fail'.
  it.each([
    ['an empty folder', 'founder', folder, 'ok ok', 'founderMode'],
    ['a folder in use', 'founder', { ...folder, ...taken }, 'ok fail', null],
    ['a folder that is only read', 'founder', { ...folder, writable: false }, 'fail ok', null],
    ['an empty folder', 'join', folder, 'ok fail', null],
    ['the fleet’s folder', 'join', { ...folder, ...taken }, 'ok ok', 'connect'],
    [
      'the same with the key',
      'join',
      { ...folder, ...taken, hasOpenKey: true },
      'ok ok',
      'restore',
    ],
    ['the same, only read', 'join', { ...folder, ...taken, writable: false }, 'fail ok', null],
    ['a newer format', 'join', { ...folder, ...taken, formatTooNew: true }, 'ok fail', null],
    ['an empty server', 'founder', server, 'ok ok', 'founderMode'],
    ['a server that refuses', 'founder', { ...server, ok: false }, 'fail', null],
    ['the fleet’s server', 'join', { ...server, ...taken }, 'ok ok', 'connect'],
  ] as const)('%s for %s', (_name, role, probe, states, next) => {
    const { rows, canProceed } = evalProbe(probe, role, t)
    expect(rows.map(row => row.state).join(' ')).toBe(states)
    // `stepAfterCheck` doesn't look at the verdict, so it is asked only when the verdict lets the
    // wizard go on. Null stands for staying at the check.
    expect(canProceed ? stepAfterCheck({ role, probe }) : null).toBe(next)
  })

  it('waits for the user when there is something to read', () => {
    const isClean = (
      selection: Partial<SyncWizardSelection>,
      probe: typeof folder | typeof server,
    ) => isCleanCheck(selection as SyncWizardSelection, probe, evalProbe(probe, 'founder', t))
    // Both probes pass for a founder, so where false is expected below, it comes from the warning
    // or the lacking conditional writes and not from the verdict.
    expect(isClean({ kind: 'folder' }, folder)).toBe(true)
    expect(isClean({ kind: 'folder', warning: 'медленно' }, folder)).toBe(false)
    expect(isClean({ kind: 'network' }, server)).toBe(true)
    expect(isClean({ kind: 'network' }, { ...server, conditionalWrites: false })).toBe(false)
  })

  it('says why a check or a request failed', () => {
    const error = 'Нет доступа'
    expect(checkRows({ role: 'join', probe: null, error }, t)).toEqual([
      { label: 'Не удалось проверить подключение', state: 'fail', detail: error },
    ])
    const rows = checkRows({ role: 'join', probe: { ...folder, ...taken }, error }, t)
    // Two rows come from the probe and the error makes the third. With a probe at hand the error
    // is put down to the request; without one, as above, to the check itself.
    expect(rows).toHaveLength(3)
    expect(rows[2]).toEqual({ label: 'Не удалось отправить заявку', state: 'fail', detail: error })
  })
})

// Address, user name and prefix come out trimmed, the password with its blanks, since they can
// belong to it. A region of blanks must not come out as an empty text: `toEqual` overlooks a key
// that holds undefined, but not one that holds ''.
it.each<[string, Parameters<typeof networkSelection>[0], Partial<NetworkFields>, unknown]>([
  ['an address alone', 'webdav', { url: ' https://a.b ' }, { type: 'webdav', url: 'https://a.b' }],
  [
    'all of a server, the password as typed',
    'webdav',
    { url: 'https://a', username: ' me ', password: ' p ', prefix: ' z ', allowInsecureTls: true },
    {
      type: 'webdav',
      url: 'https://a',
      username: 'me',
      password: ' p ',
      prefix: 'z',
      allowInsecureTls: true,
    },
  ],
  ['no address', 'webdav', { username: 'me' }, undefined],
  [
    'a bucket',
    's3',
    { endpoint: 'https://a', bucket: 'b', accessKeyId: 'k', secretAccessKey: 's', region: ' ' },
    {
      type: 's3',
      endpoint: 'https://a',
      bucket: 'b',
      accessKeyId: 'k',
      secretAccessKey: 's',
      forcePathStyle: true,
    },
  ],
  ['a bucket without its key', 's3', { endpoint: 'https://a', bucket: 'b' }, undefined],
  [
    'a login, without what other tabs hold',
    'yandex',
    { url: 'https://a', username: 'me', password: 'p', prefix: 'z', allowInsecureTls: true },
    { type: 'webdav', url: 'https://webdav.yandex.ru', username: 'me', password: 'p' },
  ],
])('makes a storage of %s', (_name, tab, fields, descriptor) => {
  const selection = networkSelection(tab, { ...NO_FIELDS, ...fields }, t)
  // An undefined descriptor is expected where the form is incomplete, and the optional chaining
  // turns a missing selection into just that.
  expect(selection?.kind === 'network' ? selection.descriptor : undefined).toEqual(descriptor)
})

// Any white space parts the words, and the numbers and commas of a written list don't count: '1.
// Кот, 2. дом' has two words. Six and eight words make a whole phrase, seven don't.
it.each([
  ['кот дом лес река снег луна', true],
  ['  кот дом\nлес  река\tснег луна стол ключ ', true],
  ['1. Кот, 2. дом, 3. лес, 4. река, 5. снег, 6. луна', true],
  ['кот дом лес река снег луна стол', false],
  ['', false],
])('takes "%s" for a whole phrase: %s', (phrase, isWhole) => {
  expect(phraseWordsOk(phrase)).toBe(isWhole)
})

it.each([
  ['http://nas.example/dav', true],
  [' HTTP://192.168.0.2:5005', true],
  ['https://nas.example/dav', false],
  ['http://localhost:8080/dav', false],
  ['http://', false],
])('says before that a password to "%s" can be read on its way: %s', (url, isOpen) => {
  expect(sendsPasswordOpenly('webdav', { ...NO_FIELDS, url })).toBe(isOpen)
})

it('warns of a cloud in the user’s language where it can', () => {
  const cloud = {
    label: '',
    rootPath: '',
    zelkoraPath: '',
    confidence: 'high',
    warning: 'w',
  } as const
  // For gdrive a translated text takes the place of the given warning; for mega the given 'w'
  // comes back unchanged.
  expect(localizedCloudWarning({ ...cloud, vendor: 'gdrive' }, t)).toContain('Доступ офлайн')
  expect(localizedCloudWarning({ ...cloud, vendor: 'mega' }, t)).toBe('w')
})
