/*
 * Mends a stored campaign whose property records contradict one another, and gives the same table
 * back when it is a player's copy or propertyFaults finds nothing. The steps build on each other:
 * parcels are split and missing definitions added first, then sites, jobs and agreements are
 * mended, and only then are goods and money schedules judged against a fresh index of the result.
 * That order lets one loss carry through: a site that goes ends its jobs, and an ended job frees
 * what was reserved for it. Records are replaced by copies, not written to.
 */
import { derivedId } from '../../base/derived-id.ts'
import { groupBy } from '../../base/group-by.ts'
import { sameParts } from '../../base/same-parts.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { isUnderWork, type PropertyJob } from '../../records/estates/property-job.ts'
import type { PropertyOperationsState } from '../../records/estates/property-operations.ts'
import type { Custody, Holding } from '../../records/items/holding.ts'
import { jobStages } from '../../rules/estates/job-stages.ts'
import { isOpenRecord } from '../../rules/estates/list-room.ts'
import { recipeMaterials } from '../../rules/estates/recipe-materials.ts'
import {
  indexProperties,
  isForProperties,
  isPlayersCopy,
  keepsMaterials,
  type PropertyIndex,
} from './property-index.ts'
import { propertyFaults } from './validate-property-operations.ts'

/**
 * The campaign without what was left behind at properties before anything looked after it: goods in a store that is gone
 * are their owner's again, work that nobody pays for has ended, and what something is made of has at least a name.
 */
export function withSoundProperties(table: CampaignTable): CampaignTable {
  if (isPlayersCopy(table) || propertyFaults(table).length === 0) return table
  // Parcels are split before definitions are added, so both of these steps are done when
  // soundOperations makes its own index of the table.
  const defined = withDefinitions(withSingleParcels(table))
  const journal = { ...defined.journal, propertyOperations: soundOperations(defined) }
  // Indexed again because goods must be held against the mended sites and jobs. With the earlier
  // index, beams reserved for a job that was just cancelled would stay reserved.
  const index = indexProperties({ ...defined, journal })
  return {
    ...defined,
    holdings: defined.holdings.map((holding) => (isForProperties(holding) ? soundGoods(holding, index) : holding)),
    journal: { ...journal, ...withoutLostSchedules(journal, index) },
  }
}

/** The record with these fields: the very same one if it has them. */
function having<T extends object>(record: T, fields: Partial<T>): T {
  // Spreading makes a new object each time, so the old record is returned when nothing differs.
  // Whoever compares by identity then sees no change.
  const next = { ...record, ...fields }
  return sameParts(next, record) ? record : next
}

/** A property runs as one parcel; the others are theirs who own them. */
function withSingleParcels(table: CampaignTable): CampaignTable {
  const { sites } = indexProperties(table)
  const holdings = table.holdings.flatMap((holding) => {
    // Only a property with a site is split; a stack that nothing runs on stays whole. A mill of
    // quantity 3 becomes the mill with 1, which keeps its id and so its site, and mill-others with
    // 2.
    const { id, kind, quantity } = holding
    if (kind !== 'property' || quantity < 2 || !sites.has(id)) return holding
    return [
      { ...holding, quantity: 1 },
      { ...holding, id: derivedId(id, '-others'), quantity: quantity - 1 },
    ]
  })
  return { ...table, holdings }
}

/** What is named without being defined gets a definition that the DM can complete. */
function withDefinitions(table: CampaignTable): CampaignTable {
  const { operations, templates, materials } = indexProperties(table)
  // Recipes of templates are searched for buildings and materials, those carried by open jobs only
  // for the building they end in. These are the same places in which recipeFaults and
  // projectFaults look.
  const recipes = operations.templates.flatMap((template) => template.recipes ?? [])
  const jobs = operations.jobs.filter((record) => isOpenRecord('jobs', record)).map(({ recipe }) => recipe)
  // Each unknown key comes back once, however often it is named, so that no definition is added
  // twice. A key left undefined names nothing and is passed over.
  const missing = (known: ReadonlySet<string>, named: readonly (string | undefined)[]) =>
    [...new Set(named)].filter((key) => key !== undefined && !known.has(key)) as string[]
  const lostTemplates = missing(templates, [
    ...[...recipes, ...jobs].map(({ resultTemplateKey }) => resultTemplateKey),
    ...operations.sites.flatMap(({ templateKey, completedTemplates }) => [templateKey, ...completedTemplates]),
  ])
  const lostMaterials = missing(materials, [
    ...recipes.flatMap(recipeMaterials),
    ...table.holdings.map(({ materialKey }) => materialKey),
  ])
  // The key doubles as the name. An added template brings no recipes, so it cannot name anything
  // that is missing in turn, and one pass is enough.
  const propertyOperations = having(operations, {
    templates: [
      ...operations.templates,
      ...lostTemplates.map((key) => ({ key, name: key, propertyType: 'other' as const, capabilities: [] })),
    ],
    materials: [...operations.materials, ...lostMaterials.map((key) => ({ key, name: key, unit: 'piece' }))],
  })
  return { ...table, journal: { ...table.journal, propertyOperations } }
}

const gone = 'Its property or its character is gone.'

