import { Fragment, type ReactNode } from 'react'

interface FactsProps {
  /** What is missing leaves no point behind. */
  of: readonly ReactNode[]
}

/** A fact with more letters breaks within: kept together, it would leave most of the line before it empty. */
const mostKept = 24

/** Short facts in one line. Where it has no room for all of them, it breaks between two, and begins with no point. */
export function Facts({ of }: FactsProps) {
  return of.filter(Boolean).map((fact, index, { length }) => {
    const isLong = typeof fact === 'string' && fact.length > mostKept
    return (
      <Fragment key={index}>
        {index > 0 && ' '}
        <span className={isLong ? undefined : 'inline-block'}>
          {fact}
          {index < length - 1 && (isLong ? '\u00a0·' : ' ·')}
        </span>
      </Fragment>
    )
  })
}
