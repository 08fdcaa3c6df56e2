/*
 * Makes random commands around one ship, the property 'gull', though arrears may also be paid for
 * 'skiff'. The makers read its state through onGull, and asSeen adds the ship's fingerprint to
 * those commands that are about the ship as a whole. Boarding and landing are mostly wrapped in
 * besideParty, which first has the town opened and the ship brought to the party, one command per
 * call. Nothing here checks that a command can succeed: picks that find nothing leave fields
 * undefined.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { isOpenVoyage } from '../../records/fleet/voyage.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { isOpenRecord } from '../../rules/estates/list-room.ts'
import { shipFingerprint } from '../../rules/fleet/ship-fingerprint.ts'
import { characterPlacement } from '../../rules/party/character-placement.ts'
import { activeGroups, groupPlace } from '../../rules/party/party-groups.ts'
import { voyage as crossing, yard } from '../ship.ts'
import type { Chance } from './chance.ts'
import { type Attempt, type CommandMaker, byPlayersAlone } from './command-maker.ts'
import { type OpeningKind, openForBusiness } from './open-for-business.ts'
import { ownPlaces } from './place-commands.ts'

/** The party's ship, and what goes on aboard: others may be secret. */
const onGull = ({ holdings, journal }: CampaignTable) => {
  // Narrows the fleet to what concerns this ship and is still open: pending wishes, a voyage under
  // way or proposed, unfinished jobs. The dock is found by its own id, not by the ship. Single
  // records are undefined and lists empty when there is nothing.
  const fleet = readFleet(journal.fleet)
  const isHere = ({ propertyId }: { propertyId: string }) => propertyId === 'gull'
  const { jobs } = readPropertyOperations(journal.propertyOperations)
  return {
    ship: holdings.find(({ id }) => id === 'gull'),
    vessel: fleet.vessels.find(isHere),
    dock: fleet.facilities.find(({ id }) => id === 'dock'),
    aboard: fleet.aboard.filter(isHere).map(({ purseId }) => purseId),
    wishes: fleet.boarding.filter((wish) => isHere(wish) && wish.status === 'pending'),
    voyage: fleet.voyages.find((one) => isHere(one) && isOpenVoyage(one)),
    jobs: jobs.filter((job) => isHere(job) && isOpenRecord('jobs', job)),
  }
}

/**
 * The fingerprint comes from the same table the rest of the command is made from; taken from an
 * older one, it could describe another state of the ship.
 */
const asSeen = (table: CampaignTable) => ({ propertyId: 'gull', before: shipFingerprint(table, 'gull') })

/** The party is in some place, and the ship comes to it: they would hardly ever meet. */
const besideParty =
  <Made>(maker: (table: CampaignTable, chance: Chance) => Made) =>
  (table: CampaignTable, chance: Chance): Made | Attempt<OpeningKind | 'ship-teleport'> => {
    // An 'npc-save' is taken as the sign that the opening steps are through, and is itself
    // dropped. Any other step is returned as it is, so the wrapped maker has its turn only on a
    // later call.
    const step = openForBusiness(table, chance)
    if (step.kind !== 'npc-save') return step
    const { locationId: destinationId } = groupPlace(table, mainGroupId)
    // Two places that are both null count as the same, and the maker runs. Without a ship its
    // location is undefined, which is not equal to null, so a teleport is returned.
    if (onGull(table).ship?.locationId === destinationId) return maker(table, chance)
    return {
      kind: 'ship-teleport',
      ...asSeen(table),
      destinationId: destinationId ?? undefined,
      facilityId: null,
      reason: 'The tide',
    }
  }

const moveSomebody: CommandMaker<'ship-board'> = (table, chance) => {
  const purseId = chance.pick(table.purses.filter(({ kind }) => kind === 'character'))?.id ?? ''
  // The action follows from where the character is now, so nobody aboard is told to board again.
  // Without characters the id is empty and the action is to board.
  const action = onGull(table).aboard.includes(purseId) ? 'disembark' : 'board'
  return { kind: 'ship-board', ...asSeen(table), purseId, action }
}

/** There is little to do for whoever stays aboard. */
const comeAshore = besideParty((table, chance) => {
  const purseId = chance.pick(onGull(table).aboard) ?? 'nobody'
  // Somebody in the party leaves with the whole group, anybody else alone. The id 'nobody' stands
  // in when the ship is empty.
  const { inParty, groupId } = characterPlacement(table, { id: purseId })
  const who = inParty ? { kind: 'ship-board-group' as const, groupId } : { kind: 'ship-board' as const, purseId }
  return { ...who, ...asSeen(table), action: 'disembark' as const }
})

const proposeVoyage: CommandMaker<'ship-voyage'> = (table, chance) => {
  const { ship, aboard } = onGull(table)
  // The drawn values replace those of the fixture. An id out of a million rarely meets one already
  // used, which matters because before is null, as for a new voyage. The crew is whoever is aboard
  // and still has a purse in the table.
  const voyage = {
    ...crossing,
    id: `voyage-${chance.below(1_000_000)}`,
    originId: ship?.locationId,
    destinationId: chance.pick(ownPlaces(table))?.id,
    durationMinutes: 1 + chance.below(4000),
    payerId: chance.pick(table.purses)?.id,
    captainId: 'skipper',
    crewPurseIds: aboard.filter((purseId) => table.purses.some(({ id }) => id === purseId)),
  }
  return { kind: 'ship-voyage', before: null, voyage }
}

