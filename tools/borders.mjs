// Holds the borders that no single file shows: areas are entered by their index alone and never
// import each other in a circle, what is exported is used, and every file can be reached.
//   node tools/borders.mjs
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { parseAst } from 'vite'
import { root } from './setup.mjs'

// Where the programs and pages begin.
const ENTRIES = [
  'backend/backup/archive-worker.js',
  'backend/files/office-reader.js',
  'backend/export/workbook-worker.js',
  'backend/extract/scan-worker.js',
  'backend/import/import-worker.ts',
  'backend/items/document-worker.ts',
  'backend/search/search-worker.ts',
  'backend/spellcheck/spelling-worker.js',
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

const SIDES = ['backend', 'bridge', 'host', 'renderer', 'shared', 'tests']

const modules = new Map()
for (const side of SIDES) for (const file of filesIn(side)) modules.set(file, read(file))

const problems = [...entrances(), ...circles(), ...unreachable(), ...unusedExports()]
for (const problem of problems) console.error(problem)
if (problems.length > 0) process.exit(1)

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
  const { body } = parseAst(text, { lang: file.endsWith('x') ? 'tsx' : 'ts' }, file)
  const module = { imports: [], exports: new Map() }
  const take = (source, name, type) => {
    const target = resolveFrom(file, source)
    if (target) module.imports.push({ target, name, type })
    return target
  }
  for (const node of body) {
    const source = node.source?.value
    const isType = node.importKind === 'type' || node.exportKind === 'type'
    if (node.type === 'ImportDeclaration') {
      if (node.specifiers.length === 0) take(source, null, false)
      for (const part of node.specifiers) {
        const name = part.type === 'ImportSpecifier' ? part.imported.name : '*'
        take(source, name, isType || part.importKind === 'type')
      }
    } else if (node.type === 'ExportAllDeclaration') {
      module.exports.set('*', take(source, '*', isType))
    } else if (node.type === 'ExportNamedDeclaration') {
      for (const part of node.specifiers) {
        const from = source && take(source, part.local.name, isType || part.exportKind === 'type')
        module.exports.set(part.exported.name, from ?? null)
      }
      // A type may be named for the reader alone, as the shape of what a function takes.
      const isShape = /^TS(Interface|TypeAlias)/.test(node.declaration?.type)
      if (!isShape) for (const name of declaredBy(node.declaration)) module.exports.set(name, null)
    }
  }
  for (const [, source] of text.matchAll(/\bimport\('(\.[^']+)'\)/g)) take(source, '*', false)
  return module
}

function declaredBy(declaration) {
  if (!declaration) return []
  if (declaration.type !== 'VariableDeclaration') return [declaration.id.name]
  return declaration.declarations.flatMap(({ id }) =>
    id.type === 'Identifier' ? [id.name] : (id.properties ?? id.elements).map(nameOfPart),
  )
}

function nameOfPart(part) {
  return (part.value ?? part).name
}

function resolveFrom(file, source) {
  if (!source?.startsWith('.')) return null
  const base = join(dirname(file), source)
  const paths = [base, `${base}.ts`, `${base}.tsx`, `${base}/index.ts`]
  return paths.find(path => existsSync(join(root, path)) && /\.(tsx?|m?js)$/.test(path)) ?? null
}

function isTest(file) {
  return /\.test\.tsx?$|\/testing\.ts$/.test(file) || file.startsWith('tests/')
}

// "renderer/board" of "renderer/board/card/card.tsx".
function areaOf(file) {
  return file.startsWith('renderer/') ? file.split('/').slice(0, 2).join('/') : null
}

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
    const isRegistration = file === 'renderer/app/areas.ts' && target === `${other}/area.ts`
    if (target === `${other}/index.ts` || isRegistration) continue
    found.push(`${file}: imports ${target}; take it from ${other}/index.ts`)
  }
  return found
}

function circles() {
  const imported = new Map()
  for (const { area, other, file } of borderCrossings()) {
    if (!imported.has(area)) imported.set(area, new Map())
    imported.get(area).set(other, file)
  }
  const found = new Set()
  const visit = (area, path) => {
    const start = path.indexOf(area)
    if (start >= 0) {
      const circle = path.slice(start)
      const first = circle.indexOf([...circle].sort()[0])
      const ways = [...circle.slice(first), ...circle.slice(0, first)]
      found.add(
        ways
          .map((from, place) => {
            const to = ways[(place + 1) % ways.length]
            return `${from} → ${to} (${imported.get(from).get(to)})`
          })
          .join(', '),
      )
      return
    }
    for (const other of imported.get(area)?.keys() ?? []) visit(other, [...path, area])
  }
  for (const area of imported.keys()) visit(area, [])
  return [...found].map(ways => `Areas import each other in a circle: ${ways}`)
}

// To be asked last.
function unreachable() {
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
  const used = new Set()
  for (const { imports } of modules.values()) {
    for (const { target, name } of imports) used.add(`${target} ${name}`)
  }
  const found = []
  for (const [file, { exports }] of modules) {
    if (ENTRIES.includes(file) || used.has(`${file} *`)) continue
    const names = [...exports.keys()].filter(name => name !== '*' && !used.has(`${file} ${name}`))
    if (names.length > 0) found.push(`${file}: nobody imports ${names.join(', ')}`)
  }
  return found
}
