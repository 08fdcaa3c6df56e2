import { hasBackLayers } from './back-layers.ts'
import { closeTopmostOverlay } from './close-topmost-layer.ts'

/** What the router keeps with each entry of the browser's history, and whether it is a step of ours. */
interface EntryState {
  __TSR_index?: number
  isStep?: boolean
}

/** What opens over the screen, or what opens it and keeps the focus. */
const overlays = 'dialog[open], [role="dialog"], [role="alertdialog"], [role="menu"], [role="combobox"]'

/**
 * The browser's Back button first closes what lies over the screen. The page is a step back by the time it hears of the
 * press, so it goes forward again, and the router hears of neither: this has to listen before the router does.
 * `routerState` gives the state of the entry that the router shows.
 */
export function closeOnBack(routerState: () => object): void {
  const current = () => (routerState() as EntryState).__TSR_index
  let isReturning = false
  // A page that is loaded anew stays where it was.
  let isOnStep = (window.history.state as EntryState | null)?.isStep === true

  // From the first entry, Back would leave the page unheard: with an overlay comes one more, which the router needn't know.
  const addStep = () => {
    const state = window.history.state as EntryState | null
    // On the way there again, a new one would take the place of what Back returns to.
    if (isReturning || current() !== 0 || state?.isStep) return
    // A tab that goes into the address writes the entry anew: with another step, one more press would do nothing.
    const write = isOnStep ? 'replaceState' : 'pushState'
    History.prototype[write].call(window.history, { ...state, isStep: true }, '')
    isOnStep = true
  }
  document.addEventListener('focusin', ({ target }) => {
    if (target instanceof Element && target.closest(overlays)) addStep()
  })
  // A layer may open without the focus. What Back itself presses to close something is no press of the user's.
  document.addEventListener('click', ({ isTrusted }) => {
    if (isTrusted && hasBackLayers()) addStep()
  })

  window.addEventListener('popstate', (event) => {
    const state = event.state as EntryState | null
    const index = state?.__TSR_index
    const [wasOnStep, shown] = [isOnStep, current()]
    isOnStep = state?.isStep === true
    if (index === undefined || shown === undefined) return
    const hasLeftStep = wasOnStep && !isOnStep && index === 0 && shown === 0
    if (isReturning && index === shown) isReturning = false
    else if ((hasLeftStep || index === shown - 1) && closeTopmostOverlay()) {
      isReturning = true
      window.history.forward()
    } else if (hasLeftStep) window.history.back()
    else return
    event.stopImmediatePropagation()
  })
}
