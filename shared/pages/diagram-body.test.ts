/*
 * Pins down the text form of a diagram: a fenced block whose JSON holds a scene of four members.
 * The cases write bodies, read them back and feed the reader damaged or foreign ones, which must
 * come back unchanged as `legacy` and not be lost. Small helpers build the text by hand, so the
 * reader isn't tested against the writer alone.
 */
import { describe, expect, it } from 'vitest'
import {
  createEmptyDiagramBody,
  emptyScene,
  excalidrawBodyFromSceneJson,
  parseDiagramItemBody,
  serializeExcalidrawDiagramBody,
  withoutPictures,
} from './diagram-body'

const fenced = (json: string) => `\`\`\`diagram:excalidraw\n${json}\n\`\`\``
const scene = (members: object) => JSON.stringify({ ...emptyScene(), ...members })
// The scene is level 1 and its list of elements level 2.
const nested = (levels: number) =>
  scene({ elements: '?' }).replace('"?"', '['.repeat(levels - 1) + ']'.repeat(levels - 1))

it('starts a diagram with an empty scene of eight lines', () => {
  expect(createEmptyDiagramBody().split('\n')).toEqual([
    '```diagram:excalidraw',
    '{',
    '  "type": "excalidraw",',
    '  "elements": [],',
    '  "appState": {},',
    '  "files": {}',
    '}',
    '```',
  ])
})

it('reads back what it wrote; no text in a scene can end the block', () => {
  const payload = {
    ...emptyScene(),
    elements: [{ text: '```\n`a` ж \\u0060' }],
    appState: { viewBackgroundColor: '#fff', gridSize: null },
    files: { f: { dataURL: 'data:image/png;base64,AA==' }, g: { dataURL: 'data:image/gif,`' } },
  }
  const body = serializeExcalidrawDiagramBody(payload)
  expect(body).toBe(fenced(JSON.stringify(payload, null, 2).replaceAll('`', '\\u0060')))
  expect(parseDiagramItemBody(body)).toEqual({ kind: 'excalidraw', payload })
})

it('leaves out pictures alone', () => {
  // The element's text imitates a picture member, but JSON escapes its quotes, so it must survive.
  // In both files the data goes while `data:image/png;base64,` and the `id` stay.
  const scene = (letters: string) =>
    serializeExcalidrawDiagramBody({
      ...emptyScene(),
      elements: [{ text: '"dataURL": "data:image/png;base64,AA"' }],
      files: Object.fromEntries(
        ['f', 'g'].map(id => [id, { dataURL: `data:image/png;base64,${letters}`, id }]),
      ),
    })
  expect(withoutPictures(scene('AA=='))).toBe(scene(''))
})

describe('a stored body', () => {
  it.each([
    ['that is missing', null],
    ['of white space', ' \r\n'],
    ['with other line ends', createEmptyDiagramBody().replaceAll('\n', '\r\n')],
    ['with white space around it', `\n\n${createEmptyDiagramBody()}\n `],
    ['with a blank behind its header', createEmptyDiagramBody().replace('draw\n', 'draw \t\n')],
  ])('%s is an empty scene', (_name, body) => {
    expect(parseDiagramItemBody(body)).toEqual({ kind: 'excalidraw', payload: emptyScene() })
  })

  // `files: undefined` is dropped by `JSON.stringify`, which makes the missing member. `1e400` is
  // put in as text, because an `Infinity` would be written as `null`; parsing reads it as
  // infinite.
  it.each([
    ['another header', fenced(scene({})).replace('draw\n', 'draw 2\n')],
    ['an indented end', fenced(scene({})).replace(/```$/, ' ```')],
    ['no scene', fenced('{"type":')],
    ['a fifth member', fenced(scene({ version: 2 }))],
    ['a missing member', fenced(scene({ files: undefined }))],
    ['a list for an object', fenced(scene({ files: [] }))],
    ['an infinite number', fenced(scene({ elements: [1] }).replace('[1]', '[1e400]'))],
    ['too many levels', fenced(nested(257))],
    ['an older diagram', 'graph TD\n  A --> B\n'],
  ])('with %s is kept as it is', (_name, source) => {
    expect(parseDiagramItemBody(source)).toEqual({ kind: 'legacy', source })
  })

  it('may have 256 levels', () => {
    // 255 nested lists inside the scene object; one more, as in the table above, makes the body
    // `legacy`.
    expect(parseDiagramItemBody(fenced(nested(256))).kind).toBe('excalidraw')
  })

  it('written by another hand is marked', () => {
    const elements = [{ text: '```' }]
    // Compact JSON with bare backticks is not what the serializer writes, so the scene is accepted
    // with `tolerant` set.
    expect(parseDiagramItemBody(fenced(scene({ elements })))).toEqual({
      kind: 'excalidraw',
      payload: { ...emptyScene(), elements },
      tolerant: true,
    })
  })
})

it('takes from a scene file what a diagram keeps', () => {
  const image = { dataURL: 'DATA:IMAGE/png;base64,AA==' }
  // Written as text because `__proto__` in an object literal would set the prototype, while
  // `JSON.parse` makes it an ordinary key. Of the files just `a` stays, with its upper-case scheme
  // untouched; `version` and `zoom` go too.
  const file = `{"type":"excalidraw","version":2,"elements":[{"id":"a"}],
    "appState":{"zoom":1,"viewBackgroundColor":"#fff"},
    "files":{"a":${JSON.stringify(image)},"b":{"dataURL":"data:text/html,x"},"c":{},"__proto__":${JSON.stringify(image)}}}`
  const body = excalidrawBodyFromSceneJson(file)
  expect(parseDiagramItemBody(body)).toEqual({
    kind: 'excalidraw',
    payload: {
      type: 'excalidraw',
      elements: [{ id: 'a' }],
      appState: { viewBackgroundColor: '#fff' },
      files: { a: image },
    },
  })
})

it.each(['', 'null', '{"type":"excalidraw"}', '{"type":"other","elements":[]}', nested(257)])(
  'makes no diagram of %.40j',
  text => expect(excalidrawBodyFromSceneJson(text)).toBeNull(),
)
