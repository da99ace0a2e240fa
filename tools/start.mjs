// npm start: installs and builds what is missing, then runs the program in this
// very process.

import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { checkNode, ensureReady, root } from './setup.mjs'

checkNode()
await ensureReady()
await import(pathToFileURL(join(root, 'dist/host/start.js')).href)
