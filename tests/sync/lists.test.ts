/*
 * Checks what becomes of ordered lists, from checklists and board columns to projects and folders,
 * when devices change them apart from each other, join a fleet or come back as an older copy. Most
 * tests spread a common start with `exchange`, let each device change its own store, and exchange
 * again, after which all must read the same list. Moving `world.time` in between makes one change
 * the later one. Checklists are written and compared in a short notation through `checklist` and
 * `listOf`, board lists through the `read` and `save` of `boardLists`.
 */
import { describe, expect, it } from 'vitest'
import { DEFAULT_SPACE_ID } from '../../shared/projects/spaces'
import type { Item } from '../../shared/records'
import { type BoardEntry, boardLists } from './board-lists'
import { Device } from './device'
import { exchange, newPage, startFleet } from './fleet'

// "Паспорт+ Билеты": entries by their texts, each with a tick or without.
const checklist = (text: string) =>
  text
    .split(' ')
    .filter(Boolean)
    .map(word => {
      // `a:new+` becomes the id `a` with the text `new`, ticked, while a bare `a` is both id and
      // text. The plus is cut off before the split, so it gets into neither.
      const [id = '', name = id] = word.replace('+', '').split(':')
      return { id, text: name, done: word.endsWith('+') }
    })

/**
 * The way back from `checklist`: a ticked entry `a` with the text `new` gives `a:new+`, and a text
 * equal to the id is left out. A missing page reads like an empty list.
 */
function listOf(device: Device, page: string): string {
  const list = device.invoke('items:get', { id: page })?.checklist ?? []
  return list
    .map(({ id, text, done }) => `${id}${text === id ? '' : `:${text}`}${done ? '+' : ''}`)
    .join(' ')
}

describe('E2: a checklist that was changed on two devices', () => {
  // A row holds the name, the common start, what `one` writes, what `other` writes a minute later,
  // and the outcome. A side counts by what it changed: in the first row `other` repeats `a`
  // without a tick, as it was at the start, so the tick of `one` stays. A tick outlives mended
  // words, `a` to `a:aaa`, but not new ones, `a` to `a:new`. Entries added in the same words
  // become one, ticked if either was.
  it.each([
    ['has what both added and ticked', 'a b', 'a+ b x', 'a b y', 'a+ b x y'],
    ['lacks what either took out', 'a b c', 'b c', 'a b', 'b'],
    ['keeps what was changed while the other took it out', 'a b', 'a b:new', 'a', 'a b:new'],
    ['has the tick and the mended words of one entry', 'a b', 'a+ b', 'a:aaa b', 'a:aaa+ b'],
    ['has no tick at what was made of the entry', 'a b', 'a+ b', 'a:new b', 'a:new b'],
    ['has once what both added in the same words', 'a', 'a x:new+', 'a y:new', 'a x:new+'],
    ['has what either did with it', 'a', 'a x:new', 'a b y:new+', 'a x:new+ b'],
    ['has the later words where both wrote', 'a', 'a:one', 'a:two', 'a:two'],
    ['has the new order, and what was added', 'a b c', 'c a b', 'a b x c', 'c a b x'],
    ['can begin empty', '', 'a', 'b', 'a b'],
    ['has both moves', 'a b c', 'b a c', 'a c b', 'c b a'],
    [
      'has what both dragged where the later one put it',
      'a b c d',
      'b c d a',
      'b c a d',
      'b c a d',
    ],
  ])('%s', async (_name, before, mine, theirs, both) => {
    // The outcome must not depend on who exchanges first. `third` changes nothing itself and has
    // to arrive at the same list.
    for (const isFirst of [true, false]) {
      const { world, devices } = await startFleet(3)
      const [one, other, third] = devices as [Device, Device, Device]
      const page = newPage(one, 'text')
      one.invoke('items:update', { id: page, checklist: checklist(before) })
      await exchange(world, devices)
      one.invoke('items:update', { id: page, checklist: checklist(mine) })
      world.time += 60_000
      other.invoke('items:update', { id: page, checklist: checklist(theirs) })
      await exchange(world, isFirst ? [one, third, other] : [other, third, one])
      expect(devices.map(device => listOf(device, page))).toEqual([both, both, both])
    }
  })
})

