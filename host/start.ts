// What the user starts. When the program runs already, it learns what is wanted now before
// a second one is even loaded: somebody waits for a window.
import { wantedOrExit } from './arguments'
import { endAsSecond, handOver } from './hand-over'

const wanted = wantedOrExit()
if (await handOver(wanted.home, wanted)) endAsSecond()
await import('./main')
