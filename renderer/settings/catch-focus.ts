// What had the focus is gone from the page, as a field or a removed row: the keyboard goes on from
// here. Who has put the focus elsewhere keeps it there.
export function catchFocus(next: () => HTMLElement | null | undefined): void {
  requestAnimationFrame(() => {
    const isLost = !document.activeElement || document.activeElement === document.body
    if (isLost) next()?.focus({ preventScroll: true })
  })
}
