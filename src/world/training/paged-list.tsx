import { type ReactNode, useState } from 'react'
import { Button } from '#ui/controls/button.tsx'

interface PagedListProps<T> {
  label: string
  items: readonly T[]
  children: (item: T) => ReactNode
}

const page = 30

/** A list whose entries have forms in them: years of them would take long to draw. */
export function PagedList<T extends { readonly id: string }>({ label, items, children }: PagedListProps<T>) {
  const [shown, setShown] = useState(page)
  const left = items.length - shown
  return (
    <>
      <ul aria-label={label} className="training-list">
        {items.slice(0, shown).map((item) => (
          <li key={item.id}>{children(item)}</li>
        ))}
      </ul>
      {left > 0 && (
        <Button variant="ghost" onClick={() => setShown(shown + page)}>
          Show more ({left})
        </Button>
      )}
    </>
  )
}
