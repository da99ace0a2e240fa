// Cells and markers keep the colour that another program or the user gave them, in both themes. The
// letters on it then can't follow the theme: white ones would stand on yellow.

export type Ink = 'light' | 'dark'

// None where the theme's own letters can be read: a faint colour lets the paper through.
export function inkOn(background: string): Ink | null {
  const color = rgbaOf(background)
  if (!color) return null
  const onLight = readable(color, 'light')
  const onDark = readable(color, 'dark')
  return onLight === onDark ? onLight : null
}

// For pages that are shown as they are stored.
export function withInk(html: string): string {
  return html.replace(GROUND, (tag, name: string, color: string) => {
    const ink = inkOn(color)
    return ink ? `<${name} data-ink="${ink}"${tag.slice(name.length + 1)}` : tag
  })
}

const GROUND = /<(td|th|mark)\b(?: [a-z-]+="[^"]*")*? style="background-color: ([^";]+)[^>]*>/g

type Rgba = readonly [red: number, green: number, blue: number, alpha: number]

// The paper of each theme, and the letters on it.
const THEMES: Record<Ink, { paper: number; letters: Ink }> = {
  light: { paper: 252, letters: 'dark' },
  dark: { paper: 35, letters: 'light' },
}
const READABLE = 4.5

function readable([red, green, blue, alpha]: Rgba, theme: Ink): Ink {
  const { paper, letters } = THEMES[theme]
  const ground = luminance([red, green, blue].map(part => part * alpha + paper * (1 - alpha)))
  const contrast = { light: 1.05 / (ground + 0.05), dark: (ground + 0.05) / 0.05 }
  if (contrast[letters] >= READABLE) return letters
  return contrast.light > contrast.dark ? 'light' : 'dark'
}

// As the accessibility guidelines define it.
function luminance(parts: readonly number[]): number {
  const [red = 0, green = 0, blue = 0] = parts.map(part => {
    const share = part / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

// The names that office programs write.
const NAMES: Readonly<Record<string, string>> = {
  ...{ black: '#000000', white: '#ffffff', gray: '#808080', grey: '#808080', silver: '#c0c0c0' },
  ...{ red: '#ff0000', maroon: '#800000', yellow: '#ffff00', olive: '#808000', orange: '#ffa500' },
  ...{ lime: '#00ff00', green: '#008000', aqua: '#00ffff', cyan: '#00ffff', teal: '#008080' },
  ...{ blue: '#0000ff', navy: '#000080', fuchsia: '#ff00ff', magenta: '#ff00ff' },
  ...{ purple: '#800080' },
}

// Null for what is written in another way.
export function rgbaOf(css: string): Rgba | null {
  const text = css.trim().toLowerCase()
  const digits = /^#([\da-f]{3,8})$/.exec(NAMES[text] ?? text)?.[1]
  if (digits) {
    const size = digits.length < 6 ? 1 : 2
    const parts = digits.match(size === 1 ? /./g : /../g) ?? []
    const [red, green, blue, alpha = 255] = parts.map(part =>
      Number.parseInt(part.padEnd(2, part), 16),
    )
    return red === undefined || green === undefined || blue === undefined
      ? null
      : [red, green, blue, alpha / 255]
  }
  const list = /^rgba?\(([^)]*)\)$/.exec(text)?.[1]?.match(/[\d.]+%?/g) ?? []
  const [red, green, blue, alpha = 1] = list.map((part, at) =>
    part.endsWith('%') ? (Number.parseFloat(part) / 100) * (at < 3 ? 255 : 1) : Number(part),
  )
  return red === undefined || green === undefined || blue === undefined
    ? null
    : [red, green, blue, alpha]
}
