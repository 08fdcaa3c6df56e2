import { type ReactNode, useCallback, useEffect, useLayoutEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { useChanged } from '#platform/use-changed.ts'
import { goOnFrom } from '#ui/use-addressed.ts'

/** Open are whoever acts and whom the DM touched last; while nobody acts, everybody whom the DM didn't fold away. */
export function useOpenCards(activeId: string | undefined, newId: string | undefined, soughtId: string | undefined) {
  // Before the fight all cards are open: the one that joined last is no other than the rest.
  const joined = activeId ? newId : undefined
  const [touched, setTouched] = useState(joined ?? soughtId)
  const [folded, setFolded] = useState<readonly string[]>([])
  if (useChanged(newId)) setTouched(joined)
  const touch = useCallback((id: string) => setTouched((last) => (last === id ? undefined : id)), [])
  const fold = useCallback(
    (id: string) => setFolded((last) => (last.includes(id) ? last.filter((other) => other !== id) : [...last, id])),
    [],
  )
  return {
    isWanted: (id: string) => id === newId || (activeId !== undefined && id === touched),
    isOpen: (id: string) => (activeId ? id === activeId || id === touched : !folded.includes(id)),
    press: activeId ? touch : fold,
  }
}

/** From this width of the screen on, open cards lie beside the roster; battle.css has the same. */
const widthBeside = 1040

const hasRoomBeside = (part: Element | null) => (part?.closest('.screen')?.clientWidth ?? 0) >= widthBeside

export function useRoomBeside() {
  const [isBeside, setBeside] = useState(false)
  const measure = useCallback((part: HTMLElement | null) => {
    const screen = part?.closest('.screen')
    if (!screen) return undefined
    const tell = () => setBeside(hasRoomBeside(screen))
    tell()
    const observer = new ResizeObserver(tell)
    observer.observe(screen)
    return () => observer.disconnect()
  }, [])
  return { isBeside, measure }
}

interface PlacedProps {
  place: string
  /** The id of the combatant's row. */
  rowId: string
  isFirst: boolean
  /** Somebody asked to see it. */
  isWanted: boolean
  children: ReactNode
}

/**
 * Draws something inside the element with the id `place`. When that changes it moves there as it is, with the focus and
 * all that was typed; drawn anew, it would lose them.
 */
export function Placed({ place, rowId, isFirst, isWanted, children }: PlacedProps) {
  const [box] = useState(() => {
    const made = document.createElement('div')
    made.className = 'combatant-place'
    return made
  })
  useLayoutEffect(() => {
    const focused = box.contains(document.activeElement) ? document.activeElement : null
    const target = document.getElementById(place)
    if (isFirst) target?.prepend(box)
    else target?.append(box)
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  }, [box, place, isFirst])
  useLayoutEffect(() => () => box.remove(), [box])
  useEffect(() => {
    if (!isWanted) return
    box.scrollIntoView({ block: 'nearest' })
    // From a row to the card beside the roster, the keyboard would have to pass all other rows.
    const row = document.activeElement?.closest('.combatant-row:focus-visible')
    if (row && !row.parentElement?.contains(box)) box.querySelector('button')?.focus({ preventScroll: true })
  }, [box, isWanted])
  useEffect(() => {
    const goBack = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented) return
      // On a map, the panel around it would close.
      event.stopPropagation()
      document.getElementById(rowId)?.querySelector('button')?.focus()
    }
    box.addEventListener('keydown', goBack)
    return () => box.removeEventListener('keydown', goBack)
  }, [box, rowId])
  return createPortal(children, box)
}

/** Whoever acts stands at the same height in every turn, with the card under the thumb; beside the roster, in sight. */
export function showRow(row: HTMLElement | null): void {
  if (!row) return
  const { top, bottom } = row.getBoundingClientRect()
  const margin = 100
  if (!hasRoomBeside(row) || top < margin || bottom > window.innerHeight - margin) goOnFrom(row)
}
