/*
 * Draws the Mermaid sources found in an item's body, one after another, and returns each distinct
 * source with its SVG. Text pages are searched by their language, other items as stored HTML.
 */
import { detectCodeLanguage } from '../../shared/code/detection'
import { markdownToZelkoraHtml } from '../../shared/editor/markdown/read-markdown'
import { type MermaidDrawing, mermaidSourcesIn } from '../../shared/editor/mermaid-drawings'
import { type Item, type ItemSummary, isTextPage } from '../../shared/records'
import { drawMermaidFile } from '../document'
import { bodyOf } from './stored-items'

// Code that can't be drawn stays what it is.
export async function drawMermaidOf(item: Item | ItemSummary): Promise<MermaidDrawing[]> {
  const drawings: MermaidDrawing[] = []
  for (const source of new Set(sourcesOf(item))) {
    const svg = await drawMermaidFile(source)
    if (svg) drawings.push({ source, svg })
  }
  return drawings
}

function sourcesOf(item: Item | ItemSummary): string[] {
  const body = bodyOf(item)
  if (!isTextPage(item)) return mermaidSourcesIn(body)
  const language = item.language ?? detectCodeLanguage(item.title, body)
  if (language === 'mermaid') return [body]
  // The pattern is tried before the whole page is converted: a Markdown page needs a line that
  // opens a fence of three backticks or tildes with mermaid or mmd.
  const isWorthReading =
    language === 'markdown' && /^\s*(?:```|~~~)\s*(?:mermaid|mmd)\b/im.test(body)
  return isWorthReading ? mermaidSourcesIn(markdownToZelkoraHtml(body).html) : []
}
