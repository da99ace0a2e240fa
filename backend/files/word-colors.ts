import { settingOf } from './word-numbers'

// The library passes over colours. Letters that have one get a style that stands for it.

const LOOK = /<w:rPr>((?:(?!<\/w:rPr>)[\s\S])*)/g

// The XML of a document as it is to be read, and the style map for that.
export function withColors(document: string): { xml: string; styleMap: string[] } {
  const styles = new Map<string, string>()
  const xml = document.replace(LOOK, (all, look: string) => {
    const marker =
      MARKERS[settingOf(look, 'highlight') ?? ''] ?? /<w:shd [^>]*w:fill="(\w{6})"/.exec(look)?.[1]
    const css = [
      ['color', settingOf(look, 'color') ?? ''] as const,
      ['background-color', marker ?? ''] as const,
    ]
      .filter(([, color]) => /^[\dA-F]{6}$/i.test(color))
      .map(([name, color]) => `${name}: #${color.toLowerCase()}`)
      .join('; ')
    if (!css) return all
    if (!styles.has(css)) styles.set(css, `zelkora-color-${styles.size}`)
    // The first one counts.
    return `<w:rPr><w:rStyle w:val="${styles.get(css)}"/>${look}`
  })
  return { xml, styleMap: [...styles].map(([css, style]) => `r.${style} => span[style='${css}']`) }
}

// What Word names by a word is not what browsers show by the same.
const MARKERS: Readonly<Record<string, string>> = {
  ...{ yellow: 'ffff00', green: '00ff00', cyan: '00ffff', magenta: 'ff00ff', blue: '0000ff' },
  ...{ red: 'ff0000', darkBlue: '000080', darkCyan: '008080', darkGreen: '008000' },
  ...{ darkMagenta: '800080', darkRed: '800000', darkYellow: '808000' },
  ...{ darkGray: '808080', lightGray: 'c0c0c0' },
}
