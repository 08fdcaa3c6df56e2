/** The next card of the same list that still waits, in one direction or the other. */
export function nextUndecidedCard(card: HTMLElement | null, step: 1 | -1): HTMLElement | undefined {
  if (!card) return undefined
  const list = card.closest('[data-review-queue]') ?? document
  const cards = [...list.querySelectorAll<HTMLElement>('[data-review-card]')].filter(
    (other) => other === card || other.getClientRects().length > 0,
  )
  const others = step === 1 ? cards.slice(cards.indexOf(card) + 1) : cards.slice(0, cards.indexOf(card)).toReversed()
  return others.find((other) => other.dataset['decided'] === undefined)
}

/** Focuses a card, and scrolls only when nothing of it is in sight. */
export function focusReviewCard(card: HTMLElement | null | undefined): void {
  if (!card?.isConnected) return
  card.focus({ preventScroll: true })
  const { top, bottom } = card.getBoundingClientRect()
  if (bottom <= 0 || top >= window.innerHeight) card.scrollIntoView({ block: 'nearest' })
}

/** As long as a double click may take. */
const tapPause = 500
/** As far as a finger strays between two taps. */
const tapReach = 32

let lastTap = { at: Number.NEGATIVE_INFINITY, x: 0, y: 0 }

/**
 * Whether a click is the second half of a double one. A decided card shrinks to a line, and the next one moves up under
 * a finger that may still be tapping.
 */
export function isSecondTap({ detail, timeStamp, clientX, clientY }: MouseEvent): boolean {
  // A key presses a button without a place.
  if (detail === 0) return false
  const { at, x, y } = lastTap
  lastTap = { at: timeStamp, x: clientX, y: clientY }
  return timeStamp - at < tapPause && Math.hypot(clientX - x, clientY - y) < tapReach
}