it.each(Object.entries(boardLists))(
  'E2: %s that two devices change in a new store have what each of them did',
  async (name, list) => {
    const { world, devices } = await startFleet(3)
    await exchange(world, devices)
    const [one, other] = devices as [Device, Device]
    const place = name === 'columns' ? DEFAULT_SPACE_ID : one.idsOf('projects')[0]!
    const shown = (entries: BoardEntry[]) => entries.map(({ color, label }) => `${label} ${color}`)
    const [first, second, ...rest] = list.read(one, place) as [BoardEntry, BoardEntry]
    const review = { label: 'Ревью', color: '#111111' }
    const painted = { ...first, color: '#222222' }
    list.save(one, place, [first, review, second, ...rest])
    world.time += 60_000
    // `other` hasn't seen `review`, so a list without it is no removal. Its own change is the
    // colour of the first entry, and the result must have both.
    list.save(other, place, [painted, second, ...rest])
    await exchange(world, devices)
    for (const device of devices) {
      expect(shown(list.read(device, place))).toEqual(shown([painted, review, second, ...rest]))
    }

    const later = { label: 'Потом', color: '#333333' }
    // Now a removal meets an addition. The list of `other` still has the first entry, but only
    // repeats it, and so must not bring it back.
    list.save(one, place, list.read(one, place).slice(1))
    world.time += 60_000
    list.save(other, place, [...list.read(other, place), later])
    await exchange(world, devices)
    for (const device of devices) {
      expect(shown(list.read(device, place))).toEqual(shown([review, second, ...rest, later]))
    }
  },
)

it('E2: more columns than one device can add stay, and can be changed', async () => {
  const { world, devices } = await startFleet(2)
  await exchange(world, devices)
  const { read, save } = boardLists.columns!
  const space = DEFAULT_SPACE_ID
  for (const [at, device] of devices.entries()) {
    const added = Array.from({ length: 7 }, (_, number) => `${at}-${number}`)
    const columns = added.map(label => ({ label, color: '#111111' }))
    save(device, space, [...read(device, space), ...columns])
  }
  await exchange(world, devices)
  const [one, other] = devices as [Device, Device]
  // Three columns at first and seven from each device: 3 + 7 + 7 = 17. Such a list must still be
  // accepted when it is saved with one fewer, and the removal must spread.
  expect(read(one, space)).toHaveLength(17)
  save(one, space, read(one, space).slice(1))
  await exchange(world, devices)
  expect(read(other, space)).toHaveLength(16)
})

