/*
 * Turns the smoothness of a page into a figure: frameRow starts a program and a browser on a fresh
 * home, opens the page and has compare repeat one action on it. A watcher measures that action, by
 * default as the longest gap between animation frames, or as the longest main-thread task when
 * longestTask is passed instead. The result is set against a fixed 50 ms, so a longest frame of 40
 * ms gives the ratio 0.8.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from '@playwright/test'
import { startProgram } from '../program'
import { remove } from '../window'
import { compare, type Row } from './measure'

// What the eye takes for standing still.
const JERK_MS = 50

// Answers with what is measured.
export type Prepare = (page: Page) => Promise<() => Promise<void>>

export function frameRow(
  name: string,
  fill: (home: string) => Promise<void>,
  open: (page: Page) => Promise<void>,
  prepare: Prepare,
  watch = longestFrame,
): Row {
  return {
    name: `${name}, longest frame`,
    against: 'a frame that is seen as a jerk',
    aim: 1,
    async measure() {
      const home = mkdtempSync(join(tmpdir(), 'zelkora-bench-'))
      await fill(home)
      const program = await startProgram(home)
      const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
      try {
        const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
        await program.show(page)
        await open(page)
        return await compare(
          async () => {
            // The same page serves all rounds, so prepare has to bring it back to the starting
            // state each time; its own work isn't measured, and the pause lets its last frames
            // pass first.
            const act = await prepare(page)
            await page.waitForTimeout(300)
            return watch(page, act)
          },
          () => JERK_MS,
          7,
        )
      } finally {
        await browser.close()
        await program.kill()
        await remove(home)
      }
    },
  }
}

async function longestFrame(page: Page, act: () => Promise<void>): Promise<number> {
  // The handle refers to the object in the page that the frame loop goes on writing to, so the
  // later evaluate reads its latest value.
  const frames = await page.evaluateHandle(() => {
    const watch = { longestMs: 0, isOver: false }
    let last = performance.now()
    requestAnimationFrame(function next() {
      const now = performance.now()
      watch.longestMs = Math.max(watch.longestMs, now - last)
      last = now
      if (!watch.isOver) requestAnimationFrame(next)
    })
    return watch
  })
  await act()
  await page.waitForTimeout(300)
  return frames.evaluate(watch => {
    // Without this the loops of earlier rounds would keep running in the page beside the new one.
    watch.isOver = true
    return watch.longestMs
  })
}

// How long the page is busy at a time, counted by the processor alone: others may be using the
// machine.
export async function longestTask(page: Page, action: () => Promise<void>): Promise<number> {
  const browser = page.context().browser()!
  await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline'] })
  await action()
  await page.waitForTimeout(500)
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as {
    traceEvents: {
      name: string
      pid: number
      tid: number
      tdur?: number
      args: { name?: string }
    }[]
  }
  // Thread names come as events of their own, from which the process and thread numbers of the
  // tasks are matched.
  const pages = traceEvents.filter(({ args }) => args.name === 'CrRendererMain')
  const tasks = traceEvents.filter(
    ({ name, pid, tid }) =>
      name === 'RunTask' && pages.some(each => each.pid === pid && each.tid === tid),
  )
  // Trace times are in microseconds, so 12,500 becomes 12.5 ms.
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur / 1000))
}
