/*
 * Tells why a voyage can't go on, as a sentence, or as an empty text where nothing stands in its
 * way. Three checks refuse by themselves: the ship's condition, its crew and its berth on arrival.
 * They run together for a voyage under way, while crew and berth can also be asked about alone.
 * Each reads a table and a draft, and for a campaign at rest workOf makes both from the same
 * table.
 */
import { findById } from '../../base/index-of-id.ts'
import { attempt, must, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { EstateStaff } from '../../records/estates/estate-staff.ts'
import { isUnderWork } from '../../records/estates/property-job.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import type { Voyage } from '../../records/fleet/voyage.ts'
import type { EstateWork } from '../estates/estate-work.ts'
import { isUnpaid } from '../estates/operating-readiness.ts'
import { remedied } from '../estates/remedies.ts'
import { assertBerthAvailable } from './assert-berth-available.ts'
import { shipHolding } from './ship-records.ts'

/**
 * Only the draft's journal is asked for, so that a plain campaign can take the place of a draft.
 */
type ReadinessWork = Pick<EstateWork, 'table' | 'operations'> & { draft: Pick<EstateWork['draft'], 'journal'> }

/** Why a voyage can't go on as things stand; nothing where it can. */
export function voyageReadiness(work: ReadinessWork, vessel: Vessel, voyage: Voyage): string {
  // The first refusal ends the row, so its order decides which reason is told. The ship is
  // returned only as something that isn't a text, to tell success from a refusal.
  const ready = attempt(() => {
    assertSeaworthy(work, vessel)
    assertManned(work, vessel, voyage)
    assertAwaited(work, vessel, voyage)
    return vessel
  })
  return typeof ready === 'string' ? ready : ''
}

/** The same for a campaign as it is. */
export function voyageObstacle(table: CampaignTable, vessel: Vessel, voyage: Voyage): string {
  return voyageReadiness(workOf(table), vessel, voyage)
}

/**
 * Makes a question out of a check. The plan's type comes from the check, so the crew can be asked
 * about with no more than crew and captain. workOf is defined further down, which works because it
 * is read only when the question is asked.
 */
const obstacleTo =
  <Plan>(check: (work: ReadinessWork, vessel: Vessel, plan: Plan) => void) =>
  (table: CampaignTable, vessel: Vessel, voyage: Plan): string => {
    const ready = attempt(() => {
      check(workOf(table), vessel, voyage)
      return vessel
    })
    return typeof ready === 'string' ? ready : ''
  }

/** Why nobody sails the ship on a voyage; nothing where it has its crew. */
export const crewObstacle = obstacleTo(assertManned)

/** Why the ship can't have its berth on arrival; nothing where it can, or moors without one. */
export const berthObstacle = obstacleTo(assertAwaited)

const workOf = (table: CampaignTable): ReadinessWork => ({
  table,
  operations: readPropertyOperations(table.journal.propertyOperations),
  draft: { journal: table.journal },
})

function assertSeaworthy({ operations }: ReadinessWork, { propertyId, mode, arrearsCopper, stats }: Vessel): void {
  // A ship without a site among the operations counts as disabled.
  const site = operations.sites.find((one) => one.propertyId === propertyId)
  must(site?.enabled, 'Ship operations are disabled.')
  must(mode === 'sailing', 'Launch the ship before travel.')
  must(stats.milesPerDay > 0, 'The ship needs a positive travel pace.')
  must(arrearsCopper === 0, remedied('Settle ship maintenance arrears before sailing.'))
  // Only a part at exactly 0 stops the ship: a helm with 1 hit point left still steers, and a
  // broken part of another kind doesn't matter here.
  must(
    !stats.components.some(({ kind, hp }) => hp === 0 && vitalParts.has(kind)),
    remedied('Repair disabled hull, helm or movement components first.'),
  )
}

const vitalParts: ReadonlySet<string> = new Set(['hull', 'helm', 'movement'])
/**
 * Found anywhere in the role and in any case, so "First Sailor" and "crewman" both count.
 */
const crewRoles = /captain|sailor|crew|navigator/i

function assertManned(
  { table, draft, operations }: ReadinessWork,
  { propertyId, stats }: Vessel,
  { crewPurseIds, captainId }: Pick<Voyage, 'crewPurseIds' | 'captainId'>,
): void {
  // Characters and NPCs stand in the same list, so it serves for assigned characters and for hired
  // staff alike.
  const aboard = new Set(
    readFleet(table.journal.fleet).aboard.flatMap((entry) => (entry.propertyId === propertyId ? entry.purseId : [])),
  )
  const rules = draft.journal.finance?.rules ?? []
  // A contract tied to an NPC counts only while that NPC is aboard. One without an NPC has nobody
  // to look for and counts by its status, role and pay.
  const isAtWork = ({ id, propertyId: workplace, status, role, npcId }: EstateStaff) =>
    workplace === propertyId &&
    status === 'active' &&
    crewRoles.test(role) &&
    (!npcId || aboard.has(npcId)) &&
    !isUnpaid(rules, id)
  const hired = operations.staff.filter(isAtWork)

  // Everybody assigned to a project under work, at whichever property it is.
  const busy = new Set(
    operations.jobs.filter(isUnderWork).flatMap(({ assignments }) => assignments.map(({ purseId }) => purseId)),
  )
  for (const purseId of crewPurseIds) {
    must(aboard.has(purseId), 'Assigned crew characters must remain aboard.')
    must(!busy.has(purseId), remedied('Sailing crew cannot also perform property project labor.'))
  }
  // Whoever is hired and sails as a character is still one pair of hands.
  const hands = new Set([...hired.map(({ id, npcId }) => npcId ?? `contract ${id}`), ...crewPurseIds])
  // Contracts for Mira and for one nameless sailor, with Mira and Ana assigned, make three hands
  // and not four. The prefix keeps a contract's id from being taken for a character's.
  must(hands.size >= stats.minimumCrew, remedied('The ship needs its minimum paid crew or assigned aboard characters.'))
  // One assigned character is enough to do without a captain. Otherwise the captain has to be
  // among the hired counted above, so being inactive, unpaid or left ashore rules them out too.
  must(
    crewPurseIds.length > 0 || hired.some(({ id, manager }) => id === captainId && manager),
    remedied('An unattended voyage needs an active, paid captain with manager authority.'),
  )
}

/** The berth has to be free for the ship's owner and crew, not for whoever looks. */
function assertAwaited({ table, draft }: ReadinessWork, vessel: Vessel, voyage: Voyage): void {
  const { destinationFacilityId, destinationId, crewPurseIds } = voyage
  if (destinationFacilityId === null) return
  // Read from the draft, so that berths count as they stand after the changes made there so far.
  const { facilities = [], vessels = [] } = draft.journal.fleet ?? {}
  const facility = findById(facilities, destinationFacilityId) ?? refuse('The destination berth is missing.')
  const { purseId: ownerId } = shipHolding(table, vessel.propertyId)
  const actor = { role: 'player', purseIds: [ownerId, ...crewPurseIds] } as const
  // Asked for the destination and not for where the ship is now, since it is still on its way.
  assertBerthAvailable(table, { vessel, facility, actor, locationId: destinationId, vessels })
}
