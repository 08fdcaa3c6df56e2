import type { Journal } from '../../records/journal/journal.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { tabletopSessionOf } from '../../records/world/tabletop-session.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { blackMarketMarkupMode } from '../prices/black-market.ts'

/*
 * What turns each setting over that decides what players see. Wherever its switch stands, it sends the same: a command
 * that names what the DM saw, and is refused when somebody else has changed that meanwhile.
 */

export function toggleCompanionFunds({ world }: Pick<Journal, 'world'>) {
  const { companionFundsVisible: before = false } = readWorld(world)
  return { kind: 'companion-funds-visibility' as const, before, visible: !before }
}

export function toggleBlackMarket({ world }: Pick<Journal, 'world'>) {
  const { blackMarketActive: before } = readWorld(world)
  return { kind: 'black-market' as const, before, active: !before }
}

export function toggleBlackMarketMarkup(journal: Pick<Journal, 'blackMarketMarkup'>) {
  const before = blackMarketMarkupMode(journal)
  const display = before === 'percentages' ? ('descriptions' as const) : ('percentages' as const)
  return { kind: 'black-market-markup' as const, before, display }
}

export function toggleTabletopSession(
  { world }: Pick<Journal, 'world'>,
  key: 'followView' | 'playerBrowsing' | 'tvEnabled',
) {
  const { tabletop } = readWorld(world)
  const session = tabletopSessionOf({ tabletop })
  return {
    kind: 'tabletop-session' as const,
    before: tabletop ?? null,
    session: { ...session, [key]: !session[key] },
  }
}

/** Calls all players to a scene, or to none; each time anew. */
export function activateScene({ world }: Pick<Journal, 'world'>, activeMapId: string | null, activationId: string) {
  const { tabletop } = readWorld(world)
  return {
    kind: 'tabletop-session' as const,
    before: tabletop ?? null,
    session: { ...tabletopSessionOf({ tabletop }), activeMapId, activationId, camera: null },
  }
}

/** Lets players open a map that was the DM's alone, or makes it so again. */
export function shareMap(map: MapRecord, visible = true) {
  return { kind: 'map-save' as const, mapId: map.id, before: { ...map, visible: !visible }, map: { ...map, visible } }
}
