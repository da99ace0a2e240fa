export { hydrateChatHistory, takeMirrorRemovalNotice } from './chat-hydration'
export { useChatStore } from './chat-store'
