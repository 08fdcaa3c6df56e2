import type { PropertyRecipe } from '../../records/estates/property-recipe.ts'

/** The keys of all that a recipe uses up, and of what it makes. */
export function recipeMaterials({ materials, stages = [], output }: PropertyRecipe): (string | undefined)[] {
  const needed = [...materials, ...stages.flatMap((stage) => stage.materials)]
  return [...needed.map(({ materialKey }) => materialKey), output?.materialKey]
}
