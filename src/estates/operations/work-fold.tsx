import type { ReactNode } from 'react'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'
import './operations.css'

interface WorkFoldProps {
  icon: NavigationIcon
  title: string
  hint?: string
  anchorId?: string
  children: ReactNode
}

/**
 * One side of running a property. Its name stays in sight while it scrolls. Inside, records lie in a `work-records` at
 * the left, and the next step beside them is a slip.
 */
export function WorkFold({ icon, title, hint, anchorId, children }: WorkFoldProps) {
  const name = (
    <>
      <FantasyIcon ui={icon} size={28} className="fantasy-icon--plain" />
      <span>{title}</span>
    </>
  )
  return (
    <div className="work-fold">
      <FoldSection title={name} hint={hint} {...(anchorId && { anchorId })}>
        <div className="work-body">{children}</div>
      </FoldSection>
    </div>
  )
}
