// A picture can come from another device after the page that shows it: it is loaded once more.
export function showArrivedPicture({ hash }: { hash: string }): void {
  for (const image of document.images) {
    const source = image.getAttribute('src')
    if (image.complete && image.naturalWidth === 0 && source?.includes(hash)) image.src = source
  }
}
