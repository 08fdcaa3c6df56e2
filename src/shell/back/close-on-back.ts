import { closeTopmostOverlay } from './close-topmost-layer.ts'

/** The router numbers the entries of the browser's history. */
const indexOf = (state: unknown) => (state as { __TSR_index?: number } | null)?.__TSR_index

/**
 * The browser's Back button first closes what lies over the screen. The page is a step back by the time it hears of the
 * press, so it goes forward again, and the router hears of neither: this has to listen before the router does.
 * `routerState` gives the state of the entry that the router shows.
 */
export function closeOnBack(routerState: () => unknown): void {
  let isReturning = false
  window.addEventListener('popstate', (event) => {
    const [index, current] = [indexOf(event.state), indexOf(routerState())]
    if (index === undefined || current === undefined) return
    if (isReturning && index === current) isReturning = false
    else if (index === current - 1 && closeTopmostOverlay()) {
      isReturning = true
      window.history.forward()
    } else return
    event.stopImmediatePropagation()
  })
}
