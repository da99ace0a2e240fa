// npm start: installs and builds what is missing, then runs the program in this
// very process.

import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { checkNode, ensureBuilt, ensureInstalled, root } from './setup.mjs'

checkNode()
ensureInstalled()
ensureBuilt()
await import(pathToFileURL(join(root, 'dist/host/start.js')).href)
