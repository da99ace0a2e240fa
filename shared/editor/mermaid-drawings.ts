import { decodeHTMLStrict } from 'entities'
import { escapeAttribute } from './html-text'

// Only the window can draw what Mermaid code says. Pages that leave show its drawings in the place
// of the code.

export interface MermaidDrawing {
  source: string
  svg: string
}

// As a page holds it. The halves of a comparison are meant to be read.
const CODE =
  /<div class="note-code-block note-code-mermaid" data-lang="mermaid"[^>]*><span class="note-code-source-store">([^<]*)<\/span><\/div>/g

export function mermaidSourcesIn(html: string): string[] {
  return [...html.matchAll(CODE)].map(([, source = '']) => decodeHTMLStrict(source))
}

export function withMermaidDrawings(html: string, drawings: readonly MermaidDrawing[]): string {
  if (drawings.length === 0) return html
  const bySource = new Map(drawings.map(drawing => [drawing.source, drawing]))
  return html.replace(CODE, (code, text: string) => {
    const drawing = bySource.get(decodeHTMLStrict(text))
    return drawing ? drawingHtml(drawing) : code
  })
}

// Whoever can't see it reads its source.
export function drawingHtml({ source, svg }: MermaidDrawing): string {
  const address = escapeAttribute(`data:image/svg+xml,${encodeURIComponent(svg)}`)
  return `<figure class="note-img-figure"><img src="${address}" alt="${escapeAttribute(source)}"></figure>`
}
