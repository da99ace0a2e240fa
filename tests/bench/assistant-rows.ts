/*
 * Measures how long the page takes to show an assistant's answer of 20,000 words that a local
 * model server sends, either at once or in timed portions. The settings are stored by a first run
 * of the program, which ends before the measured one starts. A shared counter numbers the answers,
 * and the page is watched for the number that comes next, so requests must follow one another.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { chromium, type Page } from '@playwright/test'
import {
  type ModelServer,
  type Reply,
  says,
  startModelServer,
} from '../../backend/assistant/llm/testing'
import { startProgram } from '../program'
import { remove } from '../window'
import { frameRow } from './frames'
import { compare, type Row } from './measure'

const WORDS = 20_000

export const assistantRows: Row[] = [
  frameRow(
    'an answer of 20,000 words arrives',
    async home => connect(home, await startModelServer(answersAtOnce)),
    openAssistant,
    async page => () => ask(page),
  ),
  {
    name: 'the same answer, sent within some seconds, to its last word',
    against: 'reading it from the server',
    aim: 1.1,
    async measure() {
      const home = mkdtempSync(join(tmpdir(), 'zelkora-bench-'))
      const model = await startModelServer(answersInTime)
      await connect(home, model)
      const program = await startProgram(home)
      const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
      try {
        const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
        await program.show(page)
        await openAssistant(page)
        // Takes the same timed reply without the page, so the pauses of the server count on both
        // sides. It uses up a number too.
        const read = async () => {
          const answer = await fetch(`${model.address}/chat/completions`, { method: 'POST' })
          await answer.text()
        }
        return await compare(
          () => timeOf(() => ask(page)),
          () => timeOf(read),
          3,
        )
      } finally {
        await browser.close()
        await program.kill()
        await model.close()
        await remove(home)
      }
    },
  },
]

// The last word tells one answer from the others.
let answers = 0
/**
 * 19,999 times the same word and a numbered last one. Numbers only grow, so no earlier answer in
 * the log can hold the one waited for.
 */
const nextAnswer = () => `${'слово '.repeat(WORDS - 1)}конец${++answers}`
/**
 * Makes the text at each request. Made once, it would bring the same last word again.
 */
const answersAtOnce: Reply = (response, asked) => says(nextAnswer())(response, asked)

const answersInTime: Reply = async response => {
  response.writeHead(200, { 'Content-Type': 'text/event-stream' })
  const words = nextAnswer().split(' ')
  // 200 portions with 20 ms after each take at least 4 seconds. The space lost in splitting is put
  // back at the end of each portion.
  for (let at = 0; at < words.length; at += 100) {
    const content = `${words.slice(at, at + 100).join(' ')} `
    response.write(`data: ${JSON.stringify({ choices: [{ index: 0, delta: { content } }] })}\n\n`)
    await sleep(20)
  }
  response.end('data: [DONE]\n\n')
}

async function connect(home: string, { address }: ModelServer): Promise<void> {
  // Where a dialog would ask, the answer is yes.
  const program = await startProgram(home, { env: { ZELKORA_TEST_FILES: home } })
  await program.invoke('settings:save', { llm: { provider: 'custom' } })
  await program.invoke('llm:set-endpoint', { field: 'endpoint', value: address })
  // The measured program is started on the same home and finds the endpoint there.
  await program.kill()
}

async function openAssistant(page: Page): Promise<void> {
  await page.getByTestId('onboarding-welcome').waitFor()
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+KeyJ')
  await page.getByRole('complementary', { name: 'Ассистент' }).getByRole('textbox').waitFor()
}

async function ask(page: Page): Promise<void> {
  // Has to be worked out before Enter is pressed, for the request raises the counter.
  const last = `конец${answers + 1}`
  await page.getByRole('complementary', { name: 'Ассистент' }).getByRole('textbox').click()
  await page.keyboard.type('?')
  await page.keyboard.press('Enter')
  // The function runs in the page and can't see this scope, so the word is handed over. Looking
  // every 50 ms adds little to an answer of 4 seconds.
  await page.waitForFunction(
    word => document.querySelector('[role=log]')?.textContent?.includes(word),
    last,
    { polling: 50 },
  )
}

async function timeOf(act: () => Promise<void>): Promise<number> {
  const start = Date.now()
  await act()
  return Date.now() - start
}
