// Loaded before the program: counts what a change of the whole store does to the files, and kills
// the program just before the step number DIE_AT, or /the first of that name/, or the one after
// /that name/+. Names the steps in STEPS_FILE.
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { basename } from 'node:path'

const { DIE_AT, STEPS_FILE } = process.env
const { appendFileSync } = fs
const [, dieAtName, isNext] = /^\/(.*)\/(\+?)$/.exec(DIE_AT) ?? []
let dieAt = Number(DIE_AT)
let steps = 0

function counted(functions, names) {
  for (const name of names) {
    const original = functions[name]
    functions[name] = (...parameters) => {
      const [path, other] = parameters.map(String)
      // It begins with a folder of its own, or with new keys.
      const begins =
        (name === 'mkdir' && /unfinished|incoming/.test(path)) || /keys\.part$/.test(path)
      if (steps > 0 || begins) {
        steps += 1
        const names = [path, other].filter(each => each?.includes('/')).map(each => basename(each))
        const step = `${name} ${names.join(' ')}`
        appendFileSync(STEPS_FILE, `${step}\n`)
        if (dieAtName && !dieAt && new RegExp(dieAtName).test(step)) dieAt = steps + isNext.length
        if (steps === dieAt) process.kill(process.pid, 'SIGKILL')
      }
      return original.apply(functions, parameters)
    }
  }
}

counted(fs, ['linkSync', 'openSync', 'renameSync', 'rmSync'])
counted(fs.promises, ['link', 'mkdir', 'open', 'rename', 'rm', 'writeFile'])
syncBuiltinESMExports()
