import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

// What `git merge-file` makes of lines. Null: it sees a conflict, or there is no Git.
export function mergedByGit(base: string, one: string, other: string): string | null {
  const folder = mkdtempSync(join(tmpdir(), 'merging-'))
  try {
    const files = [one, base, other].map((text, at) => {
      const file = join(folder, String(at))
      writeFileSync(file, `${text}\n`)
      return file
    })
    const { status, stdout } = spawnSync('git', ['merge-file', '-p', ...files])
    return status === 0 ? String(stdout).slice(0, -1) : null
  } finally {
    rmSync(folder, { recursive: true })
  }
}
