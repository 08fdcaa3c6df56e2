import type { ReactNode } from 'react'

/** One value of a season as it was, as it was proposed and, once the season came, as it is. */
export interface SeasonValues<T> {
  before: T | undefined
  proposed: T | undefined
  /** Left out while it is a proposal. */
  applied?: T | undefined
}

interface SeasonFigureProps<T> {
  values: SeasonValues<T>
  children: (value: T) => ReactNode
}

/** What holds or will hold, over what it is measured against. What stayed the same stands once, and quietly. */
export function SeasonFigure<T extends string | number>({ values, children }: SeasonFigureProps<T>) {
  const { before, proposed, applied } = values
  const isDecided = 'applied' in values
  const isApproved = !isDecided || applied === proposed
  const line = (label: string, value: T | undefined, look: string) =>
    value !== undefined && (
      <span className={look}>
        <span className="read-aloud">{label} </span>
        {children(value)}
      </span>
    )
  if (isApproved && before === proposed)
    return <span className="season-figure">{line('Still', before, 'is-still')}</span>
  return (
    <span className="season-figure">
      {isDecided && line(isApproved ? 'Proposed and applied' : 'Applied', applied, 'is-now')}
      {!(isDecided && isApproved) && line('Proposed', proposed, isDecided ? 'is-then' : 'is-now')}
      {line('Before', before, 'is-then')}
    </span>
  )
}
