// The words of a typed phrase. Whoever copies one from paper types its numbers, commas and capitals
// too, or leaves out the dots of ё.
export function phraseWords(typed: string): string[] {
  return (
    typed
      .normalize('NFC')
      .toLowerCase()
      .replaceAll('ё', 'е')
      .match(/\p{L}+/gu) ?? []
  )
}
