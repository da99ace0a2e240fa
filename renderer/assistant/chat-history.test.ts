// @vitest-environment jsdom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { ChatMessage } from '../../shared/channels/chat'
import { connectPage } from '../shell/testing'
import { useToastStore } from '../ui'
import { loadConversation } from './chat-hydration'
import { applyPendingChatWrites, type ChatWrite } from './chat-replay'
import { useChatStore } from './chat-store'
import { persistAppend, persistTruncate, trackWrite } from './chat-writes'

/**
 * The text serves as the timestamp too, so two messages with the same text are equal to
 * `sameMessage` and others differ.
 */
const say = (content: string): ChatMessage => ({ role: 'user', content, timestamp: content })
const append = (content: string): ChatWrite => ({
  kind: 'append',
  projectKey: 'p',
  message: say(content),
})
const truncate = (keep: number, after?: string): ChatWrite => ({
  kind: 'truncate',
  projectKey: 'p',
  keep,
  after: after ? say(after) : undefined,
})

// Each letter is a message. In the third case one stored 'a' answers the first append, and the
// second finds it used up and adds another: 'aa'. In the fifth the count says 1, but the message
// to stay is 'b', so two remain.
it.each([
  ['adds what the history lacks', 'a', [append('b')], 'ab'],
  ['does not double what has arrived', 'ab', [append('b')], 'ab'],
  ['keeps equal messages apart', 'a', [append('a'), append('a')], 'aa'],
  ['cuts by the count', 'abc', [truncate(1), append('d')], 'ad'],
  ['cuts behind the message that stays', 'abc', [truncate(1, 'b')], 'ab'],
  ['cuts nothing when that message is unknown', 'abc', [truncate(1, 'x')], 'abc'],
])('a replay %s', (_case, stored, writes, shown) => {
  const history = { messagesByProject: { p: [...stored].map(say) }, modeByProject: {} }
  const { messagesByProject } = applyPendingChatWrites(history, writes)
  expect(messagesByProject.p?.map(message => message.content).join('')).toBe(shown)
})

describe('loading the history', () => {
  let page: ReturnType<typeof connectPage>
  // What the stub of the backend returns as its history; appends don't reach it.
  let stored: Record<string, ChatMessage[]>
  const shown = () => useChatStore.getState().messagesByProject.p?.map(each => each.content)

  beforeEach(() => {
    stored = {}
    page = connectPage(channel =>
      channel === 'chat:history-load'
        ? { empty: false, messagesByProject: stored, modeByProject: {} }
        : undefined,
    )
    // Empties the store that the tests share, pending writes included.
    useChatStore.getState().revokeShownHistory()
  })

  it('tells when a message could not be stored', async () => {
    vi.spyOn(console, 'error').mockImplementationOnce(() => {})
    page.failing.add('chat:history-append')
    await persistAppend('p', say('вопрос'))
    expect(useToastStore.getState().toasts).toMatchObject([{ level: 'error' }])
  })

  it('shows nothing that was withdrawn meanwhile', async () => {
    stored = { p: [say('старое')] }
    // The read takes its epoch right away, before the first await, so the withdrawal below makes
    // it outdated and `hydrate` drops its result.
    const loading = loadConversation('p')
    useChatStore.getState().revokeShownHistory()
    await loading
    expect(useChatStore.getState()).toMatchObject({ loadedKeys: new Set(), messagesByProject: {} })
  })

  it('keeps a message that was sent while it loaded', async () => {
    const loading = loadConversation('p')
    // The stub's history stays empty, so after the load the message can only come from the replay
    // of both writes.
    trackWrite(append('новое'), persistAppend('p', say('новое')))
    trackWrite(truncate(1, 'новое'), persistTruncate('p', 1, say('новое')))
    await loading
    expect(shown()).toEqual(['новое'])
    // The entries go once the writes have settled and no read is in flight, which may take a few
    // more ticks.
    await expect.poll(() => useChatStore.getState().pendingWrites).toEqual([])
  })
})
