import { must } from '../../base/refusal.ts'
import type { CampaignIndex } from './campaign-index.ts'

/** An NPC's money and goods are those of the purse with its id; who speaks for one is a player's character. */
export function assertNpcs({ world, purses, locations }: CampaignIndex, relaxed: boolean): void {
  for (const npc of world.npcs) {
    const purse = purses.get(npc.id)
    must(
      purse?.kind === 'character' &&
        purse.control === 'npc' &&
        purse.name === npc.name &&
        locations.has(npc.locationId),
      'NPC account or location is invalid.',
    )
    if (relaxed || npc.controllerPurseId === null) continue
    const controller = purses.get(npc.controllerPurseId)
    must(
      controller?.kind === 'character' && !controller.nonParty && controller.control !== 'npc',
      'Choose an existing player character to act as this NPC.',
    )
  }
}

/** Money outside the party belongs to an NPC or to the treasury of an exchange. */
export function assertNonPartyPurses({ table, npcs, exchanges }: CampaignIndex, relaxed: boolean): void {
  if (relaxed) return
  for (const purse of table.purses) {
    must(
      !purse.nonParty || npcs.has(purse.id) || exchanges.some((exchange) => exchange.purseId === purse.id),
      'A non-party NPC is missing its configuration.',
    )
  }
}
