/*
 * Checks which shops and goods a market event reaches, how the rates of several events combine,
 * and how events are worded. The rate cases go from a campaign through `shopRules` and `eventsFor`
 * to `marketEventMultiplier`, so they fail if a link between these breaks.
 */
import { expect, test } from 'vitest'
import { campaign, marketEvent, shop } from '../../testing/campaign.ts'
import type { MarketEvent } from '../../records/trade/market-event.ts'
import { marketEventScopeText, permilleText } from './market-event-text.ts'
import { marketEventMultiplier } from './price-rates.ts'
import { shopRules } from './shop-rules.ts'

const place = (id: string, kind: 'region' | 'city' | 'area', parentId: string | null) => ({
  id,
  kind,
  parentId,
  name: id,
  description: '',
})
/**
 * The docks lie in the port, and the hill is the port's neighbour under the same region. This
 * shows that an event passes down to areas but not across to the next city.
 */
const market = {
  currentLocationId: null,
  locations: [
    place('coast', 'region', null),
    place('port', 'city', 'coast'),
    place('docks', 'area', 'port'),
    place('hill', 'city', 'coast'),
  ],
}
const atPort = { scope: { kind: 'location', locationId: 'port' } } as const

// The first case sets no permille, so its 1.5 rests on the default of `marketEvent`. The last two
// pass the limits: 2 × 6 = 12 is held to 10, and 0.2 × 0.4 = 0.08 is raised to 0.1.
test.each([
  ['in its area', [atPort], 'docks', 'smith', 1.5],
  ['in the next city', [atPort], 'hill', 'smith', 1],
  ['for other goods', [{ category: 'smith' }], 'docks', 'provisions', 1],
  ['for goods of no category', [{ category: 'smith' }], 'docks', undefined, 1],
  ['with others, up to ten times', [{ permille: 2000 }, { permille: 6000 }], 'docks', 'smith', 10],
  ['with others, down to a tenth', [{ permille: 200 }, { permille: 400 }], 'docks', 'smith', 0.1],
] as const)('an event holds %s', (_, events, locationId, category, rate) => {
  // The index gives events of one case distinct ids.
  const marketEvents = events.map((fields, index): MarketEvent => marketEvent({ id: `e${index}`, ...fields }))
  const rules = shopRules(campaign({ journal: { market, marketEvents } }), shop({ locationId }))
  expect(marketEventMultiplier(rules.eventsFor(category))).toBe(rate)
})

test('events are told in words', () => {
  expect([1100, 900, 1000, 1255].map(permilleText)).toEqual([
    '×1.1 (+10%)',
    '×0.9 (−10%)',
    '×1 (+0%)',
    '×1.255 (+25.5%)',
  ])
  // The shop lookup finds nothing, which brings out the fallback name.
  const names = { location: () => 'Coast / Port', shop: () => undefined }
  expect(marketEventScopeText(marketEvent({ ...atPort, category: 'inn' }), names)).toBe('Coast / Port · inn services')
  expect(marketEventScopeText(marketEvent({ scope: { kind: 'shop', shopId: 'gone' } }), names)).toBe(
    'A shop · all items',
  )
})
