import { spawn } from 'node:child_process'
import { dirname, join, relative } from 'node:path'
import type { Writable } from 'node:stream'
import type { Basis } from '../basis'
import {
  existsSync,
  mkdir,
  readdirSync,
  rename,
  rmSync,
  statSync,
  writeFile,
} from '../disk/own-files'
import type { Home } from '../home'
import { randomId } from '../ids'
import type { Store } from '../store/store'

// Copies of attached files for other programs, which anybody can read. They may have kept the paths,
// so these stay until the store is locked or the program ends. Whatever else lies there then is
// somebody's work: "save as" proposes the folder of a copy (`saved-beside.ts`).

interface Copy {
  // The page that it is from.
  itemId: string | null
  // What was there once it was written.
  mark: string
}

interface Lent {
  // By their paths below the store's folder.
  copies: Map<string, Copy>
  // Removes them when the program is killed.
  heir: Writable | null
}

const lentFrom = new WeakMap<Home, Lent>()

function lentOf(home: Home): Lent {
  const lent = lentFrom.get(home) ?? { copies: new Map(), heir: null }
  lentFrom.set(home, lent)
  return lent
}

// Each copy has a folder of its own.
export function pathForCopy(folder: string, name: string): string {
  return join(folder, randomId(16), name)
}

// Of what is being written.
export const PART = '.part'

export async function lend(
  { home, store }: Pick<Basis, 'home' | 'store'>,
  path: string,
  itemId: string | null,
  content: Parameters<typeof writeFile>[1],
  mode?: number,
): Promise<void> {
  const lent = lentOf(home)
  lent.heir ??= startHeir(home)
  const place = dirname(path)
  // Whoever takes the file too early finds none, instead of half of it.
  const part = place + PART
  await mkdir(dirname(place), { recursive: true, mode: 0o700 })
  await writeFile(part, content, mode)
  await mkdir(place, { recursive: true, mode: 0o700 })
  await rename(part, path)
  const [name, mark] = [relative(home.root, path), markOf(path)]
  if (!mark) return
  lent.copies.set(name, { itemId, mark })
  const [inode, size, changedNs = ''] = mark.split(' ')
  lent.heir?.write(`${inode} ${size} ${changedNs.slice(0, -9)} ${name}\n`)
  if (store.isLocked) removeLent(home)
  else store.run('INSERT OR REPLACE INTO meta VALUES (?, ?)', KEY, JSON.stringify([...lent.copies]))
}

const KEY = 'lent copies'

// Those of a run that a power cut has ended go now.
export function takeBackFormer(home: Home, store: Store): void {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', KEY)
  const { copies } = lentOf(home)
  for (const [name, copy] of JSON.parse(row?.value ?? '[]') as [string, Copy][]) {
    const path = join(home.root, name)
    const isOurs = [home.dragged, home.opened].includes(dirname(dirname(path)))
    if (!isOurs || copies.has(name) || !existsSync(dirname(path))) continue
    copies.set(name, copy)
    if (isAsLent(home, path)) remove(path)
  }
}

// Nobody has changed it or put something in its place.
export function isAsLent(home: Home, path: string): boolean {
  const copy = lentOf(home).copies.get(relative(home.root, path))
  return copy !== undefined && copy.mark === markOf(path)
}

// The page whose file lies in the same folder, or lay there. Null: nobody knows any.
export function pageBeside(home: Home, folder: string): string | null {
  const { copies } = lentOf(home)
  const copy = [...copies].find(([name]) => dirname(name) === relative(home.root, folder))
  return copy?.[1].itemId ?? null
}

// Every change of a file changes the last of these, which nobody can set.
export function markOf(path: string): string | null {
  const stats = statSync(path, { bigint: true, throwIfNoEntry: false })
  return stats ? [stats.ino, stats.size, stats.ctimeNs].join(' ') : null
}

export function removeLent(home: Home): void {
  for (const folder of [home.dragged, home.opened]) {
    for (const name of namesIn(folder)) {
      const place = join(folder, name)
      if (name.endsWith(PART)) remove(place)
      for (const each of namesIn(place)) {
        const path = join(place, each)
        if (isNobodysWork(each) || isAsLent(home, path)) remove(path)
      }
    }
    removeEmpty(folder)
  }
}

// What office programs and desktops leave beside a file that they show.
export function isNobodysWork(name: string): boolean {
  return /^(~\$.*|\.~lock\..*#|\.DS_Store|Thumbs\.db|desktop\.ini)$/.test(name)
}

export function removeEmpty(folder: string): void {
  if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory()) return
  for (const name of namesIn(folder)) removeEmpty(join(folder, name))
  if (namesIn(folder).length === 0) remove(folder)
}

// None where there is no folder of ours.
export function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}

function remove(path: string): void {
  try {
    if (existsSync(path)) rmSync(path, { recursive: true, force: true })
  } catch {
    // Another program holds it: the next start tries again.
  }
}

// A shell that waits for the end of its input outlives this program by a moment, however that ends.
// Elsewhere, and after a power cut, the next opening of the store does it. It stays in the folder: at
// its name another one may lie by then.
function startHeir({ dragged, opened, root }: Home): Writable | null {
  if (process.platform === 'win32') return null
  const format = process.platform === 'darwin' ? "-f '%i %z %c'" : "-c '%i %s %Z'"
  const script = `copies=$(cat)
    printf '%s\\n' "$copies" | while read -r inode size changed path; do
      [ "$(stat ${format} "$path")" = "$inode $size $changed" ] && rm -f "$path"
    done
    for folder; do
      rm -f "$folder"/*${PART} "$folder"/*/'~$'* "$folder"/*/.~lock.*'#'
      rmdir "$folder"/* "$folder"
    done`
  const folders = [dragged, opened].map(folder => relative(root, folder))
  const shell = spawn('/bin/sh', ['-c', script, 'sh', ...folders], {
    cwd: root,
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  shell.on('error', () => {})
  shell.stdin.on('error', () => {})
  shell.unref()
  return shell.stdin
}
