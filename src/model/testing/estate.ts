/*
 * Sets up a party-owned mill with its templates, materials and a building job, and runs commands
 * against it. The estate is laid over the fair, so the port, the docks and the trade economy come
 * from there. The barn job, its recipe and the two templates are tied together by their keys.
 * Commands go through tryAt, which for a player also runs them on the player's own view and
 * compares the outcomes.
 */
import { expect } from 'vitest'
import { deepFreeze } from '../base/frozen.ts'
import { attempt } from '../base/refusal.ts'
import { applyCommand } from '../engine/apply-command.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { PropertyJob } from '../records/estates/property-job.ts'
import { emptyPropertyOperations, type PropertyOperationsState } from '../records/estates/property-operations.ts'
import type { PropertyRecipe } from '../records/estates/property-recipe.ts'
import type { PropertySite } from '../records/estates/property-site.ts'
import type { PropertyTemplate } from '../records/estates/property-template.ts'
import type { Holding } from '../records/items/holding.ts'
import type { Journal } from '../records/journal/journal.ts'
import { newPropertySite } from '../rules/estates/setup-purchased-property.ts'
import { playerView } from '../view/player-view.ts'
import { holding, purse } from './campaign.ts'
import { fair } from './fair.ts'
import { unchecked } from './unchecked.ts'

/**
 * The property id is the id of the mill's holding in estate.
 */
export const inMill = { kind: 'property', propertyId: 'mill' } as const

/** A barn takes ten days and ten timber; then boards are cut for it. */
export const barnRecipe: PropertyRecipe = {
  key: 'barn',
  name: 'Build a barn',
  laborDays: 10,
  laborCostCopper: 100,
  materials: [],
  resultTemplateKey: 'stone-barn',
  resultCondition: 'ready',
  output: { name: 'Board', quantity: 4, unitCopper: 5, weight: 2 },
  stages: [
    {
      name: 'Walls',
      laborDays: 8,
      laborCostCopper: 80,
      materials: [{ materialKey: 'timber', quantity: 10 }],
      requirement: '',
    },
    { name: 'Roof', laborDays: 2, laborCostCopper: 20, materials: [], requirement: '' },
  ],
}

export const millTemplate: PropertyTemplate = {
  key: 'mill',
  name: 'Mill',
  propertyType: 'workshop',
  capabilities: ['storage', 'rental'],
  recipes: [barnRecipe],
}

/**
 * The key has to equal resultTemplateKey of barnRecipe, which names this template as what the
 * building becomes.
 */
export const barnTemplate: PropertyTemplate = {
  key: 'stone-barn',
  name: 'Barn',
  propertyType: 'other',
  capabilities: ['farming'],
}

interface Estate extends Partial<Omit<CampaignTable, 'journal'>> {
  goods?: readonly Holding[]
  site?: Partial<PropertySite>
  operations?: Partial<PropertyOperationsState>
  journal?: Partial<Journal>
  /** Where the party is. */
  at?: string | null
}

/** The party's mill beside the port, open to all of the party: Ana, Ben and their fund. */
export function estate({
  goods = [],
  site = {},
  operations = {},
  at = 'docks',
  journal = {},
  ...stores
}: Estate = {}): CampaignTable {
  // The fair's market is read only to keep its locations while the party is moved. Giving null for
  // at is kept as null, since the default of "docks" stands in for undefined alone.
  const { market } = fair().journal
  const mill = holding({ id: 'mill', purseId: 'fund', kind: 'property' as const, name: 'Old mill', locationId: 'port' })
  // Later spreads win. Goods are added beside the mill, but holdings in stores replace both;
  // likewise, sites in operations replace the one built from site, and propertyOperations in
  // journal replaces everything assembled here.
  return fair({
    purses: [
      purse({ copper: 1000 }),
      purse({ id: 'ben', name: 'Ben' }),
      purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 500 }),
      purse({ id: 'chest', name: 'Corn chest', control: 'npc', nonParty: true }),
    ],
    holdings: [mill, ...goods],
    ...stores,
    journal: {
      ...(market && { market: { ...market, currentLocationId: at } }),
      propertyOperations: {
        ...emptyPropertyOperations(),
        templates: [millTemplate, barnTemplate],
        materials: [{ key: 'timber', name: 'Timber', unit: 'bundle' }],
        sites: [{ ...newPropertySite('mill', millTemplate, []), access: 'party-members', ...site }],
        ...operations,
      },
      ...journal,
    },
  })
}

/** A barn that Ana plans; nothing is done yet. */
export function barnJob(fields: Partial<PropertyJob> = {}): PropertyJob {
  // The job carries the recipe itself besides its key. Its ten days and 100 copper are the sums of
  // the stages: 8 and 2 days, 80 and 20 copper.
  return {
    id: 'barn',
    propertyId: 'mill',
    purseId: 'ana',
    name: 'A barn',
    recipeKey: 'barn',
    recipe: barnRecipe,
    status: 'draft',
    stage: 0,
    progress: 0,
    paidProgress: 0,
    paidCopper: 0,
    assignments: [],
    paidWorkers: 0,
    approvedChecks: false,
    checkNotes: '',
    message: 'Awaiting materials and any required DM checks.',
    requestedBy: 'seat',
    createdDay: 0,
    ...fields,
  }
}

/**
 * The campaign after a command, or the sentence that refuses it. A player's device does it to its own copy first, and
 * has to come to the same.
 */
export function tryAt(table: CampaignTable, actor: Actor, command: object): CampaignTable | string {
  const done = attempt(() => applyCommand(table, actor, unchecked(command)))
  // The dungeon master's commands have no player's copy to compare with.
  if (actor.role === 'dm') return done
  // The view is taken from the table before the command and passed through JSON, so the copy
  // shares no objects with the original and loses whatever JSON can't carry, such as undefined
  // fields.
  const sent = JSON.stringify(playerView(table, actor, { directory: true }))
  const copy = playerView(deepFreeze(JSON.parse(sent) as CampaignTable), actor, { directory: true })
  const shown = attempt(() => applyCommand(copy, actor, unchecked(command), { preview: true }))
  // A refusal is a string. If either side refuses, the other must refuse with the same sentence; a
  // command that passes on one side only fails here.
  if (typeof done === 'string' || typeof shown === 'string') expect(shown).toEqual(done)
  else {
    // The full table knows more than the player's copy, so both results are cut down to the
    // player's view before they are compared.
    const [own, rooms] = [shown, done].map((after) => playerView(after, actor, { directory: true }))
    expect(own?.holdings).toEqual(rooms?.holdings)
    expect(own?.journal.propertyOperations).toEqual(rooms?.journal.propertyOperations)
    expect(own?.journal.fleet).toEqual(rooms?.journal.fleet)
  }
  // The caller gets the result on the full table, not the player's copy.
  return done
}
