/*
 * Looks through the campaign's records for whatever still refers to a purse and refuses its
 * removal at the first find, with a message that says what to settle. assertPurseRemovable runs
 * the checks one after another: money, smithing, services, the exchange, travel, holdings and
 * property projects. They change nothing, so a refusal leaves the campaign as it was. NPCs are
 * covered too, as their id is looked up as a purse id.
 */
import { must, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { isOpenVoyage } from '../../records/fleet/voyage.ts'
import { isOpenOrder, type ServiceOrder } from '../../records/places/service-order.ts'
import { readServices } from '../../records/places/services-state.ts'
import { readBlacksmith } from '../../records/smithing/blacksmith-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { assertPropertyTransferable } from '../estates/property-transfer.ts'
import { hasPendingDowntime } from '../finance/pending-downtime.ts'
import { itemMovableFault } from '../items/item-movable.ts'
import { serviceOrderTitle } from '../services/service-order-title.ts'
import { isExchangeTreasury } from './party-funds.ts'

/** Refuses to remove a purse that money, work, travel or people of the campaign still depend on. */
export function assertPurseRemovable(table: CampaignTable, purseId: string): void {
  checkAccountRemoval(table, purseId)
  assertNoSmithing(table, purseId)
  assertNoServices(table, purseId)
  must(
    !isExchangeTreasury(table, purseId),
    'An exchange treasury must remain with its recorded exchange. Close the exchange instead of removing its account.',
  )
  assertNotTravelling(table, purseId)
  // A property has to pass twice: as an item that can be moved, and as a property that can be
  // transferred.
  for (const holding of table.holdings) {
    if (holding.purseId !== purseId) continue
    const fault = itemMovableFault(holding, true)
    if (fault) refuse(`${fault} “${holding.name}” is in Property Management.`)
    if (holding.kind === 'property') assertPropertyTransferable(table, holding.id)
  }
  const openJobs = ['active', 'paused', 'blocked', 'draft']
  // A project holds the purse it belongs to and also those of its assigned workers.
  must(
    !readPropertyOperations(table.journal.propertyOperations).jobs.some(
      (job) =>
        openJobs.includes(job.status) &&
        (job.purseId === purseId || job.assignments.some((worker) => worker.purseId === purseId)),
    ),
    "Resolve this character's property projects before removing its account. They are in Property Management.",
  )
}

/** Money that is still owed, or about to be settled, holds a purse. */
export function checkAccountRemoval({ journal }: Pick<CampaignTable, 'journal'>, purseId: string): void {
  const { loans, rules } = parseFinance(journal.finance)
  // Any pending downtime of the campaign blocks this, whoever it is for.
  must(!hasPendingDowntime({ journal }), 'Cancel the pending downtime before removing a campaign account.')
  // A loan holds borrower and lender alike, until principal and interest are both paid: 0
  // principal with 5 interest still counts.
  must(
    !loans.some(
      (loan) => loan.principal + loan.interest > 0 && (loan.purseId === purseId || loan.lenderId === purseId),
    ),
    "Settle this account's loans before removing it. They can be paid back or written off in Bank.",
  )
  // Pausing a schedule isn't enough while it has arrears, and paying the arrears isn't enough
  // while it is active.
  const open = rules.filter((rule) => rule.purseId === purseId && (rule.active || rule.arrears > 0))
  // A rule with a holding's id belongs to that property or ship, and one such rule among the open
  // ones adds the advice about a new owner.
  const isForProperty = open.some(({ holdingId }) => holdingId !== '')
  must(
    open.length === 0,
    `Settle unpaid expenses and pause this account's finance schedules before removing it. All of them are in Financial Settings.${isForProperty ? ' Those of a property or ship go with it: find it a new owner first, with “DM handover” in Property Management.' : ''}`,
  )
}

function assertNoSmithing({ journal }: CampaignTable, purseId: string): void {
  const { profiles, orders } = readBlacksmith(journal.blacksmith)
  // Here the purse is the maker's, and a profile alone holds it, with or without orders; below it
  // is the customer's, where closed orders don't matter.
  must(
    !profiles.some(({ npcId }) => npcId === purseId),
    "Remove this maker's forge configuration before deleting the NPC account.",
  )
  must(
    !orders.some((order) => order.purseId === purseId && isOpenOrder(order)),
    "Resolve this customer's outstanding blacksmith commissions before deleting the account. All of them are in Market.",
  )
}

function assertNoServices({ journal }: CampaignTable, purseId: string): void {
  const { providers, orders } = readServices(journal.services)
  const open = orders.filter(isOpenOrder)
  must(
    !providers.some((provider) => provider.npcId === purseId),
    'Remove the services this NPC provides before deleting the NPC account.',
  )
  // The recipient neither pays nor provides, so the other checks would miss a letter on its way to
  // them.
  must(
    !open.some(({ request }) => request.letter?.recipientNpcId === purseId),
    'Resolve letters in transit to this NPC before deleting the NPC account.',
  )
  // An NPC can be named in a role of somebody else's service, which the check of `npcId` above
  // doesn't find.
  must(
    !providers.some(({ link }) => link?.roles?.some((role) => role.npcId === purseId)),
    'Remove this NPC from the hire roles that name them before deleting the NPC account.',
  )
  // Lessons may be paid from another purse, so the pupil is looked for as well. The message names
  // the first order found; others may follow once it is settled.
  const own = open.find((order) => order.purseId === purseId || order.terms.lessons?.pupilId === purseId)
  if (own)
    refuse(
      `Resolve this character's open service orders before deleting the account. “${serviceOrderTitle(own)}” is in ${screenOf(own)}.`,
    )
}

/**
 * The status comes first: lessons that are still requested are in the Review Inbox, not in Time &
 * downtime.
 */
const screenOf = ({ status, terms }: ServiceOrder) =>
  status === 'requested' ? 'Review Inbox' : terms.lessons ? 'Time & downtime' : 'Market'

function assertNotTravelling({ journal }: CampaignTable, purseId: string): void {
  // Whoever pays for an open voyage is held like its crew, even when they aren't aboard.
  must(
    !readFleet(journal.fleet).voyages.some(
      (voyage) => isOpenVoyage(voyage) && (voyage.payerId === purseId || voyage.crewPurseIds.includes(purseId)),
    ),
    'Resolve this character’s ship placement and voyages before removing its account. They are in Property Management.',
  )
  const { characterPositions, npcs } = readWorld(journal.world)
  must(
    !characterPositions.some((position) => position.purseId === purseId && position.downtime),
    'Cancel this character’s downtime before removing the account.',
  )
  // Without this, the NPC would keep a `controllerPurseId` that leads to no purse.
  const lent = npcs.find((npc) => npc.controllerPurseId === purseId)
  if (lent)
    refuse(
      `Unassign this character as an NPC controller before removing its account. “${lent.name}” is in People & NPCs.`,
    )
}
