const stops = 'a[href], button, input, select, textarea, summary, [tabindex="0"]'

/**
 * A screen, or the record that an address names, gets the focus and may then show a part of it that is far down: the next
 * Tab would lead back up. It goes on with the first thing in sight instead. Whoever presses somewhere begins there, as on
 * any page.
 */
export function goOnInSight(): () => void {
  let pressed: EventTarget | null = null
  const listening = new AbortController()
  const { signal } = listening
  document.addEventListener('pointerdown', ({ target }) => (pressed = target), { capture: true, signal })
  const goOn = (event: KeyboardEvent) => {
    const place = document.activeElement
    if (event.key !== 'Tab' || event.shiftKey || !place?.matches('main, main [tabindex="-1"]')) return
    if (pressed instanceof Node && place.contains(pressed)) return
    const isAfter = (stop: Element) => place.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING
    const following = [...(place.closest('main')?.querySelectorAll<HTMLElement>(stops) ?? [])].filter(
      (stop) => isAfter(stop) && stop.getClientRects().length > 0,
    )
    const isAbove = (following[0]?.getBoundingClientRect().top ?? 0) < 0
    const next = isAbove && following.find(isInSight)
    if (!next) return
    event.preventDefault()
    next.focus({ preventScroll: true })
  }
  document.addEventListener('keydown', goOn, { signal })
  return () => listening.abort()
}

/** What lies below the header isn't. */
function isInSight(stop: HTMLElement): boolean {
  const { left, top, width, height } = stop.getBoundingClientRect()
  const isNear = top + height > 0 && top < window.innerHeight && !stop.matches(':disabled')
  return isNear && stop.contains(document.elementFromPoint(left + width / 2, top + height / 2))
}
