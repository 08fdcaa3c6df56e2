/*
 * Finds what is wrong with property records and refuses a change that brings in something new of
 * that kind. A change is first tested for whether it touches anything these rules read; if so, one
 * index of the table is built and handed to each rule in turn. The rules yield pairs of a record's
 * name and a sentence, and the name ties a fault to its record. For a player's copy the rules are
 * relaxed, so a missing record is no fault. The mending code uses propertyFaults as well, to see
 * whether there is anything to do.
 */
import { findById } from '../../base/index-of-id.ts'
import { listChange } from '../../base/list-change.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { isUnderWork } from '../../records/estates/property-job.ts'
import { jobStages } from '../../rules/estates/job-stages.ts'
import { isOpenRecord } from '../../rules/estates/list-room.ts'
import type { CampaignCheck } from '../assert-campaign.ts'
import { type Fault, refuseNewFaults } from '../new-faults.ts'
import {
  indexProperties,
  isForProperties,
  isPlayersCopy,
  keepsMaterials,
  type PropertyIndex,
} from './property-index.ts'

/**
 * What goes on at properties has its place, its goods and its people. What was wrong or missing already is no reason to
 * refuse what has nothing to do with it.
 */
export const validatePropertyOperations: CampaignCheck = (table, { relaxed, before }) => {
  if (before && !concernsProperties(before, table)) return
  // What the caller says comes first, even a plain false. Otherwise only a table without an
  // earlier state can count as a copy.
  const isPartial = relaxed ?? (!before && isPlayersCopy(table))
  refuseNewFaults((campaign) => propertyFaults(campaign, isPartial), table, before)
}

/** Whether a change touched anything that these rules read. Most only move coins and ordinary goods. */
function concernsProperties(before: CampaignTable, { holdings, purses, journal }: CampaignTable): boolean {
  // Compared by identity: operations changed in place would go unnoticed here.
  if (journal.propertyOperations !== before.journal.propertyOperations) return true
  // Both sides count. Goods taken out of a store carry custody only in their old form, goods put
  // in only in their new one.
  const goods = listChange(before.holdings, holdings)
  if ([...goods.added, ...goods.removed].some((holding) => holding.kind === 'property' || isForProperties(holding)))
    return true
  // Purses that are merely new are not looked at, since one more purse can't leave a reference
  // without its record.
  const people = listChange(before.purses, purses)
  return (
    journal.world?.npcs !== before.journal.world?.npcs ||
    people.removed.some(({ id, kind, nonParty }) => {
      // A changed purse is looked up again in its new form. If only its coins differ, kind and
      // nonParty agree and it doesn't count; if it is gone, the kind is undefined and it does.
      const purse = findById(people.added, id)
      return purse?.kind !== kind || purse.nonParty !== nonParty
    })
  )
}

/** In the order in which they are told. */
export function propertyFaults(table: CampaignTable, relaxed = false): Fault[] {
  const index = indexProperties(table)
  // Goods are still checked without any operations, since they may name a site or a job.
  if (!table.journal.propertyOperations && index.goods.length === 0) return []
  // A copy for players lacks records: what is missing there may well exist.
  const has: Has = (known, key) => relaxed || key === undefined || known.has(key)
  const isCharacter = (purseId: string) => relaxed || index.isCharacter(purseId)
  // The index is spread first, so that the relaxed isCharacter replaces its strict one.
  const campaign = { ...index, relaxed, has, isCharacter }
  return rules.flatMap((rule) => [...rule(campaign)])
}

/**
 * Asks only for a has method, so sets and maps both serve. An undefined key passes, which lets
 * rules hand over optional references as they are.
 */
type Has = (known: Pick<ReadonlySet<string>, 'has'>, key: string | undefined) => boolean

interface Campaign extends PropertyIndex {
  relaxed: boolean
  has: Has
}

/**
 * Their order is the order of the faults. The functions stand further down, which works because
 * function declarations are hoisted.
 */
const rules: readonly ((campaign: Campaign) => Iterable<Fault>)[] = [
  recipeFaults,
  siteFaults,
  goodsFaults,
  projectFaults,
  agreementFaults,
  bookingFaults,
]

const propertyGone = 'This property no longer exists.'

function* recipeFaults({ operations, templates, materials, has }: Campaign): Generator<Fault> {
  for (const template of operations.templates)
    for (const { key, resultTemplateKey, materials: needed, stages = [], output } of template.recipes ?? []) {
      // Named with its template, so that recipes with the same key in two templates stay apart.
      const record = `recipe ${template.key}/${key}`
      if (!has(templates, resultTemplateKey)) yield [record, 'A recipe refers to a missing result template.']
      // Materials of the recipe and of its stages are judged together: several unknown ones make
      // one fault.
      if (![...needed, ...stages.flatMap((stage) => stage.materials)].every((use) => has(materials, use.materialKey)))
        yield [record, 'A recipe refers to an unknown material.']
      if (!has(materials, output?.materialKey)) yield [record, 'A produced item refers to an unknown material.']
    }
}

