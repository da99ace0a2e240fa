/*
 * Draws the conversation of one chat key as a scrolling log. Stored messages come from the chat
 * store and the growing answer from the turn store; they are joined into one list of rows, of
 * which the end is drawn until the reader asks for more. A waiting line stands below them while a
 * turn is silent or has a status. The scroll hook is given the count of stored messages, so a
 * growing answer doesn't count as unseen until it is stored.
 */
import { ArrowDown, LoaderCircle } from 'lucide-react'
import { memo, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { ChatMessage } from '../../../shared/channels/chat'
import { countNoun } from '../../../shared/translate'
import { cn, ICON_SM, ShowMoreRow, useLocaleTag, useT } from '../../ui'
import { AppliedBatchLines } from '../actions/applied-batch'
import { Proposals } from '../actions/proposals'
import { loadConversation } from '../chat-hydration'
import { useChatStore } from '../chat-store'
import { type LiveAnswer, useTurnStore } from '../turn-store'
import { MessageBubble, type ShownMessage } from './message-bubble'
import { StepLog } from './step-log'
import { useAutoScroll } from './use-auto-scroll'

// Of a conversation that has gone on for months the end is drawn first.
const MESSAGES_SHOWN = 40

/**
 * One array for good: a selector that returned a new one each time would look like a change of the
 * store and draw this again without end.
 */
const NO_MESSAGES: readonly ChatMessage[] = []

export function Conversation({ chatKey }: { chatKey: string }) {
  const messages = useChatStore(state => state.messagesByProject[chatKey] ?? NO_MESSAGES)
  const isLoaded = useChatStore(state => state.loadedKeys.has(chatKey))
  const live = useTurnStore(state => state.live[chatKey])
  const area = useRef<HTMLDivElement>(null)
  const scroll = useAutoScroll(area, messages.length)
  const [shownCount, setShownCount] = useState(MESSAGES_SHOWN)
  // The answer in the making stands where it will stand when it is done: its text isn't drawn
  // again then.
  const rows: readonly ShownMessage[] = live?.text
    ? [...messages, { role: 'assistant', content: live.text }]
    : messages
  // A conversation that couldn't be read is asked for once more.
  useEffect(() => void loadConversation(chatKey), [chatKey])
  // Counted from the end: of 100 rows with 40 shown, 60 are hidden and the rows from index 60 on
  // are drawn.
  const hiddenCount = Math.max(0, rows.length - shownCount)

  // What is being read stays where it is.
  function showEarlier() {
    const element = area.current
    // The distance from the top of the view to the end of the content, which rows added above
    // don't change. With a height of 1000 and a top of 0 it is 1000; once the height is 3000, the
    // top becomes 2000.
    const below = element ? element.scrollHeight - element.scrollTop : 0
    // The new rows must be in the page before the next line measures its height, so the update
    // can't wait.
    flushSync(() => setShownCount(shownCount + MESSAGES_SHOWN))
    if (element) element.scrollTop = element.scrollHeight - below
  }

  // The key of a row is its place in the whole list with its role. Earlier rows put in front leave
  // the drawn ones alone, and an answer stored at the place where it grew keeps its key.
  return (
    <div className="relative min-h-0 flex-1">
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keys scroll it */}
      <div ref={area} role="log" tabIndex={0} className="chat-log">
        <div>
          {isLoaded && messages.length === 0 && !live && <Intro />}
          {hiddenCount > 0 && (
            <ShowMoreRow count={Math.min(hiddenCount, MESSAGES_SHOWN)} onClick={showEarlier} />
          )}
          {rows.slice(hiddenCount).map((message, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: they come and go at the end alone
            <Row key={`${hiddenCount + index} ${message.role}`} {...{ chatKey, message }} />
          ))}
          {live && <Waiting {...live} />}
        </div>
      </div>
      {!scroll.isFollowing && (
        <JumpPill unseenCount={scroll.unseenCount} onClick={scroll.jumpToLatest} />
      )}
    </div>
  )
}

// A message with all that belongs to it.
const Row = memo(({ chatKey, message }: { chatKey: string; message: ShownMessage }) => {
  // A growing answer has no timestamp. Proposals and applied batches are tied to a message by it,
  // so they are left out until the answer is stored.
  const { agentSteps, pendingActions, role, timestamp } = message
  return (
    <div className={cn('chat-row', role === 'user' && 'chat-question')}>
      <MessageBubble message={message} />
      {agentSteps && agentSteps.length > 0 && <StepLog steps={agentSteps} />}
      {timestamp && pendingActions && pendingActions.length > 0 && (
        <Proposals chatKey={chatKey} timestamp={timestamp} actions={pendingActions} />
      )}
      {timestamp && <AppliedBatchLines chatKey={chatKey} timestamp={timestamp} />}
    </div>
  )
})

function Intro() {
  const t = useT()
  return (
    <div className="text-muted">
      <p>{t('chat.intro')}</p>
      <p className="mt-2 text-chrome-xs text-subtle">
        <Sample code={t('chat.hintPrefix')}>{t('chat.hintRecord')}</Sample> ·{' '}
        <Sample code="@">{t('chat.hintContext')}</Sample> ·{' '}
        <Sample code="/">{t('chat.hintCommands')}</Sample>
      </p>
    </div>
  )
}

function Sample({ code, children }: { code: string; children: string }) {
  return (
    <span className="whitespace-nowrap">
      <code className="chat-sample">{code}</code> {children}
    </span>
  )
}

// So long an answer can rest without a word from the program.
const STALL_MS = 2_000

function Waiting({ status, text }: Pick<LiveAnswer, 'status' | 'text'>) {
  const t = useT()
  // The text at which the timer last ran out. New words differ from it, so they end the stall
  // without a reset.
  const [stalledAt, setStalledAt] = useState<string | null>(null)
  useEffect(() => {
    const timer = setTimeout(() => setStalledAt(text), STALL_MS)
    return () => clearTimeout(timer)
  }, [text])
  // Once there is text and no status, this shows only when the same text has stood for the whole
  // delay. Before the first word, or with a status, it shows at once.
  if (text && !status && stalledAt !== text) return null
  return (
    <p role="status" className="flex items-center gap-1.5 text-subtle">
      <LoaderCircle aria-hidden size={ICON_SM} className="animate-spin" />
      {status ?? t('chat.thinking')}
    </p>
  )
}

function JumpPill({ unseenCount, onClick }: { unseenCount: number; onClick(): void }) {
  const t = useT()
  const locale = useLocaleTag()
  // False when nothing is unseen; the label and the spoken name then do without a number.
  const count = unseenCount > 0 && countNoun(locale, unseenCount, t('chat.jumpToLatestForms'))
  const name = t('chat.jumpToLatestAria')
  return (
    <button
      type="button"
      aria-label={count ? `${name}: ${count}` : name}
      className="chat-jump"
      onClick={onClick}
    >
      <ArrowDown aria-hidden size={ICON_SM} />
      {count || t('chat.jumpToLatest')}
    </button>
  )
}
