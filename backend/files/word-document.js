import { buffer } from 'node:stream/consumers'
import { fromBufferPromise } from 'yauzl'
import { ZipFile } from 'yazl'
import { withNumbers } from './word-numbers.js'

// A Word document in which the library finds all that it says, and the style map for its lists.
export async function readableDocument(file) {
  const parts = new Map()
  const zip = await fromBufferPromise(file)
  for await (const entry of zip.eachEntry()) {
    const name = entry.fileName
    if (!name.endsWith('/')) parts.set(name, await buffer(await zip.openReadStreamPromise(entry)))
  }
  const nameOf = kind =>
    [...parts.keys()].find(name => new RegExp(`^word/${kind}\\d*\\.xml$`).test(name))
  const [document, numbering, styles] = ['document', 'numbering', 'styles'].map(nameOf)
  if (!document) return { source: { buffer: file }, styleMap: [] }
  const textOf = name => parts.get(name)?.toString() ?? ''
  const { xml, styleMap } = withNumbers(textOf(document), textOf(numbering), textOf(styles))
  // It would make lists of its own.
  parts.delete(numbering)
  parts.set(document, Buffer.from(xml))
  const packed = new ZipFile()
  for (const [name, content] of parts) {
    const isText = /^word\/[^/]*\.xml$/.test(name)
    const known = isText ? Buffer.from(withoutUnknown(content.toString())) : content
    packed.addBuffer(known, name, { compress: false })
  }
  packed.end()
  return { source: { buffer: await buffer(packed.outputStream) }, styleMap }
}

// The library passes over what it doesn't know with all the text in it: fields, text of a direction,
// line breaks of a kind, formulas.
function withoutUnknown(xml) {
  return xml
    .replace(/<\/?(?:w:(?:fldSimple|dir|bdo)|m:oMathPara)(?: [^>]*)?>/g, '')
    .replace(/<w:cr ?\/>/g, '<w:br/>')
    .replace(/<m:oMath(?: [^>]*)?>([\s\S]*?)<\/m:oMath>/g, (_, formula) => {
      const text = inOneLine(formula)
      return text && `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`
    })
}

// Brackets that the formula doesn't have itself: a fraction's parts need none when they are short.
const [OPEN, CLOSE] = ['\ue000', '\ue001']
const SIGNS = [
  [/>\s+</g, '><'],
  [/<m:num>/g, OPEN],
  [/<\/m:num>/g, `${CLOSE}/${OPEN}`],
  [/<m:sup>/g, `^${OPEN}`],
  [/<m:sub>/g, `_${OPEN}`],
  [/<m:rad>/g, `√${OPEN}`],
  [/<\/m:(?:den|su[bp]|rad)>/g, CLOSE],
  [/<m:d>/g, '('],
  [/<\/m:d>/g, ')'],
  [/<[^>]*>/g, ''],
  [/\ue000([\p{L}\p{N}]*)\ue001/gu, '$1'],
  [/\ue000/g, '('],
  [/\ue001/g, ')'],
]

// "(a+b)/2", as one would type it.
function inOneLine(formula) {
  return SIGNS.reduce((text, [found, sign]) => text.replace(found, sign), formula)
}
