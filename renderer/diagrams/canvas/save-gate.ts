import {
  type ExcalidrawScenePayload,
  isPlainObject,
  serializeExcalidrawDiagramBody,
  stripExcalidrawAppStateForStorage,
} from '../../../shared/pages/diagram-body'

// Stands between the canvas and its tab. The canvas reports at every movement of the pointer,
// also what it does on its own; only a scene that has really changed becomes a new body, and
// none that lost something while it was loaded.

export interface SceneSnapshot {
  // With deleted elements.
  elements: readonly unknown[]
  // The whole view; little of it is stored.
  appState: object
  files: object
}

export interface SaveGate {
  // True when the scene may hold an edit that hasn't been taken.
  report(snapshot: SceneSnapshot): boolean
  // The canvas has loaded: what it reports from now on is the user's.
  settle(): void
  // The canvas has taken in what was stored elsewhere: no edit of the user's.
  follow(snapshot: SceneSnapshot): void
  // The new body, null without a change. Throws when the canvas has lost what is stored.
  take(): string | null
}

export function createSaveGate(stored: SceneSnapshot): SaveGate {
  let baseKeys: readonly string[] = []
  let takenStamp = ''
  let latest: SceneSnapshot | null = null
  let isSettled = false
  // Only when the canvas had reported nothing by the time it was to have loaded: its first
  // report is compared with what is stored.
  let guard: Guard | null = null

  function rebase(snapshot: SceneSnapshot): void {
    baseKeys = semanticKeys(snapshot)
    takenStamp = stampOf(snapshot)
  }

  return {
    report(snapshot) {
      latest = snapshot
      return isSettled && stampOf(snapshot) !== takenStamp
    },
    settle() {
      if (isSettled) return
      isSettled = true
      // Its pictures are written out now, and not while the user draws.
      serializeSnapshot({ ...(latest ?? stored), elements: [] })
      if (latest) return rebase(latest)
      baseKeys = semanticKeys(stored)
      guard = guardOf(stored)
    },
    follow(snapshot) {
      const hasEdit = latest !== null && stampOf(latest) !== takenStamp
      latest = snapshot
      if (hasEdit) return
      rebase(snapshot)
      guard = null
    },
    take() {
      if (!isSettled || !latest || stampOf(latest) === takenStamp) return null
      if (guard) {
        if (keyOf(latest, NORMALIZATION_KEYS) === guard.key) {
          rebase(latest)
          guard = guardOf(latest)
          return null
        }
        if (losesCarried(guard.carried, latest)) throw new SceneLostError()
      }
      takenStamp = stampOf(latest)
      const keys = semanticKeys(latest)
      if (keys.length === baseKeys.length && keys.every((key, at) => key === baseKeys[at])) {
        return null
      }
      baseKeys = keys
      guard = null
      return serializeSnapshot(latest)
    },
  }
}

class SceneLostError extends Error {
  override name = 'SceneLostError'

  constructor() {
    super('The canvas has lost a part of the stored scene')
  }
}

function serializeSnapshot({ elements, appState, files }: SceneSnapshot): string {
  return serializeExcalidrawDiagramBody({
    type: 'excalidraw',
    elements: [...elements],
    appState: stripExcalidrawAppStateForStorage(appState),
    files: files as ExcalidrawScenePayload['files'],
  })
}

// What the canvas rewrites without any change of content. A reload can also renew `index`, by
// which the elements lie over one another.
const BOOKKEEPING_KEYS = ['version', 'versionNonce', 'updated', 'status']
const NORMALIZATION_KEYS = [...BOOKKEEPING_KEYS, 'index']

interface Guard {
  key: string
  carried: Carried
}

// What a stored scene holds that must not vanish from it unseen.
interface Carried {
  count: number
  ids: Set<string>
  // Doubled ids get new ones when the canvas loads them.
  uniqueIds: Set<string>
  facts: Set<string>
}

function guardOf(snapshot: SceneSnapshot): Guard {
  return { key: keyOf(snapshot, NORMALIZATION_KEYS), carried: carriedOf(snapshot) }
}

// In parts: joined, they would be as long as the drawing. A picture's id tells its content.
function semanticKeys({ elements, appState, files }: SceneSnapshot): string[] {
  const view = JSON.stringify([stripExcalidrawAppStateForStorage(appState), Object.keys(files)])
  return [view, ...elements.map(elementKey)]
}

// A large drawing is compared after every stroke, and most of it has stayed as it was.
const elementKeys = new WeakMap<object, { version: unknown; nonce: unknown; key: string }>()

function elementKey(element: unknown): string {
  if (!isPlainObject(element)) return JSON.stringify(element)
  const { version, versionNonce: nonce } = element
  const known = elementKeys.get(element)
  if (known && known.version === version && known.nonce === nonce) return known.key
  const key = JSON.stringify(without(element, BOOKKEEPING_KEYS))
  elementKeys.set(element, { version, nonce, key })
  return key
}

function keyOf({ elements, appState, files }: SceneSnapshot, leftOut: readonly string[]): string {
  return JSON.stringify({
    elements: elements.map(element => without(element, leftOut)),
    appState: stripExcalidrawAppStateForStorage(appState),
    files,
  })
}

function without(element: unknown, keys: readonly string[]): unknown {
  if (!isPlainObject(element)) return element
  return Object.fromEntries(Object.entries(element).filter(([key]) => !keys.includes(key)))
}

// The canvas gives an element a new version whenever it touches it. Says only whether it is
// worth the while to look closer: whole scenes take too long at each movement.
function stampOf({ elements, appState, files }: SceneSnapshot): string {
  let stamp = 0
  for (const element of elements) {
    const { version, versionNonce } = element as { version?: number; versionNonce?: number }
    stamp = (Math.imul(stamp, 31) + (version ?? 0) + (versionNonce ?? 0)) | 0
  }
  const view = JSON.stringify(stripExcalidrawAppStateForStorage(appState))
  return `${elements.length} ${stamp} ${Object.keys(files).length} ${view}`
}

function carriedOf({ elements, appState, files }: SceneSnapshot): Carried {
  const ids = new Set<string>()
  const uniqueIds = new Set<string>()
  for (const element of elements) {
    const id = isPlainObject(element) ? element.id : undefined
    if (typeof id !== 'string') continue
    if (ids.has(id)) uniqueIds.delete(id)
    else uniqueIds.add(id)
    ids.add(id)
  }
  const facts = Object.keys(stripExcalidrawAppStateForStorage(appState)).map(
    key => `appState:${key}`,
  )
  for (const [id, file] of Object.entries(files)) {
    facts.push(`file:${id}`)
    for (const [field, value] of Object.entries(isPlainObject(file) ? file : {})) {
      facts.push(`file:${id}:${field}${field === 'dataURL' ? `=${value}` : ''}`)
    }
  }
  return { count: elements.length, ids, uniqueIds, facts: new Set(facts) }
}

function losesCarried(carried: Carried, snapshot: SceneSnapshot): boolean {
  const now = carriedOf(snapshot)
  return (
    now.count < carried.count ||
    [...carried.uniqueIds].some(id => !now.ids.has(id)) ||
    [...carried.facts].some(fact => !now.facts.has(fact))
  )
}
