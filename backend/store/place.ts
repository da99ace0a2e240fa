import { fstatSync, readdirSync, readlinkSync, realpathSync, statSync } from 'node:fs'

// Most systems let an open file be moved or deleted. It goes on taking what is written, and nobody
// finds it again.
export class Place {
  private readonly inode: number | undefined

  constructor(private readonly path: string) {
    this.inode = inodeAt(path)
  }

  // Whether the open file still lies where it was opened.
  get isKept(): boolean {
    const inode = inodeAt(this.path)
    if (inode === undefined || inode === this.inode) return inode !== undefined
    // Some disks in the network number their files anew. Where the system doesn't tell what is open,
    // that is more likely than another file.
    const open = this.openFile()
    return !open || (open.links > 0 && open.path === realpathSync(this.path))
  }

  // Nothing but this program still holds its content.
  get isDeleted(): boolean {
    return this.openFile()?.links === 0
  }

  private openFile(): { path: string; links: number } | null {
    if (process.platform !== 'linux') return null
    for (const name of readdirSync(OPEN_FILES)) {
      try {
        const { ino, nlink } = fstatSync(Number(name))
        if (ino === this.inode) return { path: readlinkSync(`${OPEN_FILES}/${name}`), links: nlink }
      } catch {
        // Closed since the list was read.
      }
    }
    return null
  }
}

const OPEN_FILES = '/proc/self/fd'

function inodeAt(path: string): number | undefined {
  try {
    return statSync(path).ino
  } catch {
    return undefined
  }
}