function* siteFaults({ operations, properties, templates, has, isCharacter }: Campaign): Generator<Fault> {
  for (const { propertyId, templateKey, completedTemplates, accessPurseIds } of operations.sites) {
    const record = `site ${propertyId}`
    // The index leaves out properties of quantity 0, so these count as gone. In a copy the
    // property may be absent and still get past this test; its unknown quantity is then taken as
    // 1.
    if (!has(properties, propertyId)) yield [record, propertyGone]
    else if ((properties.get(propertyId)?.quantity ?? 1) !== 1)
      yield [record, 'An operating property must identify one legal parcel.']
    if (![templateKey, ...completedTemplates].every((key) => has(templates, key)))
      yield [record, 'A property template is missing.']
    if (!accessPurseIds.every(isCharacter)) yield [record, 'A property permission refers to a missing character.']
  }
}

function* goodsFaults({ goods, relaxed, sites, materials, jobs, shipments, has }: Campaign): Generator<Fault> {
  for (const { id, kind, equipped, custody, reservedFor, materialKey } of goods) {
    const record = `holding ${id}`
    if (kind !== 'item') yield [record, 'Only ordinary items can be stored, reserved or marked as materials.']
    if (custody && (equipped || !has(sites, custody.propertyId)))
      yield [record, 'Stored goods need an existing property and cannot be equipped.']
    if (!has(materials, materialKey)) yield [record, 'An item refers to an unknown material definition.']
    // What follows looks up jobs and shipments directly and not through has, so in a copy it would
    // take each one that is absent for a fault.
    if (relaxed) continue
    const job = jobs.get(reservedFor ?? '')
    // The job must still keep its materials and be at the property that custody names. Reserved
    // goods without custody fail as well.
    if (reservedFor && !(job && keepsMaterials(job) && job.propertyId === custody?.propertyId))
      yield [record, 'Reserved materials need an active property project.']
    const shipment = shipments.get(custody?.shipmentId ?? '')
    // The shipment must name this very holding: another one's open delivery is no receipt for it.
    if (custody?.kind === 'transit' && !(shipment?.holdingId === id && isOpenRecord('shipments', shipment)))
      yield [record, 'Goods in transit need their delivery receipt.']
  }
}

function* projectFaults(campaign: Campaign): Generator<Fault> {
  const { operations, properties, sites, purses, templates, has, isCharacter } = campaign
  for (const job of operations.jobs.filter((record) => isOpenRecord('jobs', record))) {
    const record = `project ${job.id}`
    const { propertyId, purseId, assignments, stage, progress, recipe } = job
    if (!has(properties, propertyId)) yield [record, propertyGone]
    if (!has(sites, propertyId) || !has(purses, purseId) || !assignments.every((worker) => isCharacter(worker.purseId)))
      yield [record, 'A project has missing property, payer or worker records.']
    // A labour day is 100 points, so 801 is too much for 8 days. A stage that doesn't exist gives
    // a limit of -100, which even a progress of 0 exceeds.
    if (progress > (jobStages(job)[stage]?.laborDays ?? -1) * 100) yield [record, 'Invalid project stage progress.']
    if (!has(templates, recipe.resultTemplateKey)) yield [record, 'Missing building result template.']
  }
}

function* agreementFaults({ operations, sites, purses, has }: Campaign): Generator<Fault> {
  const { standingOrders, rentals } = operations
  const withdrawals = operations.withdrawals.filter((request) => isOpenRecord('withdrawals', request))
  // Only what still binds is gathered, while rentals count without a filter. The keys become the
  // first word of the record's name in a fault.
  const bound = {
    withdrawal: withdrawals,
    contract: operations.staff.filter((member) => isOpenRecord('staff', member)),
    tenancy: rentals,
    letter: operations.letters.filter(({ status }) => status === 'in-transit'),
    order: standingOrders.filter(({ active }) => active),
  }
  // A record without an id of its own is named by its property.
  for (const [kind, records] of Object.entries(bound))
    for (const { propertyId, ...record } of records)
      if (!has(sites, propertyId))
        yield [
          `${kind} ${'id' in record ? record.id : propertyId}`,
          'An operating agreement refers to a missing property.',
        ]
  for (const { id, purseId } of withdrawals)
    if (!has(purses, purseId))
      yield [`withdrawal ${id}`, 'Cancel pending storage withdrawals before removing their receiving character.']
}

/**
 * Adds up each worker's shares over all jobs under work and then looks at the sums, since one job
 * alone may be within the limit. The fault names the character, not a job. Exactly 100 passes, the
 * same limit at which withoutOverwork starts pausing jobs.
 */
function* bookingFaults({ operations }: Campaign): Generator<Fault> {
  const booked = new Map<string, number>()
  for (const { purseId, share } of operations.jobs.filter(isUnderWork).flatMap((job) => job.assignments))
    booked.set(purseId, (booked.get(purseId) ?? 0) + share)
  for (const [purseId, share] of booked)
    if (share > 100)
      yield [
        `character ${purseId}`,
        'A character cannot be booked for more than one full downtime day across active projects.',
      ]
}
