/*
 * Measures what a password costs: inBothStores fills two homes alike, protects the first and has
 * compare run the same action on both in turn. A row's prepare step runs once for each store,
 * after the password is set, and returns the timed action, so its setup stays out of the figure.
 */
import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Program, startProgram } from '../program'
import { fillStore } from './fill'
import { compare, type Figure, type Row } from './measure'
import { bodyOf } from './store-rows'

export const protectionRows: Row[] = [
  {
    name: 'a saved edit of a page of 200 KB in a store with a password',
    against: 'the same in a store without one',
    aim: 1.3,
    measure: () =>
      inBothStores(async program => {
        const items = await program.invoke('items:list')
        const { id = '' } = items.find(({ type }) => type === 'note') ?? {}
        let edit = 0
        return async () => {
          // The number grows with each round, and the body is built before the clock starts, so
          // making it doesn't count.
          edit += 1
          const body = bodyOf(edit)
          const start = performance.now()
          await program.invoke('items:update', { id, title: 'Страница', body, body_format: 'html' })
          return performance.now() - start
        }
      }),
  },
  {
    name: 'thirty photographs of a page in a store with a password',
    against: 'the same in a store without one',
    aim: 1.5,
    measure: () =>
      inBothStores(async program => {
        const [item] = await program.invoke('items:list')
        const addresses: string[] = []
        while (addresses.length < 30) {
          // Two megabytes of random bytes, which can't be compressed, make 60 MB for the thirty.
          const picture = { itemId: item?.id ?? '', mime: 'image/jpeg', bytes: randomBytes(2e6) }
          addresses.push((await program.invoke('attachments:save', picture)).url)
        }
        return async () => {
          const start = performance.now()
          // As many at a time as a browser asks for.
          for (let at = 0; at < addresses.length; at += 6) {
            await Promise.all(addresses.slice(at, at + 6).map(program.load))
          }
          return performance.now() - start
        }
      }),
  },
]

async function inBothStores(
  prepare: (program: Program) => Promise<() => Promise<number>>,
): Promise<Figure> {
  const homes = [0, 1].map(() => mkdtempSync(join(tmpdir(), 'zelkora-bench-')))
  const programs = await Promise.all(homes.map(home => startProgram(home)))
  try {
    await Promise.all(programs.map(program => fillStore(program, 1000)))
    const [encrypted, plain] = programs as [Program, Program]
    // Done after the filling, so that the thousand items are written the same way in both stores,
    // and before prepare, so that what it saves goes into a store that has its password.
    await encrypted.invoke('storage:protect', { password: 'пароль замера', trustDevice: false })
    return await compare(await prepare(encrypted), await prepare(plain), 31)
  } finally {
    for (const program of programs) await program.kill()
    for (const home of homes) rmSync(home, { recursive: true, force: true })
  }
}
