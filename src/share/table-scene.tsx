import type { ReactNode } from 'react'
import table from './drawings/table.svg?no-inline'

/** The party's table, with one chair free for whoever comes next. */
export function TableScene({ children }: { children?: ReactNode }) {
  return (
    <div className="join-scene">
      <svg className="join-table" viewBox="0 0 1104 116" aria-hidden>
        <use href={`${table}#scene`} />
      </svg>
      {children}
    </div>
  )
}
