/*
 * Makes two texts about property imports: a sample document, and a guide with its JSON schema
 * appended. The sample is a typed constant, so the compiler holds it to the document's type, and
 * `staged` works out the totals of its one project in stages while the module loads. The guide's
 * prose is read from disk and the schema derived from the zod schema on each call of
 * `propertyFileTexts`. `propertyFiles` passes that function on rather than its result.
 */
import { readFileSync } from 'node:fs'
import { toJSONSchema } from 'zod'
import {
  type PropertyImportDocument,
  propertyImportDocumentSchema,
} from '#model/records/estates/import/property-import-document.ts'
import type { PropertyRecipe, RecipeStage } from '#model/records/estates/property-recipe.ts'
import { textFiles } from './text-files.ts'

/** A project in stages. Before it begins, players see what all of them take together. */
function staged(recipe: Pick<PropertyRecipe, 'key' | 'name' | 'resultTemplateKey'>, stages: RecipeStage[]) {
  // The totals are derived here so that they can't drift from the stages. The barn's three stages
  // come to 4 + 10 + 6 = 20 days of labor and 120 + 400 + 180 = 700 copper. Without stages, both
  // stay 0.
  const whole = { laborDays: 0, laborCostCopper: 0 }
  // Keyed by material, so that one used in several stages ends up as a single entry with the
  // summed quantity. If the barn's walls took 3 timber on top of the frame's 12, the project would
  // list 15 once.
  const materials = new Map<string, number>()
  for (const stage of stages) {
    whole.laborDays += stage.laborDays
    whole.laborCostCopper += stage.laborCostCopper
    // Stages without materials, such as the footings, add labor but leave the map as it is.
    for (const { materialKey, quantity } of stage.materials)
      materials.set(materialKey, (materials.get(materialKey) ?? 0) + quantity)
  }
  // A map keeps the order in which its keys were first set, so the materials are listed by first
  // use: for the barn 12 timber, 4 slate, 8 planks and 2 nails.
  const needed = Array.from(materials, ([materialKey, quantity]) => ({ materialKey, quantity }))
  // The stages go along unchanged beside their totals. The computed fields come after the recipe's
  // own and would win over any of the same name.
  return { ...recipe, ...whole, materials: needed, stages }
}

