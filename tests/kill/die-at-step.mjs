// Loaded before the program: counts what a change of the whole store does to the files, and kills
// the program just before the step number DIE_AT. Names the steps in STEPS_FILE.
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { basename } from 'node:path'

const { DIE_AT, STEPS_FILE } = process.env
const { appendFileSync } = fs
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
        appendFileSync(STEPS_FILE, `${name} ${names.join(' ')}\n`)
        if (steps === Number(DIE_AT)) process.kill(process.pid, 'SIGKILL')
      }
      return original.apply(functions, parameters)
    }
  }
}

counted(fs, ['linkSync', 'openSync', 'renameSync', 'rmSync'])
counted(fs.promises, ['link', 'mkdir', 'open', 'rename', 'rm', 'writeFile'])
syncBuiltinESMExports()