function soundOperations(table: CampaignTable): PropertyOperationsState {
  const index = indexProperties(table)
  const { operations, properties, purses, isCharacter } = index
  const sites = operations.sites
    .filter(({ propertyId }) => properties.has(propertyId))
    .map((site) => having(site, { accessPurseIds: site.accessPurseIds.filter(isCharacter) }))
  // Taken from the sites that were kept. The index still lists those whose property is gone, so
  // its own set would let their jobs and staff pass.
  const run = new Set(sites.map(({ propertyId }) => propertyId))
  const isLost = ({ propertyId }: { propertyId: string }) => !run.has(propertyId)
  // Any purse may pay, a shared fund too, while working or being let in takes a character.
  const isUnpaid = ({ purseId }: { purseId: string }) => !purses.has(purseId)
  return {
    ...operations,
    sites,
    withdrawals: operations.withdrawals.map((request) =>
      isOpenRecord('withdrawals', request) && (isLost(request) || isUnpaid(request))
        ? { ...request, status: 'cancelled', reason: gone }
        : request,
    ),
    jobs: withoutOverwork(
      operations.jobs.map((job) => {
        // Work that has ended keeps its record as it was, even if its property or payer is gone.
        // The rest is mended before withoutOverwork adds up shares, so workers dropped by soundJob
        // book no time.
        if (!isOpenRecord('jobs', job)) return job
        return isLost(job) || isUnpaid(job) ? { ...job, status: 'cancelled', message: gone } : soundJob(job, index)
      }),
    ),
    staff: operations.staff.map((member) =>
      isOpenRecord('staff', member) && isLost(member) ? { ...member, status: 'dismissed' } : member,
    ),
    rentals: operations.rentals.filter((rental) => !isLost(rental)),
    letters: operations.letters.map((letter) =>
      letter.status === 'in-transit' && isLost(letter) ? { ...letter, status: 'cancelled', receipt: gone } : letter,
    ),
    standingOrders: operations.standingOrders.map((order) =>
      order.active && isLost(order) ? { ...order, active: false, receipt: gone } : order,
    ),
  }
}

/**
 * Brings stage and progress within what the recipe's stages allow, and drops workers who are no
 * characters. A labour day counts as 100 points of progress: in a stage of 8 days, 801 becomes
 * 800. A job at stage 2 of a recipe with two stages goes back to stage 1 with that stage's
 * progress full, 200 for 2 days, because it had already passed it.
 */
function soundJob(job: PropertyJob, { isCharacter }: PropertyIndex): PropertyJob {
  const stages = jobStages(job)
  const stage = Math.min(job.stage, stages.length - 1)
  const most = (stages[stage]?.laborDays ?? 0) * 100
  return having(job, {
    stage,
    progress: stage < job.stage ? most : Math.min(job.progress, most),
    assignments: job.assignments.filter(({ purseId }) => isCharacter(purseId)),
  })
}

/** Nobody works more than a whole day: what was agreed on later waits. */
function withoutOverwork(jobs: readonly PropertyJob[]): PropertyJob[] {
  // Time is given out in the order of the list, so an earlier job keeps its workers and a later
  // one gives way.
  const booked = new Map<string, number>()
  return jobs.map((job) => {
    if (!isUnderWork(job)) return job
    // One worker can have several parts in the same job. They are added up before they are held
    // against the limit.
    const shares = groupBy(job.assignments, ({ purseId }) => purseId)
    const after = Array.from(shares, ([purseId, parts]) => {
      return [purseId, parts.reduce((sum, { share }) => sum + share, booked.get(purseId) ?? 0)] as const
    })
    // Exactly 100 still fits: 60 and 40 pass, 60 and 50 do not. One overbooked worker pauses the
    // whole job.
    if (after.some(([, share]) => share > 100))
      return { ...job, status: 'paused', message: 'Its workers have no time left for it.' }
    // Booked only once the whole job fits, so a paused job takes no time from those after it.
    for (const [purseId, share] of after) booked.set(purseId, share)
    return job
  })
}

/** What was set aside for nothing can be used again, and what lies nowhere is back with its owner. */
function soundGoods(stored: Holding, index: PropertyIndex): Holding {
  // The three property fields are taken off first and put back only where they still hold.
  // Anything but an ordinary item, such as a house marked as timber, goes without all three.
  const { custody: _c, reservedFor, materialKey, ...holding } = stored
  if (holding.kind !== 'item') return holding
  const custody = soundCustody(stored, index)
  const job = index.jobs.get(reservedFor ?? '')
  // Goods stay reserved only while the job keeps its materials and their mended custody names the
  // job's own property.
  const isReserved = job && keepsMaterials(job) && job.propertyId === custody?.propertyId
  // The rest pattern above made a new object, so this leaves the stored record as it was.
  if (custody) delete holding.equipped
  return {
    ...holding,
    ...(materialKey !== undefined && { materialKey }),
    ...(custody && { custody }),
    ...(isReserved && { reservedFor }),
  }
}

/**
 * Decides where goods lie. Without a running site they lie nowhere. Goods stored there stay, and
 * so do goods in transit while an open shipment names them. If their shipment has been delivered,
 * they become stored at the property they were bound for; otherwise custody ends.
 */
function soundCustody({ id, custody }: Holding, { sites, shipments }: PropertyIndex): Custody | undefined {
  if (!custody || !sites.has(custody.propertyId)) return undefined
  const shipment = shipments.get(custody.shipmentId ?? '')
  if (custody.kind === 'property' || (shipment?.holdingId === id && isOpenRecord('shipments', shipment))) return custody
  const { propertyId } = custody
  return shipment?.status === 'delivered' ? { kind: 'property', propertyId } : undefined
}

/** Nobody pays or earns for a property that is gone, and no day could pass before such a schedule ends. */
function withoutLostSchedules(
  { finance }: CampaignTable['journal'],
  { sites }: PropertyIndex,
): Pick<CampaignTable['journal'], 'finance'> {
  if (!finance) return {}
  // The rule is switched off but kept, and only if it belongs to an estate's operation; other
  // rules pass unchanged.
  const rules = finance.rules.map((rule) =>
    rule.estateOperation && rule.active && !sites.has(rule.holdingId) ? { ...rule, active: false } : rule,
  )
  return { finance: { ...finance, rules } }
}
