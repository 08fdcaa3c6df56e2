import { must } from '../../base/refusal.ts'
import { isGridSeen } from '../../records/world/player-grid-form.ts'
import type { CampaignIndex } from './campaign-index.ts'

/** Such a map can't be removed. */
export const mapOfFight =
  'A fight is played on this map, or leads back to it. Choose “Return to exploration” on the battle map first.'

/** An encounter that is played on a map holds on to that map, its grid and the way back. */
export function assertEncounterScene({ world: { combat }, maps }: CampaignIndex): void {
  if (!combat) return
  const map = maps.get(combat.mapId)
  must(map && maps.has(combat.returnMapId), mapOfFight)
  must(
    combat.mode !== 'grid' || (combat.scaleConfirmed && map.grid && isGridSeen(combat.gridFingerprint, map.grid)),
    'Combat grid changed. Return to exploration and review the calibrated scale before starting again.',
  )
  must(
    !combat.showPlayers || map.visible,
    'Players follow a fight on this map. Choose “Return to exploration” there before making it private.',
  )
}
