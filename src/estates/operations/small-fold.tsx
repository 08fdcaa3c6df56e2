import { type ReactNode, useState } from 'react'
import { clsx } from 'clsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import './operations.css'

interface SmallFoldProps {
  title: string
  /** Muted while closed, where many stand one below another. */
  isQuiet?: boolean
  children: ReactNode
}

/** What is rarely done with a record. Long lists have one in each row, so nothing inside is made before it opens. */
export function SmallFold({ title, isQuiet = false, children }: SmallFoldProps) {
  const [wasOpen, setWasOpen] = useState(false)
  return (
    <Disclosure
      variant="inline"
      className={clsx('small-fold', isQuiet && 'is-quiet')}
      summary={title}
      onToggle={({ currentTarget }) => currentTarget.open && setWasOpen(true)}
    >
      {wasOpen && children}
    </Disclosure>
  )
}
