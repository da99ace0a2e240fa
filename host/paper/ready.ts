import { fitTables } from './fit-tables'

// What has to run in a document before it is drawn, as a function of the document.
export function readyScript(form: 'paper' | 'picture'): string {
  return `(page => (${makeReady})(page, ${form === 'paper'}, ${fitTables}))`
}

// Runs beside the page's own scripts, of which there are none, before it is drawn. It is sent as
// text, so it can use nothing from outside.
async function makeReady(
  page: Document,
  isPaper: boolean,
  fitWide: typeof fitTables,
): Promise<{ width: number; height: number }> {
  // As large as it is printed: what fits is measured here.
  if (isPaper) page.documentElement.style.fontSize = '14px'
  await page.fonts.ready
  await Promise.allSettled([...page.images].map(image => image.decode()))
  // What didn't load would leave a torn sheet.
  for (const image of [...page.images]) if (!image.naturalWidth) image.replaceWith(image.alt)
  // As wide as the user made them, where the sheet has room for it.
  for (const cell of page.querySelectorAll<HTMLElement>('[data-colwidth]:not([colspan])')) {
    cell.style.width = `${cell.dataset.colwidth}px`
  }
  // Each sheet that a table goes on to has its head, unless that reaches into the rows.
  for (const table of page.querySelectorAll<HTMLTableElement>('table[data-header-row]')) {
    const [head] = table.rows
    if (head && !head.querySelector('[rowspan]')) table.createTHead().append(head)
  }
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
  fitWide(page, isPaper)
  for (const figure of page.querySelectorAll<HTMLElement>('figure:has(img)')) {
    const image = figure.querySelector('img') as HTMLImageElement
    const { naturalWidth, naturalHeight } = image
    const width = Number(image.getAttribute('width') ?? naturalWidth)
    const height = (width * naturalHeight) / naturalWidth
    const rotation = Number(figure.dataset.rotation ?? 0)
    const shownWidth = rotation % 180 === 0 ? width : height
    const ratio = shownWidth / (width + height - shownWidth)
    // A whole web page would be too small to read on one sheet.
    if (ratio > 0.2) figure.style.setProperty('--ratio', String(ratio))
    if (rotation === 0) continue
    // What is turned stands in a frame with the room it takes, as on the page.
    const frame = page.createElement('div')
    frame.className = 'note-img-frame'
    const room = page.createElementNS('http://www.w3.org/2000/svg', 'svg')
    room.setAttribute('width', String(shownWidth))
    room.setAttribute('viewBox', `0 0 ${ratio} 1`)
    image.style.cssText = `width: ${(100 * width) / shownWidth}%; rotate: ${rotation}deg`
    image.replaceWith(frame)
    frame.append(image, room)
  }
  const { offsetWidth, offsetHeight } = page.body
  const edge = Number.parseFloat(getComputedStyle(page.body).paddingRight)
  const widest = Math.max(
    0,
    ...[...page.querySelectorAll('[data-across]')].map(
      table => table.getBoundingClientRect().right,
    ),
  )
  return { width: Math.ceil(Math.max(offsetWidth, widest + edge)), height: offsetHeight }
}
