import { painted } from './painted.ts'

/** As long as the second half of a hasty double press may take: systems give a double click no longer. */
export const hastyPause = 500
/** As long as a hand that trembles goes on pressing for one thing. Whoever taps on after that means something. */
const longestPress = 2 * hastyPause
/** As long as a button may look ready while its press is being answered. */
const calm = 300
/** As long as nobody can have read what has just come to lie under their finger. */
const glance = 300
/** As far as a finger strays in between. */
export const strayReach = 32

interface Press {
  control: Element | undefined
  event: MouseEvent
  /** When the last one came that added nothing to it. */
  lastHalfAt?: number
  /** The page that it was meant for, and how long that was. */
  page?: { path: string; length: number }
  /** Undefined while its work goes on. */
  done?: { at: number; /** What lay under the finger then. */ under: Element | undefined }
}

/** Those that may still be followed by their second half. */
const presses = new Set<Press>()
/** What is being answered. */
let inHand: Press | undefined
/** The last press, whatever it did, and the address where it was made. */
let last: (Pick<Press, 'control' | 'event'> & { href: string }) | undefined
/** The button that was pressed last, and what it said then. */
let lastRead: { control: Element; words: string; at: number } | undefined
/** When Enter or Space went down, and whether it followed another one in haste. */
const keyPress = { downAt: -Infinity, isSecond: false }

const buttonOf = (target: unknown) =>
  (target instanceof Element ? target.closest('button, a, summary, [role=button]') : undefined) ?? undefined

/** Choices that give way to the next ones, such as replies, count as one control (`data-one-press`). */
function pressOf(event: MouseEvent): Press {
  const group = event.target instanceof Element ? event.target.closest('[data-one-press]') : undefined
  return { control: group ?? buttonOf(event.target), event }
}

const pageLength = () => document.documentElement.scrollHeight

/** Whether the page has moved by itself: the next one begins at its top, and one that gets shorter slides to its end. */
function hasSlipped({ page }: Press): boolean {
  if (!page) return false
  const length = pageLength()
  const isAtEnd = window.scrollY + window.innerHeight >= length - 1
  return page.path !== window.location.pathname || (length < page.length && isAtEnd)
}

/** What has moved up under the finger isn't what it meant, unless somebody scrolled. A key presses without a place. */
function isAtPlaceOf(first: Press, { pageX, pageY, clientX, clientY }: MouseEvent): boolean {
  const [x, y] = hasSlipped(first)
    ? [clientX - first.event.clientX, clientY - first.event.clientY]
    : [pageX - first.event.pageX, pageY - first.event.pageY]
  return (clientX !== 0 || clientY !== 0) && Math.hypot(x, y) < strayReach
}

/** Whether the hand that pressed may still tremble. */
const isFollowed = ({ event, lastHalfAt = event.timeStamp }: Press, at: number) =>
  at < Math.min(lastHalfAt + hastyPause, event.timeStamp + longestPress)

/**
 * The press that this one adds nothing to: it is the second half of it, or meant for what is still being answered. Only
 * the time between two presses tells haste: how long an answer takes says nothing about who waits for it.
 */
function firstHalf({ control, event }: Press): Press | undefined {
  const { timeStamp, target } = event
  return [...presses].find((first) => {
    const { done } = first
    const isSame = control !== undefined && control === first.control
    if (isFollowed(first, timeStamp)) return isSame || isAtPlaceOf(first, event)
    if (!done) return isSame
    return timeStamp < done.at + glance && buttonOf(target) !== done.under && isAtPlaceOf(first, event)
  })
}

/** Whether it comes as soon after the last press, and as near to it, as the second half of a double one. */
const isHasty = ({ timeStamp, clientX, clientY }: MouseEvent) =>
  last !== undefined &&
  timeStamp < last.event.timeStamp + hastyPause &&
  Math.hypot(clientX - last.event.clientX, clientY - last.event.clientY) < strayReach

/**
 * Whether a press was meant for what lay there before: a double click on a link ends on the next screen. Something that
 * decides at once (`data-first-tap`) may move up under a finger that is still tapping; where each tap counts
 * (`data-every-tap`), nothing moves.
 */
function isLate({ control, event }: Press): boolean {
  const { target, detail } = event
  // A key presses without a place.
  if (!last || detail === 0 || !(target instanceof Element) || !isHasty(event)) return false
  const isOnNext = detail > 1 && last.href !== window.location.href && last.control !== control
  return isOnNext || target.closest('[data-first-tap], [data-every-tap]')?.matches('[data-first-tap]') === true
}

/** What it says it does, without what it counts, and whether that is on or open. */
function wordsOf(control: Element): string {
  if (control instanceof HTMLInputElement) return String(control.checked)
  const states = ['aria-expanded', 'aria-pressed', 'aria-checked'].map((state) => control.getAttribute(state))
  const words = `${control.ariaLabel ?? control.textContent} ${control.getAttribute('title')}`
  return [words.replaceAll(/[\d\s.,]+/g, ' '), ...states, control.parentElement?.getAttribute('open')].join()
}

