import { onePress } from '#platform/one-press.ts'
import { focusFirst, partsAround } from './focus-around.ts'

/**
 * Does something that may take a row out of its list, and with it the button that was pressed. Whoever uses the keyboard
 * then goes on in the next row, with the first thing that the selector finds there, or else in what is left around
 * the list. A hasty second press doesn't meet the row that has moved up.
 */
export async function stayInList(
  row: Element | null | undefined,
  selector: string,
  work: () => Promise<unknown>,
): Promise<void> {
  const around = partsAround(row)
  const stops = [...(row?.parentElement?.querySelectorAll<HTMLElement>(selector) ?? [])]
  const own = stops.findLastIndex((stop) => row?.contains(stop))
  const next = stops[own + 1] ?? stops.findLast((stop) => !row?.contains(stop))
  await onePress(work)
  // What came of it may be drawn only now.
  await new Promise((done) => setTimeout(done))
  if (row?.isConnected) await untilGone(row)
  if (row?.isConnected || document.activeElement !== document.body) return
  if (next && next.tabIndex < 0) next.tabIndex = -1
  next?.focus()
  if (document.activeElement === document.body) focusFirst(around)
}

/**
 * A long list is drawn again when the device has time for it. Waits for that until the user goes on: the row may stay, and
 * only scrolling take it out of the page.
 */
function untilGone(row: Element): Promise<void> {
  return new Promise((done) => {
    const listening = new AbortController()
    const end = () => {
      watch.disconnect()
      listening.abort()
      done()
    }
    const watch = new MutationObserver(() => {
      if (!row.isConnected) end()
    })
    watch.observe(document.body, { childList: true, subtree: true })
    for (const move of ['pointerdown', 'touchmove', 'wheel', 'keydown'])
      window.addEventListener(move, end, { signal: listening.signal, passive: true })
  })
}
