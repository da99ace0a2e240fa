/*
 * Checks that two windows which began from the same state don't undo each other's changes, in
 * settings, grants, texts, project fields and labels. A test sends two changes that both carry the
 * common start as `began`, and expects a result that holds both. What a change leaves as it was in
 * `began` must give way to what has been stored meanwhile.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { DEFAULT_PRIORITY_SETTINGS, type PriorityLevel } from '../../shared/board/priorities'
import { startTestBackend, type TestBackend } from '../testing'

// Two windows have read the same settings. Each sends what it made of them, and what it began from.

let app: TestBackend
beforeEach(() => {
  app = startTestBackend()
})
afterEach(() => app.close())

it('blocks, levels and columns keep what the other window has written', () => {
  const { editor, calendar, llm } = app.invoke('settings:get')
  const { levels } = DEFAULT_PRIORITY_SETTINGS
  const [low, ...others] = levels as [PriorityLevel, ...PriorityLevel[]]
  const urgent = { id: 'urgent', label: 'Горит', color: '#ef4444' }
  const columns = (...ids: string[]) => ({
    __default__: { columns: ids.map(id => ({ id, label: id, color: '#64748b' })) },
  })
  // Only what the two saves below touch. Of `llm` it has the two fields that the windows send, not
  // the whole block.
  const began = {
    ...{ editor, calendar, llm: { model: llm.model, agentStepLimit: llm.agentStepLimit } },
    priorities: { levels },
    kanbanBySpace: columns('todo', 'done'),
  }
  // Editor, calendar and model were just read from the backend; the columns must be stored first
  // to be a common start.
  app.invoke('settings:save', { kanbanBySpace: began.kanbanBySpace })
  app.invoke('settings:save', {
    editor: { ...editor, typographyEnabled: true },
    calendar: { ...calendar, workDayEnd: '12:00' },
    llm: { ...began.llm, model: 'small' },
    priorities: { levels: [...levels, urgent] },
    kanbanBySpace: columns('todo', 'review', 'done'),
    began,
  })
  // These blocks still hold the old values of what the first window changed. Only the comparison
  // with `began` shows that this one means the width, the weekend, the step limit and the name of
  // one level.
  app.invoke('settings:save', {
    editor: { ...editor, layoutWidth: 'full' },
    calendar: { ...calendar, weekendDays: [0, 6, 5] },
    llm: { ...began.llm, agentStepLimit: 3 },
    priorities: { levels: [{ ...low, label: 'Потом' }, ...others] },
    kanbanBySpace: columns('todo', 'doing', 'done'),
    began,
  })
  const now = app.invoke('settings:get')
  expect(now).toMatchObject({
    editor: { typographyEnabled: true, layoutWidth: 'full' },
    calendar: { workDayEnd: '12:00', weekendDays: [0, 6, 5] },
    llm: { model: 'small', agentStepLimit: 3 },
  })
  // The renamed level keeps its place, and the one that the first window added stays at the end.
  const names = now.priorities?.levels.map(({ label }) => label)
  expect(names).toEqual(['Потом', ...others.map(({ label }) => label), 'Горит'])
  // Both windows put a column between the same two: the one stored first stands first.
  const ids = now.kanbanBySpace?.__default__?.columns.map(({ id }) => id)
  expect(ids).toEqual(['todo', 'review', 'doing', 'done'])

  // Together these hours would end before they begin.
  app.invoke('settings:save', { calendar: { ...calendar, workDayStart: '13:00' }, began })
  // Stored is an end at 12:00, sent is a start at 13:00 with the end as it was in `began`. Merged
  // field by field that would be 13:00 to 12:00, so the block counts as it was sent, and the 12:00
  // is lost.
  expect(app.invoke('settings:get').calendar).toMatchObject({
    workDayStart: '13:00',
    workDayEnd: calendar.workDayEnd,
  })
})

it('a project that was taken away from programs outside stays away', async () => {
  const [one, two] = ['Раз', 'Два'].map(name => app.invoke('projects:create', { name }).id)
  const began = [one, two].flatMap(id => id ?? [])
  const granted = () => app.invoke('mcp:grants-get').grantedProjectIds
  app.invoke('mcp:grants-set', { projectIds: began })
  app.invoke('mcp:grants-set', { projectIds: [two ?? ''], began })
  // This window still lists the first project, but it stood in `began` already, so that is no new
  // grant, and the removal holds. Only the third project is new.
  app.invoke('mcp:grants-set', { projectIds: [...began, app.projectId], began })
  expect(granted()).toEqual([two, app.projectId])

  app.invoke('ingress:issue-token')
  const { credentialEpoch = '' } = app.invoke('ingress:status')
  // These grants are sent along with the `credentialEpoch` that the status gives after a token was
  // issued.
  const grant = (projectIds: string[], began?: string[]) =>
    app.invoke('ingress:grants-set', { projectIds, credentialEpoch, ...(began && { began }) })
  grant(began)
  grant([two ?? ''], began)
  grant([...began, app.projectId], began)
  const { grantedProjectIds } = app.invoke('ingress:status')
  // Compared as sets, so the order is left open here.
  expect(new Set(grantedProjectIds)).toEqual(new Set([two, app.projectId]))
})

it('what the assistant is told is told by both windows', () => {
  const began = 'Ты редактор.\n\nПиши коротко.'
  // One changes a word in the first line, the other adds a line at the end, so the two don't
  // touch.
  const [mine, other] = [began.replace('редактор', 'поэт'), `${began}\nБез смайлов.`]
  const both = 'Ты поэт.\n\nПиши коротко.\nБез смайлов.'
  app.invoke('assistant:save-persona', { text: began })
  for (const text of [mine, other]) app.invoke('assistant:save-persona', { text, began })
  expect(app.invoke('assistant:get-config').persona.value).toBe(both)

  const path = join(app.home.root, 'llm.md')
  // The first change comes from outside the program here, and the save must find it in the file.
  writeFileSync(path, mine)
  app.invoke('settings:save-llm-prompt', { content: other, began })
  expect(readFileSync(path, 'utf8')).toBe(both)
})

it('a project has the words of both windows', () => {
  const [id, field] = [app.projectId, { goal: 'Сад', body: 'Грядки\nЗабор' }]
  app.invoke('projects:update', { id, ...field })
  app.invoke('projects:update', { id, goal: 'Сад у дома', body: 'Грядки\nЗабор и калитка' })
  // Against `began` this puts a word in front of the goal and removes the first line of the body.
  // The stored goal has grown at its end and the stored body in its second line, and both
  // additions must stay.
  app.invoke('projects:update', { id, goal: 'Новый Сад', body: 'Забор', began: field })
  const stored = () => app.invoke('projects:list').find(each => each.id === id)
  expect(stored()).toMatchObject({ goal: 'Новый Сад у дома', body: 'Забор и калитка' })
  // Null clears the goal, as the stored text is the one this window began from.
  app.invoke('projects:update', { id, goal: null, began: { goal: 'Новый Сад у дома' } })
  expect(stored()?.goal).toBeNull()
})

it('a palette has the new labels of both windows', () => {
  const label = (name: string) => ({ name, color: '#ef4444' })
  const [id, began] = [app.projectId, { label_palette: [label('Баг')] }]
  app.invoke('projects:update', { id, ...began })
  // The second list lacks the label that the first one added. It wasn't in `began` either, so that
  // is no removal.
  for (const name of ['Раз', 'Два']) {
    app.invoke('projects:update', { id, label_palette: [label('Баг'), label(name)], began })
  }
  const [project] = app.invoke('projects:list').filter(each => each.id === id)
  expect(project?.label_palette?.map(({ name }) => name)).toEqual(['Баг', 'Раз', 'Два'])
})
