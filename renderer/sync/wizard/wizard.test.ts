/*
 * Runs the wizard's store and its functions without any component, against a page that answers by
 * channel and with fake timers instead of real waiting. `open` brings a wizard to the step in
 * question and clears the record of calls; a test then calls a function or just sets a step, lets
 * time pass, and looks at the state and at what was sent. `answers` is read at each call, so a
 * channel can change its mind midway. `end` belongs to the wizard opened last, and `afterEach`
 * closes that one.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { SyncStatus } from '../../../shared/channels/sync'
import type { SyncWizardRole } from '../../shell'
import { connectPage } from '../../shell/testing'
import { leaveForPhrase, startJoin } from './enrolment'
import { NO_FORM } from './network-storage'
import {
  backToPick,
  createWizard,
  founderEnable,
  joinInstead,
  joinViaPhrase,
  leaveWizard,
  openWizard,
  runCheck,
} from './wizard'
import type { Wizard, WizardState, WizardStep } from './wizard-state'

const folder = { kind: 'folder', folderPath: '/cloud/Zelkora', label: 'Облако' } as const
/**
 * What `backendArgs` makes of `folder`: the label is for the user and isn't sent.
 */
const storage = { backendType: 'folder', folderPath: '/cloud/Zelkora' }
const synced: SyncStatus = {
  enabled: true,
  configured: true,
  backendType: 'folder',
  folderPath: '/cloud/Zelkora',
  node: 'n',
  lastError: null,
  outboxCount: 0,
  lastPushAt: null,
  lastPullAt: null,
  lastCycleAt: '2026-12-24T05:00:00.000Z',
  watchDegraded: false,
  silentPeers: [],
  conditionalWrites: false,
}

