import { setImmediate as nextTurn } from 'node:timers/promises'
import { SaxesParser } from 'saxes'

export interface XmlElement {
  // Without its prefix.
  name: string
  text: string
  children: XmlElement[]
}

// Some milliseconds of work.
const TURN_CHARS = 32 * 1024

// More than any listing has. The parser's work grows with the square of the depth.
const MAX_DEPTH = 50
const MAX_ATTRIBUTES = 100
const MAX_ELEMENTS = 2_000_000

// Null: it isn't XML, or not all of it came, or it is made to hold up the program. Others get their
// turn meanwhile.
export async function readXml(body: Buffer): Promise<XmlElement | null> {
  const top: XmlElement = { name: '', text: '', children: [] }
  const path = [top]
  let elements = 0
  let attributes = 0
  const parser = new SaxesParser({ xmlns: true })
  parser.on('attribute', () => {
    if (++attributes > MAX_ATTRIBUTES) throw new Error('Too many attributes')
  })
  parser.on('opentag', ({ local }) => {
    if (path.length > MAX_DEPTH || ++elements > MAX_ELEMENTS) throw new Error('Too much of it')
    attributes = 0
    const element = { name: local, text: '', children: [] }
    path.at(-1)?.children.push(element)
    path.push(element)
  })
  parser.on('closetag', () => path.pop())
  const addText = (text: string) => {
    const element = path.at(-1)
    if (element) element.text += text
  }
  parser.on('text', addText)
  parser.on('cdata', addText)
  const xml = body.toString()
  try {
    for (let start = 0; start < xml.length; start += TURN_CHARS) {
      if (start > 0) await nextTurn()
      parser.write(xml.slice(start, start + TURN_CHARS))
    }
    parser.close()
  } catch {
    return null
  }
  return top.children[0] ?? null
}

// However deep they lie.
export function elementsOf({ children }: XmlElement, name: string): XmlElement[] {
  return children.flatMap(child => [
    ...(child.name === name ? [child] : []),
    ...elementsOf(child, name),
  ])
}

export function textIn(element: XmlElement, name: string): string | undefined {
  return elementsOf(element, name)[0]?.text.trim()
}
