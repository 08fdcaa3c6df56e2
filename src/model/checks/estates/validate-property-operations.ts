import { findById } from '../../base/index-of-id.ts'
import { listChange } from '../../base/list-change.ts'
import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { jobStages } from '../../rules/estates/job-stages.ts'
import type { CampaignCheck } from '../assert-campaign.ts'
import {
  indexProperties,
  isAwaited,
  isEmployed,
  isForProperties,
  isOpenJob,
  isPlayersCopy,
  isUnderway,
  isUnderWork,
  keepsMaterials,
  type PropertyIndex,
} from './property-index.ts'

/** What goes on at properties has its place, its goods and its people. */
export const validatePropertyOperations: CampaignCheck = (table, { relaxed, before }) => {
  if (!before || concernsProperties(before, table)) assertProperties(table, relaxed)
}

/** Whether a change touched anything that these rules read. Most only move coins and ordinary goods. */
function concernsProperties(before: CampaignTable, { holdings, purses, journal }: CampaignTable): boolean {
  if (journal.propertyOperations !== before.journal.propertyOperations) return true
  const goods = listChange(before.holdings, holdings)
  if ([...goods.added, ...goods.removed].some((holding) => holding.kind === 'property' || isForProperties(holding)))
    return true
  const people = listChange(before.purses, purses)
  return (
    journal.world?.npcs !== before.journal.world?.npcs ||
    people.removed.some(({ id, kind, nonParty }) => {
      const purse = findById(people.added, id)
      return purse?.kind !== kind || purse.nonParty !== nonParty
    })
  )
}

interface Campaign extends PropertyIndex {
  /** The table lacks records: what is missing may well exist. */
  isPartial: boolean
  has: (known: Pick<ReadonlySet<string>, 'has'>, key: string | undefined) => boolean
}

/** In a fixed order: of several rules that are broken, the first one's sentence reaches the user. */
const rules: readonly ((campaign: Campaign) => void)[] = [
  assertRecipes,
  assertSites,
  assertGoods,
  assertProjects,
  assertAgreements,
  assertDays,
]

export function assertProperties(table: CampaignTable, relaxed = false): void {
  const index = indexProperties(table)
  const isPartial = relaxed || isPlayersCopy(table)
  const campaign: Campaign = {
    ...index,
    isPartial,
    has: (known, key) => isPartial || key === undefined || known.has(key),
    isCharacter: (purseId) => isPartial || index.isCharacter(purseId),
  }
  for (const assertRule of rules) assertRule(campaign)
}

function assertRecipes({ operations, templates, materials, has }: Campaign): void {
  for (const { resultTemplateKey, materials: needed, stages = [], output } of operations.templates.flatMap(
    (template) => template.recipes ?? [],
  )) {
    must(has(templates, resultTemplateKey), 'A recipe refers to a missing result template.')
    must(
      [...needed, ...stages.flatMap((stage) => stage.materials)].every((use) => has(materials, use.materialKey)),
      'A recipe refers to an unknown material.',
    )
    must(has(materials, output?.materialKey), 'A produced item refers to an unknown material.')
  }
}

const propertyGone = 'This property no longer exists.'

function assertSites({ operations, properties, templates, has, isCharacter }: Campaign): void {
  for (const { propertyId, templateKey, completedTemplates, accessPurseIds } of operations.sites) {
    must(has(properties, propertyId), propertyGone)
    const { quantity = 1 } = properties.get(propertyId) ?? {}
    must(quantity === 1, 'An operating property must identify one legal parcel.')
    must(
      [templateKey, ...completedTemplates].every((key) => has(templates, key)),
      'A property template is missing.',
    )
    must(accessPurseIds.every(isCharacter), 'A property permission refers to a missing character.')
  }
}

function assertGoods({ goods, isPartial, sites, materials, jobs, shipments, has }: Campaign): void {
  for (const { id, kind, equipped, custody, reservedFor, materialKey } of goods) {
    must(kind === 'item', 'Only ordinary items can be stored, reserved or marked as materials.')
    must(
      !custody || (!equipped && has(sites, custody.propertyId)),
      'Stored goods need an existing property and cannot be equipped.',
    )
    must(has(materials, materialKey), 'An item refers to an unknown material definition.')
    if (isPartial) continue
    const job = jobs.get(reservedFor ?? '')
    must(
      reservedFor === undefined || (job && keepsMaterials(job) && job.propertyId === custody?.propertyId),
      'Reserved materials need an active property project.',
    )
    const shipment = shipments.get(custody?.shipmentId ?? '')
    must(
      custody?.kind !== 'transit' || (shipment?.holdingId === id && isUnderway(shipment)),
      'Goods in transit need their delivery receipt.',
    )
  }
}

function assertProjects(campaign: Campaign): void {
  const { operations, properties, sites, purses, templates, has, isCharacter } = campaign
  for (const job of operations.jobs.filter(isOpenJob)) {
    const { propertyId, purseId, assignments, stage, progress, recipe } = job
    must(has(properties, propertyId), propertyGone)
    must(
      has(sites, propertyId) && has(purses, purseId) && assignments.every((worker) => isCharacter(worker.purseId)),
      'A project has missing property, payer or worker records.',
    )
    const current = jobStages(job)[stage]
    must(current && progress <= current.laborDays * 100, 'Invalid project stage progress.')
    must(has(templates, recipe.resultTemplateKey), 'Missing building result template.')
  }
}

function assertAgreements({ operations, sites, purses, has }: Campaign): void {
  const withdrawals = operations.withdrawals.filter(isAwaited)
  const agreements = [
    ...withdrawals,
    ...operations.staff.filter(isEmployed),
    ...operations.rentals,
    ...operations.letters.filter(({ status }) => status === 'in-transit'),
    ...operations.standingOrders.filter(({ active }) => active),
  ]
  must(
    agreements.every(({ propertyId }) => has(sites, propertyId)),
    'An operating agreement refers to a missing property.',
  )
  must(
    withdrawals.every(({ purseId }) => has(purses, purseId)),
    'Cancel pending storage withdrawals before removing their receiving character.',
  )
}

/** Nobody gives more of a day than there is. */
function assertDays({ operations }: Campaign): void {
  const booked = new Map<string, number>()
  for (const { purseId, share } of operations.jobs.filter(isUnderWork).flatMap((job) => job.assignments))
    booked.set(purseId, (booked.get(purseId) ?? 0) + share)
  must(
    [...booked.values()].every((share) => share <= 100),
    'A character cannot be booked for more than one full downtime day across active projects.',
  )
}
