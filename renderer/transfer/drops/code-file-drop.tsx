import { useEffect, useRef, useState } from 'react'
import { fileExtensionOf } from '../../../shared/code/languages'
import { classifyIngestPreview } from '../../items'
import { ConfirmDialog, localizeIpcError, translateCached, useT, useToastStore } from '../../ui'
import { findNoteEditorFileAttachHitAtPoint } from '../open-pages'
import { routeDroppedFiles } from './drop-batch'
import { dropCardLines } from './drop-card'
import { collectDropPayload, type DropPayload, dragHasDroppableFile } from './drop-payload'
import { FileDropOverlay } from './file-drop-overlay'
import { createZoneHysteresis, resolveOsDropZoneAtPoint } from './os-drop-zone'
import { dropOnTextPage, replaceWithSnapshot, useReplacementStore } from './text-page-drop'
import { findTextPageFileDropHitAtPoint } from './text-page-targets'

// Set on the body while files are dragged over the window.
const OS_FILE_DRAG_BODY_ATTR = 'data-os-file-drag'
const ZONE_DELAY_MS = 100

// Takes files from outside, wherever in the window they are dropped.
export function CodeFileDrop() {
  const [shown, setShown] = useState<{ ownerRect: DOMRect | null; cardLines: string[] } | null>(
    null,
  )
  const pointer = useRef({ x: 0, y: 0 })

  useEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    const zones = createZoneHysteresis(ZONE_DELAY_MS)
    let depth = 0
    // A picture that is dragged inside the window is offered as a file, too.
    let isOwnDrag = false
    let shownKey: string | null = null

    function clear(): void {
      depth = 0
      shownKey = null
      zones.reset()
      setShown(null)
      document.body.removeAttribute(OS_FILE_DRAG_BODY_ATTR)
    }

    const hasFiles = (transfer: DataTransfer | null): transfer is DataTransfer =>
      !isOwnDrag && dragHasDroppableFile(transfer)

    function enter({ dataTransfer }: DragEvent): void {
      if (!hasFiles(dataTransfer)) return
      depth += 1
      document.body.setAttribute(OS_FILE_DRAG_BODY_ATTR, '')
    }

    function over(event: DragEvent): void {
      const { dataTransfer, clientX: x, clientY: y } = event
      if (!hasFiles(dataTransfer)) return
      event.preventDefault()
      dataTransfer.dropEffect = 'copy'
      pointer.current = { x, y }
      const preview = classifyIngestPreview([...dataTransfer.items])
      if (isOnCanvas(event) && preview.images === preview.fileCount) {
        shownKey = null
        setShown(null)
        return
      }
      const zone = resolveOsDropZoneAtPoint(x, y)
      const key = zones.feed(zone.key, performance.now())
      if (key === shownKey) return
      shownKey = key
      const cardLines = dropCardLines({
        zone: zone.zone,
        ownerLabel: zone.label,
        pageEmpty: zone.zone === 'text-page' && zone.pageEmpty,
        preview,
      })
      setShown({ ownerRect: zone.owner?.getBoundingClientRect() ?? null, cardLines })
    }

    function leave({ dataTransfer }: DragEvent): void {
      if (!hasFiles(dataTransfer)) return
      depth = Math.max(0, depth - 1)
      if (depth === 0) clear()
    }

    // Editors of code would take the file's text before it came here, and a drawing would give
    // way to another one.
    function dropFirst(event: DragEvent): void {
      const payload = isOwnDrag ? null : payloadOf(event)
      if (!payload) return
      clear()
      const { clientX: x, clientY: y, target } = event
      const textPage = findTextPageFileDropHitAtPoint(x, y)
      const code = target instanceof Element && target.closest('.cm-editor')
      const isInBlock = code && findNoteEditorFileAttachHitAtPoint(x, y) !== null
      const isForPage = isOnCanvas(event) && !isForCanvas(payload)
      if (!textPage && !isInBlock && !isForPage) return
      event.preventDefault()
      event.stopPropagation()
      // The editor below still shows where the file would go.
      target?.dispatchEvent(new DragEvent('dragend', { bubbles: true }))
      // The files go where the page's caret is: it comes along.
      if (isInBlock) code.querySelector<HTMLElement>('.cm-content')?.focus()
      if (textPage) run(dropOnTextPage(payload, textPage.entry))
      else run(routeDroppedFiles(payload, resolveOsDropZoneAtPoint(x, y)))
    }

    function drop(event: DragEvent): void {
      if (!hasFiles(event.dataTransfer)) return
      clear()
      const payload = event.defaultPrevented ? null : payloadOf(event)
      if (!payload) return
      event.preventDefault()
      run(routeDroppedFiles(payload, resolveOsDropZoneAtPoint(event.clientX, event.clientY)))
    }

    const watchOwn = ({ type }: Event) => {
      isOwnDrag = type === 'dragstart'
    }
    window.addEventListener('dragstart', watchOwn, { signal, capture: true })
    window.addEventListener('dragend', watchOwn, { signal, capture: true })
    // What was dragged may be gone from the page, and tells nobody then that the drag has ended.
    window.addEventListener('pointermove', watchOwn, { signal, capture: true })
    window.addEventListener('dragenter', enter, { signal })
    window.addEventListener('dragleave', leave, { signal })
    window.addEventListener('drop', dropFirst, { signal, capture: true })
    // The window itself refuses what nobody has taken until it gets there.
    document.addEventListener('dragover', over, { signal })
    document.addEventListener('drop', drop, { signal })
    return () => {
      listening.abort()
      document.body.removeAttribute(OS_FILE_DRAG_BODY_ATTR)
    }
  }, [])

  return (
    <>
      {shown && <FileDropOverlay {...shown} pointer={pointer} />}
      <ReplaceQuestion />
    </>
  )
}

function ReplaceQuestion() {
  const t = useT()
  const pending = useReplacementStore(store => store.pending)
  const close = () => useReplacementStore.setState({ pending: null })
  return (
    <ConfirmDialog
      open={pending !== null}
      title={t('fileTransfer.replaceTitle')}
      message={t('fileTransfer.replaceMessage', { name: pending?.name ?? '' })}
      confirmLabel={t('fileTransfer.replace')}
      onCancel={close}
      onConfirm={() => {
        close()
        if (pending) void replaceWithSnapshot(pending)
      }}
    />
  )
}

// One that is shown in a page leaves what comes to the page, which puts it beside.
function isOnCanvas({ target }: DragEvent): boolean {
  const canvas = target instanceof Element && target.closest('[data-canvas-surface]')
  return canvas !== false && canvas?.closest('.note-diagram-embed') === null
}

// A canvas takes pictures itself, and refuses libraries of shapes.
function isForCanvas({ files, dirs }: DropPayload): boolean {
  const isLibrary = ({ name }: File) => fileExtensionOf(name) === 'excalidrawlib'
  return dirs.length === 0 && (files.every(isImage) || files.every(isLibrary))
}

function isImage({ type }: File): boolean {
  return type.startsWith('image/')
}

function payloadOf({ dataTransfer }: DragEvent): DropPayload | null {
  if (!dragHasDroppableFile(dataTransfer)) return null
  const payload = collectDropPayload(dataTransfer)
  return payload.files.length + payload.dirs.length > 0 ? payload : null
}

function run(work: Promise<void>): void {
  work.catch(error => {
    console.error('[drop] маршрутизация набора упала', error)
    const message = localizeIpcError(error, translateCached('fileTransfer.readFailed'))
    useToastStore.getState().push(message, 'error')
  })
}
