// Starts the program: npm start -- [--home DIR] [--no-window] [--capture] [FILE…]
import { type Arguments, readArguments, USAGE } from './arguments'
import { handOver } from './hand-over'

void main()

async function main(): Promise<void> {
  const wanted = argumentsOrUsage()
  if (!(await handOver(wanted.home, wanted))) {
    const { startProgram } = await import('./program')
    await startProgram(wanted)
  }
}

function argumentsOrUsage(): Arguments {
  try {
    // npm runs its scripts in the project's folder and says where it was called.
    const isNpmStart = process.env.npm_lifecycle_event === 'start'
    const folder = (isNpmStart && process.env.INIT_CWD) || process.cwd()
    return readArguments(process.argv.slice(2), folder)
  } catch (error) {
    console.error(`${error instanceof Error ? error.message : error}\n${USAGE}`)
    process.exit(2)
  }
}
