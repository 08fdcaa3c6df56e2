import type { ReactNode } from 'react'
import { useShellSlots } from '#shell/frame/shell-slots.ts'
import { AppLink } from '#shell/links/app-link.tsx'

/** Whose sounds these are; the rest stands on the page that names everybody, once there is one. */
export function AudioCredits({ children }: { children: ReactNode }) {
  const { hasScreen } = useShellSlots()
  if (!hasScreen('/resources')) return null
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
