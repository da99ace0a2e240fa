/*
 * Shows a floating toolbar for the selected picture and writes each choice into the page as one
 * attribute of its node. `ImageToolbar` follows the session and mounts `Toolbar` only while a
 * finished picture is selected in an editable page. `Toolbar` finds the drawn figure by its
 * position, places itself beside it, and moves along when sizes change or the page scrolls.
 * Caption and markup go other ways: the first to the figure's view, the second as a request to the
 * markup store.
 */
import {
  Captions,
  type LucideIcon,
  Maximize2,
  Pencil,
  RectangleHorizontal,
  RotateCw,
  TextAlignEnd,
  TextAlignStart,
} from 'lucide-react'
import { type EditorState, NodeSelection } from 'prosemirror-state'
import { useEffect, useLayoutEffect, useRef, useSyncExternalStore } from 'react'
import { attachmentPath } from '../../../shared/attachments/path'
import type { MessageKey } from '../../../shared/messages'
import { Button, cn, FLOATING_CLASS, Tip, useT } from '../../ui'
import type { EditorSession } from '../editor/editor-session'
import { imageFigureViewAt } from './figure-view'
import { nextRotation } from './image-size'
import { useMarkupStore } from './markup/markup-store'
import { placeImageToolbar } from './toolbar-place'

// Beside the toolbar, as `placeImageToolbar` keeps it.
const ROOM_AROUND_PX = 8

/**
 * The labels name the side of the text, which is opposite to that of the picture: aligned left, it
 * has the text at its right.
 */
const ALIGNMENTS: readonly [align: string, label: MessageKey, icon: LucideIcon][] = [
  ['left', 'noteImageToolbar.textRight', TextAlignStart],
  ['right', 'noteImageToolbar.textLeft', TextAlignEnd],
  ['block', 'noteImageToolbar.noWrap', RectangleHorizontal],
]

// Floats above the selected picture.
export function ImageToolbar({ session }: { session: EditorSession }) {
  // The state's own selection object is handed out, not a copy. React compares it by identity, and
  // a new object at each call would make it render without end.
  const selection = useSyncExternalStore(session.subscribe, () =>
    selectedPicture(session.view.state),
  )
  if (!selection || !session.view.editable) return null
  return <Toolbar session={session} selection={selection} />
}

