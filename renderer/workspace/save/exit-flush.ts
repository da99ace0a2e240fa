import { flushSync } from 'react-dom'
import {
  allAreas,
  areComposerDraftsKept,
  flushPendingEditorSaves,
  flushPendingSettingsWrites,
  keepComposerDrafts,
} from '../../shell'
import { endRestOfFocus, giveFocusBack, invoke, on, takeFocusFrom } from '../../ui'
import { useEditorStore } from '../editor-store'
import { persistWaitingHistories } from '../history/undo-cache'
import { flushPendingSessionSnapshot } from '../session/session-writer'
import { keepView } from '../session/view-over-lock'
import { heldTabs } from '../state'
import { TITLE_FIELD_ATTR } from '../ui/use-title-field'
import { hasTypedFields, settleTypedFields, staysOverLock } from './typed-fields'

// Before the program ends, or the window closes for good, the backend asks for everything
// that still waits here. It keeps the window open when the answer is no.
export async function runExitFlush(
  answer: (ok: boolean) => void,
  purpose: Purpose = 'end',
): Promise<void> {
  const legs: Leg[] = [...TYPED, ['снимок вкладок', flushPendingSessionSnapshot]]
  answer(await flushAll(legs, purpose))
}

// Before the store is locked. When only the order of the tabs can't be noted, as on a full disk, no
// word is lost.
export async function saveAllTyped(): Promise<boolean> {
  const [isSaved] = await Promise.all([flushAll(TYPED, 'lock'), flushPendingSessionSnapshot()])
  return isSaved
}

// What the window still has to save, and can't while the store is locked. The lock may have come some
// letters after the last flush.
export function isAllSaved(): boolean {
  const tabs = heldTabs(useEditorStore.getState())
  const isTextSaved = !tabs.some(tab => tab.dirty || tab.saveFailed)
  const isHeld = allAreas().some(area => area.hasUnsaved?.())
  return isFlushed && !hasTypedFields() && areComposerDraftsKept() && isTextSaved && !isHeld
}

// What the last flush came to. Not every field that it saves can be asked whether it still holds
// something.
let isFlushed = true

// What follows it: the user goes on, or looks at another tab of his browser, the store is locked under
// the window, or the window closes.
type Purpose = 'pause' | 'look' | 'lock' | 'end'

async function flushAll(legs: readonly Leg[], purpose: Purpose): Promise<boolean> {
  isFlushed = false
  isFlushed = await flushLegs(legs, purpose)
  return isFlushed
}

async function flushLegs(legs: readonly Leg[], purpose: Purpose): Promise<boolean> {
  const goesOn = purpose === 'pause'
  if (!goesOn) {
    settleTypedFields()
    if (purpose !== 'look') leaveField(purpose === 'lock')
  }
  const outcomes = await Promise.allSettled(legs.map(async ([, flush]) => flush(goesOn)))
  let ok = true
  outcomes.forEach((outcome, place) => {
    if (outcome.status === 'rejected') {
      console.error(`[выход] ${legs[place]![0]} — флаш упал:`, outcome.reason)
    }
    if (outcome.status === 'rejected' || outcome.value === false) ok = false
  })
  // Typed while the others were being written. Nothing may come between this and the count.
  ok &&= await savePersistently(goesOn).catch(() => false)
  const left = heldTabs(useEditorStore.getState()).filter(tab => tab.dirty || tab.saveFailed).length
  if (left > 0) {
    console.error(`[выход] не легло вкладок: ${left}`)
    ok = false
  }
  return ok
}

// A name that is being typed counts when its field is left. What is still typed then is for that name
// and for no page: it goes on in the field, or nowhere when that has gone. Where the window stays over
// a lock, so does such a field.
function leaveField(isLock: boolean): void {
  flushSync(endRestOfFocus)
  const field = nameField()
  if (!field || (isLock && staysOverLock(field))) return
  flushSync(() => takeFocusFrom(field))
  if (field.isConnected) {
    giveFocusBack(field)
    return
  }
  const nowhere = document.createElement('span')
  nowhere.tabIndex = -1
  document.body.append(nowhere)
  nowhere.focus({ preventScroll: true })
  setTimeout(() => nowhere.remove(), END_MS)
}

function nameField(): HTMLInputElement | null {
  const { activeElement: field } = document
  const isOne = field instanceof HTMLInputElement && !field.matches(`[${TITLE_FIELD_ATTR}]`)
  return isOne ? field : null
}

// The window is closed or covered by then.
const END_MS = 1000

type Leg = readonly [name: string, flush: (goesOn: boolean) => Promise<boolean>]

const TYPED: readonly Leg[] = [
  ['редакторские сейвы', savePersistently],
  ['записи настроек', flushPendingSettingsWrites],
]

// The user may type on while the tabs are being saved. Ends with the first round that
// leaves nothing, or that can't save all.
async function savePersistently(goesOn: boolean): Promise<boolean> {
  const leaving = goesOn ? [] : allAreas()
  const ends = await Promise.allSettled(leaving.map(async area => area.beforeExit?.()))
  const failure = ends.find(end => end.status === 'rejected')
  for (let round = 0; round < 5; round++) {
    if (!(await flushPendingEditorSaves())) return false
    if (!heldTabs(useEditorStore.getState()).some(tab => tab.dirty)) break
  }
  persistWaitingHistories()
  if (!goesOn) {
    keepComposerDrafts()
    keepView()
  }
  // What an area still holds would go with the window.
  if (failure) throw failure.reason
  return true
}

// The window closes only after this answer, or after a long wait for it.
export function answerExitRequests(): () => void {
  return on('app:flush-saves', ({ id, goesOn, isLock, isHidden }) => {
    const answer = (ok: boolean) => {
      invoke('app:flush-complete', { id, ok }).catch(error =>
        console.error('app:flush-complete failed:', error),
      )
    }
    if (isLock) void saveAllTyped().then(answer)
    else void runExitFlush(answer, goesOn ? 'pause' : isHidden ? 'look' : 'end')
  })
}