let answers: Record<string, unknown>
let page: ReturnType<typeof connectPage>
let end: () => void

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('window', {})
  answers = {
    'sync:detect-clouds': [],
    'sync:run': synced,
    'sync:status': synced,
    'sync:founder': synced,
    'sync:enroll-sas': '',
    'sync:enroll-apply': { applied: false },
  }
  page = connectPage(channel => {
    const answer = answers[channel]
    // An `Error` stands for a channel that fails. A function is called for each request, so it can
    // hand out a promise that the test settles when it likes.
    if (answer instanceof Error) throw answer
    return typeof answer === 'function' ? answer() : answer
  })
})
afterEach(() => {
  end()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function open(role: SyncWizardRole, state: Partial<WizardState> = {}): Wizard {
  const wizard = createWizard(role)
  end = openWizard(wizard)
  // The given state comes second, so a test can replace the selection too.
  wizard.setState({ selection: folder, ...state })
  // Drops what the opening itself sent, so that counts and positions begin with the test's own
  // calls. The array is emptied in place, and `page` goes on recording in it.
  page.sent.length = 0
  return wizard
}

const sent = (channel: string) => page.sent.filter(each => each.channel === channel)
/**
 * The async form also lets promises settle, so `pass(0)` brings answers through without moving the
 * clock.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const push = (status: SyncStatus) => page.listeners.get('sync:status')?.(status as never)

it('has what was typed for a server again when it was closed by mistake, but no password', () => {
  const fields = { ...NO_FORM.fields, url: 'https://a.b', password: 'p' }
  open('founder', { networkForm: { ...NO_FORM, isShown: true, fields } })
  end()
  // What was typed outlives the wizard and even a change of role; of all the fields only the
  // password comes back empty.
  expect(open('join').getState().networkForm.fields).toEqual({ ...fields, password: '' })
})

describe('a storage that is checked', () => {
  it('leads on by itself when it is in order', async () => {
    answers['sync:probe-folder'] = { writable: true, manifestExists: false }
    const wizard = open('founder')
    await runCheck(wizard, folder)
    expect(wizard.getState()).toMatchObject({
      step: 'founderMode',
      autoAdvanced: true,
      busy: false,
    })
  })

  it('no longer counts when the user has gone back', async () => {
    let answer = (_probe: unknown) => {}
    answers['sync:probe-folder'] = () => new Promise(resolve => (answer = resolve))
    const wizard = open('founder')
    const check = runCheck(wizard, folder)
    // Lets `runCheck` get as far as asking, which puts the real resolver into `answer`. Called
    // earlier, `answer` would still be the empty function, and the check would never end.
    await pass(0)
    backToPick(wizard)
    // This comes after the user went back, so it belongs to a check that no longer counts: neither
    // the probe nor the step may change.
    answer({ writable: true, manifestExists: false })
    await check
    expect(wizard.getState()).toMatchObject({ step: 'pick', probe: null, busy: false })
  })
})

describe('the first device', () => {
  it('joins what it finds in its storage, without a new beginning', async () => {
    answers['sync:probe-folder'] = { writable: true, manifestExists: true, hasOpenKey: true }
    const wizard = open('founder')
    await runCheck(wizard, folder)
    // A manifest in the storage stops a founder here. `joinInstead` then keeps the selection and
    // changes the role, and `hasOpenKey` makes 'restore' the next step instead of 'connect'.
    expect(wizard.getState().step).toBe('check')
    await joinInstead(wizard)
    expect(wizard.getState()).toMatchObject({ role: 'join', step: 'restore', selection: folder })
  })

  it('stays where it is when the storage refuses, and can try again', async () => {
    // The refusal arrives as an ordinary status with `lastError`, not as a rejected call, so
    // `founderEnable` has to look into the answer to notice it.
    answers['sync:founder'] = { ...synced, lastError: 'Папка занята' }
    const wizard = open('founder', { step: 'founderMode' })
    await founderEnable(wizard)
    expect(wizard.getState()).toMatchObject({ step: 'founderMode', error: 'Папка занята' })
    answers['sync:founder'] = synced
    await founderEnable(wizard)
    // The second call, after the refusal. `cloudKey` is true because nobody changed the value a
    // new wizard starts with.
    expect(sent('sync:founder')[1]?.payload).toEqual({ ...storage, cloudKey: true })
    expect(wizard.getState()).toMatchObject({ step: 'done', error: null })
  })

  it('is not held up by a store that takes hours to upload, and hears of its end', async () => {
    const uploading = { ...synced, lastCycleAt: null, outboxCount: 9000 }
    // Never settles, like an upload that goes on for hours.
    answers['sync:run'] = () => new Promise(() => {})
    answers['sync:status'] = uploading
    const wizard = open('founder', { step: 'founderMode' })
    // Not awaited, since the clock has to be moved while it runs.
    void founderEnable(wizard)
    await pass(0)
    expect(leaveWizard(wizard)).toBe(false)
    await pass(30_000)
    // By now the wizard has stopped waiting for the run and has taken `firstSync` from what
    // 'sync:status' answers.
    expect(wizard.getState()).toMatchObject({ step: 'done', error: null, firstSync: uploading })
    // Pushed statuses still count at 'done': one with an error shows it, and the next one without
    // clears it.
    push({ ...uploading, lastError: 'Нет сети' })
    expect(wizard.getState().error).toBe('Нет сети')
    push(synced)
    expect(wizard.getState()).toMatchObject({ error: null, firstSync: synced })
  })
})

it('sends the phrase as it was typed, and keeps it when it is wrong', async () => {
  // A wrong phrase shows in `enabled: false`, with no error text, so the wizard has to supply its
  // own.
  answers['sync:join-phrase'] = { ...synced, enabled: false }
  const joinPhrase = ' кот  дом\nлес '
  const wizard = open('join', { step: 'phrase', joinPhrase })
  await joinViaPhrase(wizard)
  // Blanks and the line break go out untouched. That three words are too few is for the footer's
  // button to hold back; `joinViaPhrase` doesn't count them.
  expect(sent('sync:join-phrase')[0]?.payload).toEqual({ ...storage, phrase: joinPhrase })
  expect(wizard.getState()).toMatchObject({
    step: 'phrase',
    joinPhrase,
    error: 'Фраза не подошла к выбранному хранилищу.',
  })
})

describe('a device that asks to be let in', () => {
  it('waits for its code without end, and says when that takes long', async () => {
    const wizard = open('join', { step: 'connect' })
    await startJoin(wizard)
    expect(page.sent).toEqual([
      { channel: 'sync:configure', payload: { ...storage, enabled: false } },
      { channel: 'sync:enroll-start', payload: undefined },
    ])
    // The first question for the code comes 800 ms after the request, the next ones 2000 ms apart.
    // So there is none at 799 ms, and one plus ten makes 11 after 20,800 ms. The twelfth without a
    // code sets `sasSlow`, the thirteenth brings the code, and the 10 seconds after that bring no
    // more.
    await pass(799)
    expect(sent('sync:enroll-sas')).toHaveLength(0)
    await pass(1 + 10 * 2000)
    expect(sent('sync:enroll-sas')).toHaveLength(11)
    expect(wizard.getState().sasSlow).toBe(false)
    await pass(2000)
    expect(wizard.getState().sasSlow).toBe(true)
    answers['sync:enroll-sas'] = '482915'
    await pass(2000)
    expect(wizard.getState().sas).toBe('482915')
    await pass(10_000)
    expect(sent('sync:enroll-sas')).toHaveLength(13)
  })

  it('never shows the code of a request that was replaced', async () => {
    let answer = (_sas: string) => {}
    answers['sync:enroll-sas'] = () => new Promise(resolve => (answer = resolve))
    const wizard = open('join', { step: 'connect' })
    await startJoin(wizard)
    await pass(800)
    await startJoin(wizard)
    // The new request hasn't asked for its code yet, as its 800 ms are not over, so `answer` still
    // settles the question of the replaced one. After the next 2000 ms it belongs to the new
    // request, and '222222' counts.
    answer('111111')
    await pass(0)
    expect(wizard.getState().sas).toBeNull()
    await pass(2000)
    answer('222222')
    await pass(0)
    expect(wizard.getState().sas).toBe('222222')
  })

  it('leaves no request behind when the user goes on by phrase', async () => {
    let filed = () => {}
    answers['sync:enroll-start'] = () => new Promise<void>(resolve => (filed = resolve))
    const wizard = open('join', { step: 'connect' })
    void startJoin(wizard)
    await pass(0)
    leaveForPhrase(wizard)
    expect(wizard.getState()).toMatchObject({ step: 'phrase', busy: false })
    filed()
    await pass(0)
    expect(page.sent.at(-1)?.channel).toBe('sync:enroll-cancel')
    // One goes out on leaving, another when the start that was still under way is through: that
    // request could have been filed after the first cancel, and would otherwise stay behind.
    expect(sent('sync:enroll-cancel')).toHaveLength(2)
    expect(wizard.getState().step).toBe('phrase')
  })

  it('says why its request could not be sent', async () => {
    answers['sync:configure'] = new Error('Хранилище недоступно')
    const wizard = open('join', { step: 'connect' })
    await startJoin(wizard)
    // The failure comes before any request was filed. `busy` has to be taken back with it, or the
    // footer would keep its button for going on locked.
    expect(wizard.getState()).toMatchObject({
      step: 'check',
      error: 'Хранилище недоступно',
      busy: false,
    })
  })

  it('gives up after twenty answers, and can ask anew', async () => {
    const wizard = open('join')
    // Setting the step is all the footer does as well; the open wizard starts asking by itself.
    wizard.setState({ step: 'connecting' })
    // The first question comes after 200 ms, the others 3000 ms apart. At 200 + 18 × 3000 = 54,200
    // ms nineteen have been answered and there is still hope; the twentieth, 3000 ms later, ends
    // it, and no further one follows.
    await pass(200 + 18 * 3000)
    expect(wizard.getState().error).toBeNull()
    await pass(3000)
    expect(wizard.getState().error).toContain('пока не подтвердил')
    await pass(10_000)
    expect(sent('sync:enroll-apply')).toHaveLength(20)
    // Asking anew clears the error and goes back to waiting for a code, since a new request needs
    // a new comparison.
    await startJoin(wizard)
    expect(wizard.getState()).toMatchObject({ step: 'sas', error: null })
  })

  it('refuses a key that is not the compared one', async () => {
    answers['sync:enroll-apply'] = { applied: false, mismatch: true }
    const wizard = open('join')
    wizard.setState({ step: 'connecting' })
    await pass(10_000)
    expect(wizard.getState().error).toContain('не совпал со сверенным кодом')
    // A mismatch is final. If it were taken for a plain "not yet", 10 seconds would be time for
    // four questions, at 200, 3200, 6200 and 9200 ms.
    expect(sent('sync:enroll-apply')).toHaveLength(1)
  })

  it('switches sync on once it was let in, also when the wizard is closed', async () => {
    answers['sync:enroll-apply'] = { applied: true }
    answers['sync:run'] = { ...synced, lastError: 'Нет сети' }
    const wizard = open('join')
    wizard.setState({ step: 'connecting' })
    await pass(200)
    expect(sent('sync:configure')[0]?.payload).toEqual({ ...storage, enabled: true })
    // Being let in decides the step: a first cycle that fails leaves its error at 'done' and
    // doesn't undo the joining.
    expect(wizard.getState()).toMatchObject({ step: 'done', error: 'Нет сети' })

    // Closes the first wizard by hand, because `end` will belong to the next one as soon as that
    // is opened.
    end()
    let configured = () => {}
    answers['sync:configure'] = () => new Promise<void>(resolve => (configured = resolve))
    const closed = open('join')
    closed.setState({ step: 'connecting' })
    await pass(200)
    // Closed while 'sync:configure' is still under way. Once that is through, the run must go out
    // all the same, or the device would be let in without its first cycle, but the state of the
    // closed wizard stays as it was.
    end()
    configured()
    await pass(0)
    expect(sent('sync:run')).toHaveLength(1)
    expect(closed.getState().step).toBe('connecting')
  })
})

// `busy` decides only where the step itself doesn't: 'founderMode' closes when idle and stays when
// busy, 'enabling' stays, and a check under way can simply be left. 'cancels' is also a leaving,
// one that withdraws the request, and it applies to 'connecting' although `isRunning` counts that
// step as running.
it.each<[WizardStep, boolean, 'closes' | 'stays' | 'cancels']>([
  ['pick', false, 'closes'],
  ['check', true, 'closes'],
  ['founderMode', false, 'closes'],
  ['founderMode', true, 'stays'],
  ['restore', true, 'stays'],
  ['phrase', true, 'stays'],
  ['enabling', true, 'stays'],
  ['sas', true, 'cancels'],
  ['connecting', false, 'cancels'],
  ['done', false, 'closes'],
])('at "%s", busy: %s, the closing %s', (step, busy, what) => {
  expect(leaveWizard(open('join', { step, busy }))).toBe(what !== 'stays')
  expect(sent('sync:enroll-cancel')).toHaveLength(what === 'cancels' ? 1 : 0)
})
