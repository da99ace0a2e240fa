/*
 * Runs tables of typed links through the link functions and compares the exact string that comes
 * back. The normalizers answer "" for a refusal, `canonicalWebUrl` answers null.
 */
import { expect, it } from 'vitest'
import {
  canonicalWebUrl,
  normalizeFileHref,
  normalizeLinkHref,
  normalizeWebHref,
} from './web-links'

it.each([
  [' HTTPS://a.example/x ', 'HTTPS://a.example/x'],
  ['a.example/x', 'https://a.example/x'],
  ['//a.example', 'https://a.example'],
  ['mailto:a@b.example', ''],
  ['javascript:alert(1)', ''],
  ['//', ''],
  ['/home/me/a.txt', ''],
  ['\\\\server\\a.txt', ''],
])('completes the web address %s', (typed, href) => {
  expect(normalizeWebHref(typed)).toBe(href)
})

it.each([
  ['C:\\My files\\50%.txt', 'file:///C:/My%20files/50%25.txt'],
  // Left alone, "#" and "?" would end the path.
  ['C:\\C#\\what?.txt', 'file:///C:/C%23/what%3F.txt'],
  ['\\\\server\\общее', 'file://server/%D0%BE%D0%B1%D1%89%D0%B5%D0%B5'],
  ['c:/\ud800', 'file:///c:/%EF%BF%BD'],
  ['File:///tmp/a#b', 'File:///tmp/a#b'],
  ['/home/me/a.txt', ''],
])('makes a file address of %j', (typed, href) => {
  expect(normalizeFileHref(typed)).toBe(href)
})

// The web reading is tried first: `C:` looks like a scheme there and gives "", which lets the file
// reading have its turn.
it.each([
  [' Zelkora://home/note/list ', 'Zelkora://home/note/list'],
  ['a.example', 'https://a.example'],
  ['C:\\a.txt', 'file:///C:/a.txt'],
  ['\\\\server\\a.txt', 'file://server/a.txt'],
  ['data:text/html,x', ''],
])('tells what kind of link %s is', (typed, href) => {
  expect(normalizeLinkHref(typed)).toBe(href)
})

// Each "ы" takes six characters once encoded, so 1,018 typed characters become 6,018.
it.each([
  [' HTTP://A.Example ', 'http://a.example/'],
  ['a.example', null],
  ['file:///tmp/a', null],
  [`https://a.example/${'x'.repeat(2048)}`, null],
  // Short as typed, too long once it is encoded.
  [`https://a.example/${'ы'.repeat(1000)}`, null],
])('gives %.40s one form', (raw, url) => {
  expect(canonicalWebUrl(raw)).toBe(url)
})
