/*
 * Lays out the assistant's side panel: the conversation on top, and below it the notices, the
 * context and the composer. The chat in scope gives the key that is handed to the parts that need
 * it, and the turn store tells whether an answer is under way. Width and visibility come from the
 * shell and the layout.
 */
import { useAppStore } from '../shell'
import { PANEL_WIDTH, PART_ATTR, ResizeHandle, useHorizontalResize, useT } from '../ui'
import { useLayoutChromeLocked } from '../workspace'
import { useChatScope } from './chat-scope'
import { Composer } from './composer/composer'
import { keepFocus, typeOn } from './composer/field-focus'
import { ContextChips } from './context/context-chips'
import { ContextMeter } from './context/context-meter'
import { useScopeLabel } from './context/scope-chip'
import { Conversation } from './messages/conversation'
import { StatusNotice } from './status-notice'
import { useTurnStore } from './turn-store'

import './assistant.css'

export function ChatPanel() {
  const t = useT()
  const isHidden = useLayoutChromeLocked()
  // As the `key` of `Conversation` it gives each chat a fresh one with its own state. The composer
  // has no such key and lives on when the scope changes.
  const { chatKey, projectId } = useChatScope()
  const label = useScopeLabel()
  // A boolean, so streamed tokens don't draw the whole panel anew.
  const isAnswering = useTurnStore(state => state.live[chatKey] !== undefined)
  const width = useAppStore(state => state.chatWidth)
  const { setChatWidth, toggleChat } = useAppStore.getState()
  const resize = useHorizontalResize({
    width,
    onWidthChange: setChatWidth,
    min: PANEL_WIDTH.chat.min,
    max: PANEL_WIDTH.chat.max,
    invert: true,
    onCollapse: toggleChat,
  })
  return (
    <aside
      data-chat-panel
      {...{ [PART_ATTR]: '' }}
      aria-label={t('chat.assistantAria')}
      hidden={isHidden}
      className="chat"
      style={{ width }}
      onMouseDown={keepFocus}
      onKeyDown={typeOn}
    >
      {!isHidden && <ResizeHandle side="left" {...resize} />}
      <Conversation key={chatKey} chatKey={chatKey} />
      <div className="border-frame-border border-t pt-2.5">
        <StatusNotice chatKey={chatKey} />
        <ContextMeter chatKey={chatKey} />
        <ContextChips />
        <Composer
          chatKey={chatKey}
          isAnswering={isAnswering}
          captureTarget={projectId ? label : null}
        />
      </div>
    </aside>
  )
}
