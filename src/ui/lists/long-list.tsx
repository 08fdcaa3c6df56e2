import { useWindowVirtualizer } from '@tanstack/react-virtual'
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'

/** Up to here everything is drawn: the browser then finds, prints and reads out the whole list. */
const mostDrawn = 150

interface LongListProps<T> {
  items: readonly T[]
  keyOf: (item: T) => string
  /** A usual row's height in pixels; the real one is measured. */
  rowHeight: number
  children: (item: T) => ReactNode
  label: string
}

/** A list that scrolls with the page. Of a very long one only what is in sight is drawn. */
export function LongList<T>(props: LongListProps<T>) {
  const { items, keyOf, children, label } = props
  if (items.length > mostDrawn) return <WindowedList {...props} />
  return (
    <ul aria-label={label}>
      {items.map((item) => (
        <li key={keyOf(item)}>{children(item)}</li>
      ))}
    </ul>
  )
}

function WindowedList<T>({ items, keyOf, rowHeight, children, label }: LongListProps<T>) {
  const list = useRef<HTMLUListElement>(null)
  const [top, setTop] = useState(0)
  useLayoutEffect(() => {
    const box = list.current?.getBoundingClientRect()
    if (box) setTop(box.top + window.scrollY)
  }, [])
  // oxlint-disable-next-line react/incompatible-library -- nothing of it is passed on to memoized components
  const rows = useWindowVirtualizer({
    count: items.length,
    estimateSize: () => rowHeight,
    overscan: 10,
    scrollMargin: top,
    getItemKey: (index) => {
      const item = items[index]
      return item === undefined ? index : keyOf(item)
    },
  })
  return (
    <ul ref={list} aria-label={label} className="relative" style={{ height: rows.getTotalSize() }}>
      {rows.getVirtualItems().map(({ key, index, start }) => {
        const item = items[index]
        return (
          item !== undefined && (
            <li
              key={key}
              ref={rows.measureElement}
              data-index={index}
              aria-setsize={items.length}
              aria-posinset={index + 1}
              className="absolute inset-x-0 top-0"
              style={{ transform: `translateY(${start - top}px)` }}
            >
              {children(item)}
            </li>
          )
        )
      })}
    </ul>
  )
}
