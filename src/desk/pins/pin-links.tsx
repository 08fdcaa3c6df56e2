import { useShellSlots } from '#shell/frame/shell-slots.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { deskDestinations } from './desk-destinations.ts'
import { readPin } from './desk-pins.ts'
import './pins.css'

/** One link for each of the DM's pins that leads somewhere. */
export function PinLinks({ pins, size }: { pins: readonly unknown[]; size: number }) {
  const { hasScreen } = useShellSlots()
  const links = pins.flatMap((stored) => {
    const pin = readPin(stored, 'dm')
    const href = deskDestinations().find(({ id }) => id === pin?.destination)?.href
    return pin && href && hasScreen(href) ? { ...pin, href } : []
  })
  return (
    <div className="pin-row">
      {links.map(({ href, icon, label }, index) => (
        <AppLink key={index} href={href}>
          <NavigationEmblem icon={icon} size={size} />
          {label}
        </AppLink>
      ))}
    </div>
  )
}
