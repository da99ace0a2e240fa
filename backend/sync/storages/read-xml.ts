import { SaxesParser } from 'saxes'

export interface XmlElement {
  // Without its prefix.
  name: string
  text: string
  children: XmlElement[]
}

// Null: it isn't XML, or not all of it came.
export function readXml(xml: string): XmlElement | null {
  const top: XmlElement = { name: '', text: '', children: [] }
  const path = [top]
  const parser = new SaxesParser({ xmlns: true })
  parser.on('opentag', ({ local }) => {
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
  try {
    parser.write(xml).close()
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
