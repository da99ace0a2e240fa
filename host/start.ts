// What the user starts. When the program runs already, it learns what is wanted now before
// a second one is even loaded: somebody waits for a window.
import { wantedOrExit } from './arguments'
import { endAsSecond, handOver } from './hand-over'

const wanted = wantedOrExit()
// The running one can't exchange its own store.
const taken = wanted.restore ? null : await handOver(wanted.home, wanted)
if (taken) endAsSecond(taken.browserAddress)
await import('./main')
