import type { PropertyJob } from '../../records/estates/property-job.ts'
import type { RecipeStage } from '../../records/estates/property-recipe.ts'

/** What a project goes through, by the recipe that was agreed on. One without stages is a single stage. */
export function jobStages({ recipe }: Pick<PropertyJob, 'recipe'>): readonly RecipeStage[] {
  const { name, laborDays, laborCostCopper, materials, requirement = '' } = recipe
  return recipe.stages ?? [{ name, laborDays, laborCostCopper, materials, requirement }]
}
