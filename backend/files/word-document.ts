import { buffer } from 'node:stream/consumers'
import { decodeXML } from 'entities'
import { fromBufferPromise } from 'yauzl'
import { ZipFile } from 'yazl'
import { withColors } from './word-colors'
import { formulaText } from './word-formulas'
import { withStyledLetters } from './word-letters'
import { settingOf, withNumbers } from './word-numbers'

export interface ReadableDocument {
  source: { buffer: Buffer }
  styleMap: string[]
  missing: { charts: number; comments: number; changes: number; headers: number }
  // What stands below the pages and beside them.
  notes: string
}

// A Word document in which the library finds all that it says, the style map for that, and how much
// of it no page can show.
export async function readableDocument(file: Buffer): Promise<ReadableDocument> {
  const parts = new Map<string, Buffer>()
  const zip = await fromBufferPromise(file)
  for await (const entry of zip.eachEntry()) {
    const name = entry.fileName
    if (!name.endsWith('/')) parts.set(name, await buffer(await zip.openReadStreamPromise(entry)))
  }
  const namesOf = (kind: string) =>
    [...parts.keys()].filter(name => new RegExp(`^word/${kind}\\d*\\.xml$`).test(name))
  const nameOf = (kind: string) => namesOf(kind)[0] ?? ''
  const document = nameOf('document')
  const numbering = nameOf('numbering')
  if (!document)
    return {
      source: { buffer: file },
      styleMap: [],
      missing: { charts: 0, comments: 0, changes: 0, headers: 0 },
      notes: '',
    }
  const textOf = (name: string) => parts.get(name)?.toString() ?? ''
  const whole = textOf(document)
  // Each chapter has its own, and most say the same.
  const headers = new Set(namesOf('(?:header|footer)').map(name => shownText(textOf(name))))
  const styles = textOf(nameOf('styles'))
  const text = withStyledLetters(withoutLook(whole), styles)
  const numbered = withNumbers(text, textOf(numbering), styles)
  const { xml, styleMap } = withColors(numbered.xml)
  // The reader would make lists of its own from it.
  parts.delete(numbering)
  parts.set(document, Buffer.from(xml))
  const packed = new ZipFile()
  for (const [name, content] of parts) {
    const isText = /^word\/[^/]*\.xml$/.test(name)
    const known = isText ? Buffer.from(withoutUnknown(content.toString())) : content
    packed.addBuffer(known, name, { compress: false })
  }
  packed.end()
  return {
    source: { buffer: await buffer(packed.outputStream) },
    styleMap: [...numbered.styleMap, ...styleMap],
    missing: {
      charts: whole.match(/<(?:c:chart|dgm:relIds) /g)?.length ?? 0,
      comments: whole.match(/<w:commentReference /g)?.length ?? 0,
      // The page has the text as if all had agreed to them.
      changes: whole.match(/<w:(?:ins|del|moveFrom) [^>]*[^/]>/g)?.length ?? 0,
      headers: [...headers].filter(text => text.replace(PAGE_NUMBER, '')).length,
    },
    notes: [
      ...['footnotes', 'endnotes', 'comments'].map(kind => shownText(textOf(nameOf(kind)))),
      ...headers,
    ].join(''),
  }
}

// "Стр. 1 из 3", which a page has no use for.
const PAGE_NUMBER = /страница|стр|лист(?:ов)?|из|page|of|\P{L}/giu

function shownText(xml: string): string {
  // Programs that know no text boxes find their text a second time.
  const parts = xml
    .replace(/<mc:Fallback>[\s\S]*?<\/mc:Fallback>/g, '')
    .matchAll(/<w:t(?: [^>]*)?>([^<]*)|<w:(?:tab|br|ptab [^>]*) ?\/>|<\/w:p>/g)
  const texts = [...parts].map(([part, text = part === '</w:p>' ? '\n' : '\t']) => text)
  return decodeXML(texts.join(''))
}

// What the page doesn't take over is most of a document that people worked on for long. The library
// would keep all of it in memory, and take its time.
function withoutLook(xml: string): string {
  const places = new Set([...xml.matchAll(LINK_WITHIN)].map(([, anchor, field]) => anchor ?? field))
  return xml
    .replace(FORMER_LOOK, '')
    .replace(LOOK, '')
    .replace(PLACE, (mark, name) => (places.has(name) ? mark : ''))
    .replace(/<w:(?:color|shd) [^>]*>/g, look => (COLOR.test(look) ? look : ''))
    .replace(/ w:rsid\w*="[^"]*"/g, '')
    .replace(MOVED_END, '<w:del/>')
    .replace(/<w:rPr><\/w:rPr>/g, '')
    .replace(RUNS, joinAlike)
}

