/*
 * Checks on a running test backend that what the browser is told follows the saved settings.
 */
import { expect, it, onTestFinished } from 'vitest'
import { startTestBackend } from '../testing'
import { readForBrowser } from './for-browser'

it('tells the browser of each setting that was chosen, whichever others were not', () => {
  const app = startTestBackend()
  onTestFinished(() => app.close())
  expect(readForBrowser(app.home)).toMatchObject({ isDark: false, zoom: 1 })
  app.invoke('settings:save', { theme: 'dark' })
  const { editor } = app.invoke('settings:get')
  app.invoke('settings:save', { editor: { ...editor, spellcheckLanguages: ['en-US'] } })
  // The theme saved first must survive the second save, which names only the editor. Fields not
  // listed here aren't compared.
  expect(readForBrowser(app.home)).toMatchObject({
    ...{ isDark: true, zoom: 1 },
    spelling: { languages: ['en-US'] },
  })
})
