// With the first object zod tries to compile code, which the page's content policy refuses. The
// refusal makes the browser read the whole program a second time, to find the line. The library
// finds this when it loads, which most pages never wait for.
Object.assign(globalThis, { __zod_globalConfig: { jitless: true } })
