// Holds the borders that no single file shows: areas are entered by their index alone and never
// import each other in a circle, no domain of the backend imports one above it, what is exported is
// used by more than tests, every file can be reached, and every message is named somewhere.
//   node tools/borders.mjs
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { parseAst } from 'vite'
import { root } from './setup.mjs'

// Where the programs and pages begin.
const ENTRIES = [
  'backend/backup/archive-worker.ts',
  'backend/files/office-reader.ts',
  'backend/export/workbook-worker.ts',
  'backend/extract/scan-worker.ts',
  'backend/import/import-worker.ts',
  'backend/texts/document-worker.ts',
  'backend/search/search-worker.ts',
  'backend/spellcheck/spelling-worker.ts',
  'backend/store/log-worker.ts',
  'bridge/isolated.ts',
  'bridge/main.ts',
  'host/main.ts',
  'host/start.ts',
  'host/window/extension/worker.js',
  'host/window/find-browser.ts',
  'renderer/app/main.tsx',
  'renderer/capture/main.tsx',
  'renderer/document/markdown-worker.ts',
  'renderer/kit/main.tsx',
  'renderer/text-editor/structure/yaml-worker.ts',
  'renderer/versions/compare-worker.ts',
]

// The backend from the ground up. A domain imports what lies on its own floor and below it; its
// handlers.ts stands above all domains, since a request may need several of them.
const FLOORS = [
  ['errors', 'rejection-text', 'ids', 'ports', 'home', 'events', 'disk', 'texts', 'threads', 'net'],
  ['store', 'keys'],
  ['basis', 'settings'],
  ['blobs', 'projects', 'folders', 'kanban', 'item-folders'],
  ['items', 'versions'],
  ['sync'],
  ['attachments', 'files', 'page-locks', 'print', 'shell'],
  [
    ...['app', 'calendar', 'capture', 'demo', 'editor', 'export', 'extract', 'feedback', 'import'],
    ...['local-server', 'navigate', 'notifications', 'os-open', 'search', 'session', 'sidebar'],
    ...['spellcheck', 'telemetry', 'ui'],
  ],
  ['assistant', 'backup', 'ingress', 'mcp'],
  ['data', 'protection'],
  ['handlers', 'services', 'backend'],
]

// What the program keeps is reached through backend/disk/own-files.ts alone, for others may write in
// its folders. These open what the user chose, or what came with the program; host/window/profile.ts
// fills the folder that it has just made.
const OPENS_OTHERS = [
  ...['backend/disk/', 'backend/export/', 'backend/files/', 'backend/import/', 'backend/net/'],
  ...['backend/os-open/', 'backend/shell/', 'backend/sync/', 'backend/diagram/handlers.ts'],
  ...['backend/extract/source.ts', 'backend/home.ts', 'backend/store/place.ts', 'host/desktop/'],
  ...['host/server/', 'host/build.ts', 'host/hand-over.ts', 'host/paper/paper-document.ts'],
  ...['host/program.ts', 'host/in-use.js', 'host/trouble-window.ts', 'host/window/bridge-calls.ts'],
  ...['host/window/find-browser.ts', 'host/window/profile.ts'],
  // Gets open files, or names that the other side has looked at.
  'backend/backup/archive-worker.ts',
]
// For files that are open already.
const ON_OPEN_FILES = ['closeSync', 'constants', 'fstatSync', 'fsyncSync', 'readSync', 'writeSync']

// What the rooms of the editor stand on. It knows none of them; renderer/page-editor/editor/ puts them
// together.
const EDITOR = 'renderer/page-editor/'
/**
 * The slash at the end keeps the prefix test to this folder; a neighbour whose name merely begins
 * with "core" doesn't pass for it.
 */
const EDITOR_FLOOR = `${EDITOR}core/`

// By these a test reads what is written by hand.
const READ_BY_TESTS = ['shared/app/changelog.ts ChangelogSchema']

/**
 * Only what lies in these folders is seen by the checks. A use from anywhere else, tools/ for one,
 * doesn't count as a use.
 */
const SIDES = ['backend', 'bridge', 'host', 'renderer', 'shared', 'tests']

/**
 * From a file's path, relative to the root, to what `read` found in it. The checks look up the
 * targets of imports here, so keys and targets have to be spelled alike.
 */
const modules = new Map()
// All files are read before the first check, because the checks follow imports from one file into
// another.
for (const side of SIDES) for (const file of filesIn(side)) modules.set(file, read(file))

