// Signs within words that nobody types: those that tell the stress, as in "за́мок", or where a line may
// end. Texts from elsewhere are full of them.
export const HIDDEN_SIGNS = /(?<=\p{Script=Cyrillic})[\u0300\u0301]|[\u00ad\u200b\u2060\ufeff]/gu

const MAY_HIDE = /[\u0300\u0301\u00ad\u200b\u2060\ufeff]/

export function withoutHiddenSigns(text: string): string {
  // Looking for a letter is much quicker than replacing none.
  return MAY_HIDE.test(text) ? text.replace(HIDDEN_SIGNS, '') : text
}