const orderWork: CommandMaker<'ship-work'> = (table, chance) => {
  const { vessel } = onGull(table)
  // Only damaged components are picked, so the range below is at least 1. With 12 of 20 hp, the
  // repair is 1 + below(8), that is 1 to 8, and never goes beyond the maximum.
  const part = chance.pick(vessel?.stats.components.filter(({ hp, maxHp }) => hp < maxHp) ?? [])
  // An upgrade is chosen when nothing is damaged, or on a draw of 0 out of three.
  const work =
    part && chance.below(3)
      ? { componentId: part.id, hp: 1 + chance.below(part.maxHp - part.hp) }
      : { upgradeKey: chance.pick(vessel?.upgrades ?? [])?.key }
  const [payerId, paidWorkers] = [chance.pick(table.purses)?.id, chance.below(3)]
  return { kind: 'ship-work', ...asSeen(table), payerId, assignments: [], paidWorkers, ...work }
}

/** Work in the yard is a project like any other; here, it is mostly done at once. */
const seeToWork: CommandMaker<'estate-job' | 'estate-job-resolution'> = (table, chance) => {
  // Only open jobs of this ship are considered. With none, before is undefined, and the job sent
  // on the first path has only a status.
  const before = chance.pick(onGull(table).jobs)
  const status = chance.pick(['active', 'paused', 'cancelled'] as const)
  if (chance.below(3) === 0) return { kind: 'estate-job', before, job: { ...before, status } }
  const done = { action: 'complete' as const, stage: 0, progress: 0, reason: 'Good hands' }
  return { kind: 'estate-job-resolution', jobId: before?.id, before, ...done }
}

/** What happens with a ship: who is aboard, where it lies and sails, and what breaks and is mended. */
export const randomShipCommands = [
  // What the Gull owes is mostly paid by the days that pass.
  ({ purses }, chance) => ({
    kind: 'ship-arrears',
    propertyId: chance.pick(['gull', 'skiff']),
    payerId: chance.pick(purses)?.id,
    copper: 1 + chance.below(20),
  }),
  besideParty(moveSomebody),
  besideParty((table, chance) => {
    const groupId = chance.pick(activeGroups(table))?.id
    // Looks at whether anybody is aboard, not whether this group is, so a group that is ashore may
    // be told to disembark.
    const isAboard = onGull(table).aboard.length > 0 && chance.below(2) === 0
    const action = isAboard ? ('disembark' as const) : ('board' as const)
    return { kind: 'ship-board-group' as const, ...asSeen(table), groupId, action }
  }),
  byPlayersAlone(moveSomebody),
  (table, chance) => {
    const before = chance.pick(onGull(table).wishes)
    return { kind: 'ship-board-review', requestId: before?.id, before, approve: chance.below(4) > 0 }
  },
  proposeVoyage,
  byPlayersAlone((table, chance) => proposeVoyage(table, chance)),
  (table, chance) => {
    const { voyage: before } = onGull(table)
    // Active is listed twice and so comes up on two draws of three.
    const status = chance.pick(['active', 'active', 'denied'] as const)
    return { kind: 'ship-voyage', before, voyage: { ...before, status, budgetCopper: chance.below(900) } }
  },
  (table, chance) => ({
    kind: 'ship-teleport',
    ...asSeen(table),
    destinationId: chance.pick(ownPlaces(table))?.id,
    facilityId: null,
    reason: '',
  }),
  (table, chance) => {
    // The default turns a missing dock into null, as for a new facility. The dock is put wherever
    // the ship lies at the moment, under the id that the berth command for the shipyard names.
    const { ship, dock: before = null } = onGull(table)
    const terms = { public: chance.below(2) === 0, accessPurseIds: ['ana'], dockCopper: chance.below(9) }
    const facility = { ...yard, id: 'dock', locationId: ship?.locationId, ...terms }
    return { kind: 'ship-facility', before, facility }
  },
  (table, chance) => ({
    kind: 'ship-damage',
    ...asSeen(table),
    componentId: chance.pick(['hull', 'helm', 'sails']),
    damage: 1 + chance.below(30),
    reason: 'A reef',
  }),
  (table) => ({ kind: 'ship-berth', ...asSeen(table), facilityId: 'dock', mode: 'shipyard' }),
  orderWork,
  byPlayersAlone((table, chance) => orderWork(table, chance)),
  seeToWork,
  byPlayersAlone((table) => ({ kind: 'ship-berth', ...asSeen(table), facilityId: null, mode: 'docked' })),
  (table, chance) => {
    // Two plus a draw below nine gives names from Gull 2 to Gull 10.
    const { ship } = onGull(table)
    // "Gull 1 operations" would read like one that is counted as many.
    return { kind: 'ship-name', propertyId: 'gull', before: ship?.name, name: `Gull ${2 + chance.below(9)}` }
  },
  (table, chance) => {
    const { vessel: before } = onGull(table)
    // Only the passengers change, to between 4 and 12. The other stats are copied from the vessel,
    // since this object replaces its stats as a whole.
    const stats = { ...before?.stats, passengers: 4 + chance.below(9) }
    const costs = { sailingCopper: chance.below(40), dockedCopper: chance.below(20), storedCopper: chance.below(9) }
    return { kind: 'ship-configure', before, vessel: { ...before, ...costs, stats } }
  },
  comeAshore,
  comeAshore,
  comeAshore,
] as const satisfies readonly CommandMaker[]
