import { t } from '../../shared/translate'
import { UserError } from '../errors'
import { connectionTrouble } from '../net/connection-trouble'

// Why a language model gave no answer, or not all of it, in words for the user. It never holds a
// key or what was sent.
export class LlmFailure extends UserError {}

// A failure of the connection itself.
export function connectionFailure(error: unknown, address: URL): LlmFailure {
  if (error instanceof LlmFailure) return error
  return new LlmFailure(t('ru', connectionTrouble(error), { host: address.host }))
}

export interface Refusal {
  status: number
  // What the service says itself. It can be anything.
  text: string
}

// An answer that says no.
export function refusalFailure(
  { status, text }: Refusal,
  { address, key, model }: { address: URL; key: string | undefined; model: string },
): LlmFailure {
  const { host } = address
  // It has nothing to do with the key.
  if (/\b(country|territory)\b/i.test(text)) {
    return new LlmFailure(`${host} не работает в вашей стране — выберите другой сервис или прокси`)
  }
  if (status === 401 || status === 403) {
    return new LlmFailure(
      key
        ? `${host} не принял ключ — проверьте его в настройках на вкладке «Подключение»`
        : `${host} требует ключ — укажите его в настройках на вкладке «Подключение»`,
    )
  }
  if (status === 402 || /insufficient_quota|billing/i.test(text)) {
    return new LlmFailure(`На счёте у ${host} закончились средства`)
  }
  if (status === 429) {
    return new LlmFailure(`${host}: исчерпан лимит запросов — повторите позже`)
  }
  if (status === 413 || /context.{0,20}(length|window|size)|too many tokens/i.test(text)) {
    return new LlmFailure(
      `Вопрос вместе с контекстом не помещается в модель «${model}» — открепите страницы или очистите разговор`,
    )
  }
  if (status === 404 || /model.{0,80}(not (found|exist)|does not exist|unknown)/i.test(text)) {
    return new LlmFailure(
      `На ${host} нет модели «${model}» — проверьте модель и адрес в настройках на вкладке «Подключение»`,
    )
  }
  if (status >= 300 && status < 400) {
    return new LlmFailure(`${host} направляет на другой адрес — укажите в настройках его`)
  }
  if (status >= 500)
    return new LlmFailure(`${host} сейчас не работает (${status}) — повторите позже`)
  const reason = shownReason(text, key)
  return new LlmFailure(`${host} отклонил запрос (${status})${reason && `: ${reason}`}`)
}

const REASON_MAX_CHARS = 200

// Services like to repeat the key that they refuse.
export function shownReason(text: string, key: string | undefined): string {
  const clean = (key ? text.replaceAll(key, '…') : text)
    .replace(/\b(?:sk|key|Bearer)[-_ ][\w*.-]{6,}/gi, '…')
    .replace(/\s+/g, ' ')
    .trim()
  return clean.length > REASON_MAX_CHARS ? `${clean.slice(0, REASON_MAX_CHARS)}…` : clean
}
