import { useLocation } from '@tanstack/react-router'
import { useSeat } from '#ledger/use-ledger.ts'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { AppLink } from '../links/app-link.tsx'
import { navItems } from './nav-items.ts'
import { useShellSlots } from './shell-slots.ts'

/** The places of the application, for the rail and for the tab bar. */
export function NavLinks() {
  const { role } = useSeat()
  const { hasScreen } = useShellSlots()
  const pathname = useLocation({ select: (location) => location.pathname })
  const view = useLocation({ select: (location) => (location.search as { view?: string }).view })
  return navItems(role === 'dm', { pathname, view })
    .filter((item) => hasScreen(item.href))
    .map(({ href, label, icon, active }) => (
      <AppLink key={href} href={href} aria-current={active ? 'page' : undefined}>
        <NavigationEmblem icon={icon} />
        <span>{label}</span>
      </AppLink>
    ))
}
