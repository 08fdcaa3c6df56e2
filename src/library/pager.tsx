import { QuietButton } from '#ui/controls/quiet-button.tsx'

interface PagerProps {
  label: string
  previous: string
  more: string
  /** Counted from nought. */
  page: number
  pages: number
  onChange: (page: number) => void
}

/** Turns the pages of a list that has more than one. */
export function Pager({ label, previous, more, page, pages, onChange }: PagerProps) {
  if (pages <= 1) return null
  return (
    <nav aria-label={label} className="library-pager">
      <QuietButton variant="secondary" isOff={page === 0} onClick={() => onChange(page - 1)}>
        {previous}
      </QuietButton>
      <span role="status" className="small figure">
        <span className="read-aloud">Page </span>
        {page + 1}
        <span aria-hidden> / </span>
        <span className="read-aloud"> of </span>
        {pages}
      </span>
      <QuietButton variant="secondary" isOff={page >= pages - 1} onClick={() => onChange(page + 1)}>
        {more}
      </QuietButton>
    </nav>
  )
}

const rowsOfPage = 20

/** One page of a list; the last one when the list has grown shorter than that. */
export function pageOf<T>(items: readonly T[], wanted: number): { shown: T[]; page: number; pages: number } {
  const pages = Math.ceil(items.length / rowsOfPage)
  const page = Math.max(0, Math.min(wanted, pages - 1))
  return { shown: items.slice(page * rowsOfPage, (page + 1) * rowsOfPage), page, pages }
}
