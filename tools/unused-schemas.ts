import type { Plugin } from 'vite'

interface Node {
  type: string
  start: number
  end: number
}
interface Statement extends Node {
  declaration?: Statement
  declarations?: { init: Node | null }[]
}

// Pages use the rules beside a schema more often than the schema itself. Making one has no effect
// but takes time. The bundler can't know that: it is told, and leaves out those that nobody uses.
export const unusedSchemas: Plugin = {
  name: 'unused-schemas',
  apply: 'build',
  enforce: 'post',
  transform: {
    filter: { id: /\/shared\/.*\.ts$/, code: /from ["']zod["']/ },
    handler(code) {
      const program = this.parse(code) as unknown as { body: Statement[] }
      const made = program.body
        .flatMap(each => (each.declaration ?? each).declarations ?? [])
        .flatMap(({ init }) => (init && MAKING.has(init.type) ? [init] : []))
      let result = code
      for (const { start, end } of made.reverse()) {
        const value = result.slice(start, end)
        result = `${result.slice(0, start)}/* @__PURE__ */ (() => (${value}))()${result.slice(end)}`
      }
      return { code: result, map: null }
    },
  },
}

const MAKING = new Set(['CallExpression', 'ObjectExpression'])