it.each([
  ['columns', ['Бэклог', 'Прежняя', 'Ревью', 'Сделано']],
  ['priorities', ['Прежняя', 'Низкий', 'Ревью', 'Высокий', 'Потом']],
])('J6: %s of a device that joins come back among those of the others', async (name, labels) => {
  const { world, devices } = await startFleet(1)
  const [member] = devices as [Device]
  const { read, save } = boardLists[name]!
  const space = DEFAULT_SPACE_ID
  const made = (label: string, id = label) => ({ id, label, color: '#111111' })
  const [first, , last] = read(member, space) as [BoardEntry, BoardEntry, BoardEntry]
  // The middle one of the three goes and `Ревью` takes its place. The newcomer begins with that
  // middle entry too, but the expected labels lack it: what a new store has from the start is not
  // the newcomer's own.
  save(member, space, [first, made('Ревью'), last])
  await exchange(world, devices)
  const newcomer = Device.create(world)
  // `ревью` differs from the member's entry in case and id, and the two must still become one. A
  // task is put on it and another on `Потом`, to show where tasks go when their entry is merged.
  save(newcomer, space, [
    made('Прежняя'),
    ...read(newcomer, space),
    made('ревью', 'own'),
    made('Потом'),
  ])
  const project_id = newcomer.idsOf('projects')[0]!
  const [reviewed, later] = ['own', 'Потом'].map(entry =>
    newcomer.invoke('items:create', {
      ...{ type: 'task', title: entry, project_id, status: entry, priority: entry },
    }),
  ) as [Item, Item]
  world.time += 60_000
  expect(await newcomer.join(member)).toBe(true)
  await exchange(world, [newcomer, member])
  const field = name === 'columns' ? 'status' : 'priority'
  for (const device of [member, newcomer]) {
    expect(read(device, space).map(({ label }) => label)).toEqual(labels)
    const [one, other] = [reviewed, later].map(({ id }) => device.invoke('items:get', { id }))
    expect(one?.[field]).toBe('Ревью')
    // What was done there is done here.
    expect(other?.[field]).toBe(name === 'columns' ? last.id : 'Потом')
  }

  // An older copy has nothing of its own but what was made there.
  const copy = Device.copyOf(world, member.image())
  const others = read(member, space).filter(({ label }) => label !== 'Ревью')
  save(member, space, others)
  await exchange(world, [newcomer, member])
  copy.leaveFleet()
  save(copy, space, [first, made('Новая'), ...read(copy, space).slice(1)])
  expect(await copy.join(member)).toBe(true)
  await exchange(world, [copy, newcomer, member])
  for (const device of [member, newcomer, copy]) {
    const ids = read(device, space).map(({ id }) => id)
    expect(ids.toSorted()).toEqual(['Новая', ...others.map(({ id }) => id)].toSorted())
  }
})

it('J6: two devices that join while some files are late both keep their columns', async () => {
  const { world, devices } = await startFleet(1)
  const [member] = devices as [Device]
  newPage(member, 'text')
  await exchange(world, devices)
  const { read, save } = boardLists.columns!
  const made = [
    { label: 'Ревью', color: '#111111' },
    { label: 'Потом', color: '#222222' },
  ]
  const newcomers = made.map(column => {
    const device = Device.create(world)
    const [first, ...rest] = read(device, DEFAULT_SPACE_ID) as [BoardEntry, ...BoardEntry[]]
    save(device, DEFAULT_SPACE_ID, [first, column, ...rest])
    return device
  })
  for (const newcomer of newcomers) expect(await newcomer.join(member)).toBe(true)
  const { files } = world.shared
  // Holds back the member's log files, so that the newcomers exchange without them at first. When
  // the files come after all, neither newcomer may lose its column.
  const late = [...files].filter(([path]) => path.startsWith(`logs/${member.node()}/`))
  for (const [path] of late) files.delete(path)
  await exchange(world, newcomers)
  for (const [path, file] of late) files.set(path, file)
  await exchange(world, newcomers)
  const before = read(member, DEFAULT_SPACE_ID)
  save(member, DEFAULT_SPACE_ID, [...before, { label: 'Архив', color: '#333333' }])
  devices.push(...newcomers)
  await exchange(world, devices)
  for (const device of devices) {
    const labels = read(device, DEFAULT_SPACE_ID).map(({ label }) => label)
    expect(labels).toEqual(expect.arrayContaining(['Ревью', 'Потом', 'Архив']))
  }
})

it('J6: an older copy that joins undoes nothing in a checklist, though its page was changed since', async () => {
  const { world, devices } = await startFleet(1)
  const [member] = devices as [Device]
  const page = newPage(member, 'text')
  member.invoke('items:update', { id: page, checklist: checklist('a b c') })
  await exchange(world, devices)
  const copy = Device.copyOf(world, member.image())
  member.invoke('items:update', { id: page, checklist: checklist('a+ b:new') })
  await exchange(world, devices)
  world.time += 60_000
  copy.leaveFleet()
  // Written a minute after the member's last change, but only `x` is new here. `a`, `b` and `c`
  // stand as they were when the copy was taken, so they neither undo the tick and the new words
  // nor bring `c` back.
  copy.invoke('items:update', { id: page, title: 'Другое', checklist: checklist('a b c x') })
  expect(await copy.join(member)).toBe(true)
  await exchange(world, [copy, member])
  for (const device of [member, copy]) expect(listOf(device, page)).toBe('a+ b:new x')
})

