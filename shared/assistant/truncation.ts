// The last message that a truncation keeps. A count alone cuts at the wrong place when
// page and backend don't hold the same list.
export interface KeptMessage {
  role: 'user' | 'assistant'
  timestamp: string
}

// How many messages of a conversation stay: all up to `after`, of several such messages the one
// nearest to the count. An unknown one cuts nothing.
export function keptLength(
  messages: readonly KeptMessage[],
  keep: number,
  after?: KeptMessage,
): number {
  if (!after) return Math.min(keep, messages.length)
  const lengths = messages.flatMap((message, place) =>
    message.role === after.role && message.timestamp === after.timestamp ? [place + 1] : [],
  )
  const [length = messages.length] = lengths.sort((a, b) => Math.abs(a - keep) - Math.abs(b - keep))
  return length
}
