import { expect, it } from 'vitest'
import { randomOf } from '../../editor/testing'
import { type Translate, t } from '../../translate'
import { scanJson } from './json-scanner'
import { describeJsonValidation, minifyJson, prettyPrintJson, validateJson } from './json-tools'
import { randomJson } from './testing'

const ru: Translate = (key, params) => t('ru', key, params)

const pretty = (text: string) => textOf(prettyPrintJson(text, ru))
const mini = (text: string) => textOf(minifyJson(text, ru))

function textOf(result: ReturnType<typeof prettyPrintJson>): string {
  return result.ok ? result.text : `! ${result.error}`
}

function engineReads(text: string): { value: unknown } | null {
  try {
    return { value: JSON.parse(text) }
  } catch {
    return null
  }
}

it('formatting and minifying change no value', () => {
  for (let seed = 1; seed <= 2000; seed++) {
    const random = randomOf(seed)
    const pieces = randomJson(random)
    const spaced = pieces
      .map(piece => piece + ['', ' ', '\t', '\r\n', '\n  '][Math.floor(random() * 5)])
      .join('')
    const bare = pieces
      .map(piece => (/^"/.test(piece) ? JSON.stringify(JSON.parse(piece)) : piece))
      .join('')
    expect(mini(spaced)).toBe(bare)
    const printed = pretty(spaced)
    expect(engineReads(printed)).toEqual(engineReads(bare))
    expect(mini(printed)).toBe(bare)
  }
})

it('takes for JSON what the engine takes for it', () => {
  let soundCount = 0
  for (let seed = 1; seed <= 5000; seed++) {
    const random = randomOf(seed)
    const text = randomJson(random).join(' ')
    const at = Math.floor(random() * text.length)
    const slip = [...'"\\,:]}{[0-.e+tu \n', ''][Math.floor(random() * 19)]
    const broken = text.slice(0, at) + slip + text.slice(at + Math.floor(random() * 2))
    const isSound = engineReads(broken) !== null
    if (isSound) soundCount += 1
    expect([broken, 'root' in scanJson(broken)]).toEqual([broken, isSound])
  }
  expect(soundCount).toBeGreaterThan(500)
})

it.each([
  ['{"a": 1,}', 1, 9],
  ['{\n  "a": oops\n}', 2, 8],
  ['{"a": 1}\n{"b": 2}', 2, 1],
  ['[01]', 1, 3],
  ['[1.]', 1, 4],
  ['["a\nb"]', 1, 4],
  ['["\\u12x4"]', 1, 7],
  ['[1', 1, 3],
])('names the place where %j breaks off', (text, line, column) => {
  expect(describeJsonValidation(validateJson(text), ru)).toBe(
    `Ошибка JSON: строка ${line}, столбец ${column}`,
  )
})

it.each([
  [
    'names that are numbers come first',
    '{"б":[1,{}],"2":null,"1":[]}',
    '{\n  "1": [],\n  "2": null,\n  "б": [\n    1,\n    {}\n  ]\n}',
  ],
  ['a name that stands twice', '{"a":1,"a":2}', '{\n  "a": 1,\n  "a": 2\n}'],
  [
    'typographic quotes around values, not those within',
    '{“а”:\u00a0"it’s\u00a0“so”", “б”: “it’s”}',
    '{\n  "а": "it’s\u00a0“so”",\n  "б": "it’s"\n}',
  ],
  [
    'letters that were written as numbers',
    '{"\\u0418": "\\u0418\\u0432\\n", "б": 1.10}',
    '{\n  "И": "Ив\\n",\n  "б": 1.10\n}',
  ],
  ['a bare value', ' null ', 'null'],
  ['nothing', ' \n', ''],
])('prints %s', (_name, text, printed) => expect(pretty(text)).toBe(printed))

it('leaves a text alone of which only a part is JSON', () => {
  for (const text of ['{"a": [1, 2], oops}', '{"a": 1}\n{"b": 2}', 'see {"a": 1}']) {
    expect([pretty(text), mini(text)]).toEqual(['! Некорректный JSON', '! Некорректный JSON'])
  }
})

it('takes lists within each other by the thousand', () => {
  const text = '['.repeat(20_000) + ']'.repeat(20_000)
  expect(mini(pretty(text))).toBe(text)
})
