/*
 * A topbar button that toggles the chat panel and wears a badge for a waiting proposal. Its state
 * comes from two stores, for the chat in scope at the moment.
 */
import { MessageCircle } from 'lucide-react'
import { useAppStore } from '../shell'
import { ICON_MD, TbIconButton, useT } from '../ui'
import { useChatScope } from './chat-scope'
import { useChatStore } from './chat-store'

// Opens the assistant's panel, and tells when a proposal waits in what it would show.
export function AssistantButton() {
  const t = useT()
  const isOpen = useAppStore(state => state.chatOpen)
  const toggleChat = useAppStore(state => state.toggleChat)
  const { chatKey } = useChatScope()
  // Once a chat is loaded, its messages alone decide, as `waitingKeys` may be older than the last
  // applied or cancelled proposal. Until then that list stands in.
  const isProposalWaiting = useChatStore(
    ({ loadedKeys, messagesByProject, waitingKeys }) =>
      messagesByProject[chatKey]?.some(each => each.pendingActions?.length) ||
      (!loadedKeys.has(chatKey) && waitingKeys.includes(chatKey)),
  )
  return (
    <TbIconButton
      label={t(isOpen ? 'topbar.assistantClose' : 'topbar.assistant')}
      tip={t(isProposalWaiting ? 'topbar.assistantTipPending' : 'topbar.assistantTip')}
      active={isOpen}
      badge={isProposalWaiting}
      onClick={toggleChat}
    >
      <MessageCircle aria-hidden size={ICON_MD} />
    </TbIconButton>
  )
}
