// Logs and stack traces, told line by line.

export type LogLevel = 'error' | 'warn' | 'info' | 'debug'

// Start and end within the line, the end exclusive.
export type TextRange = readonly [start: number, end: number]

export interface LogLineInfo {
  level: LogLevel | null
  levelRange: TextRange | null
  timestampRange: TextRange | null
}

const levels = {
  ERROR: 'error',
  FATAL: 'error',
  SEVERE: 'error',
  WARNING: 'warn',
  WARN: 'warn',
  INFO: 'info',
  NOTICE: 'info',
  DEBUG: 'debug',
  TRACE: 'debug',
} as const satisfies Record<string, LogLevel>
export type LogLevelWord = keyof typeof levels

const LEVEL_WORD = /\b(?:ERROR|FATAL|SEVERE|WARNING|WARN|INFO|NOTICE|DEBUG|TRACE)\b/

const TIMESTAMP = new RegExp(
  `^(\\s*\\[?)(?:${[
    String.raw`\d{4}-\d\d-\d\d[T ]\d\d:\d\d:\d\d(?:[.,]\d{1,6})?(?:Z|[+-]\d\d:?\d\d)?`,
    String.raw`\d\d:\d\d:\d\d(?:[.,]\d{1,3})?`,
    String.raw`[A-Z][a-z]{2}\s+\d{1,2}\s+\d\d:\d\d:\d\d`,
  ].join('|')})`,
)

export function isLogLevelWord(word: string): word is LogLevelWord {
  return Object.hasOwn(levels, word)
}

function levelFromKeyword(word: LogLevelWord): LogLevel {
  return levels[word]
}

export function analyzeLogLine(line: string): LogLineInfo {
  const stamp = TIMESTAMP.exec(line)
  const word = LEVEL_WORD.exec(line)
  return {
    // The pattern knows no other words.
    level: word && levelFromKeyword(word[0] as LogLevelWord),
    levelRange: word && [word.index, word.index + word[0].length],
    timestampRange: stamp && [stamp[1]?.length ?? 0, stamp[0].length],
  }
}

export function looksLikeLog(text: string): boolean {
  const lines = text.split('\n', 50).filter(line => line.trim() !== '')
  if (lines.length < 3) return false
  const marked = lines.filter(line => LEVEL_WORD.test(line) || TIMESTAMP.test(line))
  return marked.length >= Math.max(3, Math.floor(lines.length * 0.4))
}

// Longer lines never count as frames: the patterns below would take too long on them.
const FRAME_LINE_MAX_CHARS = 512

const FRAME_START = /^[ \t]+at[ \t]+\S/
// Of a file or a class. Begins where no name runs already, so that a long one is read once.
const NAME = String.raw`(?<![\w.$-])[\d.$-]*[a-z_][\w.$-]*`
const FRAME_PLACES = [
  new RegExp(String.raw`\([^()]*${NAME}:\d+\)`, 'i'),
  /\((?:Unknown Source|Native Method)?\)/,
  /\([^()]*\)[ \t]+in[ \t]+.*:line[ \t]+\d/,
  new RegExp(String.raw`${NAME}:\d+:\d`, 'i'),
]

function countStackFrames(text: string): number {
  let count = 0
  for (const line of text.split('\n')) if (isStackFrame(line)) count++
  return count
}

function isStackFrame(line: string): boolean {
  const start = line.length <= FRAME_LINE_MAX_CHARS && FRAME_START.exec(line)
  if (!start) return false
  const rest = line.slice(start[0].length)
  return FRAME_PLACES.some(place => place.test(rest))
}

export function looksLikeStacktrace(text: string): boolean {
  if (text.includes('Traceback (most recent call last)')) return true
  if (/^[ \t]*File ".+", line \d/m.test(text)) return true
  const frames = countStackFrames(text)
  return frames >= 2 || (frames === 1 && /\w(?:Error|Exception):/.test(text))
}