it.each([
  ['at once', 0],
  ['one after the other', 60_000],
])(
  'E2: a checklist has what two copies of one home put in %s before they joined anew',
  async (_name, later) => {
    const { world, devices } = await startFleet(2)
    const [one, member] = devices as [Device, Device]
    const page = newPage(one, 'text')
    // The copy has the identity of `one` as well as its data: revoking `one.node()` below shuts
    // out both. With a distance of 0 the two changes don't even differ in time, and still neither
    // may swallow the other.
    const copy = Device.copyOf(world, one.image())
    one.invoke('items:update', { id: page, checklist: checklist('a') })
    world.time += later
    copy.invoke('items:update', { id: page, checklist: checklist('b') })
    await member.revoke(one.node())
    await exchange(world, [member])
    for (const each of [one, copy]) {
      expect(await each.cycle()).toBe('revoked')
      expect(await each.join(member)).toBe(true)
    }
    await exchange(world, [one, copy, member])
    for (const device of [one, copy, member]) {
      expect(listOf(device, page).split(' ').sort()).toEqual(['a', 'b'])
    }
  },
)

it('E2: a project that comes back takes no label from another device', async () => {
  const { world, devices } = await startFleet(2)
  const [one, other] = devices as [Device, Device]
  const page = newPage(one, 'text')
  await exchange(world, devices)
  const { read, save } = boardLists['labels of a project']!
  const project = one.invoke('items:get', { id: page })!.project_id
  const labels = [...read(one, project), { label: 'Ревью', color: '#111111' }]
  save(one, project, labels)
  world.time += 60_000
  other.invoke('projects:delete', { id: project })
  // The project comes back a minute after the label was added, from a device that has never seen
  // that label. Its later time must not make its list count as a change.
  other.invoke('items:trash-restore', { id: page })
  await exchange(world, devices)
  for (const device of devices) expect(read(device, project)).toEqual(labels)
})

it('E5: a removed column comes back for the card that another device put into it', async () => {
  const { world, devices } = await startFleet(3)
  const [one, other] = devices as [Device, Device]
  const project_id = one.idsOf('projects')[0]!
  const task = (status: string) =>
    one.invoke('items:create', { type: 'task', title: status, project_id, status }).id
  const [known, late] = [task('in_progress'), task('todo')]
  await exchange(world, devices)
  const { read, save } = boardLists.columns!
  const columns = read(one, DEFAULT_SPACE_ID)
  // Filters the `columns` read at the start, not the present list, so it can be used again once
  // the column is back.
  const remove = (id: string) =>
    save(
      one,
      DEFAULT_SPACE_ID,
      columns.filter(column => column.id !== id),
    )
  remove('in_progress')
  await exchange(world, devices)
  expect(devices.map(device => read(device, DEFAULT_SPACE_ID).length)).toEqual([2, 2, 2])

  save(one, DEFAULT_SPACE_ID, columns)
  await exchange(world, devices)
  remove('in_progress')
  world.time += 60_000
  other.invoke('items:move', { id: late, status: 'in_progress' })
  await exchange(world, devices)
  for (const device of devices) {
    expect(read(device, DEFAULT_SPACE_ID)).toEqual(columns)
    const statuses = [known, late].map(id => device.invoke('items:get', { id })?.status)
    expect(statuses).toEqual(['todo', 'in_progress'])
  }
})

