import { statfs } from 'node:fs/promises'

// For the program itself, which goes on saving what is typed.
export const RESERVE_BYTES = 64 * 1024 * 1024

// For work that can wait: fails as a full disk does, but before the disk is full.
export async function leaveSpace(folder: string, bytes: number): Promise<void> {
  if (await hasSpace(folder, bytes)) return
  throw Object.assign(new Error('The disk would be full'), { code: 'ENOSPC' })
}

export async function hasSpace(folder: string, bytes: number): Promise<boolean> {
  const { bavail, blocks, bsize } = await statfs(folder)
  // Some disks in the network don't say how large they are.
  return blocks === 0 || bavail * bsize >= bytes + RESERVE_BYTES
}
