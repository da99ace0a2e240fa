import type { ExportDestination, ExportDiagram, ExportFile } from '../../shared/channels/export'
import type { Basis } from '../basis'
import { UserError } from '../errors'
import { isThere } from '../files/choose-file'
import { randomId } from '../ids'
import type { StoreFollower } from '../store/follower'
import { filesOfPage } from './write-markdown'
import { TreeWriter } from './write-tree'

type Needs = Basis & { exportPlaces: ExportPlaces }

// A page puts a large export together without asking for anything.
const PAUSE_MS = 10 * 60_000

interface ExportPlace {
  kind: 'file' | 'folder' | 'site'
  path: string
  // The user knows that the file is there.
  isReplacing: boolean
  usedAt: number
  // What has come for the write already. In a folder it lies on the disk: it can be years of notes.
  tree: TreeWriter | null
  files: ExportFile[]
  diagrams: ExportDiagram[]
}

// Where the user wants an export, by the token that is good for one write there.
export class ExportPlaces extends Map<string, ExportPlace> implements StoreFollower {
  constructor(private readonly uptime: () => number) {
    super()
  }

  get isAtWork(): boolean {
    const time = this.uptime()
    return [...this.values()].some(({ usedAt }) => time - usedAt < PAUSE_MS)
  }

  storeLocked(): void {
    this.clear()
  }

  async cutOff(): Promise<void> {
    const places = [...this.values()]
    this.clear()
    await Promise.all(places.map(({ tree }) => tree?.abandon()))
  }
}

// A page may build its export for minutes, so the token has no end but its use.
export function grantPlace(
  { exportPlaces, home, uptime }: Needs,
  kind: ExportPlace['kind'],
  path: string | null,
): ExportDestination | null {
  if (!path) return null
  const token = randomId(24)
  const tree = kind === 'folder' ? new TreeWriter(home, path) : null
  const isReplacing = kind === 'file' && isThere(path)
  const nothing = { files: [], diagrams: [] }
  exportPlaces.set(token, { kind, path, isReplacing, usedAt: uptime(), tree, ...nothing })
  return { token, destPath: path }
}

export async function addToPlace(
  { exportPlaces, uptime }: Needs,
  token: string,
  more: Partial<Pick<ExportPlace, 'files' | 'diagrams'>>,
): Promise<void> {
  const place = exportPlaces.get(token)
  if (!place) throw new UserError('refusal.chooseExportAgain')
  place.usedAt = uptime()
  if (place.tree) return place.tree.add(filesOfPage(more))
  for (const file of more.files ?? []) place.files.push(file)
  for (const diagram of more.diagrams ?? []) place.diagrams.push(diagram)
}

// The user has stopped it, or it failed.
export async function dropPlace({ exportPlaces }: Needs, token: string): Promise<void> {
  const place = exportPlaces.get(token)
  exportPlaces.delete(token)
  await place?.tree?.abandon()
}

export function takePlace(
  { exportPlaces }: Needs,
  token: string,
  kinds: readonly ExportPlace['kind'][],
): ExportPlace {
  const place = exportPlaces.get(token)
  exportPlaces.delete(token)
  if (!place || !kinds.includes(place.kind)) throw new UserError('refusal.chooseExportAgain')
  return place
}
