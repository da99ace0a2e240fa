// Chats and e-mails draw their emoji: as pictures these would tear the sentence apart.
const EMOJI_RE =
  /^(?:[\p{Extended_Pictographic}\p{Regional_Indicator}]|[\d#*]\ufe0f?\u20e3)[\p{Emoji_Component}\p{Extended_Pictographic}]*$/u

// So do some pages with their formulas.
const FORMULA_CLASS = /(?:^|[\s-])(?:latex|tex|texrender|math|formula|equation)(?:[\s-]|$)/i
const FORMULA_ADDRESS = /\/math\/render\/|\/\/latex\.|latex(?:\.php)?\?/i
const FORMULA_SIGN = /[\\^_={}<>/]|^[^\s.]{1,3}$/
const FORMULA_STYLE = /^\{\\(?:display|text)style\s*([\s\S]*)\}$/

// Null: it is a picture.
export function drawnText(image: HTMLImageElement): string | null {
  const isText = EMOJI_RE.test(image.alt) || isFormulaInLine(image)
  return isText ? image.alt.replace(FORMULA_STYLE, '$1').trim() : null
}

function isFormulaInLine(image: HTMLImageElement): boolean {
  const { alt, className, src } = image
  const isDrawn = FORMULA_CLASS.test(className) || FORMULA_ADDRESS.test(src)
  if (!isDrawn || !FORMULA_SIGN.test(alt.trim())) return false
  return Boolean(image.closest('p, li, td, th, dd, div')?.textContent?.trim())
}
