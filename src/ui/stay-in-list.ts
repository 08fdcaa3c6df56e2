import { onePress } from '#platform/one-press.ts'

/**
 * Does something that may take a row out of its list, and with it the button that was pressed. Whoever uses the keyboard
 * then goes on in the next row, with the first thing that the selector finds there, or else in the section around the
 * list. A hasty second press doesn't meet the row that has moved up.
 */
export async function stayInList(
  row: Element | null | undefined,
  selector: string,
  work: () => Promise<unknown>,
): Promise<void> {
  const section = row?.closest('section')
  const stops = [...(row?.parentElement?.querySelectorAll<HTMLElement>(selector) ?? [])]
  const own = stops.findLastIndex((stop) => row?.contains(stop))
  const next = stops[own + 1] ?? stops.findLast((stop) => !row?.contains(stop)) ?? section
  await onePress(work)
  // What came of it may be drawn only now.
  await new Promise((done) => setTimeout(done))
  if (!next || row?.isConnected || document.activeElement !== document.body) return
  if (next.tabIndex < 0) next.tabIndex = -1
  next.focus({ preventScroll: next === section })
}
