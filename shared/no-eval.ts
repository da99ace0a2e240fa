import { config } from 'zod'

// Before the first schema is made: with the first object zod tries to compile code, which
// the page's content policy refuses. The refusal makes the browser read the whole program a
// second time, to find the line.
config({ jitless: true })
