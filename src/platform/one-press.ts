/** As long as the second half of a hasty double press may take, once the first has done its work. */
export const hastyPause = 700

interface Press {
  control: Element
  /** Where the control lay: what moves up there isn't what the finger meant. */
  place: DOMRect
  at: number
  /** Undefined while its work goes on. */
  doneAt?: number
}

/** Those that still may be followed by their second half. */
const presses = new Set<Press>()
/** The control whose click is being answered. */
let inHand: Element | undefined
let isKeyHeld = false

const controlOf = ({ target }: Event) =>
  target instanceof Element ? (target.closest('button, a, summary, [role=button]') ?? undefined) : undefined

function isAgain({ control, place, at, doneAt }: Press, event: MouseEvent, pressed: Element | undefined): boolean {
  if (pressed === control) return doneAt === undefined || event.timeStamp < doneAt + hastyPause
  // A key presses a button without a place.
  if (event.detail === 0 || event.timeStamp >= (doneAt ?? at) + hastyPause) return false
  const { clientX: x, clientY: y } = event
  return x > place.left && x < place.right && y > place.top && y < place.bottom
}

function forgetDone(): void {
  for (const press of presses) if (press.doneAt !== undefined) presses.delete(press)
}

if (typeof document !== 'undefined') {
  const capture = { capture: true }
  const watchKey = (event: KeyboardEvent) => void (isKeyHeld = event.type === 'keydown' && event.repeat)
  window.addEventListener('keydown', watchKey, capture)
  window.addEventListener('keyup', watchKey, capture)
  // Whoever writes or chooses something in between means another thing.
  window.addEventListener('input', forgetDone, capture)
  window.addEventListener('change', forgetDone, capture)
  window.addEventListener(
    'click',
    (event) => {
      const control = controlOf(event)
      const first = control && [...presses].find((press) => isAgain(press, event, control))
      if (first) {
        event.preventDefault()
        event.stopImmediatePropagation()
        // A key that is held presses until it is let go.
        if (isKeyHeld && first.doneAt !== undefined) first.doneAt = event.timeStamp
        return
      }
      forgetDone()
      inHand = control
      setTimeout(() => (inHand = undefined))
    },
    capture,
  )
}

/**
 * Does what a press asked for, and lets it count once: until it is done, and for a moment after that, the same button
 * can't be pressed again, nor what has taken its place.
 */
export async function onePress<Result>(action: () => Promise<Result>): Promise<Result> {
  const control = inHand
  if (!control) return action()
  const press: Press = { control, place: control.getBoundingClientRect(), at: performance.now() }
  presses.add(press)
  try {
    return await action()
  } finally {
    press.doneAt = performance.now()
  }
}
