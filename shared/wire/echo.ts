import { LONG_TEXT_CHARS } from './frames'

// A saved page comes back whole in its answer. The text that the page itself has just
// sent need not travel again: it is left out and put back on arrival.

type Fields = Record<string, unknown>

export function leaveOutEcho(
  answer: unknown,
  payload: unknown,
): { answer: unknown; echo?: string[] } {
  if (!isFields(answer) || !isFields(payload)) return { answer }
  const echo = Object.keys(payload).filter(key => {
    const text = payload[key]
    return typeof text === 'string' && text.length >= LONG_TEXT_CHARS && answer[key] === text
  })
  if (echo.length === 0) return { answer }
  const rest = { ...answer }
  for (const key of echo) delete rest[key]
  return { answer: rest, echo }
}

export function putBackEcho(answer: unknown, payload: unknown, echo: string[] = []): unknown {
  if (!isFields(answer) || !isFields(payload)) return answer
  for (const key of echo) answer[key] = payload[key]
  return answer
}

function isFields(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null
}
