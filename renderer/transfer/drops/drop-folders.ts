/*
 * Gets the files out of dropped folders and rebuilds the folders around them inside a project. A
 * dropped folder is exchanged for a token, which the backend scans; the entries found carry tokens
 * of their own, and these can be revoked in batches once they are done with. The mirrored folders
 * come back as a map from path to folder id.
 */
import type { FolderScan } from '../../../shared/channels/files'
import { FOLDER_DROP_MAX_FILES } from '../../../shared/limits'
import type { ProjectItemFolder } from '../../../shared/records'
import {
  invoke,
  localizeIpcError,
  pageBridge,
  translateCached as t,
  userError,
  useToastStore,
} from '../../ui'

export type ScannedFiles = Pick<FolderScan, 'entries' | 'skipped'>

// The backend lists what lies in the dropped folders. One that can't be read leaves the others.
export async function scanDroppedDirs(folders: readonly File[]): Promise<ScannedFiles> {
  const found: ScannedFiles = { entries: [], skipped: [] }
  const toast = useToastStore.getState().push
  for (const folder of folders) {
    const { name } = folder
    // Serves twice: as the error when no token is granted, and as the fallback text for other
    // failures.
    const failure = t('fileTransfer.folderReadFailed', { name })
    try {
      const token = await pageBridge()?.grantDroppedFile(folder)
      if (!token) throw userError(failure)
      const scan = await invoke('files:scan-drop-dir', { token })
      // A folder over the limit is left out whole, so that no part of it is imported as if it were
      // everything.
      if (scan.truncated) {
        toast(t('osDrop.folderTooMany', { name, limit: FOLDER_DROP_MAX_FILES }), 'warn')
        continue
      }
      found.entries.push(...scan.entries)
      found.skipped.push(...scan.skipped)
    } catch (error) {
      console.error('[drop]', error)
      toast(localizeIpcError(error, failure), 'error')
    }
  }
  return found
}

interface FolderOperations {
  list(projectId: string): Promise<readonly ProjectItemFolder[]>
  create(folder: {
    project_id: string
    name: string
    parent_id: string | null
  }): Promise<{ id: string }>
}

export const itemFolders: FolderOperations = {
  list: project_id => invoke('item-folders:list', { project_id }),
  create: folder => invoke('item-folders:create', folder),
}

// Finds or makes the folder of the project that stands for each of the paths.
export async function ensureMirrorFolders(
  { list, create }: FolderOperations,
  projectId: string,
  baseFolderId: string | null,
  paths: readonly string[],
): Promise<ReadonlyMap<string, string>> {
  const mirrored = new Map<string, string>()
  const wanted = new Map<string, string[]>()
  for (const path of paths) {
    const steps = path.split('/').filter(Boolean)
    // 'a/b/c' asks for 'a', 'a/b' and 'a/b/c'. The map keeps one entry for a parent that several
    // paths share.
    steps.forEach((_, index) => {
      const leading = steps.slice(0, index + 1)
      wanted.set(leading.join('/'), leading)
    })
  }
  if (wanted.size === 0) return mirrored
  // Case doesn't count: an existing 'Docs' serves for 'docs' under the same parent. At the root
  // the key is '|docs'.
  const keyOf = (parentId: string | null, name: string) => `${parentId ?? ''}|${name.toLowerCase()}`
  const known = new Map(
    (await list(projectId)).map(({ id, name, parent_id = null }) => [keyOf(parent_id, name), id]),
  )
  // A folder comes after the one that it lies in.
  const inOrder = [...wanted].sort(
    ([a, stepsA], [b, stepsB]) => stepsA.length - stepsB.length || a.localeCompare(b, 'ru'),
  )
  for (const [path, steps] of inOrder) {
    const name = steps.at(-1) ?? ''
    // The parent of a top-level path is '', which is no key of the map, so it falls back to the
    // base folder. Deeper paths rely on the sort: their parent must have its id by now.
    const parentId = mirrored.get(steps.slice(0, -1).join('/')) ?? baseFolderId
    const key = keyOf(parentId, name)
    const id =
      known.get(key) ?? (await create({ project_id: projectId, name, parent_id: parentId })).id
    // Noted at once, so that 'Docs' and 'docs' in the same drop share one new folder.
    known.set(key, id)
    mirrored.set(path, id)
  }
  return mirrored
}

// Whatever was used of them is no error.
export function revokeScanTokens(entries: ScannedFiles['entries']): void {
  for (let at = 0; at < entries.length; at += FOLDER_DROP_MAX_FILES) {
    const tokens = entries.slice(at, at + FOLDER_DROP_MAX_FILES).map(({ token }) => token)
    invoke('files:revoke-read-grants', { tokens }).catch(() => {})
  }
}
