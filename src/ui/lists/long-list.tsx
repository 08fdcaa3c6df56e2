import {
  defaultRangeExtractor,
  measureElement,
  type Range,
  useVirtualizer,
  useWindowVirtualizer,
  type VirtualItem,
  type Virtualizer,
} from '@tanstack/react-virtual'
import {
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { comeAlong } from '../use-addressed.ts'
import { useIsPrinting } from '../use-is-printing.ts'
import { ScrollBoxContext } from './scroll-box.ts'

/** Up to here everything is drawn: the browser then finds, prints and reads out the whole list. */
const mostDrawn = 150

interface LongListProps<T> {
  items: readonly T[]
  keyOf: (item: T) => string
  /** A usual row's height in pixels, until the real one is known. */
  rowHeight: number
  children: (item: T) => ReactNode
  label: string
  /** The key of the row that a link leads to. */
  reveal?: string | undefined
  /** The keys of rows that stay drawn out of sight, with the focus and what was typed there. */
  keep?: readonly string[]
}

/** A list that scrolls with its screen. Of a very long one only what is in sight is drawn, and for a printer all. */
export function LongList<T>(props: LongListProps<T>) {
  const scrollBox = useContext(ScrollBoxContext)
  const isPrinting = useIsPrinting()
  if (props.items.length <= mostDrawn) return <WholeList {...props} />
  return (
    <>
      {scrollBox ? <BoxList {...props} box={scrollBox} /> : <PageList {...props} />}
      {isPrinting && <WholeList {...props} reveal={undefined} className="hidden print:block" />}
    </>
  )
}

function WholeList<T>({ items, keyOf, children, label, reveal, className }: LongListProps<T> & { className?: string }) {
  return (
    <ul aria-label={label} className={className}>
      {items.map((item) => {
        const key = keyOf(item)
        return (
          <li key={key} {...(key === reveal && { ref: bringIntoSight, className: 'is-revealed' })}>
            {children(item)}
          </li>
        )
      })}
    </ul>
  )
}

const bringIntoSight = (row: HTMLElement | null) => {
  row?.scrollIntoView({ block: 'center' })
  comeAlong(row)
}

/** By the names of lists, which rows were how high when they were left: Back then leads to the same ones. */
const leftRows = new Map<string, VirtualItem[]>()

function PageList<T>(props: LongListProps<T>) {
  const list = useRef<HTMLUListElement>(null)
  const top = useTop(list, null)
  const [rowHeight, setRowHeight] = useState(props.rowHeight)
  // oxlint-disable-next-line react/incompatible-library -- nothing of it is passed on to memoized components
  const rows = useWindowVirtualizer({ ...useListOptions({ ...props, rowHeight }), scrollMargin: top })
  return <DrawnRows {...props} list={list} rows={rows} top={top} rowHeight={rowHeight} onRowHeight={setRowHeight} />
}

function BoxList<T>({ box, ...props }: LongListProps<T> & { box: HTMLElement }) {
  const list = useRef<HTMLUListElement>(null)
  const top = useTop(list, box)
  const [rowHeight, setRowHeight] = useState(props.rowHeight)
  const options = { ...useListOptions({ ...props, rowHeight }), scrollMargin: top, getScrollElement: () => box }
  // oxlint-disable-next-line react/incompatible-library -- nothing of it is passed on to memoized components
  const rows = useVirtualizer(options)
  return <DrawnRows {...props} list={list} rows={rows} top={top} rowHeight={rowHeight} onRowHeight={setRowHeight} />
}

function useListOptions<T>({ items, rowHeight, keyOf, label, keep = [] }: LongListProps<T>) {
  // With a new function, every row is measured anew.
  const getItemKey = useCallback(
    (index: number) => {
      const item = items[index]
      return item === undefined ? index : keyOf(item)
    },
    [items, keyOf],
  )
  return {
    rangeExtractor: (range: Range) => {
      const shown = defaultRangeExtractor(range)
      if (keep.length === 0) return shown
      const kept = keep.map((key) => items.findIndex((item) => keyOf(item) === key)).filter((index) => index >= 0)
      return [...new Set([...shown, ...kept])].toSorted((a, b) => a - b)
    },
    count: items.length,
    estimateSize: () => rowHeight,
    initialMeasurementsCache: leftRows.get(label) ?? [],
    measureElement: measureShown,
    overscan: 10,
    getItemKey,
  }
}

/** In a hidden tab no row has a height. Taken as it is, there would be room for one more row after the other, without end. */
const measureShown: typeof measureElement = (row, entry, list) => {
  const place = list.indexFromElement(row)
  return measureElement(row, entry, list) || (list.measurementsCache[place]?.size ?? list.options.estimateSize(place))
}

/** How far down the list begins in what scrolls. */
function useTop(list: React.RefObject<HTMLElement | null>, box: HTMLElement | null): number {
  const [top, setTop] = useState(0)
  useLayoutEffect(() => {
    const place = list.current?.getBoundingClientRect()
    const scrolled = box ? box.scrollTop - box.getBoundingClientRect().top : window.scrollY
    // oxlint-disable-next-line react/set-state-in-effect -- only the drawn page knows where the list begins
    if (place) setTop(place.top + scrolled)
  }, [list, box])
  return top
}

interface DrawnRowsProps<T> extends LongListProps<T> {
  list: React.RefObject<HTMLUListElement | null>
  rows: Virtualizer<Window, Element> | Virtualizer<HTMLElement, Element>
  top: number
  onRowHeight: (height: number) => void
}

function DrawnRows<T>(props: DrawnRowsProps<T>) {
  const { items, keyOf, children, label, reveal, list, rows, top, rowHeight, onRowHeight } = props
  const drawn = rows.getVirtualItems()
  const isDrawn = drawn.length > 0
  // A new row that is as high as expected is laid out once. Any other one moves the rest: each step of scrolling, and each
  // new thing in the list, would cost a second drawing.
  useLayoutEffect(() => {
    const heights = Array.from(list.current?.children ?? [], (row) => Math.round(row.getBoundingClientRect().height))
    const usual = heights.toSorted((a, b) => a - b)[Math.floor(heights.length / 2)]
    if (isDrawn && usual) onRowHeight(usual)
  }, [isDrawn, list, onRowHeight])
  // By itself it would count from the next change on: a purchase would move another row under the finger.
  useLayoutEffect(() => rows.measure({ keepMeasured: true }), [rows, rowHeight])
  useLayoutEffect(() => () => void leftRows.set(label, rows.takeSnapshot()), [label, rows])
  const revealed = reveal === undefined ? -1 : items.findIndex((item) => keyOf(item) === reveal)
  const isThere = revealed >= 0
  const showRevealed = useEffectEvent(() => rows.scrollToIndex(revealed, { align: 'center' }))
  // Once for each link: what joins the list above it later must not scroll the user back.
  useEffect(() => {
    if (isThere) showRevealed()
  }, [reveal, isThere])
  const isInSight = drawn.some(({ index }) => index === revealed)
  const reached = useRef<string>(undefined)
  useEffect(() => {
    // It is drawn anew whenever it scrolls back: by then, somebody may be at another link.
    if (reached.current === reveal || (reveal !== undefined && !isInSight)) return
    reached.current = reveal
    comeAlong(list.current?.querySelector<HTMLElement>('.is-revealed') ?? null)
  }, [reveal, isInSight, list])
  return (
    <ul ref={list} aria-label={label} className="relative print:hidden" style={{ height: rows.getTotalSize() }}>
      {drawn.map(({ key, index, start }) => {
        const item = items[index]
        return (
          item !== undefined && (
            <li
              key={key}
              ref={rows.measureElement}
              data-index={index}
              aria-setsize={items.length}
              aria-posinset={index + 1}
              className={`absolute inset-x-0 top-0 ${index === revealed ? 'is-revealed' : ''}`}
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