// Beside the look that a line has, a document that keeps its changes names the one that it had.
const FORMER_LOOK = /<w:([pr]PrChange) [^>]*>[\s\S]*?<\/w:\1>/g
const LOOK =
  /<w:(?:rFonts|spacing|w|kern|position|szC?s?|lang|[bi]Cs|noProof|ind|jc|keepNext|keepLines|widowControl|proofErr|bookmarkEnd|lastRenderedPageBreak)(?: [^>]*)?\/>/g
// Most places have a name that nobody uses.
const PLACE = /<w:bookmarkStart [^>]*w:name="([^"]*)"[^>]*>/g
const LINK_WITHIN = /w:anchor="([^"]*)"|\\l\s+(?:"|&quot;)([^"&]*)/g
// The library joins a paragraph with the next where its end is deleted, not where it is moved away.
const MOVED_END = /<w:moveFrom(?: [^>]*)?\/>/g
// Black letters on white are what the page has anyway.
const COLOR = /(?:<w:color [^>]*w:val|w:fill)="(?!000000|ffffff)[\da-f]{6}"/i
const RUN =
  '<w:r>(<w:rPr>(?:<w:\\w+(?: [^>]*)?\\/>)*<\\/w:rPr>)?<w:t(?: [^>]*)?>([^<]*)<\\/w:t><\\/w:r>'
const RUNS = new RegExp(`(?:${RUN}){2,}`, 'g')

// Each correction parts a line once more.
function joinAlike(runs: string): string {
  const joined: { look: string; text: string }[] = []
  for (const [, look = '', text = ''] of runs.matchAll(new RegExp(RUN, 'g'))) {
    const last = joined.at(-1)
    if (last?.look === look) last.text += text
    else joined.push({ look, text })
  }
  return joined
    .map(({ look, text }) => `<w:r>${look}<w:t xml:space="preserve">${text}</w:t></w:r>`)
    .join('')
}

// The library passes over what it doesn't know with all the text in it: fields, text of a direction,
// ovals, lettering, line breaks and tabs of a kind, choices in a form, reading aids, formulas.
function withoutUnknown(xml: string): string {
  return xml
    .replace(FIELD, plainLink)
    .replace(CHOICE, (_, list: string, rest: string) => `${rest}<w:t>${chosenIn(list)}</w:t>`)
    .replace(READING_AID, (_, aid: string, words: string) => `${words}${inBrackets(aid)}`)
    .replace(/<\/?(?:w:(?:fldSimple|dir|bdo)|v:oval|m:oMathPara)(?: [^>]*)?>/g, '')
    .replace(/<v:textpath [^>]*?\bstring="([^"]+)"[^>]*>/g, '<w:p><w:r><w:t>$1</w:t></w:r></w:p>')
    .replace(/<w:cr ?\/>/g, '<w:br/>')
    .replace(/<w:ptab [^>]*>/g, '<w:tab/>')
    .replace(/<m:oMath(?: [^>]*)?>([\s\S]*?)<\/m:oMath>/g, (_, formula: string) => {
      const text = formulaText(formula)
      return text && `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`
    })
}

// What a field does, up to what it shows. Programs part that anywhere.
const FIELD = /<w:fldChar [^>]*"begin"(?:(?!<w:fldChar )[\s\S])*/g
const CODE = /(<w:instrText(?: [^>]*)?>)([^<]*)/g

// The library takes all that follows an address, like its tooltip, for a part of it.
function plainLink(field: string): string {
  const code = [...field.matchAll(CODE)].map(([, , text]) => text).join('')
  const [, address = '', place = ''] =
    /^\s*HYPERLINK(?:\s+"([^"]*)")?(?:.*\\l\s+"([^"]*)")?/.exec(code.replaceAll('&quot;', '"')) ??
    []
  if (!address && !place) return field
  let link = `HYPERLINK "${address}${place && `#${place}`}"`
  return field.replace(CODE, (_, tag: string) => {
    const text = link
    link = ''
    return tag + text
  })
}

const CHOICE = /<w:ddList>([\s\S]*?)<\/w:ddList>([\s\S]*?<\/w:fldChar>)/g

function chosenIn(list: string): string {
  const entries = [...list.matchAll(/<w:listEntry w:val="([^"]*)"/g)]
  const at = settingOf(list, 'result') ?? settingOf(list, 'default') ?? 0
  return entries[Number(at)]?.[1] ?? ''
}

const READING_AID =
  /<w:ruby>[\s\S]*?<w:rt>([\s\S]*?)<\/w:rt>\s*<w:rubyBase>([\s\S]*?)<\/w:rubyBase>\s*<\/w:ruby>/g

function inBrackets(runs: string): string {
  const sign = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`
  return sign('(') + runs + sign(')')
}
