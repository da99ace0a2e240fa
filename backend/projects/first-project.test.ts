/*
 * Checks when the first project follows the chosen language and when it has to stay as it is.
 * `speaks` reduces the project to its name, its goal and its first label, the three texts that a
 * translation replaces.
 */
import { expect, it } from 'vitest'
import { normalizeLabelPalette } from '../../shared/projects/label-palette'
import { becomeSelf, newSelf } from '../sync/self'
import { startTestBackend, type TestBackend } from '../testing'

const RUSSIAN = ['Новый проект', 'Переименуйте под свою задачу или заведите свой', 'Срочно']
const ENGLISH = ['New project', 'Rename it for what you do, or make one of your own', 'Urgent']

const device = newSelf(() => 'seed')

/**
 * The palette is normalised first, since it is stored as null in Russian.
 */
function speaks({ projectId, invoke }: TestBackend) {
  const project = invoke('projects:list').find(({ id }) => id === projectId)
  return [project?.name, project?.goal, normalizeLabelPalette(project?.label_palette)[0]?.name]
}

it('the first project speaks the language that is chosen', async () => {
  const app = startTestBackend()
  // The second round also shows that a translation doesn't count as a change by the user: the
  // project is translated once more.
  for (const [uiLocale, said] of [
    ['en', ENGLISH],
    ['ru', RUSSIAN],
  ] as const) {
    app.invoke('settings:save', { uiLocale })
    expect(speaks(app)).toEqual(said)
  }
  await app.close()
})

// Each case gives another ground for leaving the project alone: a newer `updated_at`, an item that
// carries labels, or a device that syncs.
it.each<[string, (app: TestBackend) => void]>([
  ['renamed', ({ invoke, projectId: id }) => invoke('projects:update', { id, name: 'Дача' })],
  ['given a goal', ({ invoke, projectId: id }) => invoke('projects:update', { id, goal: '' })],
  [
    'given other labels',
    ({ invoke, projectId: id }) =>
      invoke('projects:update', { id, label_palette: [{ name: 'Сад', color: '#22c55e' }] }),
  ],
  [
    'worked in with its labels',
    ({ invoke, projectId: project_id }) =>
      invoke('items:create', {
        ...{ project_id, type: 'task', title: 'Забор' },
        labels: [{ name: 'Срочно', color: '#ef4444' }],
      }),
  ],
  ['shared with another computer', ({ store }) => becomeSelf(store, device)],
])('once it was %s it stays as it is', async (_, change) => {
  const app = startTestBackend()
  // Without this a change could fall on the very moment of the making, and `updated_at` would
  // still equal `created_at`.
  app.clock.pass(1000)
  change(app)
  const before = speaks(app)
  app.invoke('settings:save', { uiLocale: 'en' })
  expect(speaks(app)).toEqual(before)
  await app.close()
})
