/*
 * Claims home folders in a temporary folder with real locks and sockets, to check that one start
 * stays and later ones hand it their wishes or take its place. Each test makes a home of its own,
 * and what it claims is released when it ends, even after a failed expectation.
 */
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, expect, it, onTestFinished, vi } from 'vitest'
import { placeOnMachine } from '../backend/home'
import type { Wish } from './hand-over'
import { claimInstance, type Instance } from './single-instance'

const folder = mkdtempSync(join(tmpdir(), 'zelkora-instance-'))
afterAll(() => rmSync(folder, { recursive: true }))

function newHome(name: string): string {
  const home = join(folder, name)
  mkdirSync(home)
  return home
}

async function claim(home: string, file: string): Promise<Instance | null> {
  const instance = await claimInstance(home, {
    files: [file],
    address: null,
    capture: false,
    hasWindow: true,
  })
  if (instance) onTestFinished(() => instance.release())
  return instance
}

it.each([
  ['', 'usual'],
  [' where its folder is too deep for the name of a socket', 'a'.repeat(150)],
])(
  'of starts at the same moment one stays and gets the wishes of all others%s',
  async (_, name) => {
    vi.stubEnv('XDG_STATE_HOME', join(folder, 'state', name))
    onTestFinished(() => void vi.unstubAllEnvs())
    const home = newHome(name)
    const files = ['/a', '/b', '/c', '/d']
    const wishes: Wish[] = []
    const claims = await Promise.all(files.map(file => claim(home, file)))
    const stayed = claims.findIndex(instance => instance !== null)
    expect(claims.filter(instance => instance !== null)).toHaveLength(1)
    // The other claims have ended, so their wishes are already kept: onWish passes them on at
    // once, before the next expectation.
    claims[stayed]?.onWish(async wish => {
      wishes.push(wish)
      return null
    })
    // If '/b' stayed, its index is 1 and '/a', '/c' and '/d' must have come.
    expect(wishes.flatMap(wish => wish.files).toSorted()).toEqual(files.toSpliced(stayed, 1))
    // Sticks and many disks in the network know no sockets.
    expect(readdirSync(home)).toEqual(['instance.lock'])
  },
)

it.each(['ends', 'decides to end'])(
  'leaves a start that comes while it %s to stay in its place',
  async stage => {
    const home = newHome(stage)
    const ending = await claim(home, '/a')
    let decide = () => {}
    ending?.waitFor(new Promise<void>(resolve => (decide = resolve)))
    if (stage === 'ends') ending?.leave()
    const next = claim(home, '/b')
    await sleep(200)
    decide()
    // In the same turn as decide(): the waiting wish goes on a turn later, finds the server closed
    // and is refused, so the second start tries again until the lock is free.
    ending?.leave()
    ending?.release()
    expect(await next).not.toBeNull()
  },
)

it.skipIf(process.platform === 'win32')(
  'starts over what a killed process left behind',
  async () => {
    const home = newHome('killed')
    const place = placeOnMachine(home)
    mkdirSync(place, { recursive: true })
    const socket = join(place, 'instance.sock')
    const child = spawn(process.execPath, [
      '-e',
      `require('net').createServer().listen('${socket}')`,
    ])
    await vi.waitUntil(() => existsSync(socket))
    const ended = new Promise(resolve => child.once('exit', resolve))
    child.kill('SIGKILL')
    await ended
    // Without the leftover file the claims below would prove nothing about it.
    expect(existsSync(socket)).toBe(true)
    expect(await claim(home, '/a')).not.toBeNull()
    // Null means that the wish was taken, so the new instance does listen where the leftover was.
    expect(await claim(home, '/b')).toBeNull()
  },
)
