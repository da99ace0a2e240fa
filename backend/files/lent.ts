import { spawn } from 'node:child_process'
import { relative } from 'node:path'
import { mkdir, rmSync } from '../disk/own-files'
import type { Home } from '../home'

// Copies of attached files for other programs, which anybody can read. They may have kept the paths,
// so these stay until the store is locked or the program ends.

const watched = new WeakSet<Home>()

export async function makeLentFolder(home: Home, folder: string): Promise<void> {
  if (!watched.has(home)) removeWhenKilled(home)
  watched.add(home)
  await mkdir(folder, { recursive: true, mode: 0o700 })
}

export function removeLent({ dragged, opened }: Home): void {
  for (const folder of [dragged, opened]) {
    try {
      rmSync(folder, { recursive: true, force: true })
    } catch {
      // Another program holds a file there: the next start tries again.
    }
  }
}

// A shell that waits for the end of its input outlives this program by a moment, however that ends.
// Elsewhere, and after a power cut, the next start does it. It stays in the folder: at its name another
// one may lie by then.
function removeWhenKilled({ dragged, opened, root }: Home): void {
  if (process.platform === 'win32') return
  const script = 'read -r _; rm -rf -- "$@"'
  const names = [dragged, opened].map(folder => relative(root, folder))
  const shell = spawn('/bin/sh', ['-c', script, 'sh', ...names], {
    cwd: root,
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  shell.on('error', () => {})
  shell.stdin.on('error', () => {})
  shell.unref()
}
