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

/**
 * Focuses a card. Whoever uses the keys sees all of it before the next one decides it; under a finger the list stays
 * where it is, unless nothing of the card is in sight.
 */
export function focusReviewCard(card: HTMLElement | null | undefined): void {
  if (!card?.isConnected) return
  // Of the card that was decided by a key, the name has changed: readers tell it of what gets the focus, not of what has it.
  card.blur()
  card.focus({ preventScroll: true })
  const { top, bottom } = card.getBoundingClientRect()
  if (card.matches(':focus-visible') || bottom <= 0 || top >= window.innerHeight)
    card.scrollIntoView({ block: 'nearest' })
}
