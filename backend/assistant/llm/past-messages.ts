import type { ChatMessage } from '../../../shared/channels/chat'
import type { PromptMessage } from './completion'
import { quoted } from './quoting'

export interface Past {
  messages: PromptMessage[]
  // Items that the earlier answers rest on.
  sources: string[]
}

// What was said before, for the model. `stored` ends with the question as its user typed it; once
// more before that when he asks for another answer.
export function pastMessages(
  stored: readonly ChatMessage[],
  limit: number,
  maxChars: number,
): Past {
  const asked = stored.at(-1)
  const past = stored.filter(message => !message.masked)
  while (asked?.role === 'user' && past.at(-1)?.role === 'user') {
    if (past.at(-1)?.content !== asked.content) break
    past.pop()
  }
  const messages: PromptMessage[] = []
  const sources = new Set<string>()
  let chars = 0
  for (const { content, role, sources: own = [] } of past.slice(-limit).reverse()) {
    chars += content.length
    if (chars > maxChars) break
    for (const id of own) sources.add(id)
    // It held nothing but proposals.
    if (content.trim() === '') continue
    const text = role === 'assistant' ? quoted(content) : content
    const next = messages[0]
    // Some models only know conversations in which both take turns.
    if (next?.role === role) messages[0] = { role, content: `${text}\n\n${next.content}` }
    else messages.unshift({ role, content: text })
  }
  if (messages[0]?.role === 'assistant') messages.shift()
  return { messages, sources: [...sources] }
}
