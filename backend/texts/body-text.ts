import { decodeHtmlEntities } from '../../shared/items/links'
import {
  type DiagramBody,
  parseDiagramItemBody,
  withoutPictures,
} from '../../shared/pages/diagram-body'
import { foldFigures, foldLetters } from '../../shared/text/fold-letters'
import { withoutHiddenSigns } from '../../shared/text/hidden-signs'
import { endOfTag, INLINE_TAGS, nameOfTag } from '../../shared/text/html-tags'

// What a reader sees of a body.
export function bodyText(type: string, bodyFormat: string, body: string): string {
  if (type === 'diagram') return diagramText(body)
  return bodyFormat === 'text' ? body : textOfHtml(body)
}

// As its column holds it.
export function checklistText(checklist: string): string {
  const entries = JSON.parse(checklist) as { text: string }[]
  return entries.map(({ text }) => text).join('\n')
}

// As the index holds it.
export function indexedText(text: string): string {
  return foldFigures(foldLetters(asTyped(text)))
}

// Without the signs that nobody types. And some programs write й as two.
export function asTyped(text: string): string {
  return withoutHiddenSigns(/[\u0300-\u036f]/.test(text) ? text.normalize() : text)
}

export function textOfHtml(html: string): string {
  const parts: string[] = []
  let at = 0
  while (at < html.length) {
    const open = html.indexOf('<', at)
    if (open < 0) break
    if (open > at) parts.push(html.slice(at, open))
    const end = endOfTag(html, open)
    if (end < 0) {
      at = open
      break
    }
    const name = nameOfTag(html, open)
    if ((!name || !INLINE_TAGS.has(name)) && parts.at(-1) !== '\n') parts.push('\n')
    at = end
  }
  parts.push(html.slice(at))
  return decodeHtmlEntities(parts.join('')).trim()
}

let lastScene: { body: string; scene: DiagramBody } | null = null

// Its shapes. Each save asks for its words and for what was erased, and reading a large one takes its
// time.
export function sceneOf(body: string): DiagramBody {
  if (lastScene?.body === body) return lastScene.scene
  const scene = parseDiagramItemBody(withoutPictures(body))
  lastScene = { body, scene }
  setImmediate(() => {
    lastScene = null
  })
  return scene
}

function diagramText(body: string): string {
  const scene = sceneOf(body)
  if (scene.kind === 'legacy') return scene.source
  const texts: string[] = []
  for (const element of scene.payload.elements) {
    if (typeof element !== 'object' || element === null) continue
    if ('isDeleted' in element && element.isDeleted === true) continue
    if ('text' in element && typeof element.text === 'string') texts.push(element.text)
  }
  return texts.join('\n')
}
