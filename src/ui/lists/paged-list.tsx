import { type ReactNode, useState } from 'react'
import { Button } from '../controls/button.tsx'

interface PagedListProps<T> {
  label: string
  className: string
  items: readonly T[]
  children: (item: T) => ReactNode
}

const page = 10

/** A list that begins short: its entries have forms in them, and there may be years of them. */
export function PagedList<T extends { readonly id: string }>(props: PagedListProps<T>) {
  const { label, className, items, children } = props
  const [shown, setShown] = useState(page)
  const left = items.length - shown
  return (
    <>
      <ul aria-label={label} className={className}>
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