/**
 * Whether a button says something else since it was pressed a moment ago, such as "Show" instead of "Hide": the second half
 * of a hasty press would take back what the first one did.
 */
function isTakenBack({ control: button, event: { timeStamp, target } }: Press): boolean {
  const control = target instanceof HTMLInputElement && target.type === 'checkbox' ? target : button
  if (!control) return false
  const words = wordsOf(control)
  const isSecond = lastRead?.control === control && timeStamp < lastRead.at + hastyPause
  const isOther = isSecond && lastRead?.words !== words
  // Whoever goes on tapping has still read nothing.
  lastRead = { control, words: isOther && lastRead ? lastRead.words : words, at: timeStamp }
  return isOther
}

interface Spot {
  x: number
  y: number
  pressed: Element | undefined
  under: Element | undefined
  since: number
}

interface Slide {
  row: Element
  at: number
  /** A mouse was there, whose hand hadn't asked for it. */
  isUnderMouse: boolean
}

/** When each layer came that opened by itself over the page, such as an offer. */
const arrivals = new WeakMap<Node, number>()
/** Rows that came above others a moment ago, or took the place of one that left: with all below them, nobody knows them there. */
let slides: Slide[] = []
/** What a mouse points at. */
let pointedAt: Node | null = null
let pressedAt = -Infinity
let typedAt = -Infinity
let wentOnAt = -Infinity
/** Whether somebody may be tapping on. */
export const isTapping = () => performance.now() < pressedAt + 2 * hastyPause
/** Whether somebody has pressed or typed anything else since. */
export const hasGoneOnSince = (time: number) => wentOnAt > time
/** Where a thumb pressed last, and since when that lies there which does now. */
let spot: Spot | undefined
let stopLooking = () => {}
/** As long as an answer may take that changes what lies under the thumb. */
const patience = 5000

/**
 * Whatever has come under a finger only now, by itself or as the answer to the last press, wasn't meant: nobody can have
 * read it. A thumb hides what it presses, while a mouse misses only a row that moves away.
 */
function isUnread({ pointerType, target, clientX, clientY, timeStamp }: PointerEvent): boolean {
  if (!(target instanceof Element)) return false
  const isTouch = pointerType === 'touch'
  const isNew = (since = -Infinity) => timeStamp < since + glance
  const isSlide = ({ row, at, isUnderMouse }: Slide) =>
    (isTouch || isUnderMouse) && isNew(at) && isInOrBelow(row, target)
  if (slides.some(isSlide)) return true
  if (!isTouch) return false
  if (isNew(arrivals.get(layerOf(target)))) return true
  const last = spot
  if (!last || buttonOf(target) === last.pressed) return false
  const isThere = Math.hypot(clientX - last.x, clientY - last.y) < strayReach
  look(last)
  // Its neighbour, which has been there all along, may lie as near.
  return isThere && last.under !== last.pressed && isNew(last.since)
}

/** Whether something is in a row, or in one that follows it in its list. */
function isInOrBelow(row: Element, target: Element): boolean {
  const isFollowing = (row.compareDocumentPosition(target) & Node.DOCUMENT_POSITION_FOLLOWING) > 0
  if (!isFollowing || !row.parentElement?.contains(target)) return false
  // What lies on a map keeps its place, whoever comes and goes.
  return !['absolute', 'fixed'].includes(getComputedStyle(row).position)
}

/** Whether what changes now may be the answer to a press, or what somebody has typed to find. */
const isAnswered = (now: number) =>
  isTapping() || now < typedAt + 2 * hastyPause || [...presses].some(({ done }) => !done || now < done.at + glance)

function watchRows(changes: readonly MutationRecord[]): void {
  const at = performance.now()
  slides = slides.filter((slide) => at < slide.at + glance)
  for (const { target, addedNodes, removedNodes, nextSibling } of changes) {
    const [came, left] = [addedNodes[0], removedNodes[0]]
    const below = came ? came.nextSibling : nextSibling
    // What came lies where the thumb was going.
    const row = came ?? below
    const isRow = row instanceof Element && row.matches('li, article, section, tr')
    if (!isRow || below?.nodeName !== (came ?? left)?.nodeName) continue
    const isUnderMouse = !isAnswered(at) && [target, left].some((node) => node?.contains(pointedAt))
    slides.push({ row, at, isUnderMouse })
  }
}

function layerOf(element: Element): Element {
  const { parentElement } = element
  return parentElement && parentElement !== document.body ? layerOf(parentElement) : element
}

