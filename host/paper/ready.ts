// Runs beside the page's own scripts, of which there are none, before it is drawn. It is sent as
// text, so it can use nothing from outside.
export async function makeReady(page: Document): Promise<{ width: number; height: number }> {
  await page.fonts.ready
  await Promise.allSettled([...page.images].map(image => image.decode()))
  // What didn't load would leave a torn sheet.
  for (const image of [...page.images]) if (!image.naturalWidth) image.replaceWith(image.alt)
  // Columns stand side by side on every sheet, however narrow it is.
  for (const layout of page.querySelectorAll<HTMLElement>('.note-layout')) {
    const rows = [...layout.children].map(row => [...row.children] as HTMLElement[])
    const spanOf = (cell: HTMLElement) => Number(cell.dataset.colspan ?? 1)
    const widths = rows.map(cells => cells.reduce((sum, cell) => sum + spanOf(cell), 0))
    const sizes = layout.dataset.colSizes?.split(',') ?? Array(Math.max(1, ...widths)).fill(1)
    const columns = sizes.map(size => `minmax(0, ${size}fr)`).join(' ')
    layout.style.setProperty('grid-template-columns', columns, 'important')
    for (const cell of rows.flat()) {
      const area = `span ${cell.dataset.rowspan ?? 1} / span ${spanOf(cell)}`
      cell.style.setProperty('grid-area', area, 'important')
    }
  }
  // A picture that lies on its side is as high as it was wide. All are measured before any changes.
  const turned = [...page.querySelectorAll<HTMLElement>('[data-rotation] img')].map(image => ({
    image,
    rotation: Number(image.closest<HTMLElement>('[data-rotation]')?.dataset.rotation),
    width: image.offsetWidth,
    height: image.offsetHeight,
  }))
  for (const { image, rotation, width, height } of turned) {
    const surplus = rotation % 180 === 0 ? 0 : (width - height) / 2
    image.style.cssText = `rotate: ${rotation}deg; width: ${width}px; max-width: none; margin: ${surplus}px ${-surplus}px`
  }
  return { width: page.body.offsetWidth, height: page.body.offsetHeight }
}
