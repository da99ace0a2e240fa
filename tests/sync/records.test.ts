/*
 * Plays out what happens when two or three devices change the same records before they have read
 * each other, and checks that they end up showing the same. A test starts a small fleet, writes on
 * the devices through their own commands, and lets exchange run their cycles in a chosen order,
 * which carries the writing across. The devices share one world, whose time moves only when a test
 * or exchange moves it, while a device can add an error of its own to that. The order of writes,
 * steps of time and cycles is therefore the scenario itself: an exchange put in too early lets a
 * device know what it was meant to have missed.
 */
import Database from 'better-sqlite3-multiple-ciphers'
import { expect, it } from 'vitest'
import { noteChanges } from '../../backend/store/change-notes'
import { type KindName, kindNamed, kindNames } from '../../backend/store/synced-tables'
import { joinByOpenKey, storeOpenKey } from '../../backend/sync/joining/invitations'
import { openSealedPage } from '../../backend/sync/records/locked-pages'
import { returnDevice } from '../../backend/sync/roster/members'
import { Device, type Image } from './device'
import { startFleet } from './fleet'
import { protectedBy } from './passwords'
import type { World } from './world'

const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS

// Two devices and a page that both have.
async function startPair() {
  // The page is exchanged before it is handed out, so a test begins with both devices knowing it.
  // Whatever they write after that without an exchange is written at the same time as far as sync
  // is concerned.
  const { world, devices } = await startFleet(2)
  const [one, other] = devices as [Device, Device]
  const project = one.idsOf('projects')[0]!
  const page = one.newItem(project, 'first')
  await exchange(world, one, other)
  return { world, one, other, project, page }
}

/**
 * Runs the devices in the given order, twice over. With one and other that makes one, other, one,
 * other: what other writes in the first round reaches one in the second. The clock moves a minute
 * before each cycle, so two devices cost four minutes. A cycle that ends in anything but null
 * fails the test on the spot.
 */
async function exchange(world: World, ...devices: Device[]): Promise<void> {
  for (let round = 0; round < 2; round++) {
    for (const device of devices) {
      world.time += MINUTE_MS
      expect(await device.cycle()).toBeNull()
    }
  }
}

// Walks through the columns of the synced tables instead of naming them, so that a column added to
// a table is tested without a change here.
it('R1: a change of any column is noted as one of its field', async () => {
  const { one, project, page } = await startPair()
  // These lines fill tables that would otherwise be empty. notesOf changes the row with the
  // highest id, and in an empty table it would find none and see no note.
  const folder = one.invoke('item-folders:create', { project_id: project, name: 'Планы' })
  one.invoke('folders:create', { name: 'Работа' })
  one.invoke('templates:save', { name: 'Встреча', body: '<p>Кто был</p>' })
  one.addFile(page, 'file')
  one.store.run("INSERT INTO destroyed_blobs VALUES ('a hash', '2026')")
  one.invoke('items:move-to-folder', { item_id: page, folder_id: folder.id })
  const { store } = one
  // These columns are left out of both checks below: no note is asked for when they change, and
  // the last values of a deleted place must not contain them.
  const ownOfDevice = ['id', 'row', 'active_version_id', 'deletion_id']
  for (const name of kindNames) {
    const { fields, isPlace, table, text = {} } = kindNamed(name)
    // Turns the description of a kind round, from field to columns into column to field. The text
    // columns are described apart from the others and join in as one more field called text.
    const fieldOf = new Map(
      Object.entries({ ...fields, text }).flatMap(([field, columns]) =>
        Object.keys(columns).map(column => [column, field]),
      ),
    )
    const columns = store
      .all<{ name: string }>('SELECT name FROM pragma_table_info(?)', table)
      .filter(column => !ownOfDevice.includes(column.name))
    for (const { name: column } of columns) {
      // A column that no field claims gives undefined here. The expected list is then [undefined],
      // which no note can equal, so the test fails until the column has been given a field.
      const field = fieldOf.get(column)
      // Nobody can change how something was made.
      const expected = field === 'made' ? [] : [field]
      // The new value has to differ from the old one whatever the column holds: 5 becomes 6 and
      // 'a' becomes 'ax'. An empty column becomes 'x', because concat takes NULL as an empty
      // string, where the || operator would leave it NULL and change nothing.
      const change = `SET ${column} =
        CASE typeof(${column}) WHEN 'integer' THEN ${column} + 1 WHEN 'real' THEN ${column} + 1
        ELSE concat(${column}, 'x') END`
      const notes = notesOf(name, `UPDATE ${table} ${change}`)
      // The column stands on both sides of the comparison only so that a failure says which one it
      // was.
      expect([column, notes.map(({ fields }) => fields)]).toEqual([column, expected])
    }
    // For a place the note of a deletion must also carry the values it had, since the place may
    // have to be made again from them.
    if (!isPlace) continue
    const [note] = notesOf(name, `DELETE FROM ${table}`)
    const names = columns.map(column => column.name).sort()
    expect(Object.keys(JSON.parse(note!.last_values!)).sort()).toEqual(names)
  }

  // Tries a change on one row and returns the notes of that kind it left, then takes everything
  // back by throwing out of the write. So each column is tested on the same rows, and a deletion
  // does not take the row away from the next kind.
  function notesOf(kind: KindName, change: string) {
    let notes: { fields: string; last_values: string | null }[] = []
    const undo = new Error('Only to see what it does')
    try {
      store.write(() => {
        // Adding 'x' to a column that refers to another table breaks the reference. Deferred
        // checks wait for the commit, which never comes here. SQLite drops this setting at the end
        // of a transaction, so it is set inside each one.
        store.sql('PRAGMA defer_foreign_keys = ON').run()
        // Earlier notes would be counted as well, those of the setup above among them.
        store.run('DELETE FROM sync_changes')
        store.run(`${change} WHERE id = (SELECT max(id) FROM ${kindNamed(kind).table})`)
        // Records are named kind/id, so the pattern leaves out notes that the same change causes
        // for other kinds.
        notes = store.all(
          'SELECT fields, last_values FROM sync_changes WHERE record GLOB ?',
          `${kind}/*`,
        )
        throw undo
      })
    } catch (error) {
      // Compared by identity: an error of the SQL itself is passed on and not mistaken for the
      // planned one.
      if (error !== undo) throw error
    }
    return notes
  }
})

