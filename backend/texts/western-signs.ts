// Node reads windows-1252 as if it were latin1, which has control signs in place of "€" and quotes.
export function withWesternSigns(text: string): string {
  return text.replace(/[\x80-\x9f]/g, sign => SIGNS.charAt(sign.charCodeAt(0) - 0x80))
}

const SIGNS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'
