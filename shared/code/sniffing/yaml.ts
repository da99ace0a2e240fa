import { isLogLevelWord } from './log'

// "key: value" or "key:" alone, with the key caught.
export const YAML_KEY_LINE = /^[ \t]*([a-z_$][\w$.-]*):(?:[ \t]+\S|[ \t]*$)/i

const MAX_LINES = 400

export function looksLikeYaml(text: string): boolean {
  const trimmed = text.trim()
  if (trimmed === '' || /^[{[<]/.test(trimmed)) return false
  let lines = 0
  let keys = 0
  let structural = 0
  let hasMarker = false
  for (const raw of trimmed.split('\n', MAX_LINES)) {
    const line = raw.trimEnd()
    if (line === '') continue
    lines++
    if (/^---(?:\s|$)/.test(line)) {
      hasMarker = true
      structural++
    } else if (/^\s*#/.test(line)) {
      structural++
    } else if (isKeyLine(line)) {
      keys++
      structural++
    } else if (/^[ \t]*-(?:[ \t]|$)/.test(line)) {
      structural++
    }
  }
  return (hasMarker && keys >= 1) || (keys >= 2 && structural >= lines * 0.8)
}

// "ERROR: disk full" is a line of a log.
function isKeyLine(line: string): boolean {
  const key = YAML_KEY_LINE.exec(line)?.[1]
  return key !== undefined && !isLogLevelWord(key)
}
