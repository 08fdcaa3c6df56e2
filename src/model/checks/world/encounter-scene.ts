import { must } from '../../base/refusal.ts'
import { isGridSeen } from '../../records/world/player-grid-form.ts'
import type { CampaignIndex } from './campaign-index.ts'

/** An encounter that is played on a map holds on to that map, its grid and the way back. */
export function assertEncounterScene({ world: { combat }, maps }: CampaignIndex): void {
  if (!combat) return
  const map = maps.get(combat.mapId)
  must(map && maps.has(combat.returnMapId), 'Return from the encounter map before removing its scene or return map.')
  must(
    combat.mode !== 'grid' || (combat.scaleConfirmed && map.grid && isGridSeen(combat.gridFingerprint, map.grid)),
    'Combat grid changed. Return to exploration and review the calibrated scale before starting again.',
  )
  must(!combat.showPlayers || map.visible, 'Return from the shared encounter map before making it private.')
}
