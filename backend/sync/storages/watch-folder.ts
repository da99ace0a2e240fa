import { type FSWatcher, watch } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { FolderWatch } from './storage'

// How the names of files end that aren't whole yet.
export const PART = '.part'

// What devices tell each other in. Attachments come when a record names them.
const WATCHED = ['heads', 'logs', 'joins']

// Cloud programs bring files in bursts.
const CALM_MS = 300
const LOOK_AGAIN_MS = 60_000

// Each folder has a watcher of its own: on Linux, watching a tree costs one for every file in it.
// `ask` waits for the disk.
export function watchFolder(
  root: string,
  ask: <Found>(work: () => Promise<Found>) => Promise<Found>,
  onChange: (paths: string[]) => void,
): FolderWatch {
  let watchers: FSWatcher[] = []
  let changed = new Set<string>()
  let isDegraded = false
  let isStopped = false
  let calm: NodeJS.Timeout | undefined
  let again: NodeJS.Timeout | undefined
  lookAgain()

  return {
    isDegraded: () => isDegraded,
    stop() {
      isStopped = true
      clearTimeout(again)
      clearTimeout(calm)
      close(watchers)
    },
  }

  // Folders come and go, and one that came back under its name is another one. The old watchers go
  // last, so that nothing is missed in between.
  async function lookAgain(): Promise<void> {
    const folders = await ask(() => foldersToWatch(root)).catch(() => null)
    if (isStopped) return
    clearTimeout(again)
    again = setTimeout(lookAgain, LOOK_AGAIN_MS).unref()
    const old = watchers
    watchers = []
    try {
      for (const folder of folders ?? []) watchers.push(watchOne(folder))
      isDegraded = folders === null
    } catch {
      isDegraded = true
    }
    close(old)
  }

  function watchOne(folder: string): FSWatcher {
    const watcher = watch(join(root, folder), { persistent: false }, (_event, name) => {
      if (name?.endsWith(PART)) return
      changed.add([folder, name].filter(Boolean).join('/'))
      calm ??= setTimeout(tell, CALM_MS).unref()
    })
    return watcher.on('error', () => {
      isDegraded = true
    })
  }

  async function tell(): Promise<void> {
    calm = undefined
    const paths = [...changed]
    changed = new Set()
    await lookAgain()
    if (!isStopped) onChange(paths)
  }
}

function close(watchers: FSWatcher[]): void {
  for (const watcher of watchers) watcher.close()
}

async function foldersToWatch(root: string): Promise<string[]> {
  const found = ['']
  for (const folder of await foldersIn(root)) {
    if (!WATCHED.includes(folder)) continue
    const inner = await foldersIn(join(root, folder))
    found.push(folder, ...inner.map(name => `${folder}/${name}`))
  }
  return found
}

async function foldersIn(path: string): Promise<string[]> {
  const entries = await readdir(path, { withFileTypes: true })
  return entries.filter(entry => entry.isDirectory()).map(({ name }) => name)
}
