/*
 * Draws the quick note window and ties it to the capture store, which holds the text, the target
 * project and the status. On mount it takes over text typed early, listens for further letters and
 * announces itself as ready. Focus and blur of the window then drive it: focus marks an arrival
 * and starts again, blur closes the picker and may load the page anew. Events about the storage
 * hide the content first and then go the way of a blur.
 */
import { Check, CornerDownLeft } from 'lucide-react'
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import {
  Button,
  beginAnew,
  cn,
  EditorContextMenuHost,
  ICON_SM,
  invoke,
  isBegunAnew,
  on,
  Textarea,
  Tip,
  ToastHost,
  useT,
} from '../ui'
import {
  addLetters,
  arrive,
  type CaptureStatus,
  cycleTarget,
  hide,
  hideContent,
  keepInNewStore,
  markArrival,
  pickTarget,
  putBack,
  save,
  setText,
  useCapture,
} from './capture-store'
import { hasUnkeptDraft, keepLastDraft } from './draft'
import { receiveLetters } from './first-letters'
import { TargetPicker } from './target-picker'

// One field, and a line below it that says where the note goes and what became of it.
export function CaptureApp() {
  const t = useT()
  const text = useCapture(state => state.text)
  const projects = useCapture(state => state.projects)
  const targetId = useCapture(state => state.targetId)
  const [isPicking, setPicking] = useState(false)
  const field = useRef<HTMLTextAreaElement>(null)

  useLayoutEffect(() => {
    document.title = t('capture.title')
  }, [t])

  useEffect(() => {
    // Used both at the first mount and at each return. The focus doesn't wait for `arrive`, so
    // typing can begin at once.
    const start = () => {
      void arrive()
      focusEnd(field.current)
    }
    const leave = () => {
      setPicking(false)
      void beginAnewUnseen()
    }
    const comeBack = () => {
      markArrival()
      start()
    }
    takeEarlyText()
    const stopReceiving = receiveLetters(letters => {
      // Reckoned before the text changes: with the caret at 3 and two letters coming in, it
      // belongs at 5.
      const caret = (field.current?.selectionStart ?? 0) + letters.length
      // Without `flushSync` the field could still hold the old text on the next line, and the
      // browser would cut the caret back to the old length.
      flushSync(() => addLetters(letters))
      field.current?.setSelectionRange(caret, caret)
    })
    start()
    // Loaded anew, the window would come to the front by itself.
    if (!isBegunAnew) invoke('capture:ready').catch(() => {})
    window.addEventListener('focus', comeBack)
    window.addEventListener('blur', leave)
    // Cleared or restored data means a different store, so the draft is handed over before the
    // content is hidden. A lock keeps the same store and skips that step.
    const followStore = () => {
      keepInNewStore()
      hideContent()
      leave()
    }
    const stops = [
      on('storage:locked', () => {
        hideContent()
        leave()
      }),
      on('data:cleared', followStore),
      on('data:restored', followStore),
    ]
    return () => {
      for (const stop of stops) stop()
      stopReceiving()
      window.removeEventListener('focus', comeBack)
      window.removeEventListener('blur', leave)
    }
  }, [])

  useEffect(() => {
    // While the picker is open the field has `display: none` and can't take the focus. An effect
    // runs after the class is gone, which a call in `onPick` would not.
    if (!isPicking) focusEnd(field.current)
  }, [isPicking])

  function onKeyDown(event: KeyboardEvent) {
    const { key, altKey, shiftKey } = event
    // During composition, Enter and Escape belong to the input method, where they accept or drop a
    // candidate.
    if (event.nativeEvent.isComposing) return
    if (key === 'Escape') hide()
    else if (altKey && /^Arrow(Down|Up)$/.test(key) && projects.length > 1) setPicking(true)
    else if (key === 'Tab') cycleTarget(shiftKey ? -1 : 1)
    // Held down, it would hide the window that has just been emptied.
    else if (key === 'Enter' && !shiftKey) event.repeat || void save()
    else return
    // Reached by the handled keys alone. Shift+Enter returns above and breaks the line as usual,
    // while a repeated Enter is swallowed: it neither saves nor adds a line.
    event.preventDefault()
  }

  return (
    <div className="flex h-screen flex-col bg-editor-bg">
      {isPicking && (
        <TargetPicker
          projects={projects}
          targetId={targetId}
          onPick={id => {
            pickTarget(id)
            setPicking(false)
          }}
          onClose={() => setPicking(false)}
        />
      )}
      <Textarea
        ref={field}
        variant="ghost"
        value={text}
        aria-label={t('capture.title')}
        placeholder={t('capture.placeholder')}
        onChange={event => setText(event.target.value)}
        onKeyDown={onKeyDown}
        className={cn(
          'min-h-0 flex-1 resize-none border-0 bg-transparent px-4 py-3 text-[15px]/6 shadow-none',
          isPicking && 'hidden',
        )}
      />
      <footer className="flex h-bar flex-none items-center gap-3 border-frame-border border-t bg-chrome pr-4 pl-2 text-chrome-xs text-muted">
        <Target isPicking={isPicking} onToggle={() => setPicking(!isPicking)} />
        <Outcome />
      </footer>
      <EditorContextMenuHost />
      <ToastHost />
    </div>
  )
}

