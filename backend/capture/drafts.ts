import { join } from 'node:path'
import { type CaptureDraft, CaptureDraftSchema } from '../../shared/channels/capture'
import type { Basis } from '../basis'
import { mkdirSync, readdirSync, readFileSync, rmSync } from '../disk/own-files'
import { replaceFile } from '../disk/replace-file'
import type { Keyring } from '../keys/keyring'
import { LetterSchema } from '../keys/sealed-letter'
import type { StoreFollower } from '../store/follower'
import type { Store } from '../store/store'

type Drafts = Record<string, CaptureDraft>

const ROW = 'capture-drafts'
const NONE: CaptureDraft = { text: '', leftOver: null }

// What stands in the windows for quick notes and is not saved yet, by page load: none takes the
// place of another's. While the store is locked they lie beside it, sealed for it.
export class CaptureDrafts implements StoreFollower {
  constructor(
    private readonly context: Pick<Basis, 'home' | 'log' | 'store'> & { keyring: Keyring },
  ) {}

  keep(pageId: string, draft: CaptureDraft): void {
    const { home, keyring, store } = this.context
    if (store.isLocked) {
      const letter = JSON.stringify(keyring.sealLetter(JSON.stringify(draft)))
      mkdirSync(home.drafts, { recursive: true, mode: 0o700 })
      replaceFile(join(home.drafts, pageId), letter)
    } else {
      store.write(() => writeDrafts(store, { ...readDrafts(store), [pageId]: draft }))
    }
  }

  // What other page loads have left. From now on it is this one's.
  take(pageId: string): CaptureDraft {
    const { store } = this.context
    return store.write(() => {
      const { [pageId]: own = NONE, ...others } = readDrafts(store)
      const left = joined(Object.values(others))
      writeDrafts(store, { [pageId]: joined([left, own]) })
      return left
    })
  }

  storeOpened(): void {
    const { home, keyring, log, store } = this.context
    for (const pageId of sealedDrafts(home.drafts)) {
      const path = join(home.drafts, pageId)
      try {
        const letter = LetterSchema.parse(JSON.parse(readFileSync(path, 'utf8')))
        const text = keyring.openLetter(letter)
        // A draft that can't be opened waits for the store that it was written beside.
        if (text === null) continue
        const draft = CaptureDraftSchema.parse(JSON.parse(text))
        store.write(() => writeDrafts(store, { ...readDrafts(store), [pageId]: draft }))
        rmSync(path)
      } catch (error) {
        log.error('capture draft', error)
      }
    }
  }
}

function sealedDrafts(folder: string): string[] {
  try {
    return readdirSync(folder).filter(name => !name.endsWith('.part'))
  } catch {
    // There never was one.
    return []
  }
}

function readDrafts(store: Store): Drafts {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', ROW)
  // Nothing but `writeDrafts` writes it.
  return row ? (JSON.parse(row.value) as Drafts) : {}
}

function writeDrafts(store: Store, drafts: Drafts): void {
  const full = Object.entries(drafts).filter(([, { text, leftOver }]) => text || leftOver)
  if (full.length === 0) store.run('DELETE FROM meta WHERE key = ?', ROW)
  else {
    const text = JSON.stringify(Object.fromEntries(full))
    store.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', ROW, text)
  }
}

function joined(drafts: readonly CaptureDraft[]): CaptureDraft {
  const join = (texts: (string | null)[]) => texts.filter(Boolean).join('\n\n')
  return {
    text: join(drafts.map(({ text }) => text)),
    leftOver: join(drafts.map(({ leftOver }) => leftOver)) || null,
  }
}
