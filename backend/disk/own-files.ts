import * as disk from 'node:fs'
import * as later from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { UserError } from '../errors'

// What the program keeps lies in folders where others may write too: a cloud, another account on a
// disk for several. There a name proves nothing. A link in the place of a file of ours leads whoever
// reads, fills or empties it to other files of the user, and a pipe lets him wait for ever.
//
// Each function does what the one of `node:fs` does that it is named after, for plain files and
// folders that no link leads to. What is removed or replaced goes by itself, never what it leads to.
// Files that the user chose, to attach or to write, are his: they are opened as he has them.

// Something lies there that the program hasn't made.
export class ForeignFile extends UserError {
  override readonly name = 'ForeignFile'

  constructor(path: string) {
    super('storeTrouble.foreign', { path })
  }
}

// What the user chose may be a link of his, or lie behind one. From here on it goes by its own name.
// It needn't be there yet.
export function realPath(path: string): string {
  try {
    return disk.realpathSync(path)
  } catch {
    const parent = dirname(path)
    return parent === path ? path : join(realPath(parent), basename(path))
  }
}

// If anything is there.
export function requireOwn(path: string, kind: 'file' | 'folder'): void {
  if (disk.lstatSync(place(path), { throwIfNoEntry: false })) own(path, kind)
}

export function existsSync(path: string): boolean {
  try {
    own(path)
    return true
  } catch {
    return false
  }
}

// Also undefined where something foreign lies, if that is asked for.
export const statSync = ((path: string, options?: disk.StatSyncOptions) => {
  if (options?.throwIfNoEntry === false && !existsSync(path)) return undefined
  return disk.lstatSync(own(path), options)
  // It has as many forms as the original.
}) as disk.StatSyncFn

export async function stat(path: string): Promise<disk.Stats> {
  return later.lstat(own(path))
}

export function readdirSync(folder: string): string[] {
  return disk.readdirSync(own(folder, 'folder'))
}

// What else has such a name isn't ours.
export function filesNamed(folder: string, start: string): string[] {
  return readdirSync(folder)
    .filter(name => name.startsWith(start))
    .map(name => join(folder, name))
    .filter(path => statSync(path, { throwIfNoEntry: false })?.isFile())
}

export async function readdir(folder: string): Promise<string[]> {
  return later.readdir(own(folder, 'folder'))
}

export function readFileSync(path: string, encoding: 'utf8'): string
export function readFileSync(path: string): Buffer
export function readFileSync(path: string, encoding?: 'utf8'): string | Buffer {
  const file = openSync(path, 'r')
  try {
    return disk.readFileSync(file, encoding)
  } finally {
    disk.closeSync(file)
  }
}

// "wx": a new one.
type Purpose = 'r' | 'r+' | 'wx'

export function openSync(path: string, purpose: Purpose, mode?: number): number {
  return disk.openSync(...forOpening(path, purpose), mode)
}

export function open(
  path: string,
  purpose: Purpose = 'r',
  mode?: number,
): Promise<later.FileHandle> {
  return later.open(...forOpening(path, purpose), mode)
}

// A new one.
export async function writeFile(
  path: string,
  content: Parameters<typeof later.writeFile>[1],
  mode = 0o600,
): Promise<void> {
  await later.writeFile(place(path), content, { flag: 'wx', mode })
}

export function appendFileSync(path: string, text: string): void {
  const { O_APPEND, O_CREAT, O_WRONLY } = disk.constants
  requireOwn(path, 'file')
  const file = disk.openSync(path, O_APPEND | O_CREAT | O_WRONLY | WITHOUT_TRAPS, 0o600)
  try {
    // A file that goes by another name too may be somebody else's.
    if (disk.fstatSync(file).nlink > 1) throw new ForeignFile(path)
    disk.writeFileSync(file, text)
  } finally {
    disk.closeSync(file)
  }
}

export function truncateSync(path: string): void {
  const file = openSync(path, 'r+')
  try {
    disk.ftruncateSync(file)
  } finally {
    disk.closeSync(file)
  }
}

export function mkdirSync(path: string, options: disk.MakeDirectoryOptions): string | undefined {
  return disk.mkdirSync(forFolder(path), { ...options, recursive: true })
}

export async function mkdir(
  path: string,
  options: disk.MakeDirectoryOptions,
): Promise<string | undefined> {
  return later.mkdir(forFolder(path), { ...options, recursive: true })
}

export function renameSync(from: string, to: string): void {
  disk.renameSync(...forRenaming(from, to))
}

export async function rename(from: string, to: string): Promise<void> {
  await later.rename(...forRenaming(from, to))
}

export function linkSync(path: string, second: string): void {
  disk.linkSync(own(path, 'file'), place(second))
}

export async function link(path: string, second: string): Promise<void> {
  await later.link(own(path, 'file'), place(second))
}

// Over what is there, unless `mode` forbids it.
export function copyFileSync(from: string, to: string, mode = 0): void {
  const { COPYFILE_EXCL } = disk.constants
  if (!(mode & COPYFILE_EXCL)) rmSync(to, { force: true })
  disk.copyFileSync(own(from, 'file'), place(to), mode | COPYFILE_EXCL)
}

export async function copyFile(from: string, to: string, mode = 0): Promise<void> {
  await later.copyFile(own(from, 'file'), place(to), mode | disk.constants.COPYFILE_EXCL)
}

export function chmodSync(path: string, mode: number): void {
  disk.chmodSync(own(path), mode)
}

export function rmSync(path: string, options?: disk.RmOptions): void {
  disk.rmSync(place(path), options)
}

export async function rm(path: string, options?: disk.RmOptions): Promise<void> {
  await later.rm(place(path), options)
}

// Somebody may exchange the file after the look at it. Windows has neither.
const { O_NOFOLLOW = 0, O_NONBLOCK = 0 } = disk.constants
const WITHOUT_TRAPS = O_NOFOLLOW | O_NONBLOCK

function forOpening(path: string, purpose: Purpose): [string, string | number] {
  if (purpose === 'wx') return [place(path), purpose]
  const { O_RDONLY, O_RDWR } = disk.constants
  return [own(path, 'file'), (purpose === 'r' ? O_RDONLY : O_RDWR) | WITHOUT_TRAPS]
}

function forRenaming(from: string, to: string): [string, string] {
  const isFolder = disk.lstatSync(own(from)).isDirectory()
  const former = disk.lstatSync(place(to), { throwIfNoEntry: false })
  if (former?.isDirectory() && !isFolder) throw new ForeignFile(to)
  return [from, to]
}

function forFolder(path: string): string {
  requireOwn(path, 'folder')
  return path
}

// Something of ours that is there.
function own(path: string, kind?: 'file' | 'folder'): string {
  const stats = disk.lstatSync(place(path))
  const isOwn = (kind !== 'folder' && stats.isFile()) || (kind !== 'file' && stats.isDirectory())
  if (!isOwn) throw new ForeignFile(path)
  return path
}

// A name for something of ours, whatever is there.
function place(path: string): string {
  requireNoLink(dirname(path))
  return path
}

function requireNoLink(folder: string): void {
  if (isLink(folder)) throw new ForeignFile(folder)
  const parent = dirname(folder)
  if (parent !== folder) requireNoLink(parent)
}

function isLink(path: string): boolean {
  try {
    return disk.lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ?? false
  } catch {
    // Not everybody may look at all folders above his own.
    return false
  }
}
