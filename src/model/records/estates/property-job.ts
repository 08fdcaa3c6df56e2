import { z } from '../../base/schema.ts'
import { copper, day, id, key, name } from '../fields.ts'
import { laterField } from '../later-field.ts'
import { workDone } from './estate-fields.ts'
import { propertyRecipeSchema } from './property-recipe.ts'

/** Minutes of work that the next day starts with. */
const workRemainder = z.int().min(0).max(1439)

/** A project at a property. Players send theirs back whole, so no field is the DM's alone: it would be lost. */
export const propertyJobSchema = z.strictObject({
  id,
  propertyId: id,
  /** The purse that pays. */
  purseId: id,
  name,
  recipeKey: key,
  /** The recipe as agreed, whatever becomes of the template. */
  recipe: propertyRecipeSchema,
  status: z.enum(['draft', 'active', 'paused', 'blocked', 'completed', 'cancelled', 'denied']),
  stage: z.int().min(0).max(20),
  /** The work done in this stage. */
  progress: workDone,
  characterWorkRemainder: workRemainder.optional(),
  paidWorkRemainder: workRemainder.optional(),
  /** The part of the progress that is paid for. */
  paidProgress: workDone.default(0),
  paidCopper: copper,
  /** Who works on it, with what percentage of their day. */
  assignments: z.array(z.strictObject({ purseId: id, share: z.int().min(1).max(100) })).max(100),
  paidWorkers: z.int().min(0).max(100),
  /** The DM approved the checks that the recipe asks for. */
  approvedChecks: z.boolean(),
  checkNotes: z.string().max(2000),
  message: z.string().max(1000),
  requestedBy: id,
  createdDay: day,
  completedDay: day.optional(),
  /** It paused itself, and the DM hasn't looked at it since. */
  held: laterField(z.literal(true).optional()),
})

export type PropertyJob = z.infer<typeof propertyJobSchema>

/** Its workers have that time for nothing else. What is blocked is tried again every day. */
export function isUnderWork({ status }: Pick<PropertyJob, 'status'>): boolean {
  return status === 'active' || status === 'blocked'
}
