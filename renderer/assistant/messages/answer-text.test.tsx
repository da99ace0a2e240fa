// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it, vi } from 'vitest'
import type { PageBridge } from '../../../bridge/page-bridge'
import { cpuTimeOf } from '../../../tests/cpu-time'
import { AnswerText } from './answer-text'
import { MessageBubble } from './message-bubble'

// What a reader gets: the names of the elements, without their classes.
function shown(text: string): string {
  const html = renderToStaticMarkup(<AnswerText text={text} />)
  // The addresses of links and the start numbers of lists stay in, so the cases can check them.
  // The attribute that marks a reference stays too, which is why the case with one expects a
  // pattern.
  return html.replace(/ (class|role|tabindex|draggable)="[^"]*"/g, '')
}

it.each([
  [
    'numbers as they were written, with bullets between them',
    '1. a\n- b\n2. c\n\n3. d',
    '<ol start="1"><li>a</li></ol><ul><li>b</li></ul><ol start="2"><li>c</li></ol><ol start="3"><li>d</li></ol>',
  ],
  ['lines of a paragraph', 'a\nb\n\nc', '<div><p>a</p><p>b</p></div><div><p>c</p></div>'],
  ['a heading', '### **a** b', '<p><strong>a</strong> b</p>'],
  ['no heading without a blank', '#t_abc a', /^<div><p><span.*>#t_abc<\/span> a<\/p><\/div>$/],
  ['code that isn’t closed', '```js\na\n\n- b', '<pre><div>a\n\n- b\n</div></pre>'],
  ['no reference in code', '`#t_abc`', '<div><p><code>#t_abc</code></p></div>'],
  [
    'a table with a long row',
    'a | b\n--|:-:\n| 1 | 2 | 3 |\nend',
    /<th>b<\/th>.*<td>2<\/td><td>3<\/td><\/tr><\/tbody><\/table><\/div><div><p>end/,
  ],
  [
    'a link to the web',
    '[a](https://x.org/y_(z)).',
    '<div><p><a href="https://x.org/y_(z)">a</a>.</p></div>',
  ],
  ['no other link', '[a](javascript:b)', '<div><p>[a](javascript:b)</p></div>'],
  ['no markup', '<b onclick=c>', '<div><p>&lt;b onclick=c&gt;</p></div>'],
])('shows %s', (_name, text, expected) => {
  // A string must equal the whole markup, while a pattern may match a part of it.
  if (typeof expected === 'string') expect(shown(text)).toBe(expected)
  else expect(shown(text)).toMatch(expected)
})

// Each text is longer than the 200 000 characters that get formatted, so the time covers both the
// formatted start and the plain rest.
it.each([
  ['brackets', '['.repeat(300_000)],
  ['links without an end', '[a]('.repeat(100_000)],
  ['blanks', `- ${' '.repeat(300_000)}\r`],
  ['cells', `|${'a|'.repeat(150_000)}\n|-|`],
])('is not held up by a mass of %s', (_name, text) => {
  const cost = cpuTimeOf(() => expect(shown(text).length).toBeGreaterThan(0))
  expect(cost).toBeLessThan(2_000)
})

it('opens a link by the middle button of a mouse, and not by those at its side', () => {
  // React expects this flag wherever act is used, and warns without it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const invoke = vi.fn(async () => ({ opened: true }))
  window.api = { invoke } as unknown as PageBridge
  const answer = { role: 'assistant', content: '[a](https://x.org/)' } as const
  const place = document.body.appendChild(document.createElement('div'))
  // The whole bubble is drawn, as the handlers for presses sit on the element around the answer's
  // text.
  act(() => createRoot(place).render(<MessageBubble message={answer} />))
  // Button 1 is the middle one, 3 and 4 are those for back and forward. The handler turns away
  // every button above 1, so three events lead to one call.
  for (const button of [3, 1, 4]) {
    place.querySelector('a')?.dispatchEvent(new MouseEvent('auxclick', { button, bubbles: true }))
  }
  expect(invoke).toHaveBeenCalledOnce()
})
