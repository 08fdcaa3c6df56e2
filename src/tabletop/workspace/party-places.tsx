/*
 * Sums up in one line where the party stands and offers links to what else belongs to places. Both
 * parts are used with and without an open map, so they take the campaign and the role rather than
 * a map.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { partyPositionLabel } from '#model/records/party/party-position.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { isNowhere, partyStandpoints } from '#model/rules/party/group-members.ts'
import { groupPlaceLabel } from '#model/rules/party/group-summaries.ts'
import { groupPlace, isPartySplit } from '#model/rules/party/party-groups.ts'
import { MarketLocationsSection } from '#market/places/market-locations-section.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'

interface PartyLineProps {
  table: CampaignTable
  isDm: boolean
  /** Whether the map shows it; undefined without a map. */
  showsParty?: boolean
}

/** Where the party is, or each of its groups. */
export function PartyLine({ table, isDm, showsParty }: PartyLineProps) {
  // Order matters: a group that is nowhere gets its label first, then an exact position wins, and
  // the linked location is the fallback.
  const where = (groupId: string) => {
    const { position, locationId } = groupPlace(table, groupId)
    if (isNowhere(table, groupId)) return groupPlaceLabel(table, groupId)
    return position ? partyPositionLabel(position) : locationLabel(readMarket(table.journal.market), locationId)
  }
  const standpoints = partyStandpoints(table)
  // A split party lists each standpoint after its group's name. Otherwise the first one is enough
  // and needs no name; with no standpoints the list starts empty.
  const places = isPartySplit(table)
    ? standpoints.map((groupId) => `${groupBadge(table, groupId).name}: ${where(groupId)}`)
    : standpoints.slice(0, 1).map(where)
  const missing = isDm ? 'Choose a map position or link a location to show the party' : 'The party isn’t on this map'
  // Tested against undefined because false has a meaning of its own: there is a map, but the party
  // isn't on it. A player with one standpoint then reads its label, a dot and the sentence for a
  // missing party.
  if (showsParty !== undefined) places.push(showsParty ? 'Party position shown' : missing)
  return <p className="small hint">{places.join(' · ')}</p>
}

/** What else the campaign tells of its places. */
export function PlacesLinks({ isDm }: { isDm: boolean }) {
  const links = [
    { href: '/features/npcs', label: 'People & NPCs' },
    { href: '/features/trading', label: 'Trading & Barter' },
  ]
  return (
    <>
      {links.map(({ href, label }) => (
        <ArrowLink key={href} href={href}>
          {label}
        </ArrowLink>
      ))}
      {isDm && (
        <FoldSection title="Manage campaign locations">
          <MarketLocationsSection />
        </FoldSection>
      )}
    </>
  )
}
