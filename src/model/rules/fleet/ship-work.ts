/*
 * Decides whether a project on a ship can go on, and carries out its effect once it is finished. A
 * project and its ship are linked by an entry in the fleet's works, found by job id and only while
 * it isn't applied. Completion works out the new ship as a copy, checks it, and only then writes
 * to the draft.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { PropertyJob } from '../../records/estates/property-job.ts'
import type { FleetState } from '../../records/fleet/fleet-state.ts'
import type { ShipUpgrade } from '../../records/fleet/ship-config.ts'
import type { ShipStats } from '../../records/fleet/ship-stats.ts'
import type { ShipWork } from '../../records/fleet/ship-work.ts'
import { type Vessel, vesselSchema } from '../../records/fleet/vessel.ts'
import type { EstateWork } from '../estates/estate-work.ts'

/** Why work on a ship can't go on; nothing where it can, and for projects that are no work on ships. */
export function shipWorkBlocker(
  fleet: Pick<FleetState, 'vessels' | 'facilities' | 'work'> | undefined,
  job: Pick<PropertyJob, 'id' | 'recipe'>,
): string {
  // An entry that is already applied doesn't count, so a job without open ship work gets the empty
  // answer.
  const planned = fleet?.work.find(({ jobId, applied }) => jobId === job.id && !applied)
  if (!fleet || !planned) return ''
  const { vessels, facilities } = fleet
  const vessel = vessels.find(({ propertyId }) => propertyId === planned.propertyId)
  const facility = facilities.find(({ id }) => id === planned.facilityId)
  // Lying in some yard isn't enough: it has to be the facility that the work was planned for.
  if (!vessel || !facility || vessel.facilityId !== facility.id || !isInYard(vessel))
    return 'Return the ship to its reviewed work facility before resuming this job.'
  // The plan keeps the recipe as text from when it was made, so any later change to the recipe
  // blocks the work.
  if (canonicalJson(job.recipe) !== planned.recipeFingerprint)
    return 'Ship work recipe changed; cancel and propose a fresh reviewed work quote.'
  const isOffered = planned.effect.kind === 'repair' ? facility.repair : facility.upgrades
  return isOffered ? '' : 'The facility no longer supports this work.'
}

/** Whether a ship lies where people can work on it. */
export function isInYard({ mode }: Pick<Vessel, 'mode'>): boolean {
  // A ship that is docked or sailing can't be worked on.
  return mode === 'shipyard' || mode === 'dry-storage'
}

/**
 * A finished project does for its ship what it was for, or is refused. Passing days write to copies of the fleet's ships
 * and works: only their own fields are written.
 */
export function applyCompletedShipWork(
  { draft, operations }: Pick<EstateWork, 'operations'> & { draft: Pick<EstateWork['draft'], 'journal'> },
  job: Pick<PropertyJob, 'id'>,
): void {
  // Completing the same job again does nothing, because its entry is applied by then.
  const { fleet } = draft.journal
  const work = fleet?.work.find(({ jobId, applied }) => jobId === job.id && !applied)
  if (!fleet || !work) return
  const vessel =
    fleet.vessels.find(({ propertyId }) => propertyId === work.propertyId) ?? refuse('This ship is missing.')
  // Nothing is written until this and the check below have passed, so a refusal leaves ship, site
  // and work as they were.
  const improved = afterWork(vessel, work.effect)
  // One ship beyond the limits, and the campaign could no longer be read.
  must(
    vesselSchema.safeParse(improved).success,
    'The ship cannot take this upgrade: it would exceed the limits of its stat block. Review them or cancel the work.',
  )
  const { stats, installed } = improved
  Object.assign(vessel, { stats, installed })
  const site = operations.sites.find(({ propertyId }) => propertyId === work.propertyId)
  // The site keeps its own figure for what it can hold, which has to follow the ship's cargo
  // weight.
  if (site) site.capacityWeight = stats.cargoWeight
  work.applied = true
}

function afterWork(vessel: Vessel, effect: ShipWork['effect']): Vessel {
  if (effect.kind === 'upgrade') {
    const { upgrade } = effect
    must(!vessel.installed.includes(upgrade.key), 'This upgrade is already installed.')
    return { ...vessel, stats: upgraded(vessel.stats, upgrade), installed: [...vessel.installed, upgrade.key] }
  }
  const { components } = vessel.stats
  // Without this check, a repair whose component is gone would change nothing and still count as
  // done.
  must(
    components.some(({ id }) => id === effect.componentId),
    'The repaired component changed. Restore it or cancel/requote work before completing.',
  )
  // Never beyond the maximum: 8 of 10 hit points repaired by 5 make 10, not 13.
  const repaired = components.map((part) =>
    part.id === effect.componentId ? { ...part, hp: Math.min(part.maxHp, part.hp + effect.hp) } : part,
  )
  return { ...vessel, stats: { ...vessel.stats, components: repaired } }
}

function upgraded(stats: ShipStats, upgrade: ShipUpgrade): ShipStats {
  const { hullHp, hullAc, component } = upgrade
  // Repairs find a component by its id, so no two may share one. An upgrade without a component
  // passes.
  must(!stats.components.some(({ id }) => id === component?.id), 'The upgrade component identity is already installed.')
  // Current and maximum hit points rise together, so damage stays: a hull at 40 of 50 with 10 more
  // is at 50 of 60.
  const components = stats.components.map((part) =>
    part.kind === 'hull' ? { ...part, ac: part.ac + hullAc, hp: part.hp + hullHp, maxHp: part.maxHp + hullHp } : part,
  )
  // Weight and miles go through sumOf because they may be fractions: 0.1 and 0.2 make 0.3, without
  // a tail of digits.
  return {
    ...stats,
    cargoWeight: sumOf(stats.cargoWeight, upgrade.cargoWeight),
    speedFeet: stats.speedFeet + upgrade.speedFeet,
    milesPerDay: sumOf(stats.milesPerDay, upgrade.milesPerDay),
    passengers: stats.passengers + upgrade.passengers,
    components: component ? [...components, component] : components,
  }
}

/** Added up as people write decimals. */
const sumOf = (a: number, b: number) => Number((a + b).toPrecision(15))