// As if the program had not known this field yet, whose columns can be empty.
const YOUNG_FIELD = 'look'

it('R3: a record that is older than one of its fields is shown, and says nothing of it', async () => {
  const { world, one, other, project } = await startPair()
  const page = one.newItem(project, 'words')
  await one.cycle(0)
  // Takes the name of the field out of the stored state before the record is exchanged. The comma
  // goes with it, so that what remains is still valid JSON.
  one.store.run(`UPDATE sync_records SET state = replace(state, '"${YOUNG_FIELD}",', '')`)
  await exchange(world, one, other)
  expect(other.items()).toContain(page)

  one.invoke('items:update', { id: page, layout_width: 'full' })
  await one.cycle(0)
  // The title is written later than the width, on a device that does not know of the width. Both
  // must hold in the end, because they belong to different fields and the later one does not
  // replace the whole record.
  world.time += MINUTE_MS
  // It has not heard of that yet.
  other.write(page, 'title', 'Название')
  await exchange(world, other, one)
  for (const device of [one, other]) {
    expect(device.invoke('items:get', { id: page })).toMatchObject({
      ...{ title: 'Название', layout_width: 'full' },
    })
  }
})

it('R3: what a newer program said before this one knew the field is shown once it does', async () => {
  const { world, one, other, page } = await startPair()
  const image = other.image()
  const database = new Database(image.store)
  // Puts the value into the state of the record alone and leaves the row of the page as it is.
  // That is how a store looks that took in a field it could not show. The test passes only if the
  // width finds its way from the state to the row.
  database.exec(`
    UPDATE sync_records SET state = json_set(state, '$.live.values.${YOUNG_FIELD}',
      json_object('base_font_size_px', NULL, 'layout_width', 'full')) WHERE id = 'item/${page}';
    DROP TRIGGER sync_item`)
  // Runs on the altered copy, with the trigger for items gone, before the device starts from it
  // again.
  noteChanges(database)
  other.restore({ ...image, store: database.serialize() })
  database.close()
  await exchange(world, other, one)
  expect(other.invoke('items:get', { id: page })?.layout_width).toBe('full')
})

