import { clsx } from 'clsx'
import { AppLink } from '../links/app-link.tsx'
import { useShellSlots } from './shell-slots.ts'

export function WebsiteLink({ className }: { className?: string }) {
  const { hasScreen } = useShellSlots()
  if (!hasScreen('/welcome')) return null
  return (
    <AppLink href="/welcome" className={clsx('link', className)}>
      Website & downloads <span className="arrow arrow--out">↗</span>
    </AppLink>
  )
}
