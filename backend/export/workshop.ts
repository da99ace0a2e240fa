import { existsSync } from 'node:fs'
import { access, mkdir, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { hasAnswered } from '../disk/answers'
import * as own from '../disk/own-files'
import type { Home } from '../home'
import { randomId } from '../ids'

// Where an export lies until it is whole: a hidden folder in the one that the user chose, so that its
// files need only their names in the end. The machine notes it, for the program can be killed.
export class Workshop {
  private readonly id = randomId(8)
  readonly folder: string

  constructor(
    private readonly home: Home,
    place: string,
  ) {
    this.folder = join(place, nameOf(this.id))
  }

  async open(): Promise<void> {
    if (existsSync(this.folder)) return
    const { unfinished } = this.home.machine
    await own.mkdir(unfinished, { recursive: true, mode: 0o700 })
    await own.writeFile(join(unfinished, this.id), this.folder)
    await mkdir(this.folder)
  }

  remove(): Promise<void> {
    return removeNoted(this.home, this.id, this.folder)
  }
}

// Of an earlier run.
export async function removeWorkshops(home: Home): Promise<void> {
  const { unfinished } = home.machine
  if (!existsSync(unfinished)) return
  for (const id of await own.readdir(unfinished)) {
    await removeNoted(home, id, own.readFileSync(join(unfinished, id), 'utf8'))
  }
}

async function removeNoted({ machine }: Home, id: string, folder: string): Promise<void> {
  try {
    // Its disk may come back.
    await hasAnswered(dirname(folder))
    await access(dirname(folder))
    await rm(join(dirname(folder), nameOf(id)), { recursive: true, force: true })
    await own.rm(join(machine.unfinished, id), { force: true })
  } catch {
    // The next start tries again.
  }
}

const nameOf = (id: string) => `.zelkora-${id}.part`
