import { Fragment, type ReactNode } from 'react'

interface FactsProps {
  /** What is missing leaves no point behind. */
  of: readonly ReactNode[]
}

/** Short facts in one line. Where it has no room for all of them, it breaks between two, and begins with no point. */
export function Facts({ of }: FactsProps) {
  return of.filter(Boolean).map((fact, index, { length }) => (
    <Fragment key={index}>
      {index > 0 && ' '}
      <span className="inline-block">
        {fact}
        {index < length - 1 && ' ·'}
      </span>
    </Fragment>
  ))
}
