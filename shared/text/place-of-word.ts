import { withoutHiddenSigns } from './hidden-signs'

// A letter or figure, as the index of the search parts texts into words.
export const LETTER = '[\\p{L}\\p{N}\\p{M}\\p{Co}]'

const endsInLetter = new RegExp(`${LETTER}$`, 'u')
const beginsWithLetter = new RegExp(`^${LETTER}`, 'u')

// Where the search leads to: of all places with the letters of a word the first that is this word, else one
// that begins so. None lies inside another word: one would write on there. Two signs beside a place tell.
export function placeOfWord<Place>(
  places: Iterable<Place>,
  textBeside: (place: Place) => readonly [before: string, behind: string],
): Place | undefined {
  let begun: Place | undefined
  for (const place of places) {
    const [before, behind] = textBeside(place)
    if (endsInLetter.test(withoutHiddenSigns(before))) continue
    if (!beginsWithLetter.test(withoutHiddenSigns(behind))) return place
    begun ??= place
  }
  return begun
}
