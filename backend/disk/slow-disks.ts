import * as disk from 'node:fs/promises'

// Node has four threads for all its work on files, for the keys of passwords too. A disk that hangs,
// like that of a server which is gone, keeps each one that asks it. So all folders that the user
// brought along get three of them, and the last one goes on saving and opens the store.
const MOST = 3

let running = 0
const waiting: (() => void)[] = []

// What the functions of `node:fs/promises` do, for such folders.
export const link = inTurn(disk.link)
export const mkdir = inTurn(disk.mkdir)
export const readdir = inTurn(disk.readdir)
export const readFile = inTurn(disk.readFile)
export const rename = inTurn(disk.rename)
export const rm = inTurn(disk.rm)
export const stat = inTurn(disk.stat)
export const writeFile = inTurn(disk.writeFile)

function inTurn<Work extends (...asked: never[]) => Promise<unknown>>(work: Work): Work {
  const turn = async (...asked: Parameters<Work>) => {
    if (running < MOST) running += 1
    else await new Promise<void>(resolve => waiting.push(resolve))
    try {
      return await work(...asked)
    } finally {
      const next = waiting.shift()
      if (next) next()
      else running -= 1
    }
  }
  // It has as many forms as the original.
  return turn as Work
}
