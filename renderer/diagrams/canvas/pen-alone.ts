// A hand that lies on the screen while a pen writes is no second finger: the stroke would end there.
export function keepPenAlone(host: HTMLElement): () => void {
  // The touches now down, each with the element it began on, which is where a cancel must go.
  const fingers = new Map<number, EventTarget | null>()
  const hand = new Set<number>()
  let isPenDown = false
  const listen = (event: PointerEvent) => {
    const { pointerId, pointerType, target, type } = event
    const isOver = type === 'pointerup' || type === 'pointercancel'
    const isBegun = type === 'pointerdown'
    if (pointerType === 'pen' && (isBegun || isOver)) {
      isPenDown = isBegun && target instanceof Node && host.contains(target)
      if (!isPenDown) return
      // The whiteboard has already seen these fingers begin, so it must be told that they ended.
      for (const [id, place] of fingers) {
        hand.add(id)
        const end = { pointerId: id, pointerType: 'touch', bubbles: true }
        place?.dispatchEvent(new PointerEvent('pointercancel', end))
      }
    }
    // The cancels sent above pass through this listener too. They are not trusted, so they go on
    // to the whiteboard unstopped.
    if (pointerType !== 'touch' || !event.isTrusted) return
    if (isBegun && isPenDown) hand.add(pointerId)
    if (isBegun) fingers.set(pointerId, target)
    // Comes before the id is forgotten below, so that the lifting of the hand is held back as
    // well.
    if (hand.has(pointerId)) event.stopImmediatePropagation()
    if (!isOver) return
    fingers.delete(pointerId)
    hand.delete(pointerId)
  }
  const names = ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'] as const
  for (const name of names) window.addEventListener(name, listen, true)
  return () => {
    for (const name of names) window.removeEventListener(name, listen, true)
  }
}
