import { createDraft, finishDraft } from '../../base/draft.ts'
import { findById } from '../../base/index-of-id.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { characterPlacement, isPlayerCharacter } from '../../rules/party/character-placement.ts'
import { isLedWithout } from '../../rules/party/group-members.ts'
import { activeGroupId } from '../../rules/party/party-groups.ts'
import { storePlacement } from '../../rules/party/store-placement.ts'
import { groupTravellers } from '../../rules/travel/travellers.ts'

/**
 * Whoever is new in a party that is at sea is aboard, too. In the port that it left, they would be the party by
 * themselves, and everybody who then lands elsewhere would have left it.
 */
export function bringNewcomersAboard(after: CampaignTable, { before }: CommandRun): CampaignTable {
  if (after.purses === before.purses) return after
  const newcomers = groupTravellers(after).filter(({ id }) => !findById(before.purses, id))
  const shipId = newcomers.length > 0 ? partyShipId(before) : undefined
  const ship = findById(after.holdings, shipId ?? '')
  const { vessels, aboard } = readFleet(after.journal.fleet)
  const vessel = vessels.find(({ propertyId }) => propertyId === shipId)
  if (!ship || !vessel) return after
  const taken = aboard.filter(({ propertyId }) => propertyId === ship.id).length
  const draft = createDraft(after) as TableDraft
  for (const purse of newcomers.slice(0, Math.max(0, vessel.stats.passengers - taken))) {
    storePlacement(
      { draft },
      { ...characterPlacement(after, purse), inParty: false, locationId: ship.locationId ?? null },
    )
    draft.journal.fleet?.aboard.push({ purseId: purse.id, propertyId: ship.id, returnInParty: true })
  }
  return finishDraft(draft) as CampaignTable
}

/** The ship that all players of the main group are aboard. */
function partyShipId(table: CampaignTable): string | undefined {
  const crew = readFleet(table.journal.fleet).aboard.filter(({ purseId, returnInParty, returnGroupId }) => {
    const purse = findById(table.purses, purseId)
    return (
      purse && returnInParty && activeGroupId(table, returnGroupId) === mainGroupId && isPlayerCharacter(table, purse)
    )
  })
  const ships = new Set(crew.map(({ propertyId }) => propertyId))
  return ships.size === 1 && !isLedWithout(table, mainGroupId, '') ? crew[0]?.propertyId : undefined
}
