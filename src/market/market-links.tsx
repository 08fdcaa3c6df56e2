/*
 * Holds two navigations of the market page: one jumps to sections further down, the other leads to
 * other pages where one can trade. The seat's role decides what each offers, and the first also
 * depends on how many events are active. Jumps work through ids shared with the sections that they
 * point at.
 */
import { useSeat } from '#ledger/use-ledger.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { isOpenTo } from '#shell/links/is-open-to.ts'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { activeEventsId, useActiveEvents } from './events/active-market-events.tsx'

/**
 * Used for the link here and for the heading in the market screen, which have to match for the
 * jump to land.
 */
export const preparationsId = 'prepare-market'

/** After a year of towns, what follows their shops is a long way down. */
export function MarketJumps() {
  const isDm = useSeat().role === 'dm'
  const { length } = useActiveEvents()
  // For players the events are the only target, so with none active nothing remains to jump to.
  // The DM keeps both links, and the count is left out at zero.
  if (!isDm && length === 0) return null
  return (
    <nav aria-label="Below the shops" className="market-jumps">
      <TextLink href={`#${activeEventsId}`}>
        Market events{length > 0 && ` · ${length}`} <span className="arrow arrow--down">↓</span>
      </TextLink>
      {isDm && (
        <TextLink href={`#${preparationsId}`}>
          Prepare the market <span className="arrow arrow--down">↓</span>
        </TextLink>
      )}
    </nav>
  )
}

/**
 * Each href also serves as the React key of its entry, so no two may be alike.
 */
const links = [
  { label: 'People & NPCs', href: '/features/npcs', icon: 'users' },
  { label: 'Trading & Barter', href: '/features/trading', icon: 'Sell & split' },
  { label: 'Campaign maps', href: '/maps', icon: 'Maps' },
  { label: 'Property listings · deeds & dwellings', href: '/features/properties#property-listings', icon: 'Deed' },
  { label: 'Session Time', href: '/features/time', icon: 'scroll' },
] as const

/** Where else one trades, or finds somebody to trade with. */
export function MarketLinks() {
  // The role goes to isOpenTo, which drops the links that this seat can't open. The bank entry
  // stands outside that list and isn't sifted by it.
  const isDm = useSeat().role === 'dm'
  return (
    <nav aria-labelledby="market-links">
      <h2 id="market-links" className="subheading market-part">
        More at the market
      </h2>
      <ul className="market-links">
        {links
          .filter(({ href }) => isOpenTo(href, isDm))
          .map(({ label, href, icon }) => (
            <li key={href}>
              <AppLink href={href}>
                <NavigationEmblem icon={icon} size={24} />
                {label} <span className="arrow">→</span>
              </AppLink>
            </li>
          ))}
        <li>
          <NavigationEmblem icon="coins" size={24} />
          <span>Loans, repayments and financial requests</span> <FeatureLink feature="bank" />
        </li>
      </ul>
    </nav>
  )
}
