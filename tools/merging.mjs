// npm run merging -- [seed | first-last] [trouble]: two change a page at once by chance, and what is
// made of both texts has to hold each thing once. Tells what went wrong, and the smallest pair for it.
import { fork } from 'node:child_process'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { runnerImport } from 'vite'
import { checkNode, ensureInstalled, root } from './setup.mjs'

if (process.send) await work()
else await lead()

async function work() {
  const file = join(root, 'tests/merging/examples.ts')
  const { module } = await runnerImport(file, { configFile: false, root, logLevel: 'error' })
  process.on('message', ([first, last]) => process.send(module.troublesIn(first, last)))
  process.send(null)
}

async function lead() {
  checkNode()
  await ensureInstalled()
  const [range = '1-10000', wanted = ''] = process.argv.slice(2)
  const [first, last = first] = range.split('-').map(Number)
  const count = last - first + 1
  const share = Math.min(500, Math.ceil(count / availableParallelism()))
  const answers = []
  let next = first
  const workers = Math.min(availableParallelism(), Math.ceil(count / share))
  await Promise.all(
    Array.from(
      { length: workers },
      () =>
        new Promise(resolve => {
          const worker = fork(fileURLToPath(import.meta.url))
          worker.on('message', answer => {
            if (answer) answers.push(answer)
            if (next > last) return worker.disconnect()
            worker.send([next, Math.min(next + share - 1, last)])
            next += share
          })
          worker.on('exit', status => {
            if (status !== 0) process.exitCode = 1
            resolve()
          })
        }),
    ),
  )
  tell(count, answers, wanted)
}

function tell(count, answers, wanted) {
  const found = answers.flatMap(answer => answer.found)
  const conflicts = answers.reduce((sum, answer) => sum + answer.conflicts, 0)
  const bySize = found.sort((one, other) => one.example.length - other.example.length)
  const kinds = [...new Set(found.map(({ trouble }) => trouble))].sort()
  for (const kind of kinds) {
    const same = bySize.filter(({ trouble }) => trouble === kind)
    const pages = [...new Set(same.map(({ page }) => page))]
    const runsOf = list => list.reduce((sum, { runs }) => sum + runs, 0)
    const counts = pages.map(page => `${page} ${runsOf(same.filter(each => each.page === page))}`)
    console.log(`\n${kind}: ${runsOf(same)} (${counts.join(', ')})`)
    const shown =
      wanted === kind ? same : pages.map(page => same.find(each => each.page === page)).slice(0, 3)
    for (const { example, page } of shown) console.log(`${page}, ${example}`)
  }
  const wrong = found.reduce((sum, { runs }) => sum + runs, 0)
  console.log(`\n${count} pairs: ${wrong} wrong, ${conflicts} told as a conflict`)
  if (wrong > 0) process.exitCode = 1
}
