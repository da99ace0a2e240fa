// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { flushPendingSettingsWrites } from '../../shell'
import { useToastStore } from '../../ui'
import { createKeptPart } from './kept-part'

const written: string[] = []
let isFailing = false
/**
 * Shared by both tests, so the second starts from what the first left: everything stored.
 */
const part = createKeptPart<string>({
  name: 'test',
  async write(text) {
    if (isFailing) throw new Error('Занято')
    written.push(text)
  },
  failure: 'assistantConfig.personaSaveFailed',
})

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

it('stores what was typed last, and what failed at the next chance', async () => {
  await part.load(async () => 'а')
  part.edit(text => `${text}б`)
  part.edit(text => `${text}в`)
  // Both edits fall within the delay of 500 ms, so they end in one write.
  await vi.advanceTimersByTimeAsync(500)
  expect(written).toEqual(['абв'])

  isFailing = true
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  part.edit(() => 'г')
  // Not awaited yet: the edit is still unstored while the load runs, so the loaded 'абв' must not
  // replace 'г'.
  const flushed = flushPendingSettingsWrites()
  // What is read meanwhile is older.
  await part.load(async () => 'абв')
  expect(await flushed).toBe(false)
  expect(useToastStore.getState().toasts).toHaveLength(1)
  isFailing = false
  // No new edit is needed: the failed value is still marked as unstored and is written now.
  expect(await flushPendingSettingsWrites()).toBe(true)
  expect(written).toEqual(['абв', 'г'])
})

it('never writes over what it could not read', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  await part.load(() => Promise.reject(new Error('')))
  part.edit(() => 'д')
  // True, since the refused edit left nothing to write.
  expect(await flushPendingSettingsWrites()).toBe(true)
  expect(written).not.toContain('д')
})
