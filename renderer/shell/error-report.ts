import { type BuildInfo, formatBuildDiagnostics } from '../../shared/app/build-info'
import type { MessageKey } from '../../shared/messages'

// What the user can hand on after a fault. It names neither the error's message nor its
// stack: both can hold words of a page.

// The parts of the window that fail on their own.
const ERROR_ZONES = [
  'errorZone.board',
  'errorZone.calendar',
  'errorZone.editor',
  'errorZone.chat',
  'errorZone.dialogs',
] as const satisfies readonly MessageKey[]
export type ErrorZone = (typeof ERROR_ZONES)[number]

// A class's name is free text too: only these are told.
const ERROR_NAMES: readonly string[] = [
  'Error',
  'EvalError',
  'RangeError',
  'ReferenceError',
  'SyntaxError',
  'TypeError',
  'URIError',
  'AggregateError',
  'DOMException',
  'AbortError',
  'DataCloneError',
  'InvalidStateError',
  'NetworkError',
  'NotAllowedError',
  'NotFoundError',
  'NotSupportedError',
  'QuotaExceededError',
  'SecurityError',
  'TimeoutError',
  'CryptoError',
]

export interface ErrorReport {
  errorName: string
  scope: string | null
  // Milliseconds since 1970.
  at: number
  // Null: not known.
  build: BuildInfo | null
}

// In Russian in every interface language: it is read by the makers of the program.
export function buildErrorReport({ errorName, scope, at, build }: ErrorReport): string {
  const isKnownZone = ERROR_ZONES.some(zone => zone === scope)
  return [
    `Ошибка: ${ERROR_NAMES.includes(errorName) ? errorName : 'тип не распознан'}`,
    ...(isKnownZone ? [`Место: ${scope}`] : []),
    `Время: ${new Date(at).toISOString()}`,
    '--',
    build ? formatBuildDiagnostics(build) : 'Сборка: недоступна',
    '--',
    'Текст ошибки в отчёт не включён: добавьте его вручную, если нужно.',
  ].join('\n')
}
