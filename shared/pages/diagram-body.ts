import { fileExtensionOf } from '../code/languages'

// A diagram is stored as a text: a fenced block that holds the scene as JSON. Whatever
// else stands in a diagram's body is an older source, kept and shown as it is.

const EXCALIDRAW_TYPE = 'excalidraw'
export const EXCALIDRAW_FILE_EXTENSION = 'excalidraw'
const FENCE_CLOSE = '```'
const FENCE_HEADER = `${FENCE_CLOSE}diagram:${EXCALIDRAW_TYPE}`
const FENCE_HEADER_RE = /^```diagram:excalidraw[ \t]*\r?$/
const SCENE_KEYS = ['type', 'elements', 'appState', 'files']
const PERSISTED_EXCALIDRAW_APP_STATE_KEYS = ['viewBackgroundColor', 'gridSize'] as const
const MAX_PAYLOAD_JSON_DEPTH = 256
const SYNC_BODY_MAX_BYTES = 10 * 1024 * 1024
export const DIAGRAM_DROP_MAX_BYTES = SYNC_BODY_MAX_BYTES

type Fields = Record<string, unknown>

export interface ExcalidrawScenePayload {
  type: typeof EXCALIDRAW_TYPE
  elements: unknown[]
  appState: Fields
  files: Fields
}

export type DiagramBody =
  // Tolerant: readable, but not in the form that this program writes.
  | { kind: 'excalidraw'; payload: ExcalidrawScenePayload; tolerant?: true }
  | { kind: 'legacy'; source: string }

export function emptyScene(): ExcalidrawScenePayload {
  return { type: EXCALIDRAW_TYPE, elements: [], appState: {}, files: {} }
}

// Backticks stand only inside strings, where their escape reads the same: no text can
// close the fence.
export function serializeExcalidrawDiagramBody({
  files,
  ...scene
}: ExcalidrawScenePayload): string {
  const withoutFiles = jsonText({ ...scene, files: {} })
  // Not joined: that would copy all pictures once more.
  let json = withoutFiles.slice(0, -'}\n}'.length)
  let separator = ''
  for (const [id, file] of Object.entries(files)) {
    if (!isPlainObject(file)) continue
    json += `${separator}\n    ${jsonText(id)}: ${pictureText(file)}`
    separator = ','
  }
  return `${FENCE_HEADER}\n${json}${separator && '\n  '}}\n}\n${FENCE_CLOSE}`
}

function jsonText(value: unknown): string {
  return JSON.stringify(value, null, 2).replaceAll('`', '\\u0060')
}

// A drawing is written out after every stroke, and its pictures have stayed as they were.
const pictureTexts = new WeakMap<object, string>()

function pictureText(file: Fields): string {
  const text = pictureTexts.get(file) ?? jsonText(file).replaceAll('\n', '\n    ')
  pictureTexts.set(file, text)
  return text
}

const PICTURE_RE = /"dataURL":\s*"data:image\/[^",]*;base64,/g

// The same drawing with empty pictures: they can be megabytes of letters in which nothing is to be
// found.
export function withoutPictures(body: string): string {
  if (!body.startsWith(FENCE_HEADER)) return body
  const parts: string[] = []
  let at = 0
  const opening = new RegExp(PICTURE_RE)
  while (opening.test(body)) {
    parts.push(body.slice(at, opening.lastIndex))
    at = body.indexOf('"', opening.lastIndex)
    if (at < 0) return body
    opening.lastIndex = at
  }
  return at === 0 ? body : parts.join('') + body.slice(at)
}

export function createEmptyDiagramBody(): string {
  return serializeExcalidrawDiagramBody(emptyScene())
}

export function parseDiagramItemBody(body: string | null | undefined): DiagramBody {
  if (!body || body.trim() === '') return { kind: 'excalidraw', payload: emptyScene() }
  const text = payloadText(body)
  const payload = text === null ? null : parseScenePayload(text)
  if (text === null || payload === null) return { kind: 'legacy', source: body }
  return text.includes(FENCE_CLOSE)
    ? { kind: 'excalidraw', payload, tolerant: true }
    : { kind: 'excalidraw', payload }
}

// A scene file of the canvas as a body; null for any other text.
export function excalidrawBodyFromSceneJson(text: string): string | null {
  const scene = parseJson(text)
  if (!isPlainObject(scene)) return null
  if (scene.type !== EXCALIDRAW_TYPE || !Array.isArray(scene.elements)) return null
  if (!jsonWithinSerializableLimits(scene)) return null
  return serializeExcalidrawDiagramBody(cleanScene(scene.elements, scene))
}

export function isExcalidrawFileName(name: string): boolean {
  return fileExtensionOf(name) === EXCALIDRAW_FILE_EXTENSION
}

export function stripExcalidrawAppStateForStorage(appState: object): Fields {
  const fields = appState as Fields
  const kept: Fields = {}
  for (const key of PERSISTED_EXCALIDRAW_APP_STATE_KEYS) {
    if (fields[key] !== undefined) kept[key] = fields[key]
  }
  return kept
}

export function prepareExcalidrawAppStateForLoad(appState: object, overrides: object): Fields {
  return { ...stripExcalidrawAppStateForStorage(appState), ...overrides }
}

// Only pictures that lie in the scene itself.
function sanitizeExcalidrawFiles(files: unknown): Fields {
  if (!isPlainObject(files)) return {}
  return Object.fromEntries(
    Object.entries(files).filter(
      ([id, file]) =>
        id !== '__proto__' &&
        isPlainObject(file) &&
        typeof file.dataURL === 'string' &&
        /^data:image\//i.test(file.dataURL),
    ),
  )
}

export function isPlainObject(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

// Without recursion: a hostile scene must not exhaust the call stack.
function jsonWithinSerializableLimits(value: unknown): boolean {
  const waiting: { value: unknown; depth: number }[] = [{ value, depth: 1 }]
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    if (next.depth > MAX_PAYLOAD_JSON_DEPTH) return false
    if (typeof next.value === 'number' && !Number.isFinite(next.value)) return false
    if (typeof next.value !== 'object' || next.value === null) continue
    const depth = next.depth + 1
    for (const member of Object.values(next.value)) waiting.push({ value: member, depth })
  }
  return true
}

function payloadText(body: string): string | null {
  const text = body.trim()
  const [start, end] = [text.indexOf('\n'), text.lastIndexOf('\n')]
  if (start === end || text.slice(end + 1) !== FENCE_CLOSE) return null
  return FENCE_HEADER_RE.test(text.slice(0, start)) ? text.slice(start + 1, end) : null
}

function parseScenePayload(text: string): ExcalidrawScenePayload | null {
  const scene = parseJson(text)
  if (!isPlainObject(scene)) return null
  const keys = Object.keys(scene)
  if (keys.length !== SCENE_KEYS.length || !SCENE_KEYS.every(key => keys.includes(key))) return null
  if (scene.type !== EXCALIDRAW_TYPE || !Array.isArray(scene.elements)) return null
  if (!isPlainObject(scene.appState) || !isPlainObject(scene.files)) return null
  return jsonWithinSerializableLimits(scene) ? cleanScene(scene.elements, scene) : null
}

function cleanScene(elements: unknown[], { appState, files }: Fields): ExcalidrawScenePayload {
  return {
    type: EXCALIDRAW_TYPE,
    elements,
    appState: isPlainObject(appState) ? stripExcalidrawAppStateForStorage(appState) : {},
    files: sanitizeExcalidrawFiles(files),
  }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