function watchSpot({ clientX: x, clientY: y, target }: PointerEvent): void {
  leaveSpot()
  // What a menu covered was there before.
  if (!(target instanceof Element) || target.closest('[role=menu]')) return
  const pressed = buttonOf(target)
  const here: Spot = { x, y, pressed, under: pressed, since: -Infinity }
  spot = here
  const looking = setInterval(() => look(here), 50)
  // A slow phone draws a change, and is busy for long before it gets to the next look.
  const changes = new MutationObserver(() => requestAnimationFrame(() => look(here)))
  changes.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true })
  stopLooking = () => {
    clearInterval(looking)
    changes.disconnect()
  }
  setTimeout(() => spot === here && leaveSpot(), patience)
}

function look(there: Spot): void {
  const under = buttonOf(document.elementFromPoint?.(there.x, there.y))
  if (under !== there.under) Object.assign(there, { under, since: performance.now() })
}

/** Whoever scrolls sees what comes. */
function leaveSpot(): void {
  stopLooking()
  spot = undefined
}

function forgetDone(): void {
  for (const press of presses) if (press.done) presses.delete(press)
}

function forgetHaste({ target }: Event): void {
  typedAt = performance.now()
  // A box changes by the very press.
  if (target === lastRead?.control) return
  forgetDone()
  lastRead = undefined
}

function watchKey(event: KeyboardEvent): void {
  const { type, key, repeat, timeStamp, target } = event
  const isDown = type === 'keydown'
  if (isDown) wentOnAt = timeStamp
  if (key !== 'Enter' && key !== ' ') {
    if (isDown) forgetKey()
    return
  }
  // Not every hand lets go at once: Enter that is held presses once, whatever has the focus by then.
  if (key === 'Enter' && repeat && !(target instanceof HTMLTextAreaElement)) {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  if (isDown) keyPress.isSecond = repeat || timeStamp < keyPress.downAt + hastyPause
  if (isDown && !repeat) keyPress.downAt = timeStamp
}

function forgetKey(): void {
  Object.assign(keyPress, { downAt: -Infinity, isSecond: false })
}

/** Whether the key that is being heard may be the second half of the Enter or Space that opened what has the focus now. */
export const isSecondKey = () => keyPress.isSecond

let isMeant = true

/** A dialog that has just opened closes with a tap beside it. */
function watchPointer(event: PointerEvent): void {
  isMeant = !isUnread(event)
  forgetKey()
  pressedAt = event.timeStamp
  if (!isHasty(event)) wentOnAt = event.timeStamp
  // Whoever goes on tapping has still read nothing.
  if (!isMeant && spot) spot.since = event.timeStamp
  if (!isMeant || firstHalf(pressOf(event))) event.stopImmediatePropagation()
  else if (event.pointerType === 'touch') watchSpot(event)
}

function watchClick(event: MouseEvent): void {
  const press = pressOf(event)
  const first = firstHalf(press)
  if (first && isFollowed(first, event.timeStamp)) first.lastHalfAt = event.timeStamp
  const isHalf = (event.detail > 0 && !isMeant) || first !== undefined || isLate(press) || isTakenBack(press)
  // A third one follows what the first did, too.
  if (event.detail > 0) last = isHalf && last ? { ...last, event } : { ...press, href: window.location.href }
  if (isHalf) {
    event.preventDefault()
    event.stopImmediatePropagation()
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
  window.addEventListener('pointerover', ({ target }) => (pointedAt = target as Node), capture)
  window.addEventListener('touchmove', leaveSpot, { ...capture, passive: true })
  new MutationObserver((changes) => {
    if (isTapping()) return
    for (const { addedNodes } of changes) for (const layer of addedNodes) arrivals.set(layer, performance.now())
  }).observe(document.body, { childList: true })
  new MutationObserver(watchRows).observe(document.body, { childList: true, subtree: true })
  for (const type of ['keydown', 'keyup'] as const) window.addEventListener(type, watchKey, capture)
  // Whoever writes or chooses something in between means another thing.
  for (const type of ['input', 'change']) window.addEventListener(type, forgetHaste, capture)
  window.addEventListener('input', forgetKey, capture)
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

const isAnswering = (control: Element | undefined) =>
  [...presses].some((press) => press.control === control && !press.done)

/**
 * Does what a press asked for, and lets a hasty double one count once, also where something else has taken the button's
 * place. Until it is done, the button looks busy and takes no other press; then each further one counts.
 */
export async function onePress<Result>(action: () => Promise<Result>): Promise<Result> {
  if (!inHand) return action()
  const press: Press = { ...inHand, page: { path: window.location.pathname, length: pageLength() } }
  const { control, event } = press
  presses.add(press)
  const timer = setTimeout(() => control?.setAttribute('aria-busy', 'true'), calm)
  try {
    return await action()
  } finally {
    clearTimeout(timer)
    const done: Press['done'] = { at: performance.now(), under: undefined }
    press.done = done
    // Asked any sooner, the browser would have to lay out the page once more for it.
    void painted().then(() => (done.under = buttonOf(document.elementFromPoint?.(event.clientX, event.clientY))))
    // One press may ask for several things, one within the other.
    if (!isAnswering(control)) control?.removeAttribute('aria-busy')
  }
}
