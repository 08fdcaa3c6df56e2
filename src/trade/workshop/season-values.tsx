import { clsx } from 'clsx'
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
  const { before, proposed } = values
  const isDecided = 'applied' in values
  const applied = isDecided ? values.applied : proposed
  const isOverridden = isDecided && applied !== proposed
  const isSame = !isOverridden && before === proposed
  const line = (label: string, value: T | undefined, look: string) =>
    value !== undefined && (
      <span className={look}>
        <span className="read-aloud">{label} </span>
        {children(value)}
      </span>
    )
  return (
    <span className={clsx('season-figure', isSame && 'is-same')}>
      {line(isDecided ? 'Applied' : 'Proposed', applied, 'is-now')}
      {isDecided && line('Proposed', proposed, isOverridden ? 'is-then' : 'read-aloud')}
      {line('Before', before, isSame ? 'read-aloud' : 'is-then')}
    </span>
  )
}