function Toolbar({ session, selection }: { session: EditorSession; selection: NodeSelection }) {
  const t = useT()
  const toolbar = useRef<HTMLDivElement>(null)
  const { view } = session
  const { from, node } = selection
  const { align, width, rotation, src } = node.attrs
  // One of shapes has no pixels to draw on.
  const hasPixels = !/\.svg$|^data:image\/svg/i.test(src)
  // An attribute step moves nothing, so the picture stays selected and `from` stays right for the
  // next press.
  const set = (name: string, value: unknown) =>
    view.dispatch(view.state.tr.setNodeAttribute(from, name, value))

  // Before the browser paints, so that the toolbar is never seen at the wrong place first.
  useLayoutEffect(() => {
    const element = toolbar.current
    const host = element?.offsetParent
    const figure = imageFigureViewAt(view, from)?.dom
    const scroller = session.getScrollContainer()
    if (!element || !host || !figure) return
    // The full width can only be measured with the labels shown. `place` compares with it later,
    // also while they are hidden.
    element.classList.remove('compact')
    const widthWithLabels = element.offsetWidth
    const place = () => {
      // With labels 500 wide, a host of 507 is too narrow and one of 508 is enough.
      const isCompact = host.clientWidth < widthWithLabels + ROOM_AROUND_PX
      element.classList.toggle('compact', isCompact)
      // Measured after the class is set, because without labels the toolbar is smaller. All boxes
      // are in window coordinates.
      const { top, left } = placeImageToolbar({
        figure: figure.getBoundingClientRect(),
        host: host.getBoundingClientRect(),
        visible: (scroller ?? host).getBoundingClientRect(),
        toolbar: { width: element.offsetWidth, height: element.offsetHeight },
      })
      element.style.translate = `${left}px ${top}px`
    }
    place()
    // A picture that loads, or text that is written above it, moves it as well.
    const sizes = new ResizeObserver(place)
    // The toolbar itself is among them, since its labels or buttons may change its width.
    for (const each of [element, figure, host, view.dom]) sizes.observe(each)
    scroller?.addEventListener('scroll', place, { passive: true })
    return () => {
      sizes.disconnect()
      scroller?.removeEventListener('scroll', place)
    }
  }, [session, view, from])

  // The picture can be dropped into the lines that it covers.
  useEffect(() => {
    const { dom } = view
    const listeners = new AbortController()
    // Hidden by style and not unmounted, so the listeners that show it again stay in place.
    const show = (isShown: boolean) => () => {
      if (toolbar.current) toolbar.current.style.visibility = isShown ? '' : 'hidden'
    }
    // The controller serves as the options object, of which the listener reads `signal`. One abort
    // then removes all three.
    dom.addEventListener('dragstart', show(false), listeners)
    // A picture that was moved is drawn anew, and the end of the drag isn't heard.
    for (const end of ['dragend', 'drop']) window.addEventListener(end, show(true), listeners)
    return () => listeners.abort()
  }, [view])

  return (
    <div
      ref={toolbar}
      role="toolbar"
      aria-label={t('noteImageToolbar.ariaLabel')}
      data-testid="note-img-toolbar"
      className={cn('note-img-toolbar', FLOATING_CLASS)}
      // The picture stays selected.
      onMouseDown={event => event.preventDefault()}
    >
      {ALIGNMENTS.map(([side, label, icon]) => (
        <ToolbarButton
          key={side}
          id={`align-${side}`}
          label={t(label)}
          icon={icon}
          active={align === side}
          onClick={() => set('align', side)}
        />
      ))}
      <span className="note-img-toolbar-sep" aria-hidden />
      <ToolbarButton
        id="rotate"
        label={t('noteImageToolbar.rotate')}
        icon={RotateCw}
        onClick={() => set('rotation', nextRotation(rotation))}
      />
      {width !== null && (
        <ToolbarButton
          id="original-size"
          label={t('noteImageToolbar.originalSize')}
          icon={Maximize2}
          onClick={() => set('width', null)}
        />
      )}
      {session.itemId && hasPixels && (
        <ToolbarButton
          id="markup"
          label={t('noteImageToolbar.edit')}
          icon={Pencil}
          onClick={() => editPicture(session, selection)}
        />
      )}
      <ToolbarButton
        id="caption"
        label={t('noteImageToolbar.caption')}
        icon={Captions}
        onClick={() => imageFigureViewAt(view, from)?.editCaption()}
      />
    </div>
  )
}

/**
 * The markup gets the position and the view, so it can find the node again, and the width at which
 * the picture is shown now. That is null when no view is found.
 */
function editPicture({ view, itemId }: EditorSession, { from, node }: NodeSelection): void {
  const { src, attachmentId, rotation } = node.attrs
  // The button isn't shown without an item either; here the check also narrows the type.
  if (itemId === null) return
  const shownWidth = imageFigureViewAt(view, from)?.frame.offsetWidth ?? null
  useMarkupStore.setState({
    request: {
      ...{ view, itemId, pos: from, attachmentId, rotation, shownWidth },
      src: attachmentPath(src) ?? src,
    },
  })
}

/**
 * `active` is for buttons that stand for a state. Left out, there is no `aria-pressed`, and the
 * button reads as a plain action.
 */
interface ToolbarButtonProps {
  id: string
  label: string
  icon: LucideIcon
  active?: boolean
  onClick(): void
}

function ToolbarButton({ id, label, icon: Icon, active, onClick }: ToolbarButtonProps) {
  return (
    <Tip content={label}>
      <Button
        size="sm"
        data-testid={`note-img-${id}`}
        aria-label={label}
        aria-pressed={active}
        className={cn('note-img-toolbar-btn', active && 'active')}
        onClick={onClick}
      >
        <Icon aria-hidden size={15} />
        <span className="note-img-toolbar-label">{label}</span>
      </Button>
    </Tip>
  )
}

// A placeholder has nothing to set yet.
function selectedPicture({ selection }: EditorState): NodeSelection | null {
  // The order matters: only a node selection has `node`, and only a picture has a token.
  const isPicture =
    selection instanceof NodeSelection &&
    selection.node.type.name === 'image_figure' &&
    !selection.node.attrs.pendingToken
  return isPicture ? selection : null
}
