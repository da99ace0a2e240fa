import { create } from 'zustand'
import type { ChatContextFill } from '../../shared/assistant/schemas'
import type { AgentStep } from '../../shared/channels/chat'

// An answer in the making.
export interface LiveAnswer {
  requestId: string
  // Of what has arrived so far.
  text: string
  // What the tool at work does.
  status: string | null
  steps: readonly AgentStep[]
  // The items that it rests on.
  sources: readonly string[]
  // The user has stopped it.
  isStopped: boolean
  // The answer may rest on something that was locked meanwhile: it shows once it is stored, as the
  // backend gives it then.
  isHidden: boolean
}

// What isn't stored of the conversations, by chat key.
interface TurnStore {
  live: Readonly<Record<string, LiveAnswer>>
  // The last question had no answer.
  failed: Readonly<Record<string, boolean>>
  contextFill: Readonly<Record<string, ChatContextFill>>
}

export const useTurnStore = create<TurnStore>(() => ({ live: {}, failed: {}, contextFill: {} }))

export function beginAnswer(chatKey: string, requestId: string): void {
  const answer: LiveAnswer = {
    requestId,
    text: '',
    status: null,
    steps: [],
    sources: [],
    isStopped: false,
    isHidden: false,
  }
  useTurnStore.setState(({ live }) => ({ live: { ...live, [chatKey]: answer } }))
}

// Undefined: it is over, or what it belonged to is gone.
export function liveAnswer(chatKey: string, requestId: string): LiveAnswer | undefined {
  const answer = useTurnStore.getState().live[chatKey]
  return answer?.requestId === requestId ? answer : undefined
}

export function changeAnswer(
  chatKey: string,
  requestId: string,
  change: (answer: LiveAnswer) => Partial<LiveAnswer>,
): void {
  const answer = liveAnswer(chatKey, requestId)
  if (!answer) return
  const changed = { ...answer, ...change(answer) }
  useTurnStore.setState(({ live }) => ({ live: { ...live, [chatKey]: changed } }))
}

export function endAnswer(chatKey: string, requestId: string): void {
  if (!liveAnswer(chatKey, requestId)) return
  useTurnStore.setState(({ live: { [chatKey]: _ended, ...live } }) => ({ live }))
}

export function setFailed(chatKey: string, hasFailed: boolean): void {
  useTurnStore.setState(({ failed }) => ({ failed: { ...failed, [chatKey]: hasFailed } }))
}

export function setContextFill(chatKey: string, fill: ChatContextFill): void {
  useTurnStore.setState(({ contextFill }) => ({ contextFill: { ...contextFill, [chatKey]: fill } }))
}

export function forgetOutcome(chatKey: string): void {
  useTurnStore.setState(({ failed, contextFill: { [chatKey]: _old, ...contextFill } }) => ({
    failed: { ...failed, [chatKey]: false },
    contextFill,
  }))
}

// Other answers are hidden now, and these may be among them.
export function hideLiveAnswers(): void {
  const hidden = { text: '', status: null, steps: [], isHidden: true }
  useTurnStore.setState(({ live }) => ({
    live: Object.fromEntries(
      Object.entries(live).map(([key, answer]) => [key, { ...answer, ...hidden }]),
    ),
  }))
}

// The store was locked or replaced: their questions are gone from the window.
export function forgetTurns(): void {
  useTurnStore.setState({ live: {}, failed: {}, contextFill: {} })
}
