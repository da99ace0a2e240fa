/*
 * Lets the requested picture be cropped, drawn on or blackened in a modal, then puts the flattened
 * result in the place of the old one. The stage turns gestures into marks, a frame or a text draft
 * and reports them through callbacks; the dialog keeps them in coordinates of the shown picture.
 * Only apply converts them to those of the loaded canvas, flattens, encodes and stores. The ref
 * isDrawing is shared with the stage, which sets it during a gesture so that neither closing nor a
 * change of mode cuts in.
 */
import { Brush, Crop, EyeOff } from 'lucide-react'
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { Button, ConfirmDialog, ModalShell, Tip, useT } from '../../../ui'
import { encodePicture, flattenMarks, loadImageToCanvas } from './canvas'
import {
  commitMark,
  croppedDisplayWidth,
  cropSourceRect,
  emptyMarkHistory,
  fitDisplaySize,
  type ImageMark,
  type MarkTool,
  markToSource,
  type Rect,
  redoMark,
  undoMark,
} from './marks'
import { type MarkupMode, MarkupStage, type TextDraft } from './markup-stage'
import { type MarkupRequest, useMarkupStore } from './markup-store'
import { MarkupTools, REDACT_TOOLS } from './markup-tools'
import { applyImageMarkupResult } from './store-markup'
import './markup.css'

/**
 * In the order of the tabs. The footer takes its hint from here too.
 */
const MODES = [
  { mode: 'crop', icon: Crop, label: 'imageMarkup.modeCrop', hint: 'imageMarkup.hintCrop' },
  { mode: 'draw', icon: Brush, label: 'imageMarkup.modeDraw', hint: 'imageMarkup.hintDraw' },
  { mode: 'redact', icon: EyeOff, label: 'imageMarkup.modeRedact', hint: 'imageMarkup.hintRedact' },
] as const

// As they were left, while the window lives.
const remembered: { mode: MarkupMode; color: string; lineWidth: number; textSize: number } = {
  mode: 'crop',
  color: '#dc2626',
  lineWidth: 10,
  textSize: 28,
}

/**
 * What the question about lost marks is for. A switch carries the mode that waits for the answer.
 */
type Discard = { kind: 'close' } | { kind: 'switch'; mode: MarkupMode }

/**
 * The dialog is mounted only while there is a request, so closing drops its marks, frame and
 * draft.
 */
export function ImageMarkupOverlay() {
  const request = useMarkupStore(state => state.request)
  return request && <MarkupDialog request={request} />
}