it('T2 to T4: the later text holds, and both devices know of the other one', async () => {
  const { world, one, other, page } = await startPair()
  one.write(page, 'text', 'earlier')
  // Without this minute neither text would be the later one, and the outcome would not hang on the
  // order tested here.
  world.time += MINUTE_MS
  other.write(page, 'text', 'later')
  await exchange(world, one, other)

  for (const device of [one, other]) {
    expect(device.invoke('items:get', { id: page })?.body).toBe('<p>later</p>')
  }
  // The two devices are told different things. The one whose text lost has nothing to decide and
  // finds the matter in its history, while the one whose text holds gets the conflict with the
  // losing text as a version.
  expect(one.invoke('sync:conflicts-list')).toEqual([])
  expect(one.invoke('sync:conflicts-history', {})).toMatchObject([
    { itemId: page, node: one.node(), resolvedAt: expect.any(String) },
  ])
  const [conflict] = other.invoke('sync:conflicts-list')
  expect(conflict).toMatchObject({ itemId: page, node: one.node() })
  const { versionId } = conflict!
  expect(other.invoke('versions:get', { id: versionId }).body).toBe('<p>earlier</p>')

  // Turns the outcome round: the earlier text becomes the body on both devices, and the later one
  // must still be found among what is kept of the page.
  other.invoke('sync:resolve-conflict', { versionId, action: 'take-incoming' })
  expect(other.invoke('sync:conflicts-list')).toEqual([])
  await exchange(world, one, other)
  expect(one.invoke('items:get', { id: page })?.body).toBe('<p>earlier</p>')
  expect(other.kept(page)).toContain('later')
})

it('T5: a page that was open keeps what is typed, and the text that came meanwhile', async () => {
  const { world, one, other, page } = await startPair()
  // The page is opened before the other text arrives, so what is typed afterwards was begun
  // without knowledge of it.
  other.openPage(page)
  one.write(page, 'text', 'from elsewhere')
  await exchange(world, one, other)
  other.write(page, 'text', 'typed')
  other.write(page, 'text', 'typed on')

  expect(other.invoke('items:get', { id: page })?.body).toBe('<p>typed on</p>')
  const conflicts = other.invoke('sync:conflicts-list')
  // Typing went on in two writes, yet there must be one conflict and not two: the list has to have
  // exactly this length.
  expect(conflicts).toMatchObject([{ itemId: page, node: one.node() }])
  const version = other.invoke('versions:get', { id: conflicts[0]!.versionId })
  expect(version.body).toBe('<p>from elsewhere</p>')
})

it('T4: who lost a text is told of it until he has read that, or the page says it again', async () => {
  const { world, one, other, page } = await startPair()
  one.write(page, 'text', 'of one')
  world.time += MINUTE_MS
  other.write(page, 'text', 'of the other')
  await exchange(world, one, other)
  const [unread, ...more] = one.invoke('sync:conflicts-unread')
  // Spreading the rest into the list makes sure that there is one unread entry and no second.
  expect([unread?.isRestored, ...more]).toEqual([false])
  expect(other.invoke('sync:conflicts-unread')).toEqual([])

  // Writing the lost text into the page once more settles the matter without the notice having
  // been read.
  one.invoke('items:update', { id: page, body: '<p>of one</p>' })
  await one.cycle()
  expect(one.invoke('sync:conflicts-unread')).toEqual([])
})

it('T6: a goal that lost becomes one page, also when its writer never comes back', async () => {
  const { world, one, other, project } = await startPair()
  one.writeGoal(project, 'goal of one')
  await one.cycle()
  world.time += MINUTE_MS
  other.writeGoal(project, 'goal of the other')
  // Only the second device runs here, so it has to make the page for the lost goal without any
  // help from the first.
  await exchange(world, other)
  // The argument goes on past the table name with a join and a condition, which finds pages by
  // their text.
  const pages = (device: Device) =>
    device.idsOf("item_bodies JOIN items ON id = item_id WHERE body = '<p>goal of one</p>'")
  const lost = pages(other)
  expect(lost).toHaveLength(1)
  await exchange(world, one, other)
  // The ids are compared, not just the number. If each device made a page of its own for the lost
  // goal, there would be two after the exchange.
  for (const device of [one, other]) expect(pages(device)).toEqual(lost)
})

it('T6: a goal that lost while its project was deleted is there again with the project', async () => {
  const { world, one, other, project } = await startPair()
  one.writeGoal(project, 'goal of one')
  one.newItem(project, 'put into it')
  await one.cycle()
  world.time += MINUTE_MS
  other.writeGoal(project, 'goal of the other')
  // Before it could read anything.
  await other.cycle(0)
  // The deletion is made without knowledge of the goal and the page from the other device, and
  // that is why the project has to return.
  other.deleteProject(project)
  await exchange(world, other)
  expect(other.idsOf('projects')).toContain(project)
  const texts = other.items().map(id => other.kept(id))
  // One match and no more: the lost goal may not turn up twice because its project went and came
  // back.
  expect(texts.filter(text => text.includes('goal of one'))).toHaveLength(1)
})

