import { must } from '../../base/refusal.ts'
import type { CampaignIndex } from './campaign-index.ts'

/** The party is at a place or out on a map, never both. */
export function assertPartyPosition({ world: { partyPosition }, market, maps }: CampaignIndex, relaxed: boolean): void {
  if (!partyPosition) return
  const onMap = partyPosition.mapId !== undefined && maps.has(partyPosition.mapId)
  must(
    market.currentLocationId === null && (relaxed || onMap),
    'Free party placement requires an existing map and no linked party location.',
  )
}
