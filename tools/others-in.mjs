// Who else is where `enter` of host/in-use.js leads.
import { readdirSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import { atSocket, opened } from '../host/in-use.js'

// The numbers of the other processes that do the same.
export async function othersIn(folder, kind) {
  const found = []
  for (const name of namesIn(folder)) {
    const [, theirs, id] = /^(\w+)-(\d+)$/.exec(name) ?? []
    if (theirs !== kind || Number(id) === process.pid) continue
    if (await answers(join(folder, name))) found.push(Number(id))
    else if (!isAlive(Number(id))) rmSync(join(folder, name), { recursive: true, force: true })
  }
  return found
}

// Or another process has its number by now. Who lives may be about to listen.
function isAlive(id) {
  try {
    return process.kill(id, 0)
  } catch (error) {
    return error.code !== 'ESRCH'
  }
}

// The system answers for a process that is busy, until too many wait for it.
async function answers(place) {
  try {
    return await atSocket(place, async path => {
      const socket = connect(path)
      await opened(socket, 'connect')
      socket.destroy()
      return true
    })
  } catch (error) {
    return error.code === 'EAGAIN'
  }
}

function namesIn(folder) {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}
