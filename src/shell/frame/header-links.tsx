import { useSeat } from '#ledger/use-ledger.ts'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { AppLink } from '../links/app-link.tsx'

/** The DM's way to the shared room; players have it among their places. */
export function HubLink() {
  if (useSeat().role !== 'dm') return null
  return (
    <AppLink href="/share" className="btn btn--bare btn--square" aria-label="Campaign">
      <NavigationEmblem icon="Campaign" size={25} />
    </AppLink>
  )
}

export function SettingsLink() {
  return (
    <AppLink href="/settings" className="btn btn--bare btn--square" aria-label="Settings">
      <NavigationEmblem icon="Settings" size={23} />
    </AppLink>
  )
}
