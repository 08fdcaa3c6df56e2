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

/** The same for something as high as the window: one begins at its top, and the page moves only if that is out of sight. */
export function showTop(part: HTMLElement | null): void {
  if (!part) return
  part.focus({ preventScroll: true })
  const { top } = part.getBoundingClientRect()
  const isInSight = top >= Number.parseFloat(getComputedStyle(part).scrollMarginTop) && top < window.innerHeight / 2
  if (!isInSight) part.scrollIntoView({ block: 'start' })
}