it('D2: what was written in a project and a folder right before they were deleted comes back too', async () => {
  const { world, one, other, project } = await startPair()
  const folder = { project_id: project, parent_id: null }
  const { id: outer } = one.invoke('item-folders:create', { ...folder, name: 'Сад' })
  const { id: inner } = one.invoke('item-folders:create', {
    ...{ project_id: project, parent_id: outer, name: 'Грядки' },
  })
  await exchange(world, one, other)
  // No cycle runs between these two changes and the deletion. The last goal and the last name of
  // the folder must therefore travel together with the deletion, or the project would return with
  // older ones.
  one.writeGoal(project, 'typed last')
  one.invoke('item-folders:update', { project_id: project, id: inner, name: 'Теплица' })
  one.invoke('projects:delete', { id: project })
  const page = other.newItem(project, 'put into it')
  // The page is put into the inner folder only, but the outer one has to come back too, as the
  // inner one's parent_id must point to it.
  other.invoke('items:move-to-folder', { item_id: page, folder_id: inner })
  await exchange(world, one, other)
  for (const { store } of [one, other]) {
    expect(store.get('SELECT goal FROM projects WHERE id = ?', project)).toEqual({
      goal: 'typed last',
    })
    expect(store.get('SELECT name, parent_id FROM item_folders WHERE id = ?', inner)).toEqual({
      ...{ name: 'Теплица', parent_id: outer },
    })
  }
})

it('D2: what was put into a deleted project brings it back, for as long as it is there', async () => {
  const { world, one, other, project, page } = await startPair()
  one.invoke('projects:delete', { id: project })
  const folder = other.invoke('item-folders:create', { project_id: project, name: 'Планы' })
  const added = other.newItem(project, 'added')
  other.invoke('items:move-to-folder', { item_id: added, folder_id: folder.id })
  await exchange(world, one, other)
  for (const device of [one, other]) {
    // Only what was added brings the project back. The page that was there before stays in the
    // trash, and the new folder is the only one.
    expect(device.items()).toEqual([added])
    expect(device.items(true)).toEqual([page])
    expect(device.idsOf('item_folders')).toEqual([folder.id])
  }

  // Nobody deletes the project a second time. Once the page is in the trash and the folder is
  // gone, nothing holds the project any longer, and the first deletion takes effect again.
  one.invoke('items:delete', { id: added })
  other.invoke('item-folders:delete', { project_id: project, id: folder.id })
  await exchange(world, one, other)
  for (const device of [one, other]) expect(device.idsOf('projects')).not.toContain(project)
})

it('D2: a project and a space that come back have the columns of their boards', async () => {
  const { world, one, other, project } = await startPair()
  const { id: space } = one.invoke('folders:create', { name: 'Работа' })
  const columns = ['todo', 'review', 'done'].map(id => ({ id, label: id, color: '#3b82f6' }))
  const shown = { kanbanBySpace: { [space]: { columns } } }
  one.invoke('settings:save', shown)
  one.invoke('projects:update', { id: project, folder_id: space })
  const kanbanColumnsByProject = { [project]: ['review', 'todo'] }
  one.invoke('settings:save', { kanbanColumnsByProject })
  await exchange(world, one, other)

  one.invoke('projects:delete', { id: project })
  one.invoke('spaces:delete', { spaceId: space, transferToSpaceId: '__default__' })
  await one.cycle()
  expect(one.invoke('settings:get')).toMatchObject({
    kanbanBySpace: {},
    kanbanColumnsByProject: {},
  })
  // One page written in the project is enough to bring back the project, the space it was in, and
  // the board columns of both, although the settings had been changed on the other device.
  other.newItem(project, 'written meanwhile')
  await exchange(world, other, one)
  for (const device of [one, other]) {
    expect(device.invoke('settings:get')).toMatchObject({ ...shown, kanbanColumnsByProject })
  }
})

it('D2: a page taken out of the trash brings its project back, whoever deleted that', async () => {
  const { world, one, other, project, page } = await startPair()
  one.invoke('projects:update', { id: project, name: 'Сад', color: '#a855f7' })
  await exchange(world, one, other)
  other.deleteProject(project)
  await exchange(world, other, one)
  expect(one.idsOf('projects')).not.toContain(project)
  // Restored on the device that did not delete the project, so the name and the colour cannot come
  // from anything only the deleting device remembers.
  one.invoke('items:trash-restore', { id: page })
  await exchange(world, one, other)
  for (const { store } of [one, other]) {
    expect(store.get('SELECT name, color FROM projects WHERE id = ?', project)).toEqual({
      name: 'Сад',
      color: '#a855f7',
    })
  }
})