// Cuts a picture, draws on it, or blackens what nobody is to see.
function MarkupDialog({ request }: { request: MarkupRequest }) {
  const t = useT()
  const [mode, setMode] = useState(remembered.mode)
  // Not remembered. The brush is in both lists of tools, so it fits whichever mode the dialog
  // opens in.
  const [tool, setTool] = useState<MarkTool>('brush')
  const [color, setColor] = useState(remembered.color)
  const [lineWidth, setLineWidth] = useState(remembered.lineWidth)
  const [textSize, setTextSize] = useState(remembered.textSize)
  const [seed, setSeed] = useState<HTMLCanvasElement | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [history, setHistory] = useState(emptyMarkHistory)
  // Null stands for the whole picture. It outlives a change of mode, so a cut and marks can be
  // applied together.
  const [marquee, setMarquee] = useState<Rect | null>(null)
  const [draft, setDraft] = useState<TextDraft | null>(null)
  const [isConfirming, setIsConfirming] = useState(false)
  const [discard, setDiscard] = useState<Discard | null>(null)
  const [isStoring, setIsStoring] = useState(false)
  // A ref, as handlers must see the change at once, without waiting for a render.
  const isDrawing = useRef(false)

  // For text the width is the font size, for the other tools that of the line.
  const look = { color, width: tool === 'text' ? textSize : lineWidth }
  // Reckoned once for each picture, not when the window is resized: the marks and the frame are
  // held in these coordinates and would not fit another size.
  const size = useMemo(
    () => seed && fitDisplaySize(seed, { width: innerWidth, height: innerHeight }),
    [seed],
  )
  // Undone marks count too: with no mark left and one in redo, closing still asks.
  const hasMarks = history.marks.length + history.redo.length > 0
  // The open text as the mark it would become. Blanks alone give null; otherwise the value goes in
  // untrimmed.
  const written: ImageMark | null = draft?.value.trim()
    ? { tool: 'text', ...look, text: draft.value, at: draft.at }
    : null
  // Holds the text still in its field, so apply needs no commit first.
  const marks = written ? [...history.marks, written] : history.marks
  // A frame alone destroys no original.
  const canApply = !isStoring && (marks.length > 0 || (mode !== 'redact' && marquee !== null))

  // A picture that loads after the dialog is gone, or after the request has changed, is ignored.
  useEffect(() => {
    let isOpen = true
    loadImageToCanvas(request.src, request.rotation)
      .then(canvas => isOpen && setSeed(canvas))
      .catch(failure => isOpen && setError(failure.message))
    return () => {
      isOpen = false
    }
  }, [request])

  const close = () => useMarkupStore.setState({ request: null })

  // Can be called with no draft or a blank one: written is null then, and the history stays as it
  // is.
  function commitDraft() {
    setDraft(null)
    if (written) setHistory(now => commitMark(now, written))
  }

  // Goes one step at a time: an open text is dropped first, the next request asks about marks, and
  // only without either does it close. A frame alone is not asked about.
  function requestClose() {
    if (isDrawing.current || isStoring) return
    if (draft) setDraft(null)
    else if (hasMarks) setDiscard({ kind: 'close' })
    else close()
  }

  // Crop and draw share their marks, while going into or out of redact clears them: draw to crop
  // loses nothing, crop to redact does.
  function requestMode(next: MarkupMode) {
    if (next === mode || isDrawing.current) return
    const isAcross = (next === 'redact') !== (mode === 'redact')
    const isLost = isAcross && (hasMarks || written !== null)
    // Before the question, so that the text stays as a mark if the answer is no. What is lost was
    // settled above, as the new history shows only in the next render.
    commitDraft()
    if (isLost) setDiscard({ kind: 'switch', mode: next })
    else switchMode(next)
  }

  function switchMode(next: MarkupMode) {
    if ((next === 'redact') !== (mode === 'redact')) setHistory(emptyMarkHistory)
    setMode(next)
    remembered.mode = next
    setIsConfirming(false)
    // An arrow or a text, say, becomes a rectangle here, as redact offers neither.
    if (next === 'redact' && !REDACT_TOOLS.includes(tool)) setTool('rect')
  }

  // By its place on the keyboard too: in another layout the key has another letter.
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const isUndo =
      (event.ctrlKey || event.metaKey) && (event.key.toLowerCase() === 'z' || event.code === 'KeyZ')
    // While a text is open, the key is left to the undo of its field.
    if (!isUndo || draft) return
    // Swallowed even where nothing is undone below, else the shortcut would reach other listeners,
    // such as those of the page behind.
    event.preventDefault()
    event.stopImmediatePropagation()
    if (discard || mode === 'crop' || isStoring) return
    setHistory(event.shiftKey ? redoMark : undoMark)
  })
  useEffect(() => {
    // Registered once; the effect event still sees the latest state. Listening in the capture
    // phase puts it before handlers further down.
    const listen = (event: KeyboardEvent) => onKey(event)
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [])

  // The dialog stays until the picture is stored: what was drawn is not lost to a failure.
  async function apply() {
    if (!seed || !size) return
    setIsStoring(true)
    setError(null)
    try {
      // Here places go from the shown picture to the loaded canvas. Without a frame, all of the
      // canvas is taken.
      const canvas = flattenMarks(
        seed,
        marks.map(mark => markToSource(mark, size, seed)),
        marquee
          ? cropSourceRect(marquee, size, seed)
          : { x: 0, y: 0, width: seed.width, height: seed.height },
      )
      // The picture is encoded before the call is made, so a failure there leaves the page
      // untouched.
      await applyImageMarkupResult(request, {
        blob: await encodePicture(canvas),
        size: { width: canvas.width, height: canvas.height },
        width: croppedDisplayWidth(canvas.width, seed.width, request.shownWidth),
        destructive: mode === 'redact',
      })
      // Unmounts the dialog, which is why isStoring is reset only after a failure.
      close()
    } catch (failure) {
      const message = failure instanceof Error ? failure.message : ''
      setError(message || t('imageMarkup.applyFailed'))
      setIsStoring(false)
    }
  }

  // Redacting takes two presses: the first arms the button, the second applies. A press on the
  // picture or a change of mode disarms it.
  const needsConfirm = mode === 'redact' && !isConfirming
  const applyLabel = isStoring
    ? 'action.saving'
    : mode !== 'redact'
      ? 'imageMarkup.apply'
      : isConfirming
        ? 'imageMarkup.redactConfirm'
        : 'imageMarkup.redactStart'
  const blocked = mode === 'crop' ? 'imageMarkup.applyBlockedCrop' : 'imageMarkup.applyBlockedMarks'
  const applyButton = (
    <Button
      variant={mode === 'redact' ? 'destructive' : 'primary'}
      size="sm"
      data-testid="image-markup-apply"
      aria-disabled={!canApply}
      onClick={() => {
        // The button is only aria-disabled, so that the tip with the reason can still be reached.
        // Clicks therefore arrive and are turned away here, also while storing.
        if (!canApply) return
        if (needsConfirm) setIsConfirming(true)
        else void apply()
      }}
    >
      {t(applyLabel)}
    </Button>
  )

  return (
    <>
      <ModalShell
        open
        label={t('imageMarkup.dialogAria')}
        testId="image-markup-panel"
        className="flex max-h-[90vh] w-auto min-w-[min(44rem,92vw)] max-w-[92vw] flex-col gap-3"
        onClose={requestClose}
      >
        <div role="tablist" className="image-markup-tools">
          {MODES.map(({ mode: each, icon: Icon, label }) => (
            <Button
              key={each}
              size="sm"
              role="tab"
              aria-selected={each === mode}
              data-testid={`image-markup-mode-${each}`}
              onClick={() => requestMode(each)}
            >
              <Icon aria-hidden size={15} />
              {t(label)}
            </Button>
          ))}
        </div>
        {mode !== 'crop' && (
          <MarkupTools
            mode={mode}
            tool={tool}
            look={look}
            onTool={next => {
              // An open text becomes a mark first: under another tool, look would give it the
              // width of a line for its size, 10 instead of 28.
              commitDraft()
              setTool(next)
            }}
            onColor={next => {
              // An open text changes with it, as it is drawn from look.
              setColor(next)
              remembered.color = next
            }}
            onWidth={next => {
              if (tool === 'text') setTextSize(next)
              else setLineWidth(next)
              remembered[tool === 'text' ? 'textSize' : 'lineWidth'] = next
            }}
          />
        )}
        <div className="image-markup-stage">
          {seed && size ? (
            <MarkupStage
              seed={seed}
              size={size}
              mode={mode}
              tool={tool}
              look={look}
              marks={history.marks}
              marquee={marquee}
              draft={draft}
              isDrawing={isDrawing}
              textPlaceholder={t('imageMarkup.textPlaceholder')}
              onPress={() => setIsConfirming(false)}
              onMarquee={setMarquee}
              onMark={mark => setHistory(now => commitMark(now, mark))}
              onDraft={setDraft}
              onDraftDone={commitDraft}
            />
          ) : (
            (error ?? t('imageMarkup.loading'))
          )}
        </div>
        {seed && error && (
          <p role="alert" className="text-danger">
            {error}
          </p>
        )}
        <div className="image-markup-footer">
          <p className="basis-48 grow text-muted">
            {t(MODES.find(each => each.mode === mode)?.hint ?? blocked)}
          </p>
          {/* None goes when it has nothing to do: the next press would be for another one. */}
          {mode === 'crop' && (
            <Button size="sm" disabled={!marquee} onClick={() => setMarquee(null)}>
              {t('imageMarkup.reset')}
            </Button>
          )}
          {mode !== 'crop' && !isConfirming && (
            <>
              <Button
                size="sm"
                disabled={history.marks.length === 0}
                onClick={() => setHistory(undoMark)}
              >
                {t('imageMarkup.undo')}
              </Button>
              <Button
                size="sm"
                disabled={history.redo.length === 0}
                onClick={() => setHistory(redoMark)}
              >
                {t('imageMarkup.redo')}
              </Button>
              <Button
                size="sm"
                disabled={history.marks.length === 0}
                onClick={() => {
                  // Redo goes as well, so this can't be undone. The frame stays.
                  setHistory(emptyMarkHistory)
                  setDraft(null)
                }}
              >
                {t('imageMarkup.reset')}
              </Button>
            </>
          )}
          <Button variant="outline" size="sm" onClick={requestClose}>
            {t('confirm.cancel')}
          </Button>
          {canApply || isStoring ? applyButton : <Tip content={t(blocked)}>{applyButton}</Tip>}
        </div>
      </ModalShell>
      <ConfirmDialog
        open={discard !== null}
        title={t('imageMarkup.discardTitle')}
        message={t(
          discard?.kind === 'switch'
            ? 'imageMarkup.discardSwitchBody'
            : 'imageMarkup.discardCloseBody',
        )}
        confirmLabel={t('imageMarkup.discardConfirm')}
        destructive
        onConfirm={() => {
          // The discard read below is still that of this render, so clearing it first loses
          // nothing.
          setDiscard(null)
          if (discard?.kind === 'switch') switchMode(discard.mode)
          else close()
        }}
        onCancel={() => setDiscard(null)}
      />
    </>
  )
}
