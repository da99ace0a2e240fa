import { isDiskFull, UserError } from '../errors'
import { connectionTrouble, isDistrusted } from '../net/connection-trouble'

// Why a storage can't be used, in words for the user. It never holds a password, a key, or what was
// sent.
export class StorageFailure extends UserError {}

export function unreachable(error: unknown, { host }: URL): StorageFailure {
  if (error instanceof StorageFailure) return error
  const code = codeOf(error)
  // Only certificates that nobody vouches for are accepted by that switch.
  const hint =
    isDistrusted(error) && /SELF_SIGNED|VERIFY|ISSUER/.test(code)
      ? '. Если это ваш сервер, разрешите самоподписанный сертификат'
      : ''
  return new StorageFailure(connectionTrouble(error, host) + hint)
}

export function silence({ host }: URL, patienceMs: number): StorageFailure {
  const seconds = Math.max(1, Math.round(patienceMs / 1000))
  return new StorageFailure(`${host} молчит уже ${seconds} с — повторите позже`)
}

// What an answer says no with, whatever kind of storage it comes from.
export function refused({ host }: URL, status: number): StorageFailure {
  if (status === 507) return new StorageFailure(`В хранилище на ${host} закончилось место`)
  if (status === 413) return new StorageFailure(`${host} не принимает такие большие файлы`)
  if (status === 429) return new StorageFailure(`${host}: слишком много запросов — повторите позже`)
  if (status >= 500) {
    return new StorageFailure(`${host} сейчас не работает (${status}) — повторите позже`)
  }
  return new StorageFailure(`${host} отклонил запрос (${status}) — проверьте адрес и доступ`)
}

export function folderFailure(error: unknown, folder: string): StorageFailure {
  const code = codeOf(error)
  const trouble = isDiskFull(error)
    ? 'В папке синхронизации нет места'
    : /^(EACCES|EPERM|EROFS)$/.test(code)
      ? 'Нет доступа к папке синхронизации'
      : 'Папка синхронизации не читается'
  return new StorageFailure(`${trouble}: ${folder}`, { cause: error })
}

export function codeOf(error: unknown): string {
  return error instanceof Error && 'code' in error ? String(error.code) : ''
}