it.each([
  ['on the device that deleted it', true],
  ['on another one', false],
])('D2: a project comes back from the trash with its folders, %s', async (_where, isDeleter) => {
  const { world, one, other, project, page } = await startPair()
  const folder = { project_id: project, parent_id: null }
  const { id: outer } = one.invoke('item-folders:create', { ...folder, name: 'Сад' })
  const { id: inner } = one.invoke('item-folders:create', {
    ...{ project_id: project, parent_id: outer, name: 'Грядки' },
  })
  one.invoke('items:move-to-folder', { item_id: page, folder_id: inner })
  const second = one.newItem(project, 'second')
  one.invoke('items:move-to-folder', { item_id: second, folder_id: outer })
  await exchange(world, one, other)
  one.invoke('projects:delete', { id: project })
  await exchange(world, one, other)
  // The page in the inner folder comes first, at a moment when neither folder is there, and it
  // needs both. The exchange in between lets the second page come back into a project that already
  // exists again.
  for (const id of [page, second]) {
    const device = isDeleter ? one : other
    device.invoke('items:trash-restore', { id })
    await exchange(world, one, other)
  }
  for (const { invoke } of [one, other]) {
    expect(invoke('item-folders:list', { project_id: project })).toMatchObject([
      { id: inner, parent_id: outer, name: 'Грядки' },
      { id: outer, parent_id: null, name: 'Сад' },
    ])
    expect(invoke('items:get', { id: page })?.sidebar_folder_id).toBe(inner)
    expect(invoke('items:get', { id: second })?.sidebar_folder_id).toBe(outer)
  }
})

it.each([
  ['on the device that deleted it', false],
  ['on one that came later', true],
])(
  'D2: a project that a page brings back from the trash says what was written in it last, %s',
  async (_where, isNew) => {
    const { world, one, other, project, page } = await startPair()
    one.invoke('projects:delete', { id: project })
    const written = { name: 'Сад', icon: '🌳' }
    // Written after the deletion by a device that has not heard of it. The device that deleted the
    // project never had this name and icon, so its own last values would be the wrong ones to
    // bring back.
    other.invoke('projects:update', { id: project, ...written })
    await exchange(world, one, other)
    const devices = [one, other]
    if (isNew) {
      // The new device goes to the front, which makes it the one that restores the page below. It
      // never saw the project alive and has to rely on what it reads when it joins.
      devices.unshift(Device.create(world))
      expect(await devices[0]!.join(one)).toBe(true)
      await exchange(world, ...devices)
    }
    devices[0]!.invoke('items:trash-restore', { id: page })
    await exchange(world, ...devices)
    for (const { store } of devices) {
      expect(store.get('SELECT name, icon FROM projects WHERE id = ?', project)).toEqual(written)
    }
  },
)

it('L5: a device that is killed right after it has read something still shows what follows from it', async () => {
  const { world, one, other, project } = await startPair()
  one.invoke('projects:delete', { id: project })
  const added = other.newItem(project, 'added')
  await exchange(world, one, other)
  one.invoke('items:delete', { id: added })
  expect(await one.cycle()).toBeNull()

  const { store } = other
  // Bound, because it is called on its own once the method of the store has been replaced.
  const write = store.write.bind(store)
  const images: Image[] = []
  const number = () => store.get<{ number: number }>('SELECT number FROM sync_read_heads')?.number
  const before = number()
  // Watches the writes and keeps an image after each one that finds the number of the read head
  // moved on. The first image is the store as a device would leave it if it died right after
  // reading.
  store.write = change => {
    const done = write(change)
    // A write can lie within another one. Until the outermost has ended, an image would show a
    // state that no restart could find.
    if (!store.isWriting && number() !== before) images.push(other.image())
    return done
  }
  expect(await other.cycle()).toBeNull()
  // From here on the deletion of the page already counts as read and will not arrive as news. That
  // the project has lost its last page must be found from what is stored.
  other.restore(images[0]!)
  await exchange(world, other, one)
  expect(other.idsOf('projects')).not.toContain(project)
})

it('D2: a deleted folder does not come back for a page of another project', async () => {
  const { world, one, other, project, page } = await startPair()
  const { id } = one.invoke('item-folders:create', { project_id: project, name: 'Планы' })
  const elsewhere = one.invoke('projects:create', { name: 'Дом' }).id
  await exchange(world, one, other)
  one.invoke('items:move-to-folder', { item_id: page, folder_id: id })
  const place = { project_id: project, target_project_id: elsewhere, parent_id: null }
  other.invoke('item-folders:move', { ...place, id })
  // Only this device runs, so the move to the other project goes out before the folder is deleted
  // there, and the first device still has its page in the folder at the former place.
  expect(await other.cycle()).toBeNull()
  other.invoke('item-folders:delete', { project_id: elsewhere, id })
  // Repeated, with a new title each time, because the folder might also return later, when the
  // page is next written and its old place is looked at again.
  for (let round = 0; round < 3; round++) {
    await exchange(world, one, other)
    for (const device of [one, other]) {
      expect(device.idsOf('item_folders')).toEqual([])
      expect(device.items()).toEqual([page])
    }
    one.write(page, 'title', `Round ${round}`)
  }
})

