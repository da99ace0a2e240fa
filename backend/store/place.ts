import { fstatSync, readdirSync, readlinkSync, realpathSync, type Stats, statSync } from 'node:fs'
import { rmSync } from '../disk/own-files'

// Most systems let an open file be moved or deleted. It goes on taking what is written, and nobody
// finds it again.
export class Place {
  private readonly file: string | undefined
  private readonly log: string | undefined
  private isLeft = false

  constructor(private readonly path: string) {
    this.file = fileAt(path)
    this.log = fileAt(`${path}-wal`)
  }

  // Whether the open file still lies where it was opened.
  get isKept(): boolean {
    if (this.isLeft) return false
    const file = fileAt(this.path)
    if (file === undefined || file === this.file) return file !== undefined
    // Some disks in the network number their files anew. Where the system doesn't tell what is open,
    // that is more likely than another file.
    const open = this.openFile()
    return !open || (open.links > 0 && open.path === realpathSync(this.path))
  }

  get isTaken(): boolean {
    return !this.isKept && fileAt(this.path) !== undefined
  }

  // For whatever lies there, or will: it would take the log of the open file for its own. That file
  // can't come back any more.
  leave(): void {
    this.isLeft = true
    // The other one can have brought its own.
    if (fileAt(`${this.path}-wal`) === this.log) rmSync(`${this.path}-wal`, { force: true })
    rmSync(`${this.path}-shm`, { force: true })
  }

  // Nothing but this program still holds its content.
  get isDeleted(): boolean {
    return this.openFile()?.links === 0
  }

  private openFile(): { path: string; links: number } | null {
    if (process.platform !== 'linux') return null
    for (const name of readdirSync(OPEN_FILES)) {
      try {
        const stats = fstatSync(Number(name))
        if (nameOf(stats) !== this.file) continue
        return { path: readlinkSync(`${OPEN_FILES}/${name}`), links: stats.nlink }
      } catch {
        // Closed since the list was read.
      }
    }
    return null
  }
}

const OPEN_FILES = '/proc/self/fd'

function fileAt(path: string): string | undefined {
  try {
    return nameOf(statSync(path))
  } catch {
    return undefined
  }
}

// Another disk can have a file of the same number, a copy of this one above all.
const nameOf = ({ dev, ino }: Stats) => `${dev}:${ino}`
