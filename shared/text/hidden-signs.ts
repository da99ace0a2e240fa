// Signs within words that nobody types: those that tell the stress, as in "за́мок", or where a line may
// end. Texts from elsewhere are full of them.
const HIDDEN_SIGNS = /(?<=\p{Script=Cyrillic})[\u0300\u0301]|[\u00ad\u200b\u2060\ufeff]/gu

const MAY_HIDE = /[\u0300-\u036f\u00ad\u200b\u2060\ufeff]/

export function withoutHiddenSigns(text: string): string {
  // Looking for a letter is much quicker than replacing none.
  return MAY_HIDE.test(text) ? text.replace(HIDDEN_SIGNS, '') : text
}

// Some programs write the marks of a letter as signs of their own behind it.
const SIGNS_APART = new RegExp(`\\p{L}[\\u0300-\\u036f]+|${HIDDEN_SIGNS.source}`, 'gu')

// The text as people type it, and the places of the signs that it lacks then.
export function typedText(text: string): { typed: string; hidden: readonly number[] } {
  if (!MAY_HIDE.test(text)) return { typed: text, hidden: [] }
  const hidden: number[] = []
  const typed = text.replace(SIGNS_APART, (signs, at: number) => {
    const letter = withoutHiddenSigns(signs).normalize()
    for (let place = letter.length; place < signs.length; place++) hidden.push(at + place)
    return letter
  })
  return { typed, hidden }
}
