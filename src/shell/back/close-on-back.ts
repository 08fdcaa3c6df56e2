import type { HistoryLocation } from '@tanstack/react-router'
import { hasBackLayers } from './back-layers.ts'
import { closeTopmostOverlay } from './close-topmost-layer.ts'

/** What the router keeps with each entry of the browser's history, and whether it is a step of ours. */
interface EntryState {
  __TSR_index?: number
  isStep?: boolean
}

/** The way forward again, after Back came upon something to close. */
interface Return {
  index: number
  to: HistoryLocation
  /** Closes it, once the page is there. */
  close: () => void
}

/** What opens over the screen, or what opens it and keeps the focus. */
const overlays = 'dialog[open], [role="dialog"], [role="alertdialog"], [role="menu"], [role="combobox"]'

const entryState = () => window.history.state as EntryState | null
/** As the router counts. */
const entryIndex = () => entryState()?.__TSR_index ?? 0

/**
 * The browser's Back button first closes what lies over the screen. The page is a step back by the time it hears of the
 * press, so it goes forward again, and the router hears of neither: this has to begin before the router does.
 * `shown` gives what the router shows.
 */
export function closeOnBack(shown: () => HistoryLocation): void {
  let returning: Return | undefined
  /** The entry where the page stands: the router may ask about a draft while it is a step back already. */
  let index = entryIndex()
  // A page that is loaded anew stays where it was.
  let isOnStep = entryState()?.isStep === true

  /** Writes an entry that the router needn't know. */
  const write = (how: 'pushState' | 'replaceState', { state, href }: HistoryLocation) => {
    index = state.__TSR_index
    isOnStep = index === 0
    History.prototype[how].call(window.history, { ...state, isStep: isOnStep }, '', href)
  }
  const arrive = ({ close }: Return) => {
    returning = undefined
    queueMicrotask(close)
  }
  // Whoever is faster than the way forward, as with a tab, would write over the screen before this one.
  const arriveAtOnce = () => {
    if (!returning) return
    write('pushState', returning.to)
    arrive(returning)
  }
  for (const how of ['pushState', 'replaceState'] as const)
    window.history[how] = (...entry) => {
      arriveAtOnce()
      History.prototype[how].apply(window.history, entry)
      index = entryIndex()
    }

  // From the first entry, Back would leave the page unheard: with an overlay comes one more.
  const addStep = () => {
    if (shown().state.__TSR_index !== 0) return
    arriveAtOnce()
    // A tab that goes into the address writes the entry anew: with another step, one more press would do nothing.
    if (!entryState()?.isStep) write(isOnStep ? 'replaceState' : 'pushState', shown())
  }
  document.addEventListener('focusin', ({ target }) => {
    if (target instanceof Element && target.closest(overlays)) addStep()
  })
  // A layer may open without the focus. What Back itself presses to close something is no press of the user's.
  document.addEventListener('click', ({ isTrusted }) => {
    if (isTrusted && hasBackLayers()) addStep()
  })

  window.addEventListener('popstate', (event) => {
    const back: Return = { index, to: shown(), close: () => {} }
    const wasOnStep = isOnStep
    index = entryIndex()
    isOnStep = entryState()?.isStep === true
    // Whoever goes to another place of the page by its address has gone on, not back.
    if (entryState()?.__TSR_index === undefined) {
      returning = undefined
      return
    }
    const hasLeftStep = wasOnStep && !isOnStep && index === 0 && back.index === 0
    if (returning?.index === index && !hasLeftStep) arrive(returning)
    else {
      returning = undefined
      if ((hasLeftStep || index === back.index - 1) && closeTopmostOverlay((close) => (back.close = close))) {
        returning = back
        window.history.forward()
      } else if (hasLeftStep) window.history.back()
      else return
    }
    event.stopImmediatePropagation()
  })
}
