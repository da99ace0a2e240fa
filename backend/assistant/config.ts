import { join } from 'node:path'
import { z } from 'zod'
import { AssistantModesStateSchema, EMPTY_MODES } from '../../shared/assistant/modes'
import type { AssistantConfig } from '../../shared/channels/assistant'
import type { Basis } from '../basis'
import { readFileSync } from '../disk/own-files'
import { replaceFile } from '../disk/replace-file'
import { UserError } from '../errors'
import type { Home } from '../home'

// How the assistant behaves: a file beside the settings, so that it outlives a cleared or restored
// store. Its two parts are read apart, and a part that can't be read is never written over.

const FileSchema = z.looseObject({ persona: z.unknown().optional(), modes: z.unknown().optional() })
const PersonaSchema = z.string()

type Part = keyof typeof schemas
const schemas = { persona: PersonaSchema, modes: AssistantModesStateSchema }

export function readConfig({ home, log }: Pick<Basis, 'home' | 'log'>): AssistantConfig {
  const stored = readFile(home, log)
  const persona = PersonaSchema.default('').safeParse(stored?.persona)
  const modes = AssistantModesStateSchema.default(EMPTY_MODES).safeParse(stored?.modes)
  return {
    persona:
      stored && persona.success
        ? { status: 'ok', value: persona.data }
        : { status: 'unreadable', value: '' },
    modesState:
      stored && modes.success
        ? { status: 'ok', value: modes.data }
        : { status: 'unreadable', value: EMPTY_MODES },
  }
}

export function savePart(
  { home, log }: Pick<Basis, 'home' | 'log'>,
  part: Part,
  value: unknown,
): void {
  const stored = readFile(home, log)
  const present = stored?.[part]
  if (!stored || (present !== undefined && !schemas[part].safeParse(present).success)) {
    throw new UserError('refusal.assistantUnreadable')
  }
  if (JSON.stringify(present) === JSON.stringify(value)) return
  replaceFile(pathOf(home), `${JSON.stringify({ ...stored, [part]: value }, null, 2)}\n`)
}

function pathOf(home: Home): string {
  return join(home.root, 'assistant.json')
}

// Null: there is a file, but it can't be read.
function readFile(home: Home, log: Basis['log']): z.infer<typeof FileSchema> | null {
  try {
    return FileSchema.parse(JSON.parse(readFileSync(pathOf(home), 'utf8')))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return {}
    log.error('assistant.json', error)
    return null
  }
}