/**
 * Every check gives an array of finished messages, so that one run tells all problems and not just
 * those of the first check that finds some.
 */
const problems = [
  ...[...entrances(), ...circles(), ...climbs(), ...editorClimbs()],
  ...[...detours(), ...unreachable(), ...unusedExports(), ...unnamedMessages()],
]
for (const problem of problems) console.error(problem)
// The status is what stops `npm run check` here: `run` in tools/setup.mjs ends with it, and the
// tests after this step don't begin.
if (problems.length > 0) process.exit(1)

/**
 * Walks the folder to any depth and gives paths relative to the root. Declaration files match the
 * pattern by their ending .ts, so they are taken out by name.
 */
function filesIn(folder) {
  return readdirSync(join(root, folder)).flatMap(name => {
    const path = `${folder}/${name}`
    if (statSync(join(root, path)).isDirectory()) return filesIn(path)
    return /\.(tsx?|m?js)$/.test(name) && !name.endsWith('.d.ts') ? [path] : []
  })
}

// What a module takes from others of ours, and what it gives.
function read(file) {
  const text = readFileSync(join(root, file), 'utf8')
  // Of the endings that `filesIn` lets through only .tsx ends in x. Plain .js and .mjs are parsed
  // as TypeScript too.
  const { body } = parseAst(text, { lang: file.endsWith('x') ? 'tsx' : 'ts' }, file)
  const module = { text, imports: [], exports: new Map(), disk: [] }
  // Notes one use of a name. A package or a module of Node has no target among our files: it gives
  // null and leaves no trace in `imports`.
  const take = (source, name, type) => {
    const target = resolveFrom(file, source)
    if (target) module.imports.push({ target, name, type })
    return target
  }
  // Static imports and exports stand only at the top level of a module, so its direct statements
  // are enough. Default exports match none of the branches and aren't recorded.
  for (const node of body) {
    const source = node.source?.value
    const isType = node.importKind === 'type' || node.exportKind === 'type'
    if (node.type === 'ImportDeclaration') {
      // An import for its effect alone names nothing, yet its target has to count as reached. The
      // name null marks no export as used.
      if (node.specifiers.length === 0) take(source, null, false)
      for (const part of node.specifiers) {
        // A default import is noted as '*', like a namespace, and so counts as a use of everything
        // in the target.
        const name = part.type === 'ImportSpecifier' ? part.imported.name : '*'
        const isTypeOnly = isType || part.importKind === 'type'
        take(source, name, isTypeOnly)
        // Keeps the name as Node exports it, so renaming it on import doesn't hide it from
        // `detours`. Types open nothing and are left out.
        if (/^(node:)?fs(\/promises)?$/.test(source) && !isTypeOnly) module.disk.push(name)
      }
    } else if (node.type === 'ExportAllDeclaration') {
      // Passing everything on counts as using all of the target. The key '*' is no name that could
      // be asked for, and `unusedExports` skips it.
      module.exports.set('*', take(source, '*', isType))
    } else if (node.type === 'ExportNamedDeclaration') {
      for (const part of node.specifiers) {
        // With `export { a as b } from './c'` this file uses a of ./c and itself offers b. Without
        // a source nothing is taken, and the name is simply one of its own.
        const from = source && take(source, part.local.name, isType || part.exportKind === 'type')
        module.exports.set(part.exported.name, from ?? null)
      }
      // A type may be named for the reader alone, as the shape of what a function takes.
      const isShape = /^TS(Interface|TypeAlias)/.test(node.declaration?.type)
      // Only a type declared in the export statement itself is passed over; one listed in `export
      // type { … }` has been recorded above.
      if (!isShape) for (const name of declaredBy(node.declaration)) module.exports.set(name, null)
    }
  }
  // Dynamic imports may stand anywhere, so they are looked for in the text: relative paths in
  // single quotes. Which names are used later isn't visible, hence '*'.
  for (const [, source] of text.matchAll(/\bimport\('(\.[^']+)'\)/g)) take(source, '*', false)
  return module
}

/**
 * A single statement may declare several names: `export const { a, b: c } = x` gives a and c.
 */
function declaredBy(declaration) {
  if (!declaration) return []
  if (declaration.type !== 'VariableDeclaration') return [declaration.id.name]
  return declaration.declarations.flatMap(({ id }) =>
    id.type === 'Identifier' ? [id.name] : (id.properties ?? id.elements).map(nameOfPart),
  )
}

/**
 * A part of an object pattern holds its variable in `value`, which for `b: c` is c, the name that
 * is exported. A part of an array pattern is the variable itself.
 */
function nameOfPart(part) {
  return (part.value ?? part).name
}

/**
 * Gives the path relative to the root, or null for packages, styles and whatever isn't found. A
 * folder exists under its bare path but fails the test of the ending, so the search goes on to its
 * index.ts.
 */
function resolveFrom(file, source) {
  if (!source?.startsWith('.')) return null
  const base = join(dirname(file), source)
  const paths = [base, `${base}.ts`, `${base}.tsx`, `${base}/index.ts`]
  return paths.find(path => existsSync(join(root, path)) && /\.(tsx?|m?js)$/.test(path)) ?? null
}

/**
 * Helpers named testing.ts count as tests wherever they lie, so the borders don't bind them and
 * their uses don't keep an export alive.
 */
function isTest(file) {
  return /\.test\.tsx?$|\/testing\.ts$/.test(file) || file.startsWith('tests/')
}

// "renderer/board" of "renderer/board/card/card.tsx".
function areaOf(file) {
  // Null outside the renderer. A file that lies directly in renderer/ is an area of its own, named
  // by its whole path.
  return file.startsWith('renderer/') ? file.split('/').slice(0, 2).join('/') : null
}

/**
 * Gives one crossing for each imported name, so a file that takes two names from one target
 * appears twice. Tests may cross freely.
 */
function* borderCrossings() {
  for (const [file, { imports }] of modules) {
    const area = areaOf(file)
    if (!area || isTest(file)) continue
    for (const each of imports) {
      const other = areaOf(each.target)
      if (other && other !== area) yield { file, area, other, ...each }
    }
  }
}

function entrances() {
  const found = []
  for (const { file, other, target } of borderCrossings()) {
    // One exception: renderer/app/areas.ts may take the area.ts of any area directly. No other
    // file may.
    const isRegistration = file === 'renderer/app/areas.ts' && target === `${other}/area.ts`
    if (target === `${other}/index.ts` || isRegistration) continue
    found.push(`${file}: imports ${target}; take it from ${other}/index.ts`)
  }
  return found
}

/**
 * Walks depth first from each area along its imports, with `path` holding the areas that led to
 * the current one.
 */
function circles() {
  const imported = new Map()
  for (const { area, other, file } of borderCrossings()) {
    if (!imported.has(area)) imported.set(area, new Map())
    // A later file replaces an earlier one, as the message needs just one example for each pair of
    // areas.
    imported.get(area).set(other, file)
  }
  const found = []
  // Areas from which everything has been followed. Without this, shared areas would be walked
  // again on every way that leads to them, and their circles told again.
  const finished = new Set()
  const visit = (area, path) => {
    const start = path.indexOf(area)
    // The area is already on the path, so the way from there on is a circle. With the path a, b, c
    // and b met again, the slice is b, c; the remainder closes it, giving b → c and c → b.
    if (start >= 0) {
      const circle = path.slice(start)
      const ways = circle.map((from, place) => {
        const to = circle[(place + 1) % circle.length]
        return `${from} → ${to} (${imported.get(from).get(to)})`
      })
      found.push(`Areas import each other in a circle: ${ways.join(', ')}`)
      return
    }
    if (finished.has(area)) return
    for (const other of imported.get(area)?.keys() ?? []) visit(other, [...path, area])
    finished.add(area)
  }
  for (const area of imported.keys()) visit(area, [])
  return found
}

function climbs() {
  const found = []
  for (const [file, { imports }] of modules) {
    if (!file.startsWith('backend/') || isTest(file)) continue
    const floor = floorOf(file)
    // Without a floor nothing can be compared, so a new domain has to be entered in FLOORS before
    // its imports are checked.
    if (floor < 0) {
      found.push(`${file}: tools/borders.mjs names no floor for its folder`)
      continue
    }
    for (const target of new Set(imports.map(each => each.target))) {
      // Floor 0 is the lowest, and imports within one floor pass. A target without a floor gives
      // -1 and passes here, but is told when its own turn comes.
      if (!target.startsWith('backend/') || floorOf(target) <= floor) continue
      found.push(`${file}: imports ${target}, which lies above it; move what it needs down`)
    }
  }
  return found
}

function editorClimbs() {
  const found = []
  for (const [file, { imports }] of modules) {
    if (!file.startsWith(EDITOR_FLOOR) || isTest(file)) continue
    for (const target of new Set(imports.map(each => each.target))) {
      // Only the other folders of the editor lie above the core; what it imports from outside the
      // editor isn't judged here.
      if (!target.startsWith(EDITOR) || target.startsWith(EDITOR_FLOOR)) continue
      found.push(`${file}: imports ${target}, which lies above it; move what it needs down`)
    }
  }
  return found
}

function detours() {
  const found = []
  for (const [file, { disk }] of modules) {
    if (!/^(backend|host)\//.test(file) || isTest(file)) continue
    // Places are compared as beginnings of the path: those that end in a slash cover a folder, the
    // others name a file.
    if (OPENS_OTHERS.some(place => file.startsWith(place))) continue
    // Importing the whole of fs was noted as '*', which isn't in the list, so it is told as well.
    const names = disk.filter(name => !ON_OPEN_FILES.includes(name))
    if (names.length === 0) continue
    found.push(`${file}: take ${names.join(', ')} from backend/disk/own-files.ts, not from Node`)
  }
  return found
}

/**
 * The second part of the path decides: backend/items/list.ts is on the floor of items, index 4,
 * and backend/home.ts, its ending removed, on that of home, 0. A handlers.ts inside a domain takes
 * the floor of handlers instead.
 */
function floorOf(file) {
  const [, domain, ...inner] = file.replace(/\.[^./]+$/, '').split('/')
  const name = inner.at(-1) === 'handlers' ? 'handlers' : domain
  return FLOORS.findIndex(floor => floor.includes(name))
}

// To be asked last.
function unreachable() {
  // Filled before a file's imports are followed, so files that import each other don't send the
  // walk round for ever. It starts from ENTRIES alone, so an import by a test reaches nothing.
  const reached = new Set()
  const visit = file => {
    if (reached.has(file)) return
    reached.add(file)
    for (const { target } of modules.get(file)?.imports ?? []) visit(target)
  }
  for (const entry of ENTRIES) visit(entry)
  return [...modules.keys()]
    .filter(file => !reached.has(file) && !isTest(file))
    .map(file => `${file}: no program or page uses it`)
}

function unusedExports() {
  const [used, tested] = [new Set(READ_BY_TESTS), new Set()]
  for (const [user, { imports }] of modules) {
    for (const { target, name } of imports) {
      // What a test takes from ordinary code is kept apart. What it takes from a test helper is a
      // full use, for helpers have no other users.
      const users = isTest(user) && !isTest(target) ? tested : used
      users.add(`${target} ${name}`)
    }
  }
  const found = []
  for (const [file, { exports, text }] of modules) {
    // Entries are started, not imported. A file that is taken as a whole somewhere can't be judged
    // name by name.
    if (ENTRIES.includes(file) || used.has(`${file} *`)) continue
    // What a file uses itself may be exported for a test.
    const isForTest = name =>
      [name, '*'].some(each => tested.has(`${file} ${each}`)) &&
      text.split(new RegExp(`\\b${name}\\b`)).length > 2
    // A name used by tests alone passes if its own file mentions it at least twice, once to
    // declare it and once more: two mentions split the text into three pieces.
    const names = [...exports.keys()].filter(
      name => name !== '*' && !used.has(`${file} ${name}`) && !isForTest(name),
    )
    if (names.length > 0) found.push(`${file}: nothing but tests uses ${names.join(', ')}`)
  }
  return found
}

function unnamedMessages() {
  const named = new Set()
  const beginnings = []
  for (const [file, { text }] of modules) {
    if (isTest(file)) continue
    // Any quoted word with a dot in it counts, whatever it is used for, so a key may also wait in
    // a table or a variable. Keys named only by tests don't count.
    for (const [, , key] of text.matchAll(/(['"`])(\w+\.[\w.-]+)\1/g)) named.add(key)
    // Of a key put together while running only the start is known: `board.${kind}` gives "board.",
    // and every key that begins so passes as named.
    for (const [, beginning] of text.matchAll(/`(\w+\.[\w.-]*)\$\{/g)) beginnings.push(beginning)
  }
  const isNamed = key => named.has(key) || beginnings.some(beginning => key.startsWith(beginning))
  const folder = 'shared/messages'
  const files = readdirSync(join(root, folder)).filter(name => name.endsWith('.json'))
  return files.flatMap(name => {
    // Each file of messages is asked for itself, so a key left over in several of them is told
    // once for each.
    const keys = Object.keys(JSON.parse(readFileSync(join(root, folder, name), 'utf8')))
    return keys.filter(key => !isNamed(key)).map(key => `${folder}/${name}: nothing names ${key}`)
  })
}
