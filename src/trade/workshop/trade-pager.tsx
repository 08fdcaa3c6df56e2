/*
 * Shows which entries of a list are in view and offers buttons to its first, previous, next and
 * last page; the caller holds the page number and moves it through `onChange`.
 */
import { Button } from '#ui/controls/button.tsx'

interface TradePagerProps {
  /** Counted from nought. */
  page: number
  /**
   * Counts entries, not pages.
   */
  count: number
  pageSize: number
  onChange: (page: number) => void
  label: string
}

/** Turns the pages of a list that has more than one. */
export function TradePager({ page, count, pageSize, onChange, label }: TradePagerProps) {
  // An empty list stops here too, so below this line there are at least two pages.
  if (count <= pageSize) return null
  // The last page, also from nought: 41 entries at 20 a page give 3 - 1 = 2, and that page reads
  // "41–41 of 41 · Page 3 of 3".
  const last = Math.ceil(count / pageSize) - 1
  const turn = (text: string, target: number, isThere: boolean) => (
    <Button variant="ghost" disabled={isThere} onClick={() => onChange(target)}>
      {text}
    </Button>
  )
  return (
    <nav aria-label={label} className="flex flex-wrap items-center justify-between gap-x-4">
      <p role="status" className="small hint figure">
        {page * pageSize + 1}–{Math.min((page + 1) * pageSize, count)} of {count} · Page {page + 1} of {last + 1}
      </p>
      <div className="flex">
        {turn('First', 0, page === 0)}
        {turn('Previous', page - 1, page === 0)}
        {turn('Next', page + 1, page === last)}
        {turn('Last', last, page === last)}
      </div>
    </nav>
  )
}
