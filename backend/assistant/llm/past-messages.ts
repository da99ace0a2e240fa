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
  for (const message of past.slice(-limit).reverse()) {
    const { role, sources: own = [] } = message
    const content = saidIn(message)
    chars += content.length
    if (chars > maxChars) break
    for (const id of own) sources.add(id)
    // The message held nothing but proposals.
    if (content.trim() === '') continue
    messages.unshift({ role, content: role === 'assistant' ? quoted(content) : content })
  }
  return { messages, sources: [...sources] }
}

// Some models only know conversations in which both take turns, beginning with the user. After an
// answer that was stopped or is hidden now two questions follow each other.
export function alternating(messages: readonly PromptMessage[]): PromptMessage[] {
  const turns: PromptMessage[] = []
  for (const { content, role } of messages) {
    const last = turns.at(-1)
    if (last?.role === role) last.content += `\n\n${content}`
    else if (last || role === 'user') turns.push({ role, content } as PromptMessage)
  }
  return turns
}

// Our notices stay out: the model would take them for its own words, and go on with our troubles.
function saidIn({ content, notice }: ChatMessage): string {
  return notice && content.endsWith(notice) ? content.slice(0, -notice.length).trimEnd() : content
}