function Target({ isPicking, onToggle }: { isPicking: boolean; onToggle(): void }) {
  const t = useT()
  const projects = useCapture(state => state.projects)
  const areProjectsKnown = useCapture(state => state.areProjectsKnown)
  const target = useCapture(state => state.projects.find(({ id }) => id === state.targetId))
  const name = target && (
    <>
      <span aria-hidden>→</span>
      <span className="truncate">{target.name}</span>
    </>
  )
  // Until the projects are known nothing is shown, so the note about having none doesn't flash up
  // during loading.
  if (!name) {
    return areProjectsKnown && <span className="truncate px-2">{t('capture.noProjects')}</span>
  }
  // With a single project there is nothing to choose, so its name is no button.
  if (projects.length === 1) {
    return (
      <Tip content={target.name}>
        <span className="flex min-w-0 gap-1.5 px-2">{name}</span>
      </Tip>
    )
  }
  // Pressing a button would move the focus to it. Preventing the default of `mousedown` leaves it
  // in the field, and the click still comes through.
  return (
    <Tip content={t('capture.changeProject', { name: target.name })}>
      <Button
        size="sm"
        className="min-w-0 gap-1.5 px-2 text-chrome-xs"
        aria-expanded={isPicking}
        onMouseDown={event => event.preventDefault()}
        onClick={onToggle}
      >
        {name}
        {!isPicking && <span className="flex-none text-subtle">· Tab</span>}
      </Button>
    </Tip>
  )
}

function Outcome() {
  const t = useT()
  const status = useCapture(state => state.status)
  // The button to put text back depends on the left-over alone, so it can stand beside any status.
  const hasLeftOver = useCapture(state => state.leftOver !== null)
  const isError = status.kind === 'error'
  return (
    <div className={cn('ml-auto flex flex-none items-center gap-3', isError && 'max-w-[70%]')}>
      {hasLeftOver && (
        <Tip content={t('capture.restoreTip')}>
          <Button
            variant="outline"
            size="sm"
            className="flex-none px-2.5 text-chrome-xs"
            onMouseDown={event => event.preventDefault()}
            onClick={putBack}
          >
            {t('capture.restore')}
          </Button>
        </Tip>
      )}
      <Tip content={isError && status.message}>
        <span role="status" className={cn('truncate', isError && 'text-danger')}>
          <StatusText status={status} />
        </span>
      </Tip>
    </div>
  )
}

function StatusText({ status }: { status: CaptureStatus }) {
  const t = useT()
  const line = 'flex items-center gap-1.5'
  switch (status.kind) {
    case 'idle':
      return (
        <span className={cn(line, 'text-subtle')}>
          <CornerDownLeft aria-hidden size={ICON_SM} />
          Enter
        </span>
      )
    case 'saving':
      return t('capture.saving')
    case 'saved':
      return (
        <span className={line}>
          <Check aria-hidden size={ICON_SM} className="text-accent" />
          {t('capture.saved')}
        </span>
      )
    case 'saved-stale':
      return t('capture.savedStale')
    case 'error':
      return status.message
  }
}

// What was typed while this was loading.
function takeEarlyText(): void {
  const early = document.querySelector<HTMLTextAreaElement>('#early')
  if (!early) return
  setText(early.value)
  // Once its text is in the store the early field has done its work. Removing it also keeps a
  // second call from overwriting newer text with it.
  early.remove()
}

function focusEnd(field: HTMLTextAreaElement | null): void {
  // The selection comes after the focus and is empty, at the end of the text, so typing goes on
  // there and replaces nothing.
  field?.focus()
  field?.setSelectionRange(field.value.length, field.value.length)
}

// The projects' names go with the page, once nobody types in it.
async function beginAnewUnseen(): Promise<void> {
  // A blur alone isn't enough: the window can lose the focus and still be in view, and then the
  // page stays.
  if (!useCapture.getState().hidden) return
  await keepLastDraft()
  // Keeping the draft takes time, and the user may have come back meanwhile, so both conditions
  // are checked after the wait.
  const isUnseen = !document.hasFocus() && useCapture.getState().hidden !== null
  // A draft that couldn't be kept exists in this page alone. Loading anew would lose it, so the
  // page stays as it is.
  if (isUnseen && !hasUnkeptDraft()) beginAnew()
}
