/*
 * Checks that `readPropertyOperations` fills in what is missing, hands sound data back untouched
 * and throws on data that breaks a rule. The fixtures build on one another: `work` goes into the
 * stage and the recipe, and the recipe into both the template and the job. The refusals vary these
 * same fixtures, so a fixture that stops being valid shows up in the test that reads them whole.
 */
import { expect, test } from 'vitest'
import { readPropertyOperations } from './property-operations.ts'

const site = {
  propertyId: 'mill',
  templateKey: 'mill',
  enabled: true,
  access: 'owner',
  accessPurseIds: [],
  capacityWeight: null,
  completedTemplates: [],
  notes: '',
}
const work = { laborDays: 2, laborCostCopper: 100, materials: [{ materialKey: 'wood', quantity: 5 }] }
const stage = { name: 'Beams', ...work, requirement: '' }
/**
 * Twenty stages are still accepted; the refusal further down passes 21.
 */
const recipe = { key: 'roof', name: 'A new roof', ...work, stages: Array(20).fill(stage) }
const template = { key: 'mill', name: 'Mill', propertyType: 'workshop', capabilities: ['crafting'], recipes: [recipe] }
/**
 * Stage 20 is the highest that a job may have, and 21 is refused below.
 */
const job = {
  id: 'j1',
  propertyId: 'mill',
  purseId: 'ana',
  name: 'Roof',
  recipeKey: 'roof',
  recipe,
  status: 'active',
  stage: 20,
  progress: 0,
  paidProgress: 0,
  paidCopper: 0,
  assignments: [],
  paidWorkers: 0,
  approvedChecks: false,
  checkNotes: '',
  message: '',
  requestedBy: 'ana',
  createdDay: 0,
}

test('without properties that run, letters are free and take two days', () => {
  const none = readPropertyOperations(undefined)
  expect(none).toMatchObject({ sites: [], postal: { feeCopper: 0, deliveryDays: 2, offices: [] } })
  expect(Object.keys(none)).toHaveLength(12)
})

test('a property with its template and project reads as it is', () => {
  const operations = { ...readPropertyOperations(undefined), templates: [template], sites: [site], jobs: [job] }
  // `toBe` compares identity: a copy with equal content would fail here.
  expect(readPropertyOperations(operations)).toBe(operations)
})

test.each([
  ['a property run twice', { sites: [site, site] }, 'Duplicate property operation identities in sites.'],
  [
    'two templates of one key',
    { templates: [template, template] },
    'Duplicate property operation identities in templates.',
  ],
  [
    'a recipe of too many stages',
    { templates: [{ ...template, recipes: [{ ...recipe, stages: Array(21).fill(stage) }] }] },
    'at most 20 entries',
  ],
  ['a project beyond its last stage', { jobs: [{ ...job, stage: 21 }] }, '"jobs.stage" must be at most 20.'],
  ['an ability that no place has', { templates: [{ ...template, capabilities: ['flying'] }] }, 'must be one of'],
])('%s is refused', (_, operations, sentence) => {
  // A string given to `toThrow` only has to occur somewhere in the message, so fragments are
  // enough.
  expect(() => readPropertyOperations(operations)).toThrow(sentence)
})
