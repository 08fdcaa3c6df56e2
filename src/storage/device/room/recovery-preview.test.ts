/*
 * Unsent commands are turned into lines for people to read, first without a campaign and then
 * beside one. Without tables a line keeps the ids and the note about the recovery export. With
 * tables, ids become names, parts that end in an id nobody knows are dropped, and a name recorded
 * in `expect` or `before` is added if the line lacks it.
 */
import { expect, test } from 'vitest'
import { campaign, marketEvent, stockLine } from '#model/testing/campaign.ts'
import { orderRequest } from '#model/testing/services.ts'
import { describeRecoveryCommand, recoveryPreview } from './recovery-preview.ts'

const event = { kind: 'market-event', eventId: 'fair', after: marketEvent() }
/**
 * No holding and a quantity of 0 make this a gift of coins alone; rows add the amount, and items
 * where they need them.
 */
const gift = { kind: 'give', fromId: 'ana', toId: 'ben', holdingId: null, quantity: 0 }
const award = { kind: 'xp-award', rule: 'each' }
const attune = { kind: 'item-attune', holdingId: 'ring', expect: { purseId: 'ana', attuned: false } }
const rope = { holdingId: 'rope', quantity: 3 }
/**
 * Both sides of the settlement row share these empty limits, so only `sale` and `rarity` differ.
 */
const limits = { saleLimits: {}, maxRarity: {} }

test.each<[line: string, command: object]>([
  ['Purchase 2 units · character ana', { kind: 'buy', stockId: 's', purseId: 'ana', quantity: 2 }],
  ['Transfer 1 gp · ana → ben', { ...gift, copper: 100 }],
  ['Transfer 0 cp and 3 item units · ana → ben', { ...gift, copper: 0, holdingId: 'rope', quantity: 3 }],
  ['Award 1 milestone · 2 characters', { ...award, unit: 'milestone', amount: 1, purseIds: ['ana', 'ben'] }],
  ['Award 300 XP · 1 character', { ...award, unit: 'xp', amount: 300, purseIds: ['ana'] }],
  [
    'Return 1 item and 5 gp to the party · character ana',
    { kind: 'loot-return', purseId: 'ana', to: { fundId: 'f', pool: true }, items: [rope], copper: 500, expect: 'e' },
  ],
  ['Attune past the limit · item ring', { ...attune, attuned: true, override: true }],
  ['End attunement · item ring', { ...attune, attuned: false }],
  ['Add market event: Fair', { ...event, before: null }],
  ['Edit market event: Fair', { ...event, before: marketEvent() }],
  [
    'Settlement limits · sale cap pays the limit · rarity cap off',
    {
      kind: 'settlement-limits',
      before: { ...limits, sale: 'off', rarity: true },
      after: { ...limits, sale: 'pay-limit', rarity: false },
    },
  ],
  [
    'Quest change (link reward) · text kept in recovery export',
    { kind: 'quest-link-reward', questId: 'q', revision: 1, link: { kind: 'ledger', id: 'l' } },
  ],
  [
    'Message to dm · text kept in recovery export',
    { kind: 'message', to: 'dm', purseId: '', text: 'The king is dead' },
  ],
  ['Move the party', { kind: 'party-location', before: null, locationId: null }],
  ['Unreadable action · original recovery retained', { kind: 'buy', purseId: 'ana' }],
  ['Unreadable action · original recovery retained', { kind: 'teleport' }],
])('%s', (line, command) => {
  // The id is added here because the rows leave it out. The last two rows fail the schema, one for
  // its missing fields and one for its unknown kind, and get the fixed line instead of an error.
  expect(describeRecoveryCommand({ id: 'c', ...command })).toBe(line)
})

test('what was bought is named once, also where nobody sells it any more', () => {
  const bought = { id: 'c', purseId: 'ana', quantity: 1 }
  const lantern = { ...bought, kind: 'buy', stockId: 'lantern', expect: { unit: 500, name: 'Lantern' } }
  // With no stock the name can only come from `expect.name`. Where the stock supplies it, the line
  // already includes it and it isn't added a second time.
  for (const stock of [[], [stockLine()]])
    expect(describeRecoveryCommand(lantern, [campaign({ stock })])).toBe('Purchase 1 unit · character Ana · Lantern')
  const before = { id: 'farm', name: 'Farm', kind: 'property', copper: 900, quantity: 1, notes: '' }
  // There is no `expect` here, so the name is taken from `before`.
  expect(describeRecoveryCommand({ ...bought, kind: 'listing', listingId: 'farm', before }, [campaign()])).toMatch(
    /Farm$/,
  )
})

test('whose last word is its kind or a choice is told whole beside the campaign, too', () => {
  // The id is a single letter that also ends words, as in "public". A part is dropped only if it
  // ends in a space and the whole id, so this line stays complete.
  const begin = { kind: 'session', id: 'c', name: 'Thaw', end: false }
  expect(describeRecoveryCommand(begin, [campaign()])).toBe('Start or end a session')
  // Neither `need` nor `gone` has a name in the campaign, but only keys ending in "id", or `to`,
  // can cost the line a part. `choice` is no such key, so "claim: need" survives.
  const claim = { kind: 'loot-claim', id: 'c', holdingId: 'gone', purseId: 'ana', choice: 'need', before: null }
  expect(describeRecoveryCommand(claim, [campaign()])).toBe('Treasure pool claim: need · character Ana')
  const order = { kind: 'service-order', id: 'c', providerId: 'elm', offerKey: 'letter', purseId: 'ana', before: '' }
  const told = describeRecoveryCommand({ ...order, request: orderRequest() }, [campaign()])
  expect(told).toBe('Order of a service · Ana')
})

test('what a record doesn’t tell is unknown', () => {
  // Both values have the right type and are still refused: an empty seat id names nobody, and -1
  // is finite but below 0. A time of 0 would be kept.
  const unknown = { seat: 'Unknown original seat', capturedAt: null, commands: [] }
  expect(recoveryPreview({ seatId: '', exportedAt: -1, commands: [] })).toEqual(unknown)
})
