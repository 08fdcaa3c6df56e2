import type { ReactNode } from 'react'
import { TextLink } from '#shell/links/text-link.tsx'

/** Whose sounds these are; the rest stands on the page that names everybody. */
export function AudioCredits({ children }: { children: ReactNode }) {
  return (
    <p className="small hint">
      {children} Credits in <TextLink href="/resources">Resources</TextLink>.
    </p>
  )
}
