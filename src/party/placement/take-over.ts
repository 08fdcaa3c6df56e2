/**
 * The ref of something that takes the place of what was pressed: the focus goes with it, and so does the eye. Without
 * it the keyboard would begin at the top of the page again.
 */
export function takeOver(part: HTMLElement | null): void {
  if (!part) return
  part.focus({ preventScroll: true })
  // What is higher than the window counts as seen with its top out of sight.
  const isBegun = part.getBoundingClientRect().top >= Number.parseFloat(getComputedStyle(part).scrollMarginTop)
  part.scrollIntoView({ block: isBegun ? 'nearest' : 'start' })
}