it('E6: a level of priority stays that one device removes while another gives it to a task', async () => {
  const { world, devices } = await startFleet(3)
  const [one, other] = devices as [Device, Device]
  const project_id = one.idsOf('projects')[0]!
  const task = (priority: string) =>
    one.invoke('items:create', { type: 'task', title: priority, project_id, priority }).id
  const [known, late] = [task('high'), task('medium')]
  await exchange(world, devices)
  const { read, save } = boardLists.priorities!
  const levels = read(one, '')
  const remove = (device: Device, id: string) =>
    save(
      device,
      '',
      read(device, '').filter(level => level.id !== id),
    )
  const ids = () => devices.map(device => read(device, '').map(({ id }) => id))

  // Before the other one has removed it, by the clock, and even before that one has used it.
  one.clockErrorMs = 20 * 60_000
  other.invoke('items:update', { id: late, priority: 'low' })
  world.time += 60_000
  // `one` gives the level itself and takes it back, with a cycle after each step, so as far as it
  // knows no task has `low` when it removes it. `other` doesn't exchange before that, so its use
  // of the level comes as news.
  for (const priority of ['low', 'high']) {
    one.invoke('items:update', { id: known, priority })
    await one.cycle()
  }
  remove(one, 'low')
  await exchange(world, devices)
  expect(devices.map(device => read(device, ''))).toEqual([levels, levels, levels])

  // The user agreed to what happens to those that he knew.
  remove(one, 'high')
  await exchange(world, devices)
  expect(ids()).toEqual(Array(3).fill(['low', 'medium']))
  for (const { invoke } of devices) {
    // The task keeps `high` though no such level is left: removing a level doesn't rewrite the
    // tasks that had it.
    expect(invoke('items:get', { id: known })?.priority).toBe('high')
    expect(invoke('items:get', { id: late })?.priority).toBe('low')
  }

  // Given while the list without it is on its way.
  remove(one, 'medium')
  await exchange(world, [one], 1)
  // Acts only when the last file read was a log, so the level is given to a task while `other` is
  // fetching the removal. `medium` has to stay for that task.
  other.meanwhile = async () => {
    const isOnItsWay = world.shared.reads.at(-1)?.startsWith('logs/')
    if (isOnItsWay) other.invoke('items:update', { id: known, priority: 'medium' })
  }
  await exchange(world, [other, ...devices])
  expect(ids()).toEqual(Array(3).fill(['low', 'medium']))
})

it('E2: of the columns of a space a project lacks those that either device took out', async () => {
  const { world, devices } = await startFleet(2)
  await exchange(world, devices)
  const [one, other] = devices as [Device, Device]
  const project = one.idsOf('projects')[0]!
  const choose = ({ invoke }: Device, columns: string[]) =>
    invoke('settings:save', { kanbanColumnsByProject: { [project]: columns } })
  choose(one, ['in_progress', 'done'])
  world.time += 60_000
  choose(other, ['todo', 'done'])
  await exchange(world, devices)
  for (const { invoke } of devices) {
    expect(invoke('settings:get').kanbanColumnsByProject).toEqual({ [project]: ['done'] })
  }
})

// A row gives the ways to create, list and reorder one kind, so the same drags are tried on each.
// `dragged` goes along with the order, because between `a b c` and `b a c` either `a` or `b` may
// have moved.
it.each([
  [
    'spaces',
    ({ invoke }: Device, name: string) => invoke('folders:create', { name }),
    ({ invoke }: Device) => invoke('folders:list'),
    ({ invoke }: Device, folder_ids: string[], dragged: string) =>
      invoke('folders:reorder', { folder_ids, dragged }),
  ],
  [
    'projects',
    ({ invoke }: Device, name: string) => invoke('projects:create', { name }),
    ({ invoke }: Device) => invoke('projects:list'),
    ({ invoke }: Device, project_ids: string[], dragged: string) =>
      invoke('projects:reorder', { updates: [{ folder_id: null, project_ids }], dragged }),
  ],
  [
    'folders of a project',
    (device: Device, name: string) =>
      device.invoke('item-folders:create', { project_id: device.idsOf('projects')[0]!, name }),
    (device: Device) =>
      device.invoke('item-folders:list', { project_id: device.idsOf('projects')[0]! }),
    (device: Device, folder_ids: string[], dragged: string) =>
      device.invoke('item-folders:reorder', {
        ...{ project_id: device.idsOf('projects')[0]!, folder_ids, dragged },
      }),
  ],
])(
  'R3: of %s that two devices drag each stands where it was put',
  async (_name, create, list, reorder) => {
    const { world, devices } = await startFleet(2)
    const [one, other] = devices as [Device, Device]
    await exchange(world, devices)
    const [a, b, c] = ['a', 'b', 'c'].map(name => create(one, name).id) as [string, string, string]
    await exchange(world, devices)
    const others = list(one).flatMap(({ id }) => ([a, b, c].includes(id) ? [] : [id]))
    // `one` puts `a` behind `b`, and `other` puts `c` in front of `b`. Both hold only in `c b a`.
    reorder(one, [...others, b, a, c], a)
    reorder(other, [...others, a, c, b], c)
    await exchange(world, devices)
    for (const device of devices) {
      expect(list(device).map(({ id }) => id)).toEqual([...others, c, b, a])
    }
  },
)

