import type { AssistantMode } from '../../../shared/assistant/modes'
import type { MessageKey } from '../../../shared/messages'
import type { Locale } from '../../../shared/settings/record'
import { translateCached as t } from '../../ui'

// What a message can begin with, by the word after its "/".
export interface SlashCommand {
  trigger: string
  aliases: readonly string[]
  kind: 'create-note' | 'create-task' | 'search' | 'clear' | 'mode' | 'prompt'
  descriptionKey: MessageKey
  // Goes to the model in place of the message.
  promptKey?: MessageKey
}

const SLASH_COMMANDS: readonly SlashCommand[] = [
  {
    trigger: '/заметка',
    aliases: ['/заметку', '/note'],
    kind: 'create-note',
    descriptionKey: 'slash.createNote.desc',
  },
  {
    trigger: '/задача',
    aliases: ['/задачу', '/task'],
    kind: 'create-task',
    descriptionKey: 'slash.createTask.desc',
  },
  {
    trigger: '/найти',
    aliases: ['/найди', '/поиск', '/find', '/search'],
    kind: 'search',
    descriptionKey: 'slash.search.desc',
  },
  {
    trigger: '/очистить',
    aliases: ['/clear'],
    kind: 'clear',
    descriptionKey: 'slash.clear.desc',
  },
  {
    trigger: '/режим',
    aliases: ['/mode'],
    kind: 'mode',
    descriptionKey: 'slash.mode.desc',
  },
  {
    trigger: '/поясни',
    aliases: ['/explain'],
    kind: 'prompt',
    descriptionKey: 'slash.explain.desc',
    promptKey: 'slash.explain.prompt',
  },
  {
    trigger: '/суммируй',
    aliases: ['/суммаризируй', '/summary'],
    kind: 'prompt',
    descriptionKey: 'slash.summary.desc',
    promptKey: 'slash.summary.prompt',
  },
  {
    trigger: '/лог',
    aliases: ['/log'],
    kind: 'prompt',
    descriptionKey: 'slash.log.desc',
    promptKey: 'slash.log.prompt',
  },
]

// The word for it in the user's language.
export function commandWord({ trigger, aliases }: SlashCommand, locale: Locale): string {
  const english = aliases.find(word => /^\/[a-z]+$/.test(word))
  return locale === 'en' && english ? english : trigger
}

export interface SlashInput {
  command: SlashCommand
  arg: string
}

export function parseSlashInput(input: string): SlashInput | null {
  const [head = ''] = input.trim().split(/\s/, 1)
  const word = head.toLowerCase()
  const command = SLASH_COMMANDS.find(each => triggersOf(each).includes(word))
  return command ? { command, arg: input.trim().slice(head.length).trim() } : null
}

// `query`: the beginning of a word, without its "/".
export function matchSlashCommands(query: string): readonly SlashCommand[] {
  const beginning = `/${query.toLowerCase()}`
  return SLASH_COMMANDS.filter(each => triggersOf(each).some(word => word.startsWith(beginning)))
}

// Runs in the window and never reaches the model.
export function isDeterministic({ kind }: SlashCommand): boolean {
  return kind !== 'prompt'
}

// What the model is told, in the language of the window: it answers in that of its question. The
// conversation keeps the message as it was typed. `subject` is what a command alone is about.
export function applyPromptPreset(message: string, subject = ''): string {
  const input = parseSlashInput(message)
  const key = input?.command.promptKey
  return key ? t(key, { text: input.arg || subject }) : message
}

const TITLE_MAX_CHARS = 80

export function deriveNoteTitle(body: string): string | undefined {
  const lines = body.split('\n').map(line => line.trim())
  const first = lines.find(line => line !== '')
  return first && first.length > TITLE_MAX_CHARS ? `${first.slice(0, TITLE_MAX_CHARS)}…` : first
}

// By its id or its stored label, the whole word before its beginning.
export function resolveModeArg(
  arg: string,
  modes: readonly Pick<AssistantMode, 'id' | 'label'>[],
): string | null {
  const wanted = arg.trim().toLowerCase()
  if (wanted === '') return null
  const find = (fits: (name: string) => boolean) =>
    modes.find(({ id, label }) => [id, label].some(name => fits(name.toLowerCase())))
  return (find(name => name === wanted) ?? find(name => name.startsWith(wanted)))?.id ?? null
}

function triggersOf({ trigger, aliases }: SlashCommand): string[] {
  return [trigger, ...aliases]
}
