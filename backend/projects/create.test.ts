/*
 * Creates a project under each language and reads its first label through `normalizeLabelPalette`,
 * because what is stored for Russian is null and not a list.
 */
import { expect, it } from 'vitest'
import { normalizeLabelPalette } from '../../shared/projects/label-palette'
import { startTestBackend } from '../testing'

it.each([
  ['ru', 'Срочно'],
  ['en', 'Urgent'],
] as const)(
  'a new project offers its labels in the language of its user: %s',
  async (uiLocale, first) => {
    const app = startTestBackend()
    app.invoke('settings:save', { uiLocale })
    const { label_palette } = app.invoke('projects:create', { name: 'Office' })
    expect(normalizeLabelPalette(label_palette)[0]?.name).toBe(first)
    await app.close()
  },
)
