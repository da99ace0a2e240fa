// The rules of a language take longer to load than a small page to draw, so they wait until
// something is compared.
export function collator(
  locale: string | undefined,
  options?: Intl.CollatorOptions,
): Pick<Intl.Collator, 'compare'> {
  let loaded: Intl.Collator | undefined
  return {
    compare(a, b) {
      loaded ??= new Intl.Collator(locale, options)
      return loaded.compare(a, b)
    },
  }
}
