/*
 * Draws the writing area of a conversation: a row for the attached reference and for asking the
 * last question again, the text field with its suggestion list, the mode picker, and the button
 * that sends or stops. useComposer holds the text, the caret and the sending; field events are
 * passed to it, and its canSend, isBlocked and outgoing come back to drive the button and the
 * capture hint. Two local hooks look after focus and after text that other areas hand over through
 * the app store. While an answer runs, stop stands in the place of send, and the same flag makes
 * useComposer refuse to submit.
 */
import { ArrowUp, RefreshCw, Square, X } from 'lucide-react'
import {
  type KeyboardEvent,
  type MouseEvent,
  type RefObject,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { hasBehavioralMode, localizeChatMode } from '../../../shared/assistant/modes'
import { hasMod, useAppStore } from '../../shell'
import {
  Button,
  cn,
  giveFocusBack,
  ICON_MD,
  ICON_SM,
  isAnyModalOpen,
  isFocusLost,
  onSingleClick,
  PART_START_ATTR,
  Tip,
  useAutosize,
  useT,
} from '../../ui'
import { lastQuestion } from '../chat-edits'
import { useChatStore } from '../chat-store'
import { regenerateAnswer, stopAnswer } from '../chat-turn'
import { useLlmConfigStore } from '../llm-config-store'
import { setMode, useMode, useModeStore } from '../mode-store'
import { CaptureHint } from './capture-hint'
import { CaretList } from './caret-list'
import { COMPOSER_FIELD_CLASS, focusField } from './field-focus'
import { ModePicker } from './mode-picker'
import { useComposer } from './use-composer'

interface ComposerProps {
  chatKey: string
  isAnswering: boolean
  // Where a captured page goes. Null: nowhere yet.
  captureTarget: string | null
}

export function Composer({ captureTarget, chatKey, isAnswering }: ComposerProps) {
  const t = useT()
  const listId = useId()
  const field = useRef<HTMLTextAreaElement>(null)
  const [isFocused, setIsFocused] = useState(false)
  const composer = useComposer(field, isAnswering)
  const { canSend, caret, isBlocked, list, outgoing, text } = composer
  // The field's hint may need two lines: it is as high when the first letter takes its place.
  useAutosize(field, text, { minRows: 2 })
  // Goes through the same append as the rest of the draft, so handed text is kept, undone and sent
  // like typed text only as far as the draft store carries it: nothing is sent from here.
  useHandedDraft(field, composer.append)
  useFocusWhileOpen(field)

  const modes = useModeStore(state => state.modes)
  const activeMode = useMode(chatKey)
  const hasPicker = hasBehavioralMode(modes)
  // Supplies the field's placeholder. It stays undefined without a picker or when the active id is
  // not among the modes, and the general placeholder is shown then.
  const mode = hasPicker ? modes.find(({ id }) => id === activeMode) : undefined
  // Suggestions may still be computed while the field is blurred; they are just not drawn. The
  // ARIA attributes hang on the same flag, so they never point to a list that is not there.
  const isListOpen = isFocused && list.suggestions.length > 0

  // Steps through the modes in a ring: with three modes, place 2 leads to (2 + 1) % 3 = 0. An
  // unknown active id gives place -1 and so the first mode. With no modes the remainder is NaN,
  // next is undefined and nothing is set.
  function nextMode() {
    const place = modes.findIndex(({ id }) => id === activeMode)
    const next = modes[(place + 1) % modes.length]
    if (next) setMode(chatKey, next.id)
  }

  return (
    <div className="chat-composer">
      <TopRow chatKey={chatKey} isAnswering={isAnswering} />
      <textarea
        ref={field}
        {...{ [PART_START_ATTR]: '' }}
        autoComplete="off"
        className={COMPOSER_FIELD_CLASS}
        rows={1}
        value={text}
        aria-label={t('chat.assistantAria')}
        aria-autocomplete="list"
        aria-controls={isListOpen ? listId : undefined}
        aria-activedescendant={isListOpen ? `${listId}-${list.activeIndex}` : undefined}
        placeholder={mode ? localizeChatMode(mode, t).placeholder : t('chat.placeholder')}
        onChange={event => composer.change(event.target)}
        onSelect={event => composer.moveCaret(event.currentTarget.selectionStart)}
        onFocus={() => setIsFocused(true)}
        onBlur={() => setIsFocused(false)}
        onKeyDown={event => {
          // The mode key is taken out before the composer sees it, so it reaches neither the
          // suggestion list nor the sending. Without a picker each key goes straight on to the
          // composer.
          if (!hasPicker || !isNextModeKey(event)) return composer.onKeyDown(event)
          event.preventDefault()
          nextMode()
        }}
      />
      {isListOpen && (
        <CaretList
          id={listId}
          field={field}
          caret={caret}
          suggestions={list.suggestions}
          activeIndex={list.activeIndex}
          onHover={list.moveTo}
          onPick={list.pick}
        />
      )}
      {!isAnswering && <CaptureHint message={outgoing} target={captureTarget} />}
      <div className="flex items-end justify-between">
        {hasPicker ? (
          <ModePicker modes={modes} active={activeMode} onSelect={id => setMode(chatKey, id)} />
        ) : (
          <span />
        )}
        {/* One takes the place of the other: a second click is not meant for it. */}
        {isAnswering ? (
          <StopButton
            onClick={onSingleClick(() => {
              // The stop button goes away once the answer ends, and a focus left on it would go
              // with it. The field takes it over.
              stopAnswer(chatKey)
              focusField()
            })}
          />
        ) : (
          <Tip content={t(isBlocked ? 'chat.notConnected' : 'chat.send')} wrapDisabled={!canSend}>
            <button
              type="button"
              aria-label={t('chat.send')}
              disabled={!canSend}
              className="chat-send"
              onClick={onSingleClick(composer.submit)}
            >
              <ArrowUp aria-hidden size={ICON_MD} />
            </button>
          </Tip>
        )}
      </div>
    </div>
  )
}

// By its place, in any layout.
function isNextModeKey(event: KeyboardEvent): boolean {
  // Either match is enough: the key whose code is Period, or whichever key types a dot in the
  // current layout.
  return hasMod(event) && (event.code === 'Period' || event.key === '.')
}

function StopButton({ onClick }: { onClick(event: MouseEvent): void }) {
  const t = useT()
  return (
    <Tip content={t('chat.stop')}>
      <Button
        variant="outline"
        size="sm"
        aria-label={t('chat.stop')}
        className="px-2 text-chrome-xs"
        onClick={onClick}
      >
        <Square aria-hidden size={12} className="fill-current" />
        {t('chat.stopShort')}
      </Button>
    </Tip>
  )
}

// What goes with the message, and what can be done with the last answer.
function TopRow({ chatKey, isAnswering }: Pick<ComposerProps, 'chatKey' | 'isAnswering'>) {
  const t = useT()
  const attached = useAppStore(state => state.chatAttach)
  const setAttached = useAppStore(state => state.setChatAttach)
  // Stricter than the send button: while the configuration is still unknown, nothing is offered
  // here, whereas useComposer blocks only on an explicit false.
  const isConfigured = useLlmConfigStore(state => state.configured === true)
  // Null until the conversation is marked as loaded, even if messages are already stored under its
  // key. The empty array is supplied outside the selector, since a new one made inside would look
  // like a change at each read.
  const messages = useChatStore(({ loadedKeys, messagesByProject }) =>
    loadedKeys.has(chatKey) ? messagesByProject[chatKey] : null,
  )
  const question = lastQuestion(messages ?? [])
  const canRegenerate = question !== null && isConfigured
  // Depends on there being a question, not on isAnswering: during an answer the button is merely
  // made invisible, so the row doesn't collapse.
  if (!attached && !canRegenerate) return null
  return (
    <div className="mb-1 flex flex-wrap items-center gap-1">
      {attached && (
        <span className="chat-chip">
          <code>#{attached}</code>
          <button
            type="button"
            aria-label={t('chat.unpin', { title: `#${attached}` })}
            onClick={() => setAttached(null)}
          >
            <X aria-hidden size={ICON_SM} />
          </button>
        </span>
      )}
      {canRegenerate && (
        <Button
          size="xs"
          // The line keeps its place: the conversation above doesn't move with each answer.
          className={cn('px-1.5 text-chrome-xs', isAnswering && 'invisible')}
          onClick={() => {
            // Not awaited, so the focus moves at once. The button turns invisible while the answer
            // runs and could not keep it.
            void regenerateAnswer(chatKey)
            focusField()
          }}
        >
          <RefreshCw aria-hidden size={ICON_SM} />
          {t(question.isAnswered ? 'chat.regenerate' : 'chat.askAgain')}
        </Button>
      )}
    </div>
  )
}

// Whoever opens the panel wants to write, and goes on where he was when he closes it.
function useFocusWhileOpen(field: RefObject<HTMLTextAreaElement | null>): void {
  const before = useRef<Element>(null)
  // Before the next key arrives.
  useLayoutEffect(() => {
    // Must be read before the focus call below, or the field itself would be remembered as the
    // place to return to.
    before.current = document.activeElement
    const { current } = field
    // The user goes on behind what he had begun to write.
    current?.setSelectionRange(current.value.length, current.value.length)
    // An open modal keeps the focus. The caret has been set at the end all the same, for when the
    // user comes to the field later.
    if (!isAnyModalOpen()) current?.focus()
  }, [field])
  // Once the field is gone.
  useEffect(
    () => () => {
      // Runs on unmount. If the user has already moved the focus elsewhere, it is not lost and
      // stays there.
      if (isFocusLost()) giveFocusBack(before.current)
    },
    [],
  )
}

// Another area has written a question. It joins what stands here, and sending it is left to the
// user.
function useHandedDraft(
  field: RefObject<HTMLTextAreaElement | null>,
  append: (text: string) => void,
): void {
  const handed = useAppStore(state => state.chatDraft)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is taken once
  useEffect(() => {
    if (!handed) return
    // Emptied before the text is used. The effect then runs once more with null and stops at the
    // check above; a value left in the store would be appended again at the next mount, and
    // handing over the same question twice would go unnoticed.
    useAppStore.getState().setChatDraft(null)
    append(handed)
    // The appended text reaches the field with the next render. Setting the caret right away would
    // use the old length and leave it before the new text. If the field is gone by then, nothing
    // happens.
    requestAnimationFrame(() => {
      const { current } = field
      current?.focus()
      current?.setSelectionRange(current.value.length, current.value.length)
    })
  }, [handed])
}
