/*
 * Draws Previous and Next around a page count. It holds no page itself, so a press shows only once
 * the parent hands back the new number.
 */
import { Button } from '#ui/controls/button.tsx'

interface GoodsPagerProps {
  /** What is turned over, as in "catalogue". */
  name: string
  /** Counted from nought. */
  page: number
  pages: number
  onChange: (page: number) => void
}

export function GoodsPager({ name, page, pages, onChange }: GoodsPagerProps) {
  // Nothing can be turned with 0 or 1 pages. With 2, Previous is off at page 0 and Next at page 1.
  if (pages <= 1) return null
  return (
    <div className="goods-pager">
      <Button
        variant="outline"
        aria-label={`Previous ${name} page`}
        disabled={page === 0}
        onClick={() => onChange(page - 1)}
      >
        Previous
      </Button>
      <span role="status" className="small">
        Page {page + 1} of {pages}
      </span>
      <Button
        variant="outline"
        aria-label={`Next ${name} page`}
        disabled={page >= pages - 1}
        onClick={() => onChange(page + 1)}
      >
        Next
      </Button>
    </div>
  )
}
