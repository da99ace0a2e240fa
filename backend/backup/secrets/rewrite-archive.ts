import { dirname, join } from 'node:path'
import { mkdir, rename, rm } from '../../disk/own-files'
import { syncFolder } from '../../disk/replace-file'
import { randomId } from '../../ids'
import { type PackedFile, packArchive } from '../archive-work'
import type { OpenBackup } from '../manifest'

interface NextArchive {
  files: readonly PackedFile[]
  manifest: OpenBackup['manifest']
}

// Puts another archive in the place of a backup's own. Until the one rename the old one is there,
// whole. `change` works in a folder that goes afterwards; null: the archive stays as it is.
export async function rewriteArchive(
  { archive, path }: OpenBackup,
  workshop: string,
  change: (work: string) => Promise<NextArchive | null>,
): Promise<void> {
  const work = join(workshop, randomId(12))
  const part = `${path}.part`
  try {
    await mkdir(work, { recursive: true, mode: 0o700 })
    const next = await change(work)
    if (!next) return
    await rm(part, { force: true })
    await packArchive(part, next.files, next.manifest)
    await rename(part, path)
    syncFolder(dirname(path))
  } finally {
    archive.close()
    await rm(part, { force: true })
    await rm(work, { recursive: true, force: true })
  }
}
