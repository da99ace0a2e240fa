import { expect, it } from 'vitest'
import { randomOf } from '../../editor/testing'
import { minifyJson } from './json-tools'
import { findYamlErrors, jsonToYaml, yamlToJson } from './json-yaml'
import { randomJson } from './testing'

const yaml = (text: string) => textOf(jsonToYaml(text))
const json = (text: string) => textOf(yamlToJson(text))

function textOf(result: ReturnType<typeof jsonToYaml>): string {
  return result.ok ? result.text : `! ${result.error}`
}

it('what goes to YAML comes back with its values', () => {
  let count = 0
  for (let seed = 1; seed <= 2000; seed++) {
    const pieces = randomJson(randomOf(seed))
    const plain = pieces.map(piece =>
      /^"/.test(piece) ? JSON.stringify(JSON.parse(piece)) : piece,
    )
    const there = yaml(pieces.join(''))
    if (there.startsWith('! Map keys must be unique')) continue
    count += 1
    expect([there, minifyJson(json(there), String)]).toEqual([
      there,
      { ok: true, text: plain.join('') },
    ])
  }
  expect(count).toBeGreaterThan(500)
})

it.each([
  [
    'numbers',
    '[+12, 01.5, .5, -0x1F, 0x1F, 0o17, 1., -.inf, 1e400]',
    '[12,1.5,0.5,"-0x1F",31,15,1,"-.inf",1e400]',
  ],
  ['long numbers, as names too', '12345678901234567890: 1.10', '{"12345678901234567890":1.10}'],
  ['what older readers take for octal', '{0644: 0644, "1": -07}', '{"1":"-07","0644":"0644"}'],
  ['what stands for something else', 'a: &x [1]\nb: *x', '{"a":[1],"b":[1]}'],
  [
    'what is taken over from elsewhere',
    'a: &x { b: 1, c: 2 }\nd: { <<: *x, c: 3 }',
    '{"a":{"b":1,"c":2},"d":{"b":1,"c":3}}',
  ],
  ['nothing at all', '# note\n', ''],
  ['a word for nothing', 'null', 'null'],
])('turns %s into JSON', (_name, text, expected) => {
  expect(minifyJson(json(text), String)).toEqual({ ok: true, text: expected })
})

it.each([
  ['a: [1', /^! Flow sequence .*line 1, column 6$/],
  ['a: 1\n---\nb: 2', /^! Source contains multiple documents/],
  ['"1": a\n1: b', /^! Map keys must be unique: 1$/],
  ['&a [*a]', /^! ./],
])('refuses %j', (text, message) => expect(json(text)).toMatch(message))

it('puts quotes around texts that older readers take for something else', () => {
  const texts = ['no', 'off', '22:22', '2027-01-05']
  expect(yaml(JSON.stringify(texts))).toBe(texts.map(text => `- "${text}"\n`).join(''))
})

it('refuses JSON that YAML has no place for', () => {
  expect(yaml('{"a": 1, "a": 2}')).toBe('! Map keys must be unique: "a"')
  expect(yaml('{"a": 1} {"b": 2}')).toBe('! ')
})

it('tells the errors of every document, each over a letter at least', () => {
  const text = 'a: 1\na: 2\n---\nb: [1'
  expect(
    findYamlErrors(text).map(({ from, to, reason }) => [text.slice(from, to), reason]),
  ).toEqual([
    ['a', 'Map keys must be unique at line 2, column 1'],
    ['1', expect.stringMatching(/^Flow sequence .* at line 4, column 6$/)],
  ])
  expect(findYamlErrors('# note')).toEqual([])
})
