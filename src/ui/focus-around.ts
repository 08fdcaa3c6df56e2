const parts = 'section, article, main, [role="dialog"], [role="alertdialog"]'

/** The parts of the page around something, the nearest first. */
export function partsAround(control: Element | null | undefined): HTMLElement[] {
  const found: HTMLElement[] = []
  for (let part = control?.closest<HTMLElement>(parts); part; part = part.parentElement?.closest<HTMLElement>(parts))
    found.push(part)
  // What stands beside the screen, such as the music, has none.
  const screen = document.querySelector('main')
  return screen && !found.includes(screen) ? [...found, screen] : found
}

/** A part of the page without a name of its own would be read out whole: what it begins with stands for it. */
function stopsIn(place: HTMLElement | null | undefined): (HTMLElement | null | undefined)[] {
  const isNameless = place?.matches(':is(section, article, form, div):not([aria-label], [aria-labelledby])')
  return isNameless ? [place?.querySelector<HTMLElement>('h1, h2, h3, h4, .disclosure-summary'), place] : [place]
}

/** Gives the focus to the first that can take it: what is gone, hidden or disabled can't. */
export function focusFirst(places: readonly (HTMLElement | null | undefined)[]): void {
  for (const place of places.flatMap(stopsIn)) {
    if (!place?.isConnected) continue
    if (place.tabIndex < 0) place.tabIndex = -1
    place.focus({ preventScroll: true })
    if (document.activeElement === place) return
  }
}
