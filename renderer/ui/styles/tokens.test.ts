/*
 * Reads tokens.css as plain text and checks, for the light and the dark theme, that the listed
 * colours stand out enough from their grounds. TEXT and CONTROLS pair a colour with those grounds,
 * tokensOf maps the names of one theme to their values, solid turns a name into opaque channels,
 * and contrast compares two of them. No browser takes part, so the values must be written in the
 * forms that the patterns here can read.
 */
import { readFileSync } from 'node:fs'
import { describe, expect, it } from 'vitest'

const css = readFileSync(new URL('tokens.css', import.meta.url), 'utf8')

const PAPER = ['editor-bg', 'raised', 'surface', 'sunken']
const FRAME = ['chrome', 'tab', 'current']
const TINTS = ['danger-tint', 'warning-tint', 'success-tint', 'info-tint']
// "hover/chrome" is the frame under the pointer: one colour laid over another.
const FRAME_HOVER = ['hover/chrome', 'hover/tab']
const PAPER_STATES = ['hover/editor-bg', 'hover/raised', 'selected/editor-bg', 'selected/raised']
/**
 * Taken from the sheet itself, so a new code token is checked without being listed here. One that
 * is set in both themes turns up twice, hence the Set below.
 */
const CODE_TOKENS = [...css.matchAll(/--code-(tok-\w+)/g)].map(match => match[1]!)

const TEXT: [string, string[]][] = [
  ['fg', [...PAPER, ...FRAME, ...FRAME_HOVER, ...PAPER_STATES, ...TINTS, 'press/raised']],
  ['fg', ['selection-tint/editor-bg', 'press/editor-bg', 'match/editor-bg', 'high-card']],
  ['muted', [...PAPER, ...FRAME, ...FRAME_HOVER, ...PAPER_STATES, 'press/editor-bg']],
  ['subtle', [...PAPER, ...FRAME, ...FRAME_HOVER, 'hover/raised', 'hover/editor-bg']],
  ['subtle', ['editor-gutter', 'editor-gutter-active']],
  ['accent', [...PAPER, ...FRAME, ...TINTS, 'selected/editor-bg', 'selected/raised']],
  ['danger', [...PAPER, ...FRAME, 'hover/raised', 'danger-tint']],
  ['warning', [...PAPER, 'chrome', 'warning-tint']],
  ['success', [...PAPER, 'chrome', 'success-tint']],
  ['info', [...PAPER, 'chrome', 'info-tint']],
  ['on-solid', ['accent-solid', 'cta-from', 'cta-to', 'danger-solid']],
  ['disabled-fg', ['disabled']],
  ...['markdown-link', ...new Set(CODE_TOKENS)].map((token): [string, string[]] => [
    token,
    ['sunken', 'editor-bg'],
  ]),
]
const CONTROLS: [string, string[]][] = [
  ['border-control', [...PAPER, ...FRAME]],
  ['accent-solid', [...PAPER, 'chrome']],
  ['accent', [...FRAME, ...FRAME_HOVER]],
  ['danger', PAPER],
]

describe.each(['light', 'dark'])('%s theme', theme => {
  const tokens = tokensOf(theme)

  it.each([
    ['texts', 4.5, TEXT],
    ['controls and icons', 3, CONTROLS],
  ])('%s have a contrast of at least %d', (_name, least, pairs) => {
    // Weak pairs are gathered first, so that one run names them together with their ratios. The
    // negated comparison also keeps NaN, which an overlay missing from the theme gives.
    const weak = pairs.flatMap(([colour, grounds]) =>
      grounds
        .map(ground => ({ colour, ground, ratio: contrast(tokens, colour, ground) }))
        .filter(({ ratio }) => !(ratio >= least)),
    )
    expect(weak).toEqual([])
  })
})

type Rgb = [number, number, number]

function tokensOf(theme: string): Map<string, string> {
  const blocks = css.matchAll(/:root\[data-theme="(\w+)"\] \{([^}]*)\}/g)
  // A theme may be spread over several blocks: joined in order, they let the later value of a name
  // win in the map.
  const own = [...blocks].filter(block => block[1] === theme).map(block => block[2])
  const entries = own.join('').matchAll(/--(?:color|code)-([\w-]+): ([^;]+);/g)
  return new Map([...entries].map(([, name, value]) => [name!, value!]))
}

function contrast(tokens: Map<string, string>, a: string, b: string): number {
  const [dark, light] = [a, b].map(name => luminance(solid(tokens, name))).sort((x, y) => x - y)
  // Black and white give 1.05 / 0.05 = 21, equal colours give 1.
  return (light! + 0.05) / (dark! + 0.05)
}

function solid(tokens: Map<string, string>, name: string): Rgb {
  const [over, under] = name.split('/') as [string, string?]
  const value = tokens.get(over) ?? ''
  if (value.startsWith('#')) {
    // Needs six digits: #ff8000 is cut at 1, 3 and 5 into 255, 128 and 0.
    return [1, 3, 5].map(at => Number.parseInt(value.slice(at, at + 2), 16)) as Rgb
  }
  // Any other value must hold three channels and then an alpha from 0 to 1: 255 at 0.1 over 0
  // gives 25.5. Its name needs a ground behind the slash, or the next call throws.
  const [red, green, blue, alpha] = (value.match(/[\d.]+/g) ?? []).map(Number)
  const ground = solid(tokens, under!)
  return [red!, green!, blue!].map((part, i) => part * alpha! + ground[i]! * (1 - alpha!)) as Rgb
}

// As the accessibility guidelines define it.
function luminance(colour: Rgb): number {
  const [red, green, blue] = colour.map(part => {
    const share = part / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  // The weights hold for linear light, hence the curve undone above. They add up to 1, so white
  // gives 1 and black 0.
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!
}
