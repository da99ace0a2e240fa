// npm run merging -- [run | first-last] [trouble]: two or three change a page at once by chance, and
// what is made of their texts has to hold each thing once. Tells what goes wrong, how often, and the
// smallest pair for it.
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { runnerImport } from 'vite'
import { checkNode, ensureInstalled, root } from './setup.mjs'

/**
 * Kept between calls of `answersTo`, so that later questions don't pay for starting processes
 * again.
 */
const workers = []

// The same file serves both sides: `process.send` exists only in a process that was forked with a
// channel, as `begun` does.
if (process.send) await work()
else await lead()

async function work() {
  const file = join(root, 'tests/merging/examples.ts')
  const { module } = await runnerImport(file, { configFile: false, root, logLevel: 'error' })
  process.on('message', ({ name, args }) => process.send(module[name](...args)))
  // The empty message says that the examples are loaded and the listener is in place; `begun`
  // waits for it before any question is sent.
  process.send('')
}

async function lead() {
  checkNode()
  await ensureInstalled()
  const [range = '1-10000', wanted] = process.argv.slice(2)
  // A single number stands for a range of one: "7" gives 7 to 7.
  const [first, last = first] = range.split('-').map(Number)
  const shares = []
  for (let from = first; from <= last; from += 250) {
    // At most 250 runs to a question: 1 to 600 becomes 1–250, 251–500 and 501–600.
    shares.push({ name: 'troublesIn', args: [from, Math.min(from + 249, last)] })
  }
  const answers = await answersTo(shares)
  const wrong = answers.flatMap(answer => answer.wrong)
  const conflicts = answers.reduce((sum, answer) => sum + answer.conflicts, 0)
  for (const trouble of new Set(wrong.map(each => each.trouble))) {
    const same = wrong.filter(each => each.trouble === trouble)
    const pages = new Map()
    for (const each of same) pages.set(each.page, [...(pages.get(each.page) ?? []), each])
    const counts = [...pages].map(([page, runs]) => `${page} ${runs.length}`)
    console.log(`\n${trouble}: ${same.length} (${counts.join(', ')})`)
    if (wanted && wanted !== trouble) continue
    // When one trouble is asked for, its first 40 runs; otherwise the first run of each page.
    const runs = wanted ? same.slice(0, 40) : [...pages.values()].map(([run]) => run)
    const examples = await answersTo(runs.map(({ run }) => ({ name: 'exampleOf', args: [run] })))
    const told = examples.map((example, at) => ({ example, run: runs[at].run }))
    // The shortest examples come first, and only those are printed. Each was paired with its run
    // before sorting, while the places still matched.
    told.sort((one, other) => one.example.length - other.example.length)
    for (const { example, run } of told.slice(0, wanted ? 12 : 2)) {
      console.log(`  run ${run}\n${example}`)
    }
  }
  const count = last - first + 1
  console.log(`\n${count} runs: ${wrong.length} wrong, ${conflicts} told as a conflict`)
  if (count === 1 && wrong.length === 0) {
    console.log((await answersTo([{ name: 'exampleOf', args: [first] }]))[0])
  }
  if (count > 1 && !wanted) {
    const [costs] = await answersTo([{ name: 'costsOfLongPages', args: [] }])
    const told = costs.map(([page, milliseconds]) => `${page} ${milliseconds} ms`)
    console.log(`A page of 1 MB: ${told.join(', ')}`)
  }
  // The open channel keeps a worker alive; closing it lets the worker end, and this process after
  // it.
  for (const worker of workers) worker.disconnect()
  if (wrong.length > 0) process.exitCode = 1
}

// Each worker is given the next one as soon as it has answered.
async function answersTo(questions) {
  const answers = []
  let next = 0
  const most = Math.min(availableParallelism(), questions.length)
  while (workers.length < most) workers.push(await begun())
  const ask = async worker => {
    while (next < questions.length) {
      // Nothing is awaited between the test and this step, so no two workers get the same
      // question. The place keeps the answers in the order of the questions, whoever finishes
      // first.
      const at = next++
      worker.send(questions[at])
      answers[at] = await answerOf(worker)
    }
  }
  await Promise.all(workers.map(ask))
  return answers
}

async function begun() {
  const worker = fork(fileURLToPath(import.meta.url))
  // A worker that fails would never answer, and the wait for it would not end, so its failure ends
  // everything.
  worker.on('exit', status => status && process.exit(1))
  await answerOf(worker)
  return worker
}

/**
 * Takes the next message as the answer, which holds because a worker has just one question at a
 * time.
 */
async function answerOf(worker) {
  const [answer] = await once(worker, 'message')
  return answer
}
