/*
 * Shows a finished import plan: how much is new, how many names are reused, and the reviewed rows
 * a page at a time. It changes nothing in the plan, and the page number is its only state. Nothing
 * here resets that number, so a different plan needs a fresh mount, which the caller gets by
 * changing the key.
 */
import { useState } from 'react'
import { countOf } from '#model/base/text.ts'
import type { NameImportPlan } from '#model/rules/places/plan-name-import.ts'
import { Button } from '#ui/controls/button.tsx'

const pageSize = 20

/** What an import would create, and what it finds already there. */
export function NameImportPreview({ plan: { locations, shops, review } }: { plan: NameImportPlan }) {
  // Counted from zero for slicing; the reader sees it plus one.
  const [page, setPage] = useState(0)
  // With 45 rows there are 3 pages, the last with 5 rows. An empty review gives 0, which hides the
  // pager just as a single page does.
  const pages = Math.ceil(review.length / pageSize)
  const reused = review.filter(({ status }) => status === 'Reuse').length
  return (
    <section ref={showAtOnce} aria-label="Name import preview" className="sheet" data-tone="paper">
      <p role="status" className="font-semibold">
        {countOf(locations.length, 'new location')} · {countOf(shops.length, 'new shop')}
      </p>
      <p className="small hint">
        {countOf(reused, 'existing or repeated name')} reused. Matching uses the name, type and parent location.
      </p>
      {locations.length + shops.length === 0 && (
        <p className="small">All names already exist at these locations. Nothing will be added.</p>
      )}
      <ul className="mt-2">
        {review.slice(page * pageSize, (page + 1) * pageSize).map(({ status, kind, name, path }, index) => (
          <li key={index} className="border-t border-(--line) py-1.5">
            <span className="block">
              {status}: <strong>{name}</strong>
            </span>
            <span className="small hint">
              {kind} · {path}
            </span>
          </li>
        ))}
      </ul>
      {pages > 1 && (
        <div className="mt-2 flex items-center justify-between gap-2">
          <Button variant="outline" disabled={page === 0} onClick={() => setPage(page - 1)}>
            Previous
          </Button>
          <span role="status" className="small">
            Page {page + 1} of {pages}
          </span>
          <Button variant="outline" disabled={page === pages - 1} onClick={() => setPage(page + 1)}>
            Next
          </Button>
        </div>
      )}
    </section>
  )
}

/** On a phone it would begin below what is in sight. */
function showAtOnce(preview: HTMLElement | null): void {
  // React passes null when the section goes away. The function stands outside the component so
  // that it stays the same between renders; an inline ref would run again at each page turn and
  // make the view jump.
  preview?.scrollIntoView({ block: 'start' })
}
