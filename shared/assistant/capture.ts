// A message that begins like "заметка:" is stored as a page, without a model.

export interface Capture {
  titleBase: string
  body: string
}

const PREFIX_RE = /^(протокол\s+встречи|протокол|заметка)\s*:?\s*/i
const MIN_BODY_LENGTH = 15
// Such a message asks about pages. The letters of a word decide: "какао" is no "как".
const QUESTION_START_RE =
  /^(как|что|где|когда|почему|зачем|кто|какие|какой|какая|какое|есть\s+ли|покажи|найди|расскажи|напомни)(?=[\s,]|$)/i

export function detectCapture(message: string): Capture | null {
  const text = message.trim()
  const prefix = PREFIX_RE.exec(text)
  if (!prefix) return null
  const body = text.slice(prefix[0].length).trim()
  if (body.length < MIN_BODY_LENGTH || body.endsWith('?') || QUESTION_START_RE.test(body)) {
    return null
  }
  return { titleBase: titleForPrefix(prefix[1] ?? ''), body }
}

export function requiresModel(message: string): boolean {
  return detectCapture(message) === null
}

const PREVIEW_MAX_CHARS = 40

// What the composer announces and the page's title holds.
export function capturePreview(body: string): string {
  const line = (body.split(/\r?\n/, 1)[0] ?? '').trim()
  return line.length > PREVIEW_MAX_CHARS ? `${line.slice(0, PREVIEW_MAX_CHARS)}…` : line
}

function titleForPrefix(prefix: string): string {
  const word = prefix.toLowerCase()
  if (word.includes('встреч')) return 'Протокол встречи'
  return word === 'заметка' ? 'Заметка' : 'Протокол'
}
