// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { resolveWebLinkTip } from './web-link-tips'

/**
 * Longer than the 120 characters that a link's own tip may have, so its row expects the first 120
 * and an ellipsis.
 */
const long = 'а'.repeat(200)

// Each row holds the markup and the expected text. Undefined stands for no tip, because `?.text`
// turns a null result into it.
it.each([
  ['<a href="https://example.org/x">сайт</a>', 'https://example.org/x'],
  ['<a href="https://example.org"><b>https://example.org</b></a>', undefined],
  [
    '<a href="https://example.org" data-tip=" Наш\n сайт ">https://example.org</a>',
    'https://example.org/\nНаш сайт',
  ],
  [
    '<a href="https://bank.example@evil.example/">https://bank.example@evil.example/</a>',
    'https://bank.example@evil.example/\n(хост: evil.example)',
  ],
  [`<a href="https://a.b/" data-tip="${long}">x</a>`, `https://a.b/\n${long.slice(0, 120)}…`],
  ['<a href="https://a.b/" class="zelkora-item-link">страница</a>', undefined],
  ['<a href="file:///etc/passwd">файл</a>', undefined],
  ['<a href="https://[">x</a>', undefined],
])('%s', (html, text) => {
  document.body.innerHTML = html
  // Where the link wraps a `<b>`, the search starts inside it and has to climb to the anchor.
  const target = document.body.querySelector('b') ?? (document.body.firstElementChild as Element)
  expect(resolveWebLinkTip(target)?.text).toBe(text)
})
