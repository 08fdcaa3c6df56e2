import { X } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { clsx } from 'clsx'
import { IconButton } from '../controls/icon-button.tsx'
import { LinkButton } from '../controls/text-button.tsx'
import { comeAlong } from '../use-addressed.ts'
import './list-with-record.css'

interface ListWithRecordProps {
  /** Names the list, and the way back to it. */
  name: string
  /** Each row says with `data-record` what it opens. */
  list: ReactNode
  /** The record that is open; nothing while the list has the whole screen. */
  openId: string | undefined
  title?: string | undefined
  onClose: () => void
  /** All about what is open. */
  children: ReactNode
}

/** A list, and beside it whatever is chosen there. Where there is no room for both, the record leads back to the list. */
export function ListWithRecord({ name, list, openId, title, onClose, children }: ListWithRecordProps) {
  const { register, record } = useOpenRecord(openId)
  return (
    <div className={clsx('spread', openId !== undefined && 'is-open')}>
      <section ref={register} tabIndex={-1} aria-label={name} className="spread-list">
        {list}
      </section>
      {openId !== undefined && (
        <section key={openId} ref={record} tabIndex={-1} aria-label={title} className="spread-record">
          <LinkButton className="spread-back" aria-label={`← ${name}`} onClick={onClose}>
            <span className="arrow arrow--back">←</span> {name}
          </LinkButton>
          {children}
        </section>
      )}
    </div>
  )
}

/**
 * Leads to the top of the record that opens, and back to its row. For lists that lie otherwise than `ListWithRecord`, with
 * the same `data-record` on their rows.
 */
export function useOpenRecord(openId: string | undefined) {
  const register = useRef<HTMLDivElement>(null)
  const record = useRef<HTMLDivElement>(null)
  const lastId = useRef(openId)
  // The address named it already when the screen was opened.
  useLayoutEffect(() => comeAlong(record.current), [])
  useLayoutEffect(() => {
    const before = lastId.current
    lastId.current = openId
    const row = findRow(register.current, openId ?? before)
    if (openId !== undefined) showInRegister(register.current, row)
    if (openId === before) return
    if (openId === undefined) {
      const place = row ?? register.current
      place?.focus()
    } else if (record.current) showRecord(record.current)
  }, [openId])
  return { register, record }
}

interface RecordHeadProps {
  title: string
  /** Somebody's face. */
  picture?: ReactNode
  /** Beside the title. */
  badge?: ReactNode
  /** What can be done with the record. */
  actions?: ReactNode
  onClose: () => void
  /** The record shows its title itself, which is only read aloud here. */
  isQuiet?: boolean
  /** A few words about it. */
  children?: ReactNode
}

export function RecordHead({ title, picture, badge, actions, onClose, isQuiet = false, children }: RecordHeadProps) {
  return (
    <header className={clsx('spread-head', picture && 'is-pictured', isQuiet && 'is-quiet')}>
      {picture}
      {isQuiet ? (
        <h2 className="read-aloud">{title}</h2>
      ) : (
        <div className="spread-about">
          <div className="spread-title">
            <h2 className="heading">{title}</h2>
            {badge}
          </div>
          {children}
        </div>
      )}
      <div className="spread-acts">
        {actions}
        <IconButton label={`Close ${title}`} className="spread-close" onClick={onClose}>
          <X className="ico" aria-hidden />
        </IconButton>
      </div>
    </header>
  )
}

function findRow(register: HTMLElement | null, id: string | undefined): HTMLElement | undefined {
  const rows = register?.querySelectorAll<HTMLElement>('[data-record]') ?? []
  return Array.from(rows).find((row) => row.dataset.record === id)
}

/** The register scrolls by itself, and the page stays where it is. */
function showInRegister(register: HTMLElement | null, row: HTMLElement | undefined): void {
  if (!register || !row) return
  const [box, own] = [register.getBoundingClientRect(), row.getBoundingClientRect()]
  if (own.top < box.top || own.bottom > box.bottom) register.scrollTop += own.top - box.top - box.height / 3
}

/** Whoever chose far down in the list begins to read at the record's top. */
function showRecord(record: HTMLElement): void {
  // A new one begins at the field that is marked for that.
  const first = record.querySelector<HTMLElement>('[data-autofocus]') ?? record
  first.focus({ preventScroll: true })
  // The screen's header lies over what is above that.
  const top = Number.parseFloat(getComputedStyle(record).scrollMarginTop) || 0
  if (record.getBoundingClientRect().top < top) record.scrollIntoView({ block: 'start' })
}