it('L1: what lies in a project that got lost with its devices is shown, and so is the project if it comes', async () => {
  const { world, devices } = await startFleet(3)
  const [maker, reader, home] = devices as [Device, Device, Device]
  const page = home.newItem(home.idsOf('projects')[0]!, 'words')
  // Naming the devices twice gives each of them four cycles, so all three know the page before two
  // of them go on without the third.
  await exchange(world, ...devices, ...devices)
  const { id: project } = maker.invoke('projects:create', { name: 'Сад и дом!' })
  maker.invoke('items:update', { id: page, project_id: project })
  await exchange(world, maker, reader)
  reader.write(page, 'text', 'newer words')
  await exchange(world, reader)
  // Both are stolen before anybody else has read what the first one wrote.
  const makerNode = maker.node()
  await home.revoke(makerNode)
  // The first revocation gets a cycle of its own, before the device that had passed on newer words
  // is revoked as well.
  await home.cycle()
  await home.revoke(reader.node())
  const newest = Device.create(world)
  expect(await newest.join(home)).toBe(true)
  for (let day = 0; day < 2; day++) {
    world.time += DAY_MS
    await exchange(world, home, newest)
  }
  // The exclamation mark tells two states apart. While the project's own record is out of reach
  // its name is shown without the mark, and with it once the maker's writing has been read.
  const shown = (device: Device) => [
    device.invoke('items:get', { id: page })?.project_id,
    device.invoke('projects:list').find(({ id }) => id === project)?.name,
  ]
  for (const device of [home, newest]) {
    expect(device.kept(page)).toContain('newer words')
    expect(shown(device)).toEqual([project, 'Сад и дом'])
  }

  await returnDevice(home.exchange(), makerNode)
  // The home device stands in the list twice, so it reads again straight after the maker has run,
  // and before the newest device does.
  await exchange(world, home, maker, home, newest)
  for (const device of [home, newest]) expect(shown(device)).toEqual([project, 'Сад и дом!'])
})

it('L1: a project whose device has not come into sight yet is waited for', async () => {
  const { world, one, other } = await startPair()
  const { id: project } = one.invoke('projects:create', { name: 'Сад' })
  await exchange(world, one, other)
  const page = other.newItem(project, 'words')
  // Has to be stored and exchanged first, since the new device joins with this key below and not
  // through another device.
  await storeOpenKey(other.exchange())
  await exchange(world, one, other)
  const { files } = world.shared
  const path = `heads/${one.node()}`
  const head = files.get(path)!
  // Hides the head of the device that made the project, as if its files had not arrived yet. The
  // page is there already but its project is not, and the new device must not make up one in the
  // meantime.
  files.delete(path)
  const newest = Device.create(world)
  expect(await joinByOpenKey(newest.exchange())).toBeNull()
  await exchange(world, newest)
  expect(newest.idsOf('projects')).not.toContain(project)
  files.set(path, head)
  await exchange(world, newest, one, other)
  expect(newest.items()).toContain(page)
  // Having waited must leave no trace: a project made up too early could have turned into a second
  // version of something.
  for (const device of [newest, one]) expect(device.textsInConflict()).toEqual([])
})

it('L3: folders that were moved into each other both stay', async () => {
  const { world, one, other, project } = await startPair()
  const [first, second] = ['Первая', 'Вторая'].map(
    name => one.invoke('item-folders:create', { project_id: project, name }).id,
  ) as [string, string]
  await exchange(world, one, other)
  one.invoke('item-folders:move', { project_id: project, id: first, parent_id: second })
  world.time += MINUTE_MS
  // Each move is fine by itself, but together they make a ring that hangs on no project. The
  // earlier move holds and the later one gives way, so the second folder ends up at the top with
  // the first inside it.
  other.invoke('item-folders:move', { project_id: project, id: second, parent_id: first })
  await exchange(world, one, other)
  for (const device of [one, other]) {
    expect(device.invoke('item-folders:list', { project_id: project })).toEqual([
      expect.objectContaining({ id: first, parent_id: second }),
      expect.objectContaining({ id: second, parent_id: null }),
    ])
  }
})

