// Web pages load many pictures only once they are scrolled to. Until then their `src` is empty or a
// placeholder, and another attribute tells where they lie.
const LATE = ['data-src', 'data-lazy-src', 'data-srcset', 'data-lazy-srcset', 'srcset']

export function pictureAddress(image: Element): string {
  const src = image.getAttribute('src') ?? ''
  if (src && !/^data:/i.test(src)) return src
  const late = LATE.map(name => largestOf(image.getAttribute(name) ?? '')).find(Boolean)
  return late?.replace(/^\/\//, 'https://') ?? src
}

// Of "a.jpg 300w, b.jpg 600w" the second one.
function largestOf(addresses: string): string {
  const sized = [...addresses.matchAll(/([^\s,]\S*)\s+([\d.]+)[wx](?=\s*(?:,|$))/g)]
  const [largest] = sized.sort(([, , a], [, , b]) => Number(b) - Number(a))
  return largest?.[1] ?? addresses.trim()
}