it('T1: only a checklist that lost words becomes a version', async () => {
  const { world, devices } = await startFleet(2)
  const [one, other] = devices as [Device, Device]
  const page = newPage(one, 'text')
  one.invoke('items:update', { id: page, checklist: checklist('a b') })
  await exchange(world, devices)
  const versions = () => one.invoke('versions:list', { itemId: page }).length
  const before = versions()
  one.invoke('items:update', { id: page, checklist: checklist('a b mine') })
  const known = versions()
  expect(known).toBe(before)
  other.invoke('items:update', { id: page, checklist: checklist('b a+ c') })
  await exchange(world, devices)
  expect(versions()).toBe(known)

  world.time += 60_000
  // The same list as before, but then `other` hadn't seen `mine`, and nothing was lost. By now
  // `mine` has reached it, so leaving it out is a removal, and the lost words go into one new
  // version.
  other.invoke('items:update', { id: page, checklist: checklist('b a+ c') })
  await exchange(world, devices)
  expect(one.kept(page)).toContain('mine')
  expect(versions()).toBe(known + 1)
})

// It passes the stamps of entries on, and writes none: so its own lists have none.
async function changeOnOlder(device: Device, page: string, list: string): Promise<void> {
  device.invoke('items:update', { id: page, checklist: checklist(list) })
  await device.cycle(0)
  // There is no condition, so the stamps go from the state of all records, not only this page; a
  // state without that path stays as it is.
  device.store.run(
    `UPDATE sync_records SET state = json_remove(state, '$.live.values.checklist.stamps')`,
  )
  device.store.run('DELETE FROM sync_lists')
}

describe('E4: a list that an older program wrote while another device changed it', () => {
  // Without stamps, what the older program took out must still be told from what it never had. In
  // the second row it had `b`, which goes, but not `x`, which stays.
  it.each([
    ['takes nothing back', 'a b', 'a+ b x', 'a b y', 'a+ b x y'],
    ['lacks what was taken out there', 'a b c', 'a b c x', 'a c', 'a c x'],
    ['has what was done to an entry there', 'a b', 'a:new b', 'a b+', 'a:new b+'],
  ])('%s', async (_name, before, mine, theirs, both) => {
    const { world, devices } = await startFleet(3)
    const [one, older, third] = devices as [Device, Device, Device]
    const page = newPage(one, 'text')
    one.invoke('items:update', { id: page, checklist: checklist(before) })
    await exchange(world, devices)
    one.invoke('items:update', { id: page, checklist: checklist(mine) })
    world.time += 60_000
    await changeOnOlder(older, page, theirs)
    await exchange(world, [older, third, one])
    expect(devices.map(device => listOf(device, page))).toEqual([both, both, both])
  })

  it('lacks what it knew and took out', async () => {
    const { world, devices } = await startFleet(3)
    const [one, older] = devices as [Device, Device]
    const page = newPage(one, 'text')
    for (const list of ['a b', 'a b x']) {
      one.invoke('items:update', { id: page, checklist: checklist(list) })
      await exchange(world, devices)
    }
    world.time += 60_000
    // Here `x` was exchanged beforehand, so its absence from this list is a removal.
    await changeOnOlder(older, page, 'a b')
    await exchange(world, devices)
    expect(devices.map(device => listOf(device, page))).toEqual(['a b', 'a b', 'a b'])
  })
})
