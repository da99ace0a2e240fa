/*
 * Turns a caret position into a path such as `$.a.b[1]` or `/c/item[2]` by climbing the editor's
 * syntax tree. The tracker waits until caret and text rest, then hands the result of nodePathAt to
 * its sink. That function picks the segment builder for the language, which collects segments from
 * the innermost node up to the root and turns them round. Null means there is no path to show.
 */
import { ensureSyntaxTree, type syntaxTree } from '@codemirror/language'
import type { EditorState, Extension } from '@codemirror/state'
import { ViewPlugin } from '@codemirror/view'
import type { NodePath } from './code-path-store'

// Where the caret stands in JSON or XML.

type SyntaxNode = ReturnType<typeof syntaxTree>['topNode']

export const NODE_PATH_MAX_CHARS = 2 * 1024 * 1024
const REST_MS = 150
// What isn't read yet by then has no path. The user waits for letters, not for this.
const PARSE_MS = 25

export function nodePathTracker(
  getLanguage: () => string,
  sink: (path: NodePath | null) => void,
): Extension {
  return ViewPlugin.define(view => {
    const tell = () => sink(nodePathAt(view.state, view.state.selection.main.head, getLanguage()))
    // The first path is told without waiting for a change, as the page may open with its caret
    // inside a value.
    let timer = setTimeout(tell, REST_MS)
    return {
      update({ selectionSet, docChanged, transactions }) {
        // A reconfiguration may bring another language while text and caret stay as they are, so
        // it counts as a change too.
        if (!selectionSet && !docChanged && !transactions.some(each => each.reconfigured)) return
        clearTimeout(timer)
        timer = setTimeout(tell, REST_MS)
      },
      destroy() {
        clearTimeout(timer)
        // The timer is stopped first. Otherwise a late call could tell a path again after this
        // null has cleared it.
        sink(null)
      },
    }
  })
}

export function nodePathAt(
  state: EditorState,
  position: number,
  language: string,
): NodePath | null {
  // Languages other than these two find no builder here and get null.
  const segmentsOf = { json: jsonSegments, xml: xmlSegments }[language]
  if (!segmentsOf || state.doc.length > NODE_PATH_MAX_CHARS) return null
  // What follows tells whether an element is the first of several. Values have numbers anyway, and
  // the more the editor has read, the longer it takes to read on after each letter.
  const tree =
    (language === 'xml' && ensureSyntaxTree(state, state.doc.length, PARSE_MS)) ||
    ensureSyntaxTree(state, position, PARSE_MS)
  if (!tree) return null
  // A caret between two nodes belongs to either. In `{"a": {"b": [1, |2]}}` the left side gives
  // the array, `.a.b`, and the right side the number, `.a.b[1]`. The deeper one wins, and the left
  // one on a tie.
  const before = segmentsOf(state, tree.resolveInner(position, -1))
  const after = segmentsOf(state, tree.resolveInner(position, 1))
  const segments = after.length > before.length ? after : before
  // At the top it would say what everybody sees.
  if (segments.length < 2) return null
  const path = segments.join('')
  // JSON segments `.a`, `.b`, `[1]` are shown as `a.b[1]` and copied as `$.a.b[1]`.
  return language === 'json'
    ? { display: path.replace(/^\./, ''), copy: `$${path}` }
    : { display: path, copy: path }
}

const JSON_VALUE = /^(?:Object|Array|String|Number|True|False|Null)$/

function jsonSegments(state: EditorState, start: SyntaxNode): string[] {
  const segments: string[] = []
  // The root has no parent and ends the climb. A caret in a key counts like one in its value,
  // since both are children of the Property.
  for (let node = start; node.parent; node = node.parent) {
    const { parent } = node
    if (parent.name === 'Property') {
      const name = parent.getChild('PropertyName')
      if (name) segments.push(keySegment(state.sliceDoc(name.from, name.to)))
    } else if (parent.name === 'Array' && JSON_VALUE.test(node.name)) {
      // Siblings that aren't values, such as brackets, don't count. In `[1, 2]` the 2 has one
      // value before it and gets `[1]`.
      segments.push(`[${countBefore(node, ({ name }) => JSON_VALUE.test(name))}]`)
    }
  }
  return segments.reverse()
}

function keySegment(source: string): string {
  const key = decodeKey(source)
  // Letters of every script may follow a dot, so `б` becomes `.б`. `my key`, a key that starts
  // with a digit and an empty one need brackets.
  if (/^[\p{L}_$][\p{L}\p{Nd}_$]*$/u.test(key)) return `.${key}`
  // Backslashes and single quotes are escaped, or they would end the quoted key early: `it's`
  // becomes `['it\'s']`.
  return `['${key.replace(/[\\']/g, '\\$&')}']`
}

function decodeKey(source: string): string {
  try {
    return String(JSON.parse(source))
  } catch {
    // A key that doesn't parse, say with its closing quote not typed yet, is taken as written,
    // less its outer quotes.
    return source.replace(/^"|"$/g, '')
  }
}

function xmlSegments(state: EditorState, start: SyntaxNode): string[] {
  // Gives an empty name for whatever isn't an element with a readable tag. The climb passes over
  // such nodes, and they are nobody's namesake.
  const nameOf = (element: SyntaxNode) => {
    const tag = element.getChild('OpenTag') ?? element.getChild('SelfClosingTag')
    const name = element.name === 'Element' ? tag?.getChild('TagName') : null
    return name ? state.sliceDoc(name.from, name.to) : ''
  }
  const segments: string[] = []
  for (let node: SyntaxNode | null = start; node; node = node.parent) {
    const name = nameOf(node)
    if (!name) continue
    const isNamesake = (other: SyntaxNode) => nameOf(other) === name
    // Places count from 1, among siblings of the same name. The second `item` becomes `/item[2]`,
    // the first of two `/item[1]`, and one without namesakes plain `/item`.
    const place = countBefore(node, isNamesake) + 1
    segments.push(place > 1 || hasAfter(node, isNamesake) ? `/${name}[${place}]` : `/${name}`)
  }
  return segments.reverse()
}

function countBefore(node: SyntaxNode, counts: (sibling: SyntaxNode) => boolean): number {
  let count = 0
  for (let each = node.prevSibling; each; each = each.prevSibling) if (counts(each)) count += 1
  return count
}

function hasAfter(node: SyntaxNode, counts: (sibling: SyntaxNode) => boolean): boolean {
  for (let each = node.nextSibling; each; each = each.nextSibling) if (counts(each)) return true
  return false
}
