/*
 * Draws one message: a notice if it is masked, the user's own words, or an answer with its refusal
 * and sources. Presses in an answer are caught on the element around it, not on each link. They go
 * to openPressed, and the browser's own action is stopped only when that reports that something
 * was opened. References in the user's words are marked but can't be pressed.
 */
import { FileX, LockKeyhole, TriangleAlert } from 'lucide-react'
import { type KeyboardEvent, type MouseEvent, useState } from 'react'
import type { ChatMessage } from '../../../shared/channels/chat'
import { CutText, ICON_SM, ShowMoreRow, useT } from '../../ui'
import { catchLostFocus } from '../composer/field-focus'
import { useItemTitle } from '../item-title'
import { AnswerText } from './answer-text'
import { openById, openPressed } from './open-reference'
import { withReferences } from './references'

// An answer in the making has no more than its text.
export type ShownMessage = Pick<ChatMessage, 'role' | 'content'> & Partial<ChatMessage>

export function MessageBubble({ message }: { message: ShownMessage }) {
  const { actionRefusal, content, masked, maskedReason, role, sources = [] } = message
  // Comes first, so that neither the content nor the sources of a masked message are drawn.
  if (masked) return <MaskedNotice reason={maskedReason} />
  if (role === 'user') return <p className="chat-said">{withReferences(content, false)}</p>
  return (
    <>
      <Answer text={content} />
      {actionRefusal && <Refusal />}
      {sources.length > 0 && <Sources ids={sources} />}
    </>
  )
}

function Answer({ text }: { text: string }) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the links inside it are what is pressed
    <div className="chat-answer" onClick={press} onAuxClick={press} onKeyDown={pressByKey}>
      <AnswerText text={text} />
    </div>
  )
}

// An answer never leads the window away: what it links to opens outside.
function press(event: MouseEvent): void {
  const isSelecting = getSelection()?.isCollapsed === false
  const { target } = event
  if (!(target instanceof Element)) return
  // Selecting text by mouse can end in a click, which must not open a reference. A real link is
  // handled even then, or the browser would follow it in this window.
  if (event.button > 1 || (isSelecting && !target.closest('a'))) return
  if (openPressed(target)) event.preventDefault()
}

function pressByKey(event: KeyboardEvent): void {
  const { target } = event
  // A reference is a span with the role of a link, for which the browser makes no click of Enter.
  // A real link gets that click and so arrives at the other handler.
  const isReference = target instanceof HTMLElement && target.role === 'link'
  if (event.key === 'Enter' && isReference && openPressed(target)) event.preventDefault()
}

function MaskedNotice({ reason }: { reason: ChatMessage['maskedReason'] }) {
  const t = useT()
  const Icon = reason === 'missing' ? FileX : LockKeyhole
  return (
    <p className="chat-masked">
      <Icon aria-hidden size={ICON_SM} />
      {t(
        reason === 'locked'
          ? 'chat.maskedAnswerLocked'
          : reason === 'missing'
            ? 'chat.maskedAnswerMissing'
            : 'chat.maskedAnswer',
      )}
    </p>
  )
}

function Refusal() {
  const t = useT()
  return (
    <p className="chat-foot">
      <TriangleAlert aria-hidden size={ICON_SM} className="text-warning" />
      {t('chat.actionRefusal')}
    </p>
  )
}

// An answer can rest on a whole project. The nearest come first.
const SOURCES_SHOWN = 6

function Sources({ ids }: { ids: readonly string[] }) {
  const t = useT()
  const [areAllShown, setAreAllShown] = useState(false)
  const shown = areAllShown ? ids : ids.slice(0, SOURCES_SHOWN)
  // A source without a title draws no button. With no button in it, the whole row is hidden by its
  // style, label included.
  return (
    <div className="chat-foot flex-wrap not-has-[button]:hidden">
      {t('chat.sources')}
      {shown.map(id => (
        <Source key={id} id={id} />
      ))}
      {shown.length < ids.length && (
        <ShowMoreRow
          className="min-h-0"
          count={ids.length - shown.length}
          onClick={() => {
            setAreAllShown(true)
            // The pressed button goes away once all sources are shown, and the focus it held would
            // be lost with it.
            catchLostFocus()
          }}
        />
      )}
    </div>
  )
}

function Source({ id }: { id: string }) {
  // Also undefined until a lookup has answered, so a source of another project may appear a little
  // later than the rest.
  const title = useItemTitle(id)
  // Deleted since: the answer was not about it.
  if (title === undefined) return null
  return (
    <button
      type="button"
      className="flex max-w-40 text-accent hover:underline"
      onClick={() => openById(id)}
    >
      <CutText>{title}</CutText>
    </button>
  )
}
