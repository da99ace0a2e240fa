import { YAML_KEY_LINE } from '../sniffing'

const HEADING = /^#{1,6}\s+\S/
const BULLET = /^[ \t]*[-*]\s+\S/
const BULLET_WITH_KEY = /^[ \t]*[-*]\s+[a-z_$][\w$.-]*:(?:\s|$)/i

// Markdown and YAML share bullets, "#" lines and the lines "---". What tells them apart
// is keys on one side, prose on the other.
function hasMarkdownSignals(lines: readonly string[]): boolean {
  const bullets = lines.filter(line => BULLET.test(line))
  const isPlainList = bullets.length > 0 && !bullets.some(line => BULLET_WITH_KEY.test(line))
  if (isPlainList && !lines.some(line => YAML_KEY_LINE.test(line))) return true
  if (!lines.some(line => HEADING.test(line))) return false
  return lines.some(line => hasInlineMarkup(line) || isProse(line))
}

export function looksLikeMarkdownOverYaml(text: string): boolean {
  const lines = text.split(/\r?\n/)
  const isFence = (line: string) => /^---\s*$/.test(line)
  if (isFence(lines[0] ?? '')) {
    const close = lines.findIndex((line, at) => at > 0 && isFence(line))
    if (close > 0 && hasMarkdownSignals(lines.slice(close + 1))) return true
  }
  return hasMarkdownSignals(lines)
}

function hasInlineMarkup(line: string): boolean {
  if (/\*\*[^*]+\*\*|`[^`]+`/.test(line)) return true
  // In two steps: one pattern would go through a line of many "[](" again and again.
  const link = /\[[^[\]]*\]\(/.exec(line)
  return link !== null && line.indexOf(')', link.index + link[0].length) >= 0
}

function isProse(line: string): boolean {
  const trimmed = line.trim()
  return /\s/.test(trimmed) && !/^[#*-]/.test(trimmed) && !YAML_KEY_LINE.test(trimmed)
}
