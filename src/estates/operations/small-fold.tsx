import type { ReactNode } from 'react'
import { clsx } from 'clsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import './operations.css'

interface SmallFoldProps {
  title: string
  /** Muted while closed, where many stand one below another. */
  isQuiet?: boolean
  children: ReactNode
}

/**
 * What is rarely done with a record. Its words stay in their line when it opens; what is inside takes the whole width
 * below them.
 */
export function SmallFold({ title, isQuiet = false, children }: SmallFoldProps) {
  return (
    <div className={clsx('small-fold', isQuiet && 'is-quiet')}>
      <FoldSection title={title}>{children}</FoldSection>
    </div>
  )
}
