import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { useShellSlots } from '#shell/frame/shell-slots.ts'
import type { Seat } from '#storage/device/seat.ts'
import { Person } from '#ui/icons/person.tsx'
import { recordHref } from '../record-href.ts'

/** Whom a token stands for, with the way there. */
export function TokenHead({ token, table, seat }: { token: MapToken; table: CampaignTable; seat: Seat }) {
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
        <AppLink href={href} className="link">
          Open linked {kind === 'creature' ? 'encounter' : kind} <span className="arrow">→</span>
        </AppLink>
      )}
    </header>
  )
}

function useTokenHref({ kind, entityId, encounterId }: MapToken, table: CampaignTable, seat: Seat): string | undefined {
  const { hasScreen } = useShellSlots()
  if (kind === 'character' || kind === 'ship') {
    return recordHref(table, { kind: kind === 'ship' ? 'property' : kind, id: entityId ?? '' }, seat)
  }
  if (encounterId === undefined || !hasScreen('/encounters')) return undefined
  return `/encounters?encounter=${encodeURIComponent(encounterId)}`
}
