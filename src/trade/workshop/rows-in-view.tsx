import { type ReactNode, useState } from 'react'

interface RowsInViewProps {
  /** How many rows there are, each usually this high. */
  count: number
  rowHeight: number
  /** Draws them only while they are near. */
  isLong: boolean
  children: () => ReactNode
}

/** A part of a long table. Out of sight, only its room is there. */
export function RowsInView({ count, rowHeight, isLong, children }: RowsInViewProps) {
  const [room, setRoom] = useState<number | undefined>(count * rowHeight)
  if (!isLong) return <tbody>{children()}</tbody>
  return (
    <tbody ref={(body) => watch(body, setRoom)} aria-hidden={room !== undefined}>
      {room === undefined ? children() : <tr style={{ height: room }} />}
    </tbody>
  )
}

function watch(body: HTMLElement | null, tell: (room: number | undefined) => void) {
  if (!body) return undefined
  const observer = new IntersectionObserver(
    (entries) => {
      const last = entries.at(-1)
      if (last) tell(last.isIntersecting ? undefined : last.boundingClientRect.height)
    },
    { rootMargin: '800px 0px' },
  )
  observer.observe(body)
  return () => observer.disconnect()
}
