import { clsx } from 'clsx'
import { X } from 'lucide-react'
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef } from 'react'
import { focusedElement } from '#platform/dialogs.ts'
import { IconButton } from '../controls/icon-button.tsx'
import './rows-with-sheet.css'

interface RowsWithSheetProps {
  className?: string
  style?: CSSProperties
  /** The sheet stands right after its row. */
  children: ReactNode
}

/** A list, and the sheet of the row in hand: beside the list, or unfolded under its row where there is no room. */
export function RowsWithSheet({ className, style, children }: RowsWithSheetProps) {
  const list = useRef<HTMLDivElement>(null)
  // The sheet goes past all rows, and styles can't count them.
  useLayoutEffect(() => list.current?.style.setProperty('--rows', `${list.current.childElementCount}`))
  return (
    <div ref={list} className={clsx('rows', className)} style={style}>
      {children}
    </div>
  )
}

interface SheetRowProps {
  name: string
  id?: string | undefined
  picture?: ReactNode
  /** A line under the name. */
  about: ReactNode
  isChosen: boolean
  onChoose: () => void
  /** What stands in its columns; on a phone only an amount does. */
  children?: ReactNode
}

/** One of the rows: a press shows its sheet, the next one puts it away. */
export function SheetRow({ name, id, picture, about, isChosen, onChoose, children }: SheetRowProps) {
  return (
    <article id={id} aria-label={name} className={clsx('rows-row', isChosen && 'is-chosen')}>
      {picture}
      <div className="rows-about">
        <button type="button" aria-expanded={isChosen} onClick={onChoose}>
          {name}
        </button>
        <p className="small hint">{about}</p>
      </div>
      {children}
    </article>
  )
}

interface RowSheetProps {
  title: string
  picture?: ReactNode
  /** A line under the title. */
  about?: ReactNode
  onClose: () => void
  children: ReactNode
}

/** All about one row, or the form that makes another. Give each a key of its own. */
export function RowSheet({ title, picture, about, onClose, children }: RowSheetProps) {
  const sheet = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    const own = sheet.current
    const opener = focusedElement()
    own?.focus({ preventScroll: true })
    own?.scrollIntoView({ block: 'nearest' })
    return () => {
      if (own?.contains(document.activeElement)) opener?.focus({ preventScroll: true })
    }
  }, [])
  return (
    <section ref={sheet} tabIndex={-1} aria-label={title} className="sheet rows-sheet" data-tone="paper">
      <header className={clsx('rows-sheet-head', picture && 'is-pictured')}>
        {picture}
        <div>
          <h3 className="subheading">{title}</h3>
          {about && <p className="small hint">{about}</p>}
        </div>
        <IconButton label={`Close ${title}`} onClick={onClose}>
          <X className="ico" aria-hidden />
        </IconButton>
      </header>
      {children}
    </section>
  )
}
