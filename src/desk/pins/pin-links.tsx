/*
 * Draws a row of links from pins in whatever form they were stored. Each stored value is read for
 * the role, matched to that role's destinations for its address, and then drawn with its emblem
 * and label.
 */
import { AppLink } from '#shell/links/app-link.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { type DeskRole, deskDestinations } from './desk-destinations.ts'
import { pinEmblem, readPin } from './desk-pins.ts'
import './pins.css'

interface PinLinksProps {
  pins: readonly unknown[]
  size: number
  deskRole?: DeskRole
}

/** One link for each pin that leads somewhere. */
export function PinLinks({ pins, size, deskRole = 'dm' }: PinLinksProps) {
  const links = pins.flatMap((stored) => {
    const pin = readPin(stored, deskRole)
    // An unreadable pin or an unlisted destination leaves this undefined, and the empty list
    // returned below drops it from the row.
    const href = deskDestinations(deskRole).find(({ id }) => id === pin?.destination)?.href
    return pin && href ? { ...pin, href } : []
  })
  return (
    <div className="pin-row">
      {links.map(({ href, ...pin }, index) => (
        <AppLink key={index} href={href}>
          <NavigationEmblem icon={pinEmblem(pin)} size={size} />
          {pin.label}
        </AppLink>
      ))}
    </div>
  )
}
