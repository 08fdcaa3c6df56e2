import type { ReactNode } from 'react'

interface FilterLineProps {
  /** The search field. */
  search: ReactNode
  /** The choices. */
  children: ReactNode
}

/** The tools above a list, in one line. */
export function FilterLine({ search, children }: FilterLineProps) {
  return (
    <div className="toolbar">
      {search}
      <div className="filters">{children}</div>
    </div>
  )
}
