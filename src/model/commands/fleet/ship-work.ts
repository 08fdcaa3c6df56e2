/*
 * Turns a request for ship repairs or an upgrade into a draft property job and a matching fleet
 * work record. The run step checks the payer and workers, then the yard, then prices the order
 * through quoteRepair or quoteUpgrade, which refuse instead of returning an empty quote. The quote
 * is then split: its terms become the job's recipe and its effect goes into the work record. One
 * job id ties job, work record and journal event together. The ship's components and installed
 * upgrades are not changed here.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { cutText } from '../../base/text.ts'
import { type PropertyJob, propertyJobSchema } from '../../records/estates/property-job.ts'
import type { PropertyRecipe } from '../../records/estates/property-recipe.ts'
import { between, id } from '../../records/fields.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { ShipFacility } from '../../records/fleet/ship-facility.ts'
import { shipCount } from '../../records/fleet/ship-stats.ts'
import type { ShipWork } from '../../records/fleet/ship-work.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import { addInPlaceOfClosed } from '../../rules/estates/list-room.ts'
import { canUseFacility } from '../../rules/estates/storage-access.ts'
import { isInYard } from '../../rules/fleet/ship-work.ts'
import { latestOf } from '../terms.ts'
import { defineShipCommand, type ShipCommandWork, tableAsKnown, shipTerms, usableShip } from './define-ship-command.ts'
import { keyFrom } from './key-from.ts'

/** Somebody asks for a repair or an upgrade in the yard. It is a project of the ship's, which the DM then approves. */
export const shipWork = defineShipCommand({
  kind: 'ship-work',
  forPlayers: true,
  schema: z.strictObject({
    propertyId: id,
    before: z.string(),
    payerId: id,
    componentId: id.optional(),
    hp: shipCount.min(1).optional(),
    upgradeKey: id.optional(),
    assignments: propertyJobSchema.shape.assignments,
    paidWorkers: between(0, 100),
  }),
  describe: () => 'Work on a ship',
  // Only repairs can be alike, and only for the same ship, component and hit points. A repeated
  // upgrade order is turned down in quoteUpgrade instead.
  alike({ journal }, { id: jobId, propertyId, componentId, hp }) {
    const { work } = readFleet(journal.fleet)
    return latestOf(journal.events, ({ id: eventId, propertyId: shipId }) => {
      if (eventId === jobId || shipId !== propertyId) return false
      const effect = work.find((other) => other.jobId === eventId)?.effect
      return effect?.kind === 'repair' && effect.componentId === componentId && effect.hp === hp
    })
  },
  terms: shipTerms,
  run(work, command) {
    const { id: jobId, propertyId, payerId, assignments, paidWorkers } = command
    const { vessel } = usableShip(work, propertyId)
    const { context, table, fleet, operations, day } = work
    // The payer and each worker's purse must all belong to whoever asks; a single foreign purse
    // refuses the whole order.
    must(
      [payerId, ...assignments.map(({ purseId }) => purseId)].every((purseId) => work.context.owns(purseId)),
      'Propose your own payer and workers.',
    )
    must(findById(table.purses, payerId), 'Choose an existing paying purse.')
    // The yard is looked up through tableAsKnown, not in the fleet at hand. A yard that is missing
    // there gets the same answer as a ship that lies in no yard.
    const facility = findById(readFleet(tableAsKnown(work).journal.fleet).facilities, vessel.facilityId ?? '')
    if (!facility || !isInYard(vessel)) return refuse('Place the ship in a repair shipyard or dry storage first.')
    must(canUseFacility(table, facility, context.actor), 'This shipyard is private.')
    // Exactly one of the two keys must be given. With neither or with both, the two sides are
    // equal and the order is refused.
    must(
      (command.componentId === undefined) !== (command.upgradeKey === undefined),
      'Choose either a repair or an upgrade.',
    )

    const { effect, ...quote } =
      command.upgradeKey === undefined
        ? quoteRepair(vessel, facility, command)
        : quoteUpgrade(work, vessel, facility, command.upgradeKey)
    const recipe: PropertyRecipe = { key: keyFrom(`ship-work-${jobId}`), ...quote }
    const job: PropertyJob = {
      id: jobId,
      propertyId,
      purseId: payerId,
      name: recipe.name,
      recipeKey: recipe.key,
      recipe,
      status: 'draft',
      stage: 0,
      progress: 0,
      paidProgress: 0,
      paidCopper: 0,
      assignments,
      paidWorkers,
      approvedChecks: false,
      checkNotes: 'Ship work; DM review required.',
      message: '',
      requestedBy: context.actor.id,
      createdDay: day,
    }
    // Repair costs and materials grow with the hit points, so an order that passed its own schema
    // can still outgrow a job's. This has to come before the job and the work record are added.
    must(
      propertyJobSchema.safeParse(job).success,
      'This is more than one project can hold. Ask the DM to review the costs and materials of work on this ship.',
    )
    addInPlaceOfClosed(operations, 'jobs', job)
    // The event takes the job's id because alike goes from an event to its work record by that id.
    context.writeEvent({ id: jobId, kind: 'request', propertyId, summary: 'Property operation recorded: job.' })
    // The fingerprint holds the recipe as quoted, so that a later change to the job's recipe can
    // be noticed.
    fleet.work.push({
      jobId,
      propertyId,
      facilityId: facility.id,
      effect,
      recipeFingerprint: canonicalJson(recipe),
      applied: false,
    })
    return {
      propertyId,
      summary: `Proposed ${job.name}; review the existing property project to approve labor and materials.`,
    }
  },
})