it('L4: a locked page is sealed once more, and the password opens it elsewhere', async () => {
  const { world, one, other, page } = await startPair()
  one.write(page, 'text', 'whisper')
  one.invoke('items:update', {
    id: page,
    checklist: [{ id: 'first', text: 'hidden', done: false }],
  })
  one.protection = protectedBy('first')
  other.protection = protectedBy('second')
  one.store.run('UPDATE items SET locked = 1 WHERE id = ?', page)
  // Taken before the exchange, to show that the words were not in this store from the start.
  const older = other.image()
  await exchange(world, one, other)

  const { emit, protection, store } = other.exchange()
  const context = { emit, protection, store, now: () => new Date(world.time) }
  // Read as latin1, each byte becomes one character, so plain words can be looked for in the raw
  // file of the database. This also finds them outside the tables where they belong.
  const contents = () => other.image().store.toString('latin1')
  expect(older.store.toString('latin1')).not.toContain('whisper')
  expect(contents()).not.toMatch(/whisper|hidden/)
  expect(other.items()).toContain(page)
  // The page was sealed on the first device, so it takes the password of that one, even though
  // this device has its own. Opening it there seals it anew under the local protection.
  expect(await openSealedPage(context, page, 'second')).toBe('wrong password')
  expect(await openSealedPage(context, page, 'first')).toBe('open')
  expect(other.kept(page)).toMatch(/hidden.*whisper/)

  // What is written there from now on can be read here without another password.
  store.run(`UPDATE item_bodies SET body = '<p>newer</p>' WHERE item_id = ?`, page)
  await exchange(world, other, one, other)
  for (const device of [one, other]) expect(device.kept(page)).toContain('newer')
  expect(other.textsInConflict()).toEqual([])
})

it('L4: of two copies of a store with different passwords the last change holds', async () => {
  const { world, one, other } = await startPair()
  one.protection = protectedBy('first', 'store')
  const copy = Device.copyOf(world, one.image())
  await exchange(world, one, copy, other)
  copy.protection = protectedBy('second', 'store')
  await exchange(world, one, copy, other, one, copy)
  // Taken after the two copies have had time to settle. If each kept putting its own password back
  // over the other's, another exchange would write again and this value would change.
  const { writes } = world.shared
  await exchange(world, one, copy, other)
  expect(world.shared.writes).toBe(writes)
})

it('D1: a file stays for a copy of its page that nobody had known who deleted it', async () => {
  const { world, one, other, page } = await startPair()
  one.addFile(page, 'menu.pdf')
  const [fileId = ''] = one.idsOf('files')
  one.invoke('items:update', { id: page, body: `<div data-file-id="${fileId}"></div>` })
  await exchange(world, one, other)
  other.invoke('items:duplicate', { id: page })
  // The deleting device drops its own reference first and knows nothing of the duplicate. The copy
  // on the other device still points to the file, so the file has to come back here as well.
  one.invoke('items:update', { id: page, body: '' })
  one.invoke('files:delete', { fileId })
  expect(one.idsOf('files')).toEqual([])
  await exchange(world, one, other)
  for (const device of [one, other]) expect(device.idsOf('files')).toEqual([fileId])
})

it('D5: the trash expires when another device says so too', async () => {
  const { world, one, other, page } = await startPair()
  one.invoke('items:delete', { id: page })
  await exchange(world, one, other)
  // Restoring a device from its own image starts it again. A clock that is 400 days ahead must not
  // empty the trash by its own word.
  one.clockErrorMs = 400 * DAY_MS
  one.restore(one.image())
  expect(one.items(true)).toEqual([page])
  one.clockErrorMs = 0
  world.time += 40 * DAY_MS
  // Gives the other device something to write 40 days later, so that the passing of time is
  // confirmed by somebody else.
  other.newItem(other.idsOf('projects')[0]!, 'a sign of life')
  await exchange(world, one, other)
  one.restore(one.image())
  expect(one.items(true)).toEqual([])
})

it('D5: where the others are silent the trash expires too, but not by a clock that jumped', async () => {
  const { world, one, other, page } = await startPair()
  one.invoke('items:delete', { id: page })
  await exchange(world, one, other)
  const startAgain = (days: number) => {
    world.time += days * DAY_MS
    one.restore(one.image())
  }
  // The true days since the deletion add up as 9, 10, 15, 20, 60 and 68. The clock is 400 days
  // ahead from before day 10 until after day 20, and the page has to outlast that. It is still
  // there at the start on day 60 and gone at the one on day 68.
  startAgain(9)
  one.clockErrorMs = 400 * DAY_MS
  startAgain(1)
  expect(one.items(true)).toEqual([page])
  startAgain(5)
  other.newItem(other.idsOf('projects')[0]!, 'a sign of life')
  await exchange(world, one, other)
  startAgain(5)
  expect(one.items(true)).toEqual([page])

  one.clockErrorMs = 0
  startAgain(40)
  expect(one.items(true)).toEqual([page])
  startAgain(8)
  expect(one.items(true)).toEqual([])
})

