import { spawn } from 'node:child_process'

export type Command = [program: string, ...args: string[]]

// Runs the first of these programs that is there, without a shell. Undefined: none is.
export async function runDialog(
  commands: readonly Command[] = [],
): Promise<{ isDone: boolean; output: string } | undefined> {
  for (const [program, ...args] of commands) {
    const answer = await run(program, args)
    if (answer) return answer
  }
  return undefined
}

function run(
  program: string,
  args: string[],
): Promise<{ isDone: boolean; output: string } | undefined> {
  return new Promise(resolve => {
    const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'ignore'] })
    const parts: Buffer[] = []
    child.stdout.on('data', part => parts.push(part))
    child.once('error', () => resolve(undefined))
    child.once('close', code => {
      // Only the line's own end: a folder's name can end with a blank.
      const output = Buffer.concat(parts)
        .toString()
        .replace(/\r?\n$/, '')
      resolve({ isDone: code === 0, output })
    })
  })
}
