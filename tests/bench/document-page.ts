/*
 * Times our conversions of HTML and Markdown and, for each, the library beneath doing the bare
 * minimum on the same input. Both sides of the HTML pair share one schema and one inert document,
 * so what differs is the work of our own code.
 */
import { marked } from 'marked'
import { DOMSerializer, DOMParser as SchemaReader } from 'prosemirror-model'
import { docToHtml, markdownToZelkoraHtml, NoteReader, zelkoraSchema } from '../../shared/editor'

// Our conversions beside the libraries that they rest on. Runs in the browser.

const inert = document.implementation.createHTMLDocument('')
/**
 * A document made this way is not shown in a window, so pictures in the parsed HTML are not
 * loaded.
 */
const reader = new NoteReader(inert)
const bareReader = SchemaReader.fromSchema(zelkoraSchema)
const bareWriter = DOMSerializer.fromSchema(zelkoraSchema)

// Each answers how long it took.
export const conversions = {
  readAndWritePage: (html: string) => timed(() => docToHtml(reader.htmlToDoc(html))),
  bareReadAndWritePage: (html: string) =>
    timed(() => {
      const container = inert.createElement('div')
      container.innerHTML = html
      const doc = bareReader.parse(container)
      const written = inert.createElement('div')
      written.append(bareWriter.serializeFragment(doc.content, { document: inert }))
      return written.innerHTML
    }),
  readMarkdown: (text: string) => timed(() => markdownToZelkoraHtml(text)),
  bareReadMarkdown: (text: string) => timed(() => marked.lexer(text, { gfm: true })),
}

function timed(work: () => unknown): number {
  const start = performance.now()
  // The work has to be synchronous: a promise would be timed only until it is returned.
  work()
  return performance.now() - start
}

Object.assign(window, { conversions })
