import { whileStill } from './while-still.ts'

/** How long what a control opens, such as the panel of a tab, may take to push it away. */
const settling = 1000

/**
 * Where a row is wider than its place, browsers take a control for seen as soon as its edge shows: whoever tabs through
 * chips, tabs or cards stood at one that was out of sight. Each comes into sight as a whole.
 */
export function showFocus(): () => void {
  const show = ({ target }: FocusEvent) => {
    if (!(target instanceof Element) || !target.matches(':focus-visible')) return
    if (target.matches('a, button, input, select, textarea, summary') && isInWindow(target)) holdInWindow(target)
    const own = target.getBoundingClientRect()
    // From one end of a dialog, the focus goes on at the other one, which may be out of sight.
    const body = target.closest('.modal-body')?.getBoundingClientRect()
    if (body && (own.top >= body.bottom || own.bottom <= body.top)) target.scrollIntoView({ block: 'nearest' })
    const row = wideRowAround(target)
    if (!row) return
    const sight = row.getBoundingClientRect()
    const isWhole = own.left > sight.left - 1 && own.right < sight.right + 1
    // A row may snap to its cards: from the middle, it snaps to the one that was meant.
    if (!isWhole && own.width <= sight.width) target.scrollIntoView({ block: 'nearest', inline: 'center' })
  }
  document.addEventListener('focusin', show)
  return () => document.removeEventListener('focusin', show)
}

function isInWindow(element: Element): boolean {
  const { top, bottom } = element.getBoundingClientRect()
  return top >= 0 && bottom <= window.innerHeight
}

function holdInWindow(control: Element): void {
  const { stop } = whileStill(() => {
    if (document.activeElement === control && !isInWindow(control)) control.scrollIntoView({ block: 'nearest' })
  })
  setTimeout(stop, settling)
}

function wideRowAround({ parentElement: row }: Element): Element | undefined {
  if (!row) return undefined
  const isWide = row.scrollWidth > row.clientWidth && /auto|scroll/.test(getComputedStyle(row).overflowX)
  return isWide ? row : wideRowAround(row)
}
