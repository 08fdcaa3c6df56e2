import { focusFirst } from './focus-around.ts'

/** A control and all that it stands in, each with what followed it. */
type Place = readonly { element: Element; next: Element | null }[]

const layers = '[role="dialog"], [role="alertdialog"], [role="menu"]'
const pressable = 'a, button, input, select, textarea, summary, [role^="menuitem"]'
/** How long a control may be off while some work is done, before whoever stood there goes on elsewhere. */
const patience = 2000
/** How long nobody can have heard yet that somebody else has moved them on. */
const surprise = 1000
/** Any other part of the page would be read out whole. And a hasty second Enter must never press something else. */
const resting = `:is(section, article, main, form, fieldset, li, h1, h2, h3, h4, [role], [tabindex="-1"]):not(${pressable})`

/**
 * A press may take its own button out of the page, and so may somebody else who removes the row that it stands in. The focus
 * goes with it, and whoever works by keyboard or by ear would begin at the top again. They go on with what followed it, or
 * at the control once it can be used again. What knows better, such as a list whose next row it is (`stayInList`), has given
 * the focus away by then.
 */
export function keepFocus(): () => void {
  // What stood in a dialog is gone with it: then the button counts that had opened it.
  let places: readonly Place[] = []
  let path = ''
  let timer: ReturnType<typeof setTimeout> | undefined
  let isPressed = false
  let isPointing = false
  let lostAt: number | undefined
  let surprisedAt = -Infinity
  const goOn = () => {
    if (document.activeElement !== document.body) {
      lostAt = undefined
      return
    }
    if (window.location.pathname !== path) {
      // The address changes before its page is there: until then, the link stands on the one before it.
      const isThere = !places.some(([control]) => control?.element.isConnected)
      return isThere && focusElements([document.querySelector('main')])
    }
    const [[control] = []] = places
    const wasPressed = isPressed
    // A field may give the focus away by itself.
    if (!wasPressed && lostAt === undefined && control && canTakeFocus(control.element)) return
    lostAt ??= performance.now()
    const isLate = performance.now() >= lostAt + patience
    places.some((place) => goOnAt(place, isLate))
    if (document.activeElement === document.body) {
      if (!isLate) timer = setTimeout(goOn, patience)
    } else if (!wasPressed && document.activeElement !== control?.element) surprisedAt = performance.now()
  }
  const watch = new MutationObserver(() => {
    clearTimeout(timer)
    timer = setTimeout(goOn, 50)
  })
  const stop = () => {
    watch.disconnect()
    clearTimeout(timer)
  }
  const standAt = (control: Element) => {
    stop()
    path = window.location.pathname
    lostAt = undefined
    const layer = control.closest(layers)
    places = [placeOf(control), ...(layer ? places.filter(([other]) => !layer.contains(other?.element ?? null)) : [])]
    watch.observe(document.body, { subtree: true, childList: true, attributeFilter: ['disabled', 'hidden'] })
  }
  const listening = new AbortController()
  const listen = <Type extends keyof DocumentEventMap>(type: Type, hear: (event: DocumentEventMap[Type]) => void) =>
    document.addEventListener(type, hear, { capture: true, passive: true, signal: listening.signal })
  listen('click', ({ target, detail }) => {
    // Whoever points at things goes on anywhere.
    const control = detail === 0 && target instanceof Element && target.closest(pressable)
    if (!control) return
    isPressed = true
    standAt(control)
  })
  listen('keydown', (event) => {
    // Such as the “A” that would approve the next request in place of the one that is gone. Nothing else decides by a letter.
    const isDeciding = event.target instanceof Element && event.target.matches('[data-first-tap]')
    const isLetter = event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey
    if (isDeciding && isLetter && event.timeStamp < surprisedAt + surprise) event.stopPropagation()
    isPointing = false
    isPressed = false
    if (document.activeElement && document.activeElement !== document.body) standAt(document.activeElement)
    else stop()
  })
  listen('focusin', ({ target }) => {
    if (isPointing || !(target instanceof Element)) return
    isPressed = false
    standAt(target)
  })
  for (const deed of ['pointerdown', 'wheel', 'touchmove'] as const)
    listen(deed, () => {
      isPointing = true
      stop()
    })
  return () => {
    listening.abort()
    stop()
  }
}

/** A tab that gives way to another one, or a list that folds, may stay on the page, hidden. */
const isThere = (element: Element) =>
  (element.checkVisibility?.() ?? element.isConnected) && !element.closest('[hidden]')

const canTakeFocus = (element: Element) => isThere(element) && !element.matches(':disabled')

function placeOf(control: Element): Place {
  const place = []
  for (let element: Element | null = control; element && element !== document.body; element = element.parentElement)
    place.push({ element, next: element.nextElementSibling })
  return place
}

/** Says whether anything is left there. */
function goOnAt(place: Place, isLate: boolean): boolean {
  const left = place.findIndex(({ element }) => isThere(element))
  const [control] = place
  if (control && canTakeFocus(control.element)) focusElements([control.element])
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
