import { focusFirst } from './focus-around.ts'

/** A control and all that it stands in, each with what followed it. */
type Place = readonly { element: Element; next: Element | null }[]

const layers = '[role="dialog"], [role="alertdialog"], [role="menu"]'
const pressable = 'a, button, input, select, textarea, summary, [role^="menuitem"]'
/** How long a button may be off while its work is done, before whoever pressed it goes on elsewhere. */
const patience = 2000
/** Any other part of the page would be read out whole. And a hasty second Enter must never press something else. */
const resting = `:is(section, article, main, form, fieldset, li, h1, h2, h3, h4, [role]):not(${pressable})`

/**
 * A press may take its own button out of the page, and the focus with it: whoever works by keyboard or by ear would begin
 * at the top again. They go on with what followed it, or at the button once it can be pressed again. What knows better,
 * such as a list whose next row it is (`stayInList`), has given the focus away by then.
 */
export function goOnAfterPress(): () => void {
  // What was pressed in a dialog is gone with it: then the button counts that had opened it.
  let places: readonly Place[] = []
  let path = ''
  let timer: ReturnType<typeof setTimeout> | undefined
  let pressedAt = 0
  const goOn = () => {
    if (document.activeElement !== document.body) return
    if (window.location.pathname !== path) {
      // The address changes before its page is there: until then, the link stands on the one before it.
      const isThere = !places.some(([control]) => control?.element.isConnected)
      return isThere && focusElements([document.querySelector('main')])
    }
    const isLate = performance.now() >= pressedAt + patience
    places.some((place) => goOnAt(place, isLate))
    if (!isLate) timer = setTimeout(goOn, patience)
  }
  const watch = new MutationObserver(() => {
    clearTimeout(timer)
    timer = setTimeout(goOn, 50)
  })
  const stop = () => {
    watch.disconnect()
    clearTimeout(timer)
  }
  const remember = (control: Element) => {
    places = [placeOf(control), ...(control.closest(layers) ? places : [])]
  }
  const begin = ({ target, detail }: MouseEvent) => {
    // Whoever points at things goes on anywhere.
    const control = detail === 0 && target instanceof Element && target.closest(pressable)
    if (!control) return
    stop()
    path = window.location.pathname
    pressedAt = performance.now()
    remember(control)
    watch.observe(document.body, { subtree: true, childList: true, attributeFilter: ['disabled'] })
  }
  const listening = new AbortController()
  const options = { capture: true, passive: true, signal: listening.signal }
  document.addEventListener('click', begin, options)
  for (const deed of ['pointerdown', 'keydown']) document.addEventListener(deed, stop, options)
  const open = ({ target }: KeyboardEvent) => {
    // A menu opens before the key would click its button.
    if (target instanceof Element && target.matches('[aria-haspopup="menu"]')) remember(target)
  }
  document.addEventListener('keydown', open, options)
  return () => {
    listening.abort()
    stop()
  }
}

function placeOf(control: Element): Place {
  const place = []
  for (let element: Element | null = control; element && element !== document.body; element = element.parentElement)
    place.push({ element, next: element.nextElementSibling })
  return place
}

/** Says whether anything is left there. */
function goOnAt(place: Place, isLate: boolean): boolean {
  const left = place.findIndex(({ element }) => element.isConnected)
  const [control] = place
  if (left === 0 && control && !control.element.matches(':disabled')) focusElements([control.element])
  // What can't be pressed just now is waited for.
  else if (left > 0 || (left === 0 && isLate)) {
    const around = [place[left - 1]?.next, ...place.slice(left).flatMap(({ element }) => [element, ...after(element)])]
    // What follows a notice above the screen is the screen.
    focusElements([...around.filter((element) => element?.matches(resting)), document.querySelector('main')])
  }
  return left !== -1
}

/** What follows in the same part of the page. */
function after(element: Element): Element[] {
  const next = element.nextElementSibling
  return next ? [next, ...after(next)] : []
}

const focusElements = (elements: readonly (Element | null | undefined)[]) =>
  focusFirst(elements.filter((element) => element instanceof HTMLElement))
