/** As long as the second half of a hasty double press may take, once the first has done its work. */
export const hastyPause = 700
/** As far as a finger strays in between. */
const reach = 32

interface Press {
  control: Element
  event: MouseEvent
  /** Undefined while its work goes on. */
  doneAt?: number
}

/** Those that may still be followed by their second half. */
const presses = new Set<Press>()
/** What is being answered. */
let inHand: Omit<Press, 'doneAt'> | undefined
let isKeyHeld = false

/** Whether a press of a control is the second half of another one. */
function isAgain(first: Press, { control, event }: Omit<Press, 'doneAt'>): boolean {
  const { doneAt } = first
  if (control === first.control) return doneAt === undefined || event.timeStamp < doneAt + hastyPause
  // What has moved up under the finger isn't what it meant, unless somebody scrolled. A key presses without a place.
  const { pageX: x, pageY: y } = event
  const hasPlace = event.detail > 0 && (x !== 0 || y !== 0)
  const isSoon = event.timeStamp < (doneAt ?? first.event.timeStamp) + hastyPause
  return hasPlace && isSoon && Math.hypot(x - first.event.pageX, y - first.event.pageY) < reach
}

function forgetDone(): void {
  for (const press of presses) if (press.doneAt !== undefined) presses.delete(press)
}

function watchKey({ type, repeat }: KeyboardEvent): void {
  isKeyHeld = type === 'keydown' && repeat
}

function watchClick(event: MouseEvent): void {
  const control = event.target instanceof Element && event.target.closest('button, a, summary, [role=button]')
  const press = control ? { control, event } : undefined
  const first = press && [...presses].find((each) => isAgain(each, press))
  if (first) {
    event.preventDefault()
    event.stopImmediatePropagation()
    // A key that is held presses until it is let go.
    if (isKeyHeld && first.doneAt !== undefined) first.doneAt = event.timeStamp
    return
  }
  forgetDone()
  inHand = press
  setTimeout(() => (inHand = undefined))
}

if (typeof document !== 'undefined') {
  const capture = { capture: true }
  window.addEventListener('click', watchClick, capture)
  for (const type of ['keydown', 'keyup'] as const) window.addEventListener(type, watchKey, capture)
  // Whoever writes or chooses something in between means another thing.
  for (const type of ['input', 'change']) window.addEventListener(type, forgetDone, capture)
}

/**
 * Does what a press asked for, and lets it count once: until it is done, and for a moment after that, the same button
 * can't be pressed again, nor what has taken its place.
 */
export async function onePress<Result>(action: () => Promise<Result>): Promise<Result> {
  if (!inHand) return action()
  const press: Press = { ...inHand }
  presses.add(press)
  try {
    return await action()
  } finally {
    press.doneAt = performance.now()
  }
}
