import {
  type MouseEvent,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import type { ItemLayoutWidth } from '../../../shared/records'
import { endWalkAt } from '../../text-editor'
import { cn, focusedText } from '../../ui'
import { Embeds } from '../blocks/embeds/embeds'
import { NOTE_BASE_FONT_PX } from '../core/active-format'
import type { PageUndoCache } from '../core/undo-cache-port'
import { ImageToolbar } from '../images/image-toolbar'
import { type EditorEvents, EditorSession } from './editor-session'
import './page.css'
import '../tables/tables.css'

interface PageEditorProps extends EditorEvents {
  ref?: Ref<EditorSession | null>
  itemId?: string | null
  value: string
  // Fills its pane and scrolls by itself. Otherwise it is as high as its text.
  fillHeight?: boolean
  layoutWidth?: ItemLayoutWidth
  baseFontPx?: number
  spellcheck?: boolean
  editable?: boolean
  undoCache?: PageUndoCache | null
  // Above the text, on the same sheet.
  headerSlot?: ReactNode
  // What lies over the page and follows its text.
  overlays?: (session: EditorSession) => ReactNode
  className?: string
}

// The sheet with the page's text. Give it the item's id as its key.
export function PageEditor(props: PageEditorProps) {
  const { itemId = null, value, fillHeight = false, layoutWidth, headerSlot, overlays } = props
  const { spellcheck = true, editable = true } = props
  const sheet = useRef<HTMLDivElement>(null)
  const scroller = useRef<HTMLDivElement>(null)
  const [session, setSession] = useState<EditorSession | null>(null)
  const latest = useRef(props)

  useImperativeHandle<EditorSession | null, EditorSession | null>(props.ref, () => session, [
    session,
  ])

  useLayoutEffect(() => {
    if (!sheet.current) return
    const { value, undoCache = null } = latest.current
    if (latest.current.fillHeight && scroller.current) endWalkAt(scroller.current)
    const events = latest.current
    const opened = new EditorSession(sheet.current, {
      itemId,
      value,
      baseFontPx: latest.current.baseFontPx ?? NOTE_BASE_FONT_PX,
      undoCache,
      events,
      getScrollContainer: () => scroller.current,
    })
    setSession(opened)
    return () => opened.destroy()
  }, [itemId])

  // After the above: a page that gives way to another still speaks to its own owner.
  useLayoutEffect(() => {
    latest.current = props
    if (session?.itemId === itemId) session.events = props
  })

  useLayoutEffect(() => session?.showValue(value), [session, value])
  useLayoutEffect(
    () => session?.configure({ spellcheck, editable }),
    [session, spellcheck, editable],
  )

  // Beside the sheet one writes on at the nearest line.
  const focusBeside = (event: MouseEvent<HTMLDivElement>) => {
    const { target } = event
    const isBeside =
      event.button === 0 &&
      target instanceof Element &&
      !sheet.current?.contains(target) &&
      !target.closest('[data-page-header-block]') &&
      isInside(event, scroller.current)
    if (!isBeside || !session) return
    event.preventDefault()
    // Who writes in the title or the checklist goes on there, unless he presses beside a line.
    const text = focusedText()
    const pane = event.currentTarget.closest('[data-workspace-pane]')
    const isWritingBeside = pane?.contains(text) && !sheet.current?.contains(text)
    if (isWritingBeside && !session.hasLineAt(event.clientY)) return
    session.focusAtClientPoint(event.clientX, event.clientY)
  }

  return (
    <div
      data-note-editor-surface=""
      className={cn('relative', fillHeight && 'h-full min-h-0', props.className)}
    >
      <div
        ref={scroller}
        data-testid="note-editor-scroll"
        className={cn(
          fillHeight && 'note-doc-desk absolute inset-0',
          fillHeight && layoutWidth === 'full' && 'note-doc-full',
        )}
        onMouseDownCapture={focusBeside}
      >
        {headerSlot && <div className="note-doc-column">{headerSlot}</div>}
        <div
          ref={sheet}
          className={cn(
            'markdown-preview flex flex-col',
            fillHeight ? 'note-doc-column grow pb-0' : 'min-h-40',
          )}
        />
      </div>
      {session && <ImageToolbar session={session} />}
      {session && <Embeds view={session.view} />}
      {session && overlays?.(session)}
    </div>
  )
}

// A scroll bar lies in the element and outside its content.
function isInside({ clientX, clientY }: { clientX: number; clientY: number }, box: Element | null) {
  if (!box) return false
  const { left, top } = box.getBoundingClientRect()
  return clientX < left + box.clientWidth && clientY < top + box.clientHeight
}