/** A sawmill on whose land a barn can be built, and a house to buy. */
const sample: PropertyImportDocument = {
  format: 'coinreckon.property-operations',
  schemaVersion: 1,
  status: 'draft',
  currency: 'copper',
  timeUnit: 'campaign-day',
  locations: [
    { key: 'alder-vale', kind: 'region', name: 'Alder Vale', parentKey: null },
    { key: 'weirbridge', kind: 'town', name: 'Weirbridge', parentKey: 'alder-vale' },
    { key: 'mill-bank', kind: 'area', name: 'Mill Bank', parentKey: 'weirbridge' },
  ],
  ownerBindings: [{ key: 'mill-owner', kind: 'party', label: 'Owner of the sawmill' }],
  materials: [
    { key: 'timber', name: 'Building timber', unit: 'bundle' },
    { key: 'planks', name: 'Sawn planks', unit: 'stack' },
    { key: 'nails', name: 'Iron nails', unit: 'keg' },
    { key: 'slate', name: 'Roof slate', unit: 'crate' },
  ],
  templates: [
    {
      key: 'weir-sawmill',
      name: 'Weir sawmill',
      propertyType: 'workshop',
      capabilities: ['storage', 'extraction', 'crafting', 'construction-site'],
      storage: { defaultAccess: 'party-members', capacityWeight: null },
      staff: [
        { role: 'sawyer', minimum: 1, wageCopper: 20, periodDays: 1, purpose: 'operation' },
        { role: 'manager', minimum: 1, wageCopper: 400, periodDays: 10, purpose: 'automation' },
      ],
      recipes: [
        {
          key: 'fell-alders',
          name: 'Fell and haul alders',
          laborDays: 3,
          laborCostCopper: 60,
          materials: [],
          requirement: 'Two axes, and the reeve’s leave to fell above the weir.',
          output: { name: 'Building timber', quantity: 6, unitCopper: 40, weight: 60, materialKey: 'timber' },
        },
        {
          key: 'saw-planks',
          name: 'Saw planks',
          laborDays: 1,
          laborCostCopper: 20,
          materials: [{ materialKey: 'timber', quantity: 2 }],
          output: { name: 'Sawn planks', quantity: 3, unitCopper: 70, weight: 35, materialKey: 'planks' },
        },
        {
          key: 'mend-wheel',
          name: 'Mend the water wheel',
          laborDays: 4,
          laborCostCopper: 160,
          materials: [
            { materialKey: 'planks', quantity: 1 },
            { materialKey: 'nails', quantity: 1 },
          ],
          resultCondition: 'maintained',
        },
        staged({ key: 'build-barn', name: 'Build a barn', resultTemplateKey: 'mill-barn' }, [
          {
            name: 'Footings',
            laborDays: 4,
            laborCostCopper: 120,
            materials: [],
            requirement: 'Somebody has to say where the ground is dry.',
          },
          {
            name: 'Frame and roof',
            laborDays: 10,
            laborCostCopper: 400,
            materials: [
              { materialKey: 'timber', quantity: 12 },
              { materialKey: 'slate', quantity: 4 },
            ],
            requirement: 'A carpenter leads the work.',
          },
          {
            name: 'Walls and doors',
            laborDays: 6,
            laborCostCopper: 180,
            materials: [
              { materialKey: 'planks', quantity: 8 },
              { materialKey: 'nails', quantity: 2 },
            ],
            requirement: '',
          },
        ]),
      ],
    },
    {
      key: 'mill-barn',
      name: 'Barn',
      propertyType: 'other',
      capabilities: ['storage', 'farming'],
      storage: { defaultAccess: 'owner', capacityWeight: null },
    },
    {
      key: 'sawyers-cottage',
      name: 'Sawyer’s cottage',
      propertyType: 'residence',
      capabilities: ['rental'],
      rental: { incomeCopper: 300, upkeepCopper: 40, periodDays: 30 },
    },
    {
      key: 'bridge-house',
      name: 'House by the bridge',
      propertyType: 'residence',
      capabilities: ['storage', 'rental'],
      storage: { defaultAccess: 'owner', capacityWeight: 1500 },
      rental: { incomeCopper: 900, upkeepCopper: 150, periodDays: 30 },
    },
  ],
  properties: [
    {
      key: 'old-weir-mill',
      name: 'Old Weir Mill',
      recordKind: 'holding',
      templateKey: 'weir-sawmill',
      locationKey: 'mill-bank',
      condition: 'maintained',
      notes: 'One saw, one wheel and a yard that floods in March.',
      ownerKey: 'mill-owner',
      valueCopper: 60_000,
    },
    {
      key: 'old-weir-cottage',
      name: 'Cottage behind the mill',
      recordKind: 'holding',
      templateKey: 'sawyers-cottage',
      locationKey: 'mill-bank',
      condition: 'ready',
      notes: 'Part of the mill’s land.',
      parentPropertyKey: 'old-weir-mill',
      ownerKey: 'mill-owner',
      valueCopper: 0,
    },
    {
      key: 'toll-house',
      name: 'The Old Toll House',
      recordKind: 'listing',
      templateKey: 'bridge-house',
      locationKey: 'weirbridge',
      condition: 'repairs',
      notes: 'Three rooms over the river. The toll gate still falls shut on windy nights.',
      priceCopper: 85_000,
      status: 'available',
    },
  ],
}

/** An example for a DM to edit and import, and what such a file may hold, also for a language model that writes one. */
export function propertyFileTexts(): ReadonlyMap<string, string> {
  // Resolved against this module, so the working directory doesn't matter. A missing guide throws
  // here instead of giving a text without its prose.
  const guide = readFileSync(new URL('property-import-guide.md', import.meta.url), 'utf8')
  // `input` describes the document as somebody writes it, before zod applies defaults or
  // transforms. A field with a default is thus not listed as required, as it would be in the
  // schema of the output.
  const schema = toJSONSchema(propertyImportDocumentSchema, { io: 'input' })
  // The keys are the file names by which the tests look the texts up. The sample is indented for
  // people to edit, while the schema stays on one line. Its fence has to open with `json` and the
  // brace has to follow on the next line: there the test parts the prose from the schema.
  return new Map([
    ['property-operations.sample.json', `${JSON.stringify(sample, undefined, 2)}\n`],
    ['property-operations.md', `${guide}\n\`\`\`json\n${JSON.stringify(schema)}\n\`\`\`\n`],
  ])
}

/**
 * Importing this module doesn't read the guide yet, since `propertyFileTexts` is handed over
 * uncalled.
 */
export const propertyFiles = () => textFiles('download/', propertyFileTexts)
