import type { CSSProperties, ReactNode } from 'react'
import './beside-list.css'

interface BesideListProps {
  /** On a sheet of its own, which comes first where there is no room beside the list. */
  sum: ReactNode
  /** On the sheet that goes with it. */
  sheet: ReactNode
  /** The list. */
  children: ReactNode
  hidden?: boolean
  style?: CSSProperties
}

/** A list, and paper beside it. */
export function BesideList({ sum, sheet, children, ...rest }: BesideListProps) {
  return (
    <div className="beside-list" {...rest}>
      <div ref={tellHeight} className="sheet" data-tone="paper">
        {sum}
      </div>
      <div>{children}</div>
      <div className="sheet" data-tone="paper">
        {sheet}
      </div>
    </div>
  )
}

/** The second sheet begins where the first one ends, and styles can't ask how high that is. */
function tellHeight(sum: HTMLElement | null) {
  if (!sum) return undefined
  const observer = new ResizeObserver(() =>
    sum.parentElement?.style.setProperty('--sum-height', `${sum.offsetHeight}px`),
  )
  observer.observe(sum)
  return () => observer.disconnect()
}

/** Brings something on a sheet to the sheet's top, without scrolling the list beside it away. */
export function showOnSheet(part: HTMLElement): void {
  const sheet = part.closest('.beside-list > .sheet')
  if (sheet && getComputedStyle(sheet).position === 'sticky') {
    sheet.scrollTop += part.getBoundingClientRect().top - sheet.getBoundingClientRect().top
    sheet.scrollIntoView({ block: 'nearest' })
  } else part.scrollIntoView({ block: 'start' })
}
