import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { isOpenVoyage } from '../../records/fleet/voyage.ts'
import { isOpenServiceOrder } from '../../records/places/service-order.ts'
import { readServices } from '../../records/places/services-state.ts'
import { readBlacksmith } from '../../records/smithing/blacksmith-state.ts'
import { isOpenCommission } from '../../records/smithing/smith-order.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { assertPropertyTransferable } from '../estates/property-transfer.ts'
import { hasPendingDowntime } from '../finance/pending-downtime.ts'
import { assertItemMovable } from '../items/item-movable.ts'
import { isExchangeTreasury } from './party-funds.ts'

/** Refuses to remove a purse that money, work, travel or people of the campaign still depend on. */
export function assertPurseRemovable(table: CampaignTable, purseId: string): void {
  checkAccountRemoval(table, purseId)
  assertNoSmithing(table, purseId)
  assertNoServices(table, purseId)
  must(
    !isExchangeTreasury(table, purseId),
    'This is the treasury of an exchange. Close the exchange in Trade Exchanges instead.',
  )
  assertNotTravelling(table, purseId)
  for (const holding of table.holdings) {
    if (holding.purseId !== purseId) continue
    assertItemMovable(holding, true)
    if (holding.kind === 'property') assertPropertyTransferable(table, holding.id)
  }
  const openJobs = ['active', 'paused', 'blocked', 'draft']
  must(
    !readPropertyOperations(table.journal.propertyOperations).jobs.some(
      (job) =>
        openJobs.includes(job.status) &&
        (job.purseId === purseId || job.assignments.some((worker) => worker.purseId === purseId)),
    ),
    'This character works at a property, or pays for work there. Complete or cancel that in Property Management first.',
  )
}

/** Money that is still owed, or about to be settled, holds a purse. */
export function checkAccountRemoval({ journal }: Pick<CampaignTable, 'journal'>, purseId: string): void {
  const { loans, rules } = parseFinance(journal.finance)
  must(!hasPendingDowntime({ journal }), 'Approve or cancel the pending downtime first.')
  must(
    !loans.some(
      (loan) => loan.principal + loan.interest > 0 && (loan.purseId === purseId || loan.lenderId === purseId),
    ),
    'There is a loan that isn’t paid back. Repay it or write it off in Bank first.',
  )
  must(
    !rules.some((rule) => rule.purseId === purseId && (rule.active || rule.arrears > 0)),
    'There are payments that repeat, or that are still owed. Pause and pay them in Financial Settings first.',
  )
}

function assertNoSmithing({ journal }: CampaignTable, purseId: string): void {
  const { profiles, orders } = readBlacksmith(journal.blacksmith)
  must(
    !profiles.some(({ npcId }) => npcId === purseId),
    'This NPC is the smith of a shop. Use “Remove forge configuration” there first.',
  )
  must(
    !orders.some((order) => order.purseId === purseId && isOpenCommission(order)),
    'A smith is making something for this character. Collect or cancel it first.',
  )
}

function assertNoServices({ journal }: CampaignTable, purseId: string): void {
  const { providers, orders } = readServices(journal.services)
  const open = orders.filter(isOpenServiceOrder)
  must(
    !providers.some((provider) => provider.npcId === purseId),
    'This NPC offers services at a shop. Remove those first.',
  )
  must(
    !open.some(({ request }) => request.letter?.recipientNpcId === purseId),
    'A letter to this NPC is on its way. Wait until it arrives, or cancel it first.',
  )
  must(
    !providers.some(({ link }) => link?.roles?.some((role) => role.npcId === purseId)),
    'This NPC can be hired at a shop. Take them off its list first.',
  )
  must(
    !open.some((order) => order.purseId === purseId),
    'This character has ordered a service. Collect or cancel it first.',
  )
}

function assertNotTravelling({ journal }: CampaignTable, purseId: string): void {
  const { aboard, voyages } = readFleet(journal.fleet)
  must(
    !aboard.some((entry) => entry.purseId === purseId) &&
      !voyages.some(
        (voyage) => isOpenVoyage(voyage) && (voyage.payerId === purseId || voyage.crewPurseIds.includes(purseId)),
      ),
    'This character is aboard a ship, or pays for its voyage. End that in Property Management first.',
  )
  const { characterPositions, npcs } = readWorld(journal.world)
  must(
    !characterPositions.some((position) => position.purseId === purseId && position.downtime),
    'This character is away on downtime. End it first, with “Manage placement & downtime” in their menu.',
  )
  must(
    !npcs.some((npc) => npc.controllerPurseId === purseId),
    'This character speaks for an NPC. Choose another “NPC controller” in People & NPCs first.',
  )
}