interface Quote extends Pick<PropertyRecipe, 'name' | 'laborDays' | 'laborCostCopper' | 'materials'> {
  effect: ShipWork['effect']
}

interface Damage {
  componentId?: string | undefined
  hp?: number | undefined
}

/**
 * Missing hit points count as 0 and are refused. A part at 100 of 200 can be given up to 100 back,
 * but not 101.
 */
function quoteRepair(vessel: Vessel, { repair }: ShipFacility, { componentId, hp = 0 }: Damage): Quote {
  const part = vessel.stats.components.find((component) => component.id === componentId)
  if (!repair || !part || hp === 0 || hp > part.maxHp - part.hp)
    return refuse("Choose damaged HP within this component's repair limit at a repair facility.")
  // The ending is set aside first so that a long part name never cuts off the hit points: ": 45
  // HP" takes 7 of the 160 characters and leaves 153.
  const ending = `: ${hp} HP`
  return {
    name: cutText(`Repair ${part.name}`, 160 - ending.length) + ending,
    laborDays: Math.ceil(hp / vessel.repairHpPerDay),
    laborCostCopper: hp * vessel.repairCopperPerHp,
    materials: vessel.repairMaterials.map(({ materialKey, quantity }) => ({ materialKey, quantity: quantity * hp })),
    effect: { kind: 'repair', componentId: part.id, hp },
  }
}

function quoteUpgrade(
  { table, stored }: ShipCommandWork,
  { propertyId, upgrades, installed }: Vessel,
  facility: ShipFacility,
  upgradeKey: string,
): Quote {
  // Work blocks a second order while it is unapplied and its job is neither cancelled nor denied.
  // A job that can't be found counts as cancelled, so its leftover work record blocks nothing.
  const isPlanned = ({ jobId, applied, effect, propertyId: shipId }: ShipWork) => {
    if (applied || shipId !== propertyId || effect.kind === 'repair' || effect.upgrade.key !== upgradeKey) return false
    const status = findById(stored.jobs, jobId)?.status ?? 'cancelled'
    return status !== 'cancelled' && status !== 'denied'
  }
  const upgrade = upgrades.find(({ key }) => key === upgradeKey)
  if (
    !facility.upgrades ||
    !upgrade ||
    installed.includes(upgradeKey) ||
    readFleet(table.journal.fleet).work.some(isPlanned)
  )
    return refuse('Choose an available upgrade at an upgrade-capable shipyard.')
  // The effect carries the whole upgrade, not just its key, so the work record keeps the terms it
  // was ordered on.
  const { name, laborDays, laborCopper, materials } = upgrade
  return { name, laborDays, laborCostCopper: laborCopper, materials, effect: { kind: 'upgrade', upgrade } }
}