it('D5: what was deleted by a clock that was behind stays in the trash', async () => {
  const { one, page } = await startPair()
  one.clockErrorMs = -400 * DAY_MS
  // The deletion bears a date 400 days back. Once the clock is right again it looks long expired,
  // though it was made a moment ago.
  one.delete(page)
  one.clockErrorMs = 0
  one.restore(one.image())
  expect(one.items(true)).toEqual([page])
})

it('D5: nor does it go on another device, or at once, however long nobody wrote in it', async () => {
  const { world, one, other, page } = await startPair()
  world.time += 100 * DAY_MS
  await exchange(world, one, other)
  one.clockErrorMs = -400 * DAY_MS
  one.invoke('items:delete', { id: page })
  await exchange(world, one, other)
  one.clockErrorMs = 0
  // The days are steps and not dates: the trash is looked at after 0, 20 and 32 days. Both devices
  // write before each look, so neither depends on its own clock alone.
  for (const [days, left] of [
    [0, [page]],
    [20, [page]],
    [12, []],
  ] as const) {
    world.time += days * DAY_MS
    one.newItem(one.idsOf('projects')[0]!, 'a sign of life')
    other.newItem(other.idsOf('projects')[0]!, 'a sign of life')
    await exchange(world, one, other)
    for (const device of [one, other]) {
      device.restore(device.image())
      expect(device.items(true)).toEqual(left)
    }
  }
})

it('D7: a page that another device wrote in meanwhile does not go into the trash', async () => {
  const { world, one, other, project, page } = await startPair()
  const renamed = one.newItem(project, 'second')
  const known = one.newItem(project, 'third')
  const longer = one.newItem(project, 'fourth')
  const entry = { id: 'cl_1', text: 'cement', done: false }
  one.invoke('items:update', { id: longer, checklist: [entry] })
  await exchange(world, one, other)
  other.write(page, 'text', 'written')
  other.write(renamed, 'title', 'Named')
  other.invoke('items:update', {
    id: longer,
    checklist: [entry, { id: 'cl_2', text: 'sand', done: false }],
  })
  // The deletion is later than everything the other device wrote, and still loses to it. What
  // counts is whether the one who deleted had read the writing, not which came last.
  world.time += MINUTE_MS
  // Both devices have changed this checklist, so the page is not spared merely because the
  // deleting device left it alone: the entry about sand is what it had not seen.
  one.invoke('items:update', { id: longer, checklist: [{ ...entry, done: true }] })
  one.deleteProject(project)
  await exchange(world, one, other)
  for (const device of [one, other]) {
    expect(device.items()).toEqual([page, renamed, longer].sort())
    expect(device.items(true)).toEqual([known])
    expect(device.kept(page)).toContain('written')
  }
  // The same device deletes the page again, now having read what was written in it, and this time
  // the deletion holds.
  one.delete(page)
  await exchange(world, one, other)
  expect(other.items(true)).toContain(page)
})

it('D7: a page that another device has moved to another project outlives its former one', async () => {
  const { world, one, other, project, page } = await startPair()
  const left = one.newItem(project, 'second')
  const next = one.invoke('projects:create', { name: 'August' }).id
  await exchange(world, one, other)
  // Moving is a change like writing: the deleting device still sees the page in the old project,
  // but may take only the page that really stayed there.
  other.invoke('items:update', { id: page, project_id: next })
  world.time += MINUTE_MS
  one.deleteProject(project)
  await exchange(world, one, other)
  for (const device of [one, other]) {
    expect(device.items()).toEqual([page])
    expect(device.items(true)).toEqual([left])
  }
})

it('D7: nor does a project go whose goal another device has written meanwhile', async () => {
  const { world, one, other, project } = await startPair()
  other.writeGoal(project, 'Яблони')
  one.invoke('projects:delete', { id: project })
  await exchange(world, one, other)
  const goalOf = ({ store }: Device) => store.get('SELECT goal FROM projects WHERE id = ?', project)
  for (const device of [one, other]) expect(goalOf(device)).toEqual({ goal: 'Яблони' })
  // By now the goal has been read here, so an identical command has the opposite result. A missing
  // row gives undefined, which is what the last check looks for.
  one.invoke('projects:delete', { id: project })
  await exchange(world, one, other)
  for (const device of [one, other]) expect(goalOf(device)).toBeUndefined()
})
