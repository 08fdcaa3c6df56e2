/*
 * Renders the name, sharing state and link of one token. The token's entity id is looked up among
 * purses and then holdings, and the label is the last resort for a name. The link is chosen apart
 * from that, by kind and seat, and is left out when there is none.
 */
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { tokenCombatKey } from '#model/rules/maps/map-combat.ts'
import { characterSheetHref } from '#shell/links/anchors.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { isOpenTo } from '#shell/links/is-open-to.ts'
import type { Seat } from '#storage/device/seat.ts'
import { Person } from '#ui/icons/person.tsx'
import { recordHref } from '../record-href.ts'

/** Whom a token stands for, with the way there. */
export function TokenHead({ token, table, seat }: { token: MapToken; table: CampaignTable; seat: Seat }) {
  // The lock is worded as one for players, and it is shown to whoever sees the head.
  const { kind, label, entityId = '', visibility, locked } = token
  const purse = findById(table.purses, entityId)
  const name = purse?.name ?? findById(table.holdings, entityId)?.name ?? label
  const href = useTokenHref(token, table, seat)
  return (
    <header className="map-token-head">
      {kind === 'character' && <Person name={name} portrait={purse?.portrait} />}
      <div>
        <h3 className="name">{name}</h3>
        <p className="small hint">
          {visibility === 'dm' ? 'DM only' : 'Shared token'}
          {locked && ' · locked for players'}
        </p>
      </div>
      {href && (
        <ArrowLink href={href} state={{ combatantId: tokenCombatKey(token) }}>
          Open linked {kind === 'creature' ? 'encounter' : kind}
        </ArrowLink>
      )}
    </header>
  )
}

function useTokenHref(
  { kind, entityId = '', encounterId }: MapToken,
  table: CampaignTable,
  seat: Seat,
): string | undefined {
  // Players roll from their sheet.
  if (kind === 'character' && seat.role === 'player' && seat.purseIds.includes(entityId))
    return characterSheetHref(entityId)
  // Reached by ships and by characters outside the player's own purses, as well as by all
  // characters for the DM. Ships are referred to as property.
  if (kind === 'character' || kind === 'ship') {
    return recordHref(table, { reference: { kind: kind === 'ship' ? 'property' : kind, id: entityId } }, seat)
  }
  // Other kinds lead to their encounter, provided they have one and the address is open to this
  // seat.
  const href = `/encounters?encounter=${encodeURIComponent(encounterId ?? '')}`
  return encounterId !== undefined && isOpenTo(href, seat.role === 'dm') ? href : undefined
}
