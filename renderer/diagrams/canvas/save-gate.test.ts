/*
 * Puts small scenes through report, settle and take, and looks at whether a body comes out. What
 * matters is when the canvas first reports. Before settle, the last scene reported becomes the
 * base for comparison; after it, the stored scene guards the first take, which gives null, a body
 * or an error.
 */
import { describe, expect, it } from 'vitest'
import { parseDiagramItemBody } from '../../../shared/pages/diagram-body'
import { createSaveGate, type SceneSnapshot } from './save-gate'

const line = (id: string, fields: object = {}) => ({
  id,
  type: 'line',
  version: 1,
  index: 'a1',
  ...fields,
})
const picture = { id: 'f', mimeType: 'image/png', dataURL: 'data:image/png;base64,AA' }
const scene = (fields: Partial<SceneSnapshot> = {}): SceneSnapshot => ({
  elements: [line('a'), line('b', { index: 'a2' })],
  appState: { viewBackgroundColor: '#ffffff', scrollX: 0 },
  files: { f: picture },
  ...fields,
})
const elementIds = (body: string | null) => {
  const read = parseDiagramItemBody(body)
  return (
    read.kind === 'excalidraw' && read.payload.elements.map(each => (each as { id: string }).id)
  )
}

describe('a canvas that has loaded', () => {
  // Version 9 turns the stamp from 1 * 31 + 1 = 32 into 9 * 31 + 1 = 280, yet the keys leave out
  // version and updated, so nothing is saved. The other order of layers needs its version 2,
  // because the stamp doesn't see index.
  it.each<[name: string, change: Partial<SceneSnapshot>, isEdit: boolean]>([
    ['a look around', { appState: { viewBackgroundColor: '#ffffff', scrollX: 50 } }, false],
    [
      'a new version of the same element',
      { elements: [line('a', { version: 9, updated: 5 }), line('b', { index: 'a2' })] },
      false,
    ],
    [
      'another order of layers',
      { elements: [line('a', { version: 2, index: 'a3' }), line('b', { index: 'a2' })] },
      true,
    ],
    ['another background', { appState: { viewBackgroundColor: '#fffce8', scrollX: 0 } }, true],
    ['a new picture', { files: { f: picture, g: picture } }, true],
    ['an empty canvas', { elements: [] }, true],
  ])('saves %s only when it is an edit', (_name, change, isEdit) => {
    const gate = createSaveGate(scene())
    gate.report(scene())
    gate.settle()
    gate.report(scene(change))
    expect(gate.take() !== null).toBe(isEdit)
    // Whatever the first take gave, the stamp now matches the latest report.
    expect(gate.take()).toBeNull()
  })
})

it('takes what the canvas does while it loads as the start', () => {
  const gate = createSaveGate(scene())
  expect(gate.report(scene({ elements: [line('a')] }))).toBe(false)
  expect(gate.take()).toBeNull()
  // The base is now the scene with one line, so the missing b is no edit.
  gate.settle()
  expect(gate.take()).toBeNull()
})

describe('a canvas that first reports when it should have loaded', () => {
  const lateGate = () => {
    const gate = createSaveGate(scene())
    gate.settle()
    return gate
  }

  it('may have renumbered the layers, and is saved from then on', () => {
    const gate = lateGate()
    // The guard's key leaves out index and version, so this equals the stored scene and becomes
    // the base.
    const renumbered = [line('a', { index: 'b1', version: 2 }), line('b', { index: 'b2' })]
    gate.report(scene({ elements: renumbered }))
    expect(gate.take()).toBeNull()
    gate.report(scene({ elements: [...renumbered, line('c')] }))
    expect(elementIds(gate.take())).toEqual(['a', 'b', 'c'])
    // The body with c has ended the guard, so even an empty canvas is an edit now.
    gate.report(scene({ elements: [] }))
    expect(elementIds(gate.take())).toEqual([])
  })

  // With c in place of b the count stays 2, and only the missing id tells the loss.
  it.each<[name: string, loss: Partial<SceneSnapshot>]>([
    ['an element', { elements: [line('a')] }],
    ['an element that another replaces', { elements: [line('a'), line('c')] }],
    ['a file', { files: {} }],
    [
      'the content of a file',
      { files: { f: { ...picture, dataURL: 'data:image/png;base64,BB' } } },
    ],
    ['the background', { appState: {} }],
  ])('is not saved when it has lost %s', (_name, loss) => {
    const gate = lateGate()
    gate.report(scene(loss))
    // The error comes before the stamp moves, so the next take compares again.
    expect(() => gate.take()).toThrow()
    // It stays unsaved however often it is asked.
    expect(() => gate.take()).toThrow()
  })
})
