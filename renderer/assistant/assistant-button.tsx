import { MessageCircle } from 'lucide-react'
import { useAppStore } from '../shell'
import { ICON_MD, TbIconButton, useT } from '../ui'
import { useChatStore } from './chat-store'

// Opens the assistant's panel, and tells when a proposal waits in it.
export function AssistantButton() {
  const t = useT()
  const isOpen = useAppStore(state => state.chatOpen)
  const toggleChat = useAppStore(state => state.toggleChat)
  const isProposalWaiting = useChatStore(({ messagesByProject }) =>
    Object.values(messagesByProject).some(messages =>
      messages.some(each => each.pendingActions?.length),
    ),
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
