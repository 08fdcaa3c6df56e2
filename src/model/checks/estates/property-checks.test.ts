import { describe, expect, test } from 'vitest'
import { createDraft, finishDraft } from '../../base/draft.ts'
import { deepFreeze } from '../../base/frozen.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import { emptyPropertyOperations, type PropertyOperationsState } from '../../records/estates/property-operations.ts'
import type { Holding } from '../../records/items/holding.ts'
import { campaign, holding, purse } from '../../testing/campaign.ts'
import { assertCampaign } from '../assert-campaign.ts'
import { mendedTable } from '../mended-table.ts'

const work = { laborDays: 2, laborCostCopper: 0, materials: [{ materialKey: 'wood', quantity: 5 }] }
const recipe = { key: 'roof', name: 'Roof', ...work, resultTemplateKey: 'roofed' }
const template = { name: 'Mill', propertyType: 'workshop', capabilities: ['storage'] } as const

/** Ana's mill: Ben and a hired hand build a roof, wood lies there, and more is on its way. */
const sound = campaign({
  purses: [purse(), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'fund', name: 'Fund', kind: 'party' })],
  holdings: [
    holding({ id: 'mill', name: 'Mill', kind: 'property' }),
    holding({ id: 'beams', materialKey: 'wood', reservedFor: 'roof', custody: { kind: 'property', propertyId: 'mill' } }),
    holding({ id: 'boards', custody: { kind: 'transit', propertyId: 'mill', shipmentId: 'cart' } }),
  ],
  journal: {
    propertyOperations: {
      ...emptyPropertyOperations(),
      templates: [
        { ...template, capabilities: ['storage'], key: 'mill', recipes: [recipe] },
        { ...template, capabilities: [], key: 'roofed' },
      ],
      materials: [{ key: 'wood', name: 'Wood', unit: 'beam' }],
      sites: [
        {
          propertyId: 'mill',
          templateKey: 'mill',
          enabled: true,
          access: 'selected',
          accessPurseIds: ['ben'],
          capacityWeight: null,
          completedTemplates: [],
          notes: '',
        },
      ],
      jobs: [job('roof'), { ...job('floor'), status: 'paused' }],
      staff: [
        {
          id: 'mia',
          propertyId: 'mill',
          name: 'Mia',
          role: 'Miller',
          wageCopper: 5,
          periodDays: 7,
          status: 'active',
          manager: true,
          duties: [],
          budgetCopper: 0,
          budgetPeriodDays: 7,
          budgetStartDay: 0,
          budgetSpentCopper: 0,
          notes: '',
        },
      ],
      shipments: [
        {
          id: 'cart',
          propertyId: 'mill',
          ownerId: 'ana',
          holdingId: 'boards',
          sentDay: 0,
          dueDay: 3,
          status: 'in-transit',
          message: '',
        },
      ],
      withdrawals: [
        {
          id: 'wish',
          propertyId: 'mill',
          holdingId: 'beams',
          purseId: 'ben',
          requestedBy: 'seat',
          quantity: 1,
          itemBefore: '',
          status: 'pending',
          reason: '',
        },
      ],
    },
  },
})

function job(id: string): PropertyOperationsState['jobs'][number] {
  return {
    id,
    propertyId: 'mill',
    purseId: 'ana',
    name: 'Roof',
    recipeKey: 'roof',
    recipe,
    status: 'active',
    stage: 0,
    progress: 200,
    paidProgress: 0,
    paidCopper: 0,
    assignments: [{ purseId: 'ben', share: 60 }],
    paidWorkers: 1,
    approvedChecks: true,
    checkNotes: '',
    message: '',
    requestedBy: 'seat',
    createdDay: 0,
  }
}

type Change = (operations: PropertyOperationsState, draft: TableDraft) => void

function changed(table: CampaignTable, change: Change): CampaignTable {
  const draft = createDraft(table) as TableDraft
  change(draft.journal.propertyOperations ?? emptyPropertyOperations(), draft)
  return finishDraft(draft) as CampaignTable
}

const firstJob = (fields: object): Change => ({ jobs: [roof] }) => void Object.assign(roof ?? {}, fields)
const firstSite = (fields: object): Change => ({ sites: [site] }) => void Object.assign(site ?? {}, fields)
const beams = (fields: Partial<Holding>): Change => (_, { holdings }) => void Object.assign(holdings[1] ?? {}, fields)
const gone = 'An operating agreement refers to a missing property.'

test('what runs as it should passes', () => {
  assertCampaign(sound)
  expect(mendedTable(sound).holdings).toBe(sound.holdings)
})

describe('a fault is refused when it comes up, and mended where it was stored', () => {
  test.each<[string, Change, string, (mended: CampaignTable) => unknown, unknown]>([
    [
      'a building that nobody defined',
      ({ templates }) => void templates.pop(),
      'A recipe refers to a missing result template.',
      ({ journal }) => journal.propertyOperations?.templates.map(({ key }) => key),
      ['mill', 'roofed'],
    ],
  ])('%s', (_, change, sentence, look, kept) => {
    const broken = changed(sound, change)
    expect(() => assertCampaign(broken, { before: sound })).toThrow(sentence)
    const mended = deepFreeze(mendedTable(broken))
    assertCampaign(mended)
    expect(look(mended)).toEqual(kept)
  })
})
