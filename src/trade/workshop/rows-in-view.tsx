import { type ReactNode, useState } from 'react'

interface RowsInViewProps {
  /** How many rows there will be, each usually this high. */
  count: number
  rowHeight: number
  /** Whether to wait for them to be scrolled near. */
  isLate: boolean
  children: () => ReactNode
}

/** A part of a long table. Until it comes near, only its room is there. */
export function RowsInView({ count, rowHeight, isLate, children }: RowsInViewProps) {
  const [isNear, setNear] = useState(!isLate)
  if (isNear) return <tbody>{children()}</tbody>
  const watch = (body: HTMLElement | null) => {
    if (!body) return undefined
    const observer = new IntersectionObserver(
      (entries) => entries.some((entry) => entry.isIntersecting) && setNear(true),
      {
        rootMargin: '800px 0px',
      },
    )
    observer.observe(body)
    return () => observer.disconnect()
  }
  return (
    <tbody ref={watch} aria-hidden>
      <tr style={{ height: count * rowHeight }} />
    </tbody>
  )
}
