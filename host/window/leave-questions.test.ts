/*
 * Plays a page that asks before it leaves, and checks in which order LeaveQuestions refuses,
 * saves, and then reloads or closes. The fake page emits its events synchronously and records the
 * answer to each question.
 */
import { EventEmitter } from 'node:events'
import type { CDPSession } from 'puppeteer-core'
import { expect, it } from 'vitest'
import { LeaveQuestions } from './leave-questions'

// A browser that tells as little as a busy one does: not which page has come.
class QuietPage extends EventEmitter {
  readonly answers: boolean[] = []

  async send(method: string, parameters?: { accept: boolean }): Promise<unknown> {
    if (method === 'Page.handleJavaScriptDialog' && parameters) {
      this.answers.push(parameters.accept)
    }
    if (method === 'Page.reload') this.ask('reload')
    return method === 'Page.getFrameTree' ? { frameTree: { frame: { id: 'main' } } } : {}
  }

  ask(reason: 'reload' | 'close'): void {
    if (reason === 'reload') {
      this.emit('Page.frameRequestedNavigation', { frameId: 'main', reason })
    }
    this.emit('Page.javascriptDialogOpening', { type: 'beforeunload' })
  }
}

it('tells a reload from closing, and saves before each', async () => {
  const page = new QuietPage()
  const done: string[] = []
  // push returns the new length, so the save callback always allows leaving.
  const questions = new LeaveQuestions(
    page as unknown as CDPSession,
    async () => done.push('save') > 0,
    async () => void done.push('close'),
  )
  await questions.start()

  page.ask('reload')
  // The first question is refused, the save runs, and the reload sent after it asks again; that
  // second question is accepted.
  await expect.poll(() => page.answers).toEqual([false, true])
  expect(done).toEqual(['save'])

  // No navigation is announced before this question, so it counts as closing.
  page.ask('close')
  await expect.poll(() => done).toEqual(['save', 'save', 'close'])
  expect(page.answers).toEqual([false, true, false])
})
