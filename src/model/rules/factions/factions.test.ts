/*
 * Checks how the renown of single characters becomes the party's tier with a faction, and how that
 * tier moves a shop's prices. The cases go from the bare median over who counts at all to the
 * finished multiplier.
 */
import { expect, test } from 'vitest'
import type { Faction } from '../../records/factions/faction.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { campaign, faction, position, purse, shop } from '../../testing/campaign.ts'
import { factionMultiplier } from '../prices/price-rates.ts'
import { shopRules } from '../prices/shop-rules.ts'
import { medianRenown, partyFactionTier } from './party-standing.ts'

test.each([
  [[700, -200, 150, 0], 75],
  [[-300, -301], -300],
  [[5], 5],
  [[], 0],
])('between %j the party is known for %i', (renowns, median) => expect(medianRenown(renowns)).toBe(median))

/**
 * Only ana should count: ben and away are outside the party, shade is unseen and mira is an NPC.
 * One of them let in would pull the median from 700 down to -100.
 */
const standing = { ana: [700, 0], ben: [-900, 0], away: [-900, 0], shade: [-900, 0], mira: [-900, 0] } as const
const purses = Object.keys(standing).map((id) => purse({ id, ...(id === 'mira' && { control: 'npc' }) }))
const characterPositions = [
  position({ purseId: 'ben', inParty: false }),
  position({ purseId: 'away', inParty: false }),
  position({ purseId: 'shade', visible: false }),
]
const guild = faction({
  standing: Object.fromEntries(Object.entries(standing).map(([id, [renown]]) => [id, [renown, 0]])),
})

test('a faction judges the party by the players’ characters who travel with it', () => {
  const table = campaign({ purses, journal: { world: { ...emptyWorld(), characterPositions } } })
  expect(partyFactionTier(table, guild).tier.name).toBe('Idolized')
})

const region = { id: 'coast', kind: 'region', parentId: null, name: 'Coast', description: '' } as const
const port = { ...region, id: 'port', kind: 'city', parentId: 'coast', name: 'Port' } as const

// The port lies in the coast region, so control of the coast reaches the shop. 50 percent more
// makes 1.5, and the shop's own 20 goes before it.
test.each<[string, Partial<Faction>, number]>([
  ['of its region', { controls: { locationIds: ['coast'], shopIds: [] } }, 1.5],
  [
    'with prices of its own',
    { controls: { locationIds: ['coast'], shopIds: [] }, shopPriceByTier: { shop: { vilified: 20 } } },
    1.2,
  ],
  ['elsewhere', { controls: { locationIds: ['isle'], shopIds: ['other'] } }, 1],
  ['whose faction is gone', { deleted: true }, 1],
])('a shop %s charges the party by its standing', (_, fields, rate) => {
  const vilified = faction({ standing: { ana: [-1000, 0] }, ...fields })
  const market = { locations: [region, port], currentLocationId: null }
  const table = campaign({ journal: { market, factions: [vilified] } })
  expect(factionMultiplier(shopRules(table, shop({ locationId: 'port' })).factions)).toBe(rate)
})

// Either of the first two alone makes about six times the price; only together do they pass ten.
test('neither hatred nor love moves a price by more than ten times', () => {
  const priced = (percent: number) => ({ id: `${percent}`, name: '', tier: '', percent })
  expect([factionMultiplier([priced(500), priced(501)]), factionMultiplier([priced(-90)])]).toEqual([10, 0.1])
})
