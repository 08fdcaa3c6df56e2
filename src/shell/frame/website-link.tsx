/*
 * Renders a link to the welcome page, with the caller's classes after its own.
 */
import { clsx } from 'clsx'
import { AppLink } from '../links/app-link.tsx'

export function WebsiteLink({ className }: { className?: string }) {
  return (
    <AppLink href="/welcome" className={clsx('link', className)}>
      Website & downloads <span className="arrow arrow--out">↗</span>
    </AppLink>
  )
}
