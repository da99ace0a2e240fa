/*
 * Runs the real start and setup tools in a throwaway project to see when they install and build,
 * and when they leave things alone. Starts are processes of their own, and the project's install
 * and build steps append to done.txt, so its lines tell what was done and in which order. The
 * tools are copied by relative path, so the tests must run from the repository's root.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, expect, it } from 'vitest'

// A project whose program runs until it is told to end, and that writes down what is done to it.
const folder = mkdtempSync(join(tmpdir(), 'zelkora-in-use-'))
afterAll(() => rmSync(folder, { recursive: true }))

/**
 * Shared by package.json and the lock file, so that the two agree. The one dependency is a local
 * folder, which needs no download.
 */
const project = { name: 'project', version: '1.0.0', dependencies: { part: 'file:part' } }
/**
 * The build stops its parent and asks a thousand times whether it is still listed; a single miss
 * adds "unseen" and breaks the exact lists expected below. The program it writes resumes stdin to
 * stay alive, because the socket that enter opens doesn't hold a process.
 */
const files = {
  'package.json': JSON.stringify({
    ...{ ...project, type: 'module' },
    scripts: { postinstall: 'echo installed>>done.txt' },
  }),
  'package-lock.json': JSON.stringify({
    ...{ name: 'project', version: '1.0.0', lockfileVersion: 3 },
    packages: {
      '': project,
      part: { version: '1.0.0' },
      'node_modules/part': { resolved: 'part', link: true },
    },
  }),
  'part/package.json': JSON.stringify({ name: 'part', version: '1.0.0' }),
  'tools/build.mjs': `
    import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs'
    import { othersIn } from './others-in.mjs'
    appendFileSync('done.txt', 'built\\n')
    // As others do who wait for minutes, while it is busy.
    process.kill(process.ppid, 'SIGSTOP')
    for (let asked = 0; asked < 1000; asked++) {
      const others = await othersIn('dist/in-use', 'setup')
      if (!others.includes(process.ppid)) appendFileSync('done.txt', 'unseen\\n')
    }
    process.kill(process.ppid, 'SIGCONT')
    mkdirSync('dist/host', { recursive: true })
    writeFileSync('dist/host/start.js', \`
      import { enter } from '../../host/in-use.js'
      await enter('dist/in-use', 'program')
      console.log('running')
      process.stdin.resume()
    \`)`,
}

function start(): ChildProcess {
  return spawn(process.execPath, ['tools/start.mjs'], { cwd: folder })
}

// As the tests and the benchmark do before they begin. Null: they may. Else what they say.
async function refusal(): Promise<string | null> {
  const work = "await (await import('./tools/setup.mjs')).ensureBuilt()"
  const tool = spawn(process.execPath, ['--input-type=module', '-e', work], { cwd: folder })
  // Both are awaited together: the exit could otherwise pass unheard while the text is read.
  const [said, [status]] = await Promise.all([text(tool.stderr), once(tool, 'exit')])
  return status === 0 ? null : said
}

async function runs(program: ChildProcess): Promise<void> {
  // Returning early from the loop destroys the stream, so a program can be waited for only once.
  // If its output ends without the word, the error carries what it said instead.
  for await (const part of program.stdout!) if (`${part}`.includes('running')) return
  throw new Error(`It didn't start: ${await text(program.stderr!)}`)
}

async function end(program: ChildProcess): Promise<void> {
  // Listens before the kill, so the exit can't be missed. SIGKILL runs no exit handler: the others
  // must notice the end without any help from the process.
  const gone = once(program, 'exit')
  program.kill('SIGKILL')
  await gone
}

const done = () => readFileSync(join(folder, 'done.txt'), 'utf8').trim().split('\n')

it('installs and builds once for all starts, and nothing under a program that runs', async () => {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(join(folder, name, '..'), { recursive: true })
    writeFileSync(join(folder, name), content)
  }
  for (const name of ['start.mjs', 'setup.mjs', 'others-in.mjs']) {
    cpSync(join('tools', name), join(folder, 'tools', name))
  }
  cpSync('host/in-use.js', join(folder, 'host/in-use.js'))

  // Three starts race for an empty project, and exactly one install and one build may come of it.
  const first = [start(), start(), start()]
  await Promise.all(first.map(runs))
  expect(done()).toEqual(['installed', 'built'])

  // A new source file makes the build outdated, but one program still runs from it. The next start
  // must therefore use the old build, and a tool that needs a fresh one is refused with the
  // process number.
  writeFileSync(join(folder, 'host/new.js'), '')
  const [one, ...others] = first
  await Promise.all(others.map(end))
  const beside = start()
  await runs(beside)
  expect(await refusal()).toContain(`${beside.pid}`)
  expect(done()).toEqual(['installed', 'built'])

  // With the last program gone, the outdated build may be replaced; the packages are the same, so
  // nothing is installed again.
  await Promise.all([one!, beside].map(end))
  const next = start()
  await runs(next)
  expect(done()).toEqual(['installed', 'built', 'built'])
  // A running program is no obstacle while the build is up to date.
  expect(await refusal()).toBeNull()
  await end(next)

  // Outdated once more, but nobody runs: now the tool builds by itself, which adds the last line.
  writeFileSync(join(folder, 'host/newer.js'), '')
  expect(await refusal()).toBeNull()
  expect(done()).toEqual(['installed', 'built', 'built', 'built'])
})
