// Nobody can scroll on paper: a table that is wider than the sheet would be cut off, and its words
// break until each line has one letter. Its letters get smaller at first. Then it lies across a
// sheet of its own, or a picture gets wider; only then the letters get as small as it takes. It is
// sent as text, so it can use nothing from outside.
export function fitTables(page: Document, isPaper: boolean): void {
  // So much wider is an A4 sheet that lies across, and a picture at most.
  const more = isPaper ? ((297 - 210) * 96) / 25.4 : 2000
  const LONG_WORD = 24
  // The cells at the edges lie outside of the text by their own room.
  const EDGES = 17

  for (const table of page.querySelectorAll('table')) {
    const place = table.parentElement as HTMLElement
    const roomNow = () =>
      place.clientWidth - 2 * Number.parseFloat(getComputedStyle(place).paddingLeft)
    let room = roomNow()
    const isWider = (than: number) => table.offsetWidth > than + EDGES
    if (!isWider(room)) continue
    // Addresses and keys may break, but not after each letter.
    for (const cell of table.querySelectorAll<HTMLElement>('td, th')) {
      // biome-ignore lint/performance/useDomNodeTextContent: its lines stay apart
      const longest = Math.max(...cell.innerText.split(/\s+/).map(word => word.length))
      if (longest <= LONG_WORD) continue
      cell.style.overflowWrap = 'anywhere'
      cell.style.minWidth = `${LONG_WORD * 0.65}em`
    }
    if (!isWider(room)) continue
    // Nobody could read letters of half the size: the columns stand below one another then.
    const layout = place.closest<HTMLElement>('.note-layout')
    if (layout && isWider(2 * room)) {
      layout.dataset.stacked = ''
      room = roomNow()
    }
    if (!isWider(room)) continue
    table.dataset.narrow = ''
    if (!isWider(room)) continue
    const isFree = !place.closest('table, .note-layout:not([data-stacked])')
    if (isFree) {
      delete table.dataset.narrow
      table.dataset.across = ''
      if (!isWider(room + more)) continue
      table.dataset.narrow = ''
    }
    const target = isFree ? room + more : room
    let size = Number.parseFloat(getComputedStyle(table).fontSize)
    // What isn't made of letters stays as wide as it is.
    for (let tries = 0; isWider(target) && tries < 6 && size > 1; tries++) {
      size *= Math.min(0.98, target / table.offsetWidth)
      table.style.fontSize = `${size}px`
    }
    if (isWider(target)) table.dataset.narrow = 'words'
  }
  if (!isPaper) return

  // What leads to a table goes along with it, and so does what is too short for a sheet of its own.
  const isHeading = (block?: HTMLElement) => block?.matches('h1, h2, h3') ?? false
  const isLine = (block?: HTMLElement) => block?.tagName === 'P' && block.offsetHeight < 30
  const across = [...page.querySelectorAll<HTMLElement>('table[data-across]')]
  for (const place of new Set(across.map(table => table.parentElement as HTMLElement))) {
    let upright: HTMLElement[] = []
    for (const block of [...(place.children as HTMLCollectionOf<HTMLElement>), null]) {
      if (block && block.dataset.across === undefined) {
        upright.push(block)
        continue
      }
      const isShort = upright.reduce((sum, each) => sum + each.offsetHeight, 0) < 200
      let from = isShort ? 0 : upright.length
      if (block && isLine(upright[from - 1])) from -= 1
      while (block && isHeading(upright[from - 1])) from -= 1
      for (const each of upright.slice(from)) each.dataset.across = ''
      upright = []
    }
  }
}
