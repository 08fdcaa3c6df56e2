import { z } from '../../base/schema.ts'
import { copper, key, name, weight } from '../fields.ts'
import { propertyConditions } from '../property/property-particulars.ts'
import { amount } from './estate-fields.ts'

/** What recipes use up, and what goods can count as. */
export const propertyMaterialSchema = z.strictObject({ key, name, unit: name })

export type PropertyMaterial = z.infer<typeof propertyMaterialSchema>

const requirement = z.string().max(1000)

const labour = {
  laborDays: amount,
  laborCostCopper: copper,
  materials: z.array(z.strictObject({ materialKey: key, quantity: amount })).max(100),
}

const recipeStageSchema = z.strictObject({ name, ...labour, requirement: requirement.default('') })

export type RecipeStage = z.infer<typeof recipeStageSchema>

/** A kind of project: what it takes, and what comes of it. */
export const propertyRecipeSchema = z.strictObject({
  key,
  name,
  /** The template that the property has completed once the project ends. */
  resultTemplateKey: key.optional(),
  resultCondition: z.enum(propertyConditions).optional(),
  ...labour,
  /** Without stages, the project is a single one of the work above. */
  stages: z.array(recipeStageSchema).min(1).max(20).optional(),
  requirement: requirement.optional(),
  output: z
    .strictObject({ name, quantity: amount, unitCopper: copper, weight, materialKey: key.optional() })
    .optional(),
})

export type PropertyRecipe = z.infer<typeof propertyRecipeSchema>
