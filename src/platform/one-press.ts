/** As long as the second half of a hasty double press may take, once the first has done its work. */
export const hastyPause = 700
/** As long as a button may look ready while its press is being answered. */
const calm = 300
/** As far as a finger strays in between. */
const reach = 32

interface Press {
  control: Element | undefined
  event: MouseEvent
  /** The page that it was meant for, and how long that was. */
  page?: { path: string; length: number }
  /** Undefined while its work goes on. */
  doneAt?: number
}

/** Those that may still be followed by their second half. */
const presses = new Set<Press>()
/** What is being answered. */
let inHand: Press | undefined
let isKeyHeld = false

/** Choices that give way to the next ones, such as replies, count as one control (`data-one-press`). */
function pressOf(event: MouseEvent): Press {
  const target = event.target instanceof Element ? event.target : undefined
  const control = target?.closest('[data-one-press]') ?? target?.closest('button, a, summary, [role=button]')
  return { control: control ?? undefined, event }
}

const pageLength = () => document.documentElement.scrollHeight

/** Whether the page has moved by itself: the next one begins at its top, and one that gets shorter slides to its end. */
function hasSlipped({ page }: Press): boolean {
  if (!page) return false
  const length = pageLength()
  const isAtEnd = window.scrollY + window.innerHeight >= length - 1
  return page.path !== window.location.pathname || (length < page.length && isAtEnd)
}

/** The press whose second half this one is. */
function firstHalf({ control, event }: Press): Press | undefined {
  const { pageX, pageY, clientX, clientY, timeStamp } = event
  return [...presses].find((first) => {
    const { doneAt } = first
    if (control && control === first.control) return doneAt === undefined || timeStamp < doneAt + hastyPause
    // What has moved up under the finger isn't what it meant, unless somebody scrolled. A key presses without a place.
    const hasPlace = clientX !== 0 || clientY !== 0
    const isSoon = timeStamp < (doneAt ?? first.event.timeStamp) + hastyPause
    const [x, y] = hasSlipped(first)
      ? [clientX - first.event.clientX, clientY - first.event.clientY]
      : [pageX - first.event.pageX, pageY - first.event.pageY]
    return hasPlace && isSoon && Math.hypot(x, y) < reach
  })
}

function forgetDone(): void {
  for (const press of presses) if (press.doneAt !== undefined) presses.delete(press)
}

function watchKey({ type, repeat }: KeyboardEvent): void {
  isKeyHeld = type === 'keydown' && repeat
}

/** A dialog that has just opened closes with a tap beside it. */
function watchPointer(event: PointerEvent): void {
  if (firstHalf(pressOf(event))) event.stopImmediatePropagation()
}

function watchClick(event: MouseEvent): void {
  const press = pressOf(event)
  const first = firstHalf(press)
  if (first) {
    event.preventDefault()
    event.stopImmediatePropagation()
    // A key that is held presses until it is let go.
    if (isKeyHeld && first.doneAt !== undefined) first.doneAt = event.timeStamp
    return
  }
  forgetDone()
  inHand = press.control && press
  setTimeout(() => (inHand = undefined))
}

if (typeof document !== 'undefined') {
  const capture = { capture: true }
  window.addEventListener('pointerdown', watchPointer, capture)
  window.addEventListener('click', watchClick, capture)
  for (const type of ['keydown', 'keyup'] as const) window.addEventListener(type, watchKey, capture)
  // Whoever writes or chooses something in between means another thing.
  for (const type of ['input', 'change']) window.addEventListener(type, forgetDone, capture)
}

/** Gives up what was pressed for and hasn't come yet. */
let giveUpLast: (() => void) | undefined

/** Whether something comes that was pressed for: what opens by itself gives way. */
export const isOpening = () => giveUpLast !== undefined

/**
 * For what a press opens and may still have to load. The button shows that it comes, and only what was pressed last
 * does: `giveUp` is called when another press takes its place. Call what this gives once it is there, or not wanted.
 */
export function awaitOpening(giveUp: () => void): () => void {
  giveUpLast?.()
  const control = inHand?.control
  const timer = setTimeout(() => control?.setAttribute('aria-busy', 'true'), calm)
  const end = () => {
    clearTimeout(timer)
    control?.removeAttribute('aria-busy')
    if (giveUpLast === leave) giveUpLast = undefined
  }
  const leave = () => {
    end()
    giveUp()
  }
  giveUpLast = leave
  return end
}

/** Shows that a button takes no press for now: another one that is meant would be lost without a word. */
function showBusy(control: Element | undefined): () => void {
  const timer = setTimeout(() => control?.setAttribute('aria-busy', 'true'), calm)
  return () => {
    clearTimeout(timer)
    if (control?.hasAttribute('aria-busy')) setTimeout(() => control.removeAttribute('aria-busy'), hastyPause)
  }
}

/**
 * Does what a press asked for, and lets it count once: until it is done, and for a moment after that, the same button
 * can't be pressed again, nor what has taken its place.
 */
export async function onePress<Result>(action: () => Promise<Result>): Promise<Result> {
  if (!inHand) return action()
  const press: Press = { ...inHand, page: { path: window.location.pathname, length: pageLength() } }
  presses.add(press)
  const showReady = showBusy(press.control)
  try {
    return await action()
  } finally {
    press.doneAt = performance.now()
    showReady()
  }
}
