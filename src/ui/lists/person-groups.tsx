import { type ReactNode, useState } from 'react'
import { clsx } from 'clsx'
import { FoldButton } from '../controls/fold-button.tsx'
import { Person } from '../icons/person.tsx'
import './person-groups.css'

interface PersonGroupProps {
  title: string
  count: ReactNode
  /** Until the user folds it, or unfolds it. */
  isOpen: boolean
  className?: string | false
  /** Each is a list item with a link or a button that has the class `person-row`. */
  children: ReactNode
}

/** Some people of a long list, under what they have in common. `person-groups` around them makes columns. */
export function PersonGroup({ title, count, isOpen, className, children }: PersonGroupProps) {
  const [chosen, choose] = useState<boolean>()
  const isShown = chosen ?? isOpen
  return (
    <section className={clsx('person-group', className)}>
      <h2>
        <FoldButton className="person-group-head" isOpen={isShown} onFold={choose}>
          <span className="caps">{title}</span> <span className="small hint">{count}</span>
        </FoldButton>
      </h2>
      {isShown && <ul>{children}</ul>}
    </section>
  )
}

interface PersonLineProps {
  name: string
  portrait?: string | undefined
  /** A few words below the name. */
  about?: ReactNode
}

/** What a row tells of somebody. */
export function PersonLine({ name, portrait, about }: PersonLineProps) {
  return (
    <>
      <Person name={name} portrait={portrait} />
      <span className="person-text">
        <span className="person-name one-line">{name}</span>{' '}
        {about && <span className="small hint one-line">{about}</span>}
      </span>
    </>
  )
}
