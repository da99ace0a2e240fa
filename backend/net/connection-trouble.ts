// Why a server can't be reached, in words for the user.
export function connectionTrouble(error: unknown, host: string): string {
  const code = error instanceof Error && 'code' in error ? String(error.code) : ''
  if (code === 'ENOTFOUND' || code === 'EAI_AGAIN') {
    return `Сервер ${host} не найден — проверьте адрес и подключение к сети`
  }
  if (code === 'ECONNREFUSED') {
    return `На ${host} никто не отвечает — проверьте, что сервер запущен`
  }
  if (isDistrusted(error)) return `Сертификату сервера ${host} нельзя верить — запрос не отправлен`
  return `Нет связи с ${host} — проверьте адрес и подключение к сети`
}

export function isDistrusted(error: unknown): boolean {
  const code = error instanceof Error && 'code' in error ? String(error.code) : ''
  return /CERT|SIGNATURE|ISSUER/.test(code)
}
