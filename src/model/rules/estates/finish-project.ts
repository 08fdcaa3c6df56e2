import { derivedId } from '../../base/derived-id.ts'
import { refuse } from '../../base/refusal.ts'
import type { PropertyJob } from '../../records/estates/property-job.ts'
import { applyCompletedShipWork } from '../fleet/ship-work.ts'
import type { EstateWork } from './estate-work.ts'
import { assertStorageCapacity } from './property-storage.ts'
import { consumeMaterials } from './stage-materials.ts'

interface Finished {
  /** What the project says from now on. */
  message: string
  /** What is noted on the goods that it produced. */
  notes: string
}

/** Refuses to finish a project whose goods would find no room; what it uses up makes some. */
function assertRoomForOutput({ operations, goods }: EstateWork, { id, propertyId, recipe }: PropertyJob): void {
  if (!recipe.output) return
  const site = operations.sites.find((candidate) => candidate.propertyId === propertyId)
  const others = goods.at(propertyId).filter(({ reservedFor }) => reservedFor !== id)
  assertStorageCapacity(site ?? refuse('Property operations are disabled.'), others, recipe.output)
}

/** A project is done: its materials are gone, and what it was for is there. */
export function finishProject(work: EstateWork, job: PropertyJob, { message, notes }: Finished): void {
  assertRoomForOutput(work, job)
  applyCompletedShipWork(work, job)
  const { goods, draft, day } = work
  const { propertyId, recipe } = job
  consumeMaterials(work, job)
  if (recipe.resultTemplateKey) addTemplate(work, propertyId, recipe.resultTemplateKey)
  const property = goods.find(propertyId)
  if (recipe.resultCondition && property?.property)
    property.property = { ...property.property, condition: recipe.resultCondition }
  if (recipe.output) {
    const { materialKey, ...output } = recipe.output
    const commodity = draft.journal.tradeEconomy?.commodities.find(
      (candidate) => materialKey !== undefined && candidate.materialKey === materialKey,
    )
    goods.add({
      ...output,
      id: derivedId(job.id, '-output'),
      purseId: job.purseId,
      kind: 'item',
      notes,
      ...(materialKey && { materialKey }),
      ...(commodity && { commodityId: commodity.id }),
      custody: { kind: 'property', propertyId },
    })
  }
  Object.assign(job, { status: 'completed', completedDay: day, message })
}

/** What a finished building can do, the property can do. One that limits storage limits a store that had no limit. */
function addTemplate({ operations }: EstateWork, propertyId: string, templateKey: string): void {
  const site = operations.sites.find((candidate) => candidate.propertyId === propertyId)
  const template = operations.templates.find(({ key }) => key === templateKey)
  if (!site || !template || site.completedTemplates.includes(templateKey)) return
  site.completedTemplates = [...site.completedTemplates, templateKey]
  site.capacityWeight ??= template.storage?.capacityWeight ?? null
}
