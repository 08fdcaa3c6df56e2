import type { ReactNode } from 'react'
import { AppLink } from '#shell/links/app-link.tsx'

/** Whose sounds these are; the rest stands on the page that names everybody. */
export function AudioCredits({ children }: { children: ReactNode }) {
  return (
    <p className="small hint">
      {children} Credits in{' '}
      <AppLink href="/resources" className="link">
        Resources
      </AppLink>
      .
    </p>
  )
}
