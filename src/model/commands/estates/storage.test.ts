/*
 * Goods are moved in and out of the mill's storage, and the tests check who owns each lot
 * afterwards, what the journal tells and which moves are refused. Where withdrawals need approval,
 * a request passes from pending to approved to fulfilled, or is cancelled on the way. Reviews
 * carry the request as it was last seen, and collecting names the approved request. Throughout,
 * what players read must not give away what an unidentified item truly is.
 */
import { describe, expect, test } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { Refusal } from '../../base/refusal.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { mostPropertyRecords } from '../../records/estates/property-operations.ts'
import type { StorageWithdrawal } from '../../records/estates/property-site.ts'
import { dm, holding, player } from '../../testing/campaign.ts'
import { estate, inMill, tryAt } from '../../testing/estate.ts'
import { unchecked } from '../../testing/unchecked.ts'

const ana = player('ana')
/**
 * Ben gets a seat id of his own, so that the requester of a withdrawal can be told apart from
 * another player.
 */
const ben = { ...player('ben'), id: 'ben-seat' }

/** What a seat does, as it must succeed. */
function done(table: CampaignTable, actor: Actor, command: object): CampaignTable {
  // `tryAt` answers a refusal with its sentence; throwing it makes a test fail with the reason
  // instead of going on with a string.
  const after = tryAt(table, actor, command)
  if (typeof after === 'string') throw new Refusal(after)
  return after
}
/**
 * Moves one piece for ana at the mill unless told otherwise. The command id matters: a lot that is
 * split off is named after it, as `m-lot` is below.
 */
const moving = (direction: 'deposit' | 'withdraw', holdingId: string, quantity = 1, fields: object = {}) => {
  const command = { id: 'm', kind: 'estate-storage' as const, propertyId: 'mill', purseId: 'ana' }
  return { ...command, direction, holdingId, quantity, ...fields }
}
/**
 * Gives owner, quantity and place for each id. A missing lot gives undefined, and an undefined
 * place means that the goods are carried.
 */
const lotsOf = ({ holdings }: CampaignTable, ...ids: string[]) =>
  ids.map((id) => {
    const lot = holdings.find((candidate) => candidate.id === id)
    return lot && [lot.purseId, lot.quantity, lot.custody?.propertyId]
  })
const told = (table: CampaignTable) => table.journal.events.at(-1)?.summary
const requests = (table: CampaignTable) => table.journal.propertyOperations?.withdrawals ?? []

const wand = holding({ id: 'wand', name: 'Wand', quantity: 5, uses: { current: 1, max: 7, whenEmpty: 'keep' } })
/** Players take it for a light pebble. */
const cover = { name: 'Pebble', weight: 1 }
const anvil = holding({ id: 'anvil', name: 'Anvil of Doom', weight: 90, materialKey: 'timber', unidentified: cover })
const grain = holding({ id: 'grain', name: 'Grain', purseId: 'fund', quantity: 9, weight: 1, custody: inMill })

test('part of a lot is put away with full charges: those that are used up are of the one in use', () => {
  // Three of five wands go into a new lot `m-lot` with 7 charges each, while ana's two keep the
  // old id and the single charge that is left on the one in use.
  const stored = done(estate({ goods: [wand] }), ana, moving('deposit', 'wand', 3))
  expect(lotsOf(stored, 'wand', 'm-lot')).toEqual([
    ['ana', 2, undefined],
    ['ana', 3, 'mill'],
  ])
  // The three entries are the new lot, the mill itself, which has no charges, and the wands that
  // ana kept.
  expect(stored.holdings.map(({ uses }) => uses?.current)).toEqual([7, undefined, 1])
  expect(told(stored)).toBe('Ana stored 3 Wand at Old mill.')
  // Ben may take out what ana stored. The lot becomes his, and ana hears of it as news.
  const taken = done(stored, ben, moving('withdraw', 'm-lot', 3, { id: 'w', purseId: 'ben' }))
  expect(lotsOf(taken, 'm-lot')).toEqual([['ben', 3, undefined]])
  expect(taken.journal.news).toMatchObject([{ purseId: 'ana', text: "Ben took Ana's 3 × Wand out of storage" }])
})

test('what is given to the owner belongs to everybody who may use the place', () => {
  // All five go, so no lot is split off: `wand` keeps its id and only its owner and place change.
  const given = done(estate({ goods: [wand] }), ana, moving('deposit', 'wand', 5, { donate: true }))
  expect(lotsOf(given, 'wand')).toEqual([['fund', 5, 'mill']])
  expect(told(given)).toBe('Ana stored 5 Wand at Old mill; donated to the property owner for shared use.')
})

test('the DM moves goods from afar, and that is told', () => {
  const away = estate({ goods: [wand], at: 'mill' })
  expect(told(done(away, dm, moving('deposit', 'wand', 5, { override: true })))).toBe(
    'Ana stored 5 Wand at Old mill (DM location override).',
  )
})

test('a store weighs what players see: how full it is tells nothing of what an item truly is', () => {
  // Grain takes 9 × 1 and the pebble seems to weigh 1, which fills the limit of 10 exactly.
  // Counting the anvil's true 90 would refuse the deposit and so betray it.
  const small = estate({ goods: [anvil, grain], site: { capacityWeight: 10 } })
  const stored = done(small, ana, moving('deposit', 'anvil'))
  expect(told(stored)).toBe('Ana stored 1 Pebble at Old mill.')
  expect(canonicalJson(stored.journal)).not.toContain('Doom')
})

test('a store with limited room asks for a weight that nobody knows, and takes it for the whole lot', () => {
  const small = estate({ goods: [wand], site: { capacityWeight: 10 } })
  expect(tryAt(small, ana, moving('deposit', 'wand'))).toMatch(/missing item weights/)
  // Two wands at 3 take 6 of the 10, and the weight is written to the three that stay with ana
  // too. Two more would make 12, so the claimed weight of 0 must be ignored for the next deposit
  // to be refused.
  const stored = done(small, ana, moving('deposit', 'wand', 2, { weight: 3 }))
  expect(stored.holdings.flatMap(({ kind, weight }) => (kind === 'item' ? [weight] : []))).toEqual([3, 3])
  // Whoever carries the rest doesn't make it lighter.
  expect(tryAt(stored, ana, moving('deposit', 'wand', 2, { id: 'n', weight: 0 }))).toMatch(/remaining capacity/)
})

test('what was identified is stored as what it is, beside a piece that nobody has identified', () => {
  const start = estate({ goods: [{ ...anvil, quantity: 3 }] })
  // The first piece is stored while still a pebble. The identification then names the lot `anvil`,
  // which ana still carries, so the next deposit is told under its true name.
  const parted = done(start, ana, moving('deposit', 'anvil', 1, { id: 'first' }))
  const known = done(parted, dm, { id: 'i', kind: 'item-identify', holdingId: 'anvil', before: cover })
  const stored = done(known, ana, moving('deposit', 'anvil'))
  expect(told(stored)).toBe('Ana stored 1 Anvil of Doom at Old mill.')
})

/**
 * One sentence serves for another's goods, for goods that don't exist and for goods already in
 * storage, so a player can't learn from it which of these is the case.
 */
const others = 'Choose available physical items; reserved materials cannot be moved.'
// Each row changes the table, the command or both, starting from ana's deposit of one wand, which
// would otherwise succeed.
test.each<[string, Parameters<typeof estate>[0], object, string, Actor?]>([
  ['from afar', { at: 'mill' }, {}, 'The party must be at this property'],
  ['by a DM’s right', {}, { override: true }, 'Only the DM can approve'],
  ['for somebody else', {}, { purseId: 'ben' }, 'Choose your assigned character.'],
  ['without the key', { site: { access: 'owner' } }, {}, 'You do not have permission to use this property.'],
  ['while it is closed', { site: { enabled: false } }, {}, 'Storage or construction staging is not active'],
  ['of another’s pockets', {}, { holdingId: 'hat' }, others],
  ['of what doesn’t exist', {}, { holdingId: 'none' }, others],
  ['more than there is', {}, { quantity: 6 }, 'Only 5 × '],
  ['without a weight, into a store with a limit', { site: { capacityWeight: 90 } }, {}, 'The DM must set the missing'],
  ['twice', {}, { holdingId: 'grain' }, others],
  ['out of what isn’t there', {}, { direction: 'withdraw' }, "This item is not in this property's storage."],
])('nobody moves goods %s', (_, options, fields, sentence) => {
  const table = estate({ goods: [wand, grain, holding({ id: 'hat', purseId: 'ben' })], ...options })
  expect(tryAt(table, ana, { ...moving('deposit', 'wand'), ...fields })).toMatch(sentence)
})

describe('where the DM decides on withdrawals', () => {
  const pebble = { ...anvil, quantity: 2, custody: inMill }
  const start = estate({ goods: [pebble], site: { withdrawalApproval: true } })
  const asked = done(start, ana, moving('withdraw', 'anvil', 2, { id: 'ask' }))
  // Bases the decision on the newest request in the given table, written as canonical JSON. The
  // status doubles as command id, so a second decision with the same status needs an id of its
  // own.
  const deciding = (table: CampaignTable, status: StorageWithdrawal['status'], id: string = status) => {
    const before = canonicalJson(requests(table).at(-1))
    return { id, kind: 'estate-withdrawal-review' as const, requestId: 'ask', before, status, reason: '' }
  }
  const approved = done(asked, dm, deciding(asked, 'approved'))
  const collecting = moving('withdraw', 'anvil', 2, { approvalId: 'ask' })

  test('a player asks, the DM agrees, and the player collects it, once', () => {
    // Approval moves nothing: the lot stays in the mill until ana collects it with the request's
    // id.
    expect(lotsOf(approved, 'anvil')).toEqual([['ana', 2, 'mill']])
    expect(canonicalJson([requests(asked), asked.journal.events])).not.toContain('Doom')
    const collected = done(approved, ana, collecting)
    expect([lotsOf(collected, 'anvil'), requests(collected)[0]?.status]).toEqual([[['ana', 2, undefined]], 'fulfilled'])
    // After collecting, the lot is no longer in the mill, so the same approval brings nothing
    // more.
    expect(tryAt(collected, ana, { ...collecting, id: 'again' })).toMatch('not in this property')
  })

  test('it can be asked for once, and by whoever asked it is withdrawn', () => {
    expect(tryAt(asked, ana, moving('withdraw', 'anvil'))).toMatch('already awaiting review')
    // Others don't even hear of it.
    expect(() => applyCommand(asked, ben, unchecked(deciding(asked, 'cancelled')))).toThrow('Only the requester or DM')
    expect(tryAt(asked, ana, deciding(asked, 'approved'))).toMatch('Only the DM can approve')
    const cancelled = done(asked, ana, deciding(asked, 'cancelled'))
    // Only what somebody else called off is news.
    expect(cancelled.journal.news).toBeUndefined()
    expect(done(asked, dm, deciding(asked, 'cancelled')).journal.news).toMatchObject([
      { purseId: 'ana', text: expect.stringContaining('Your withdrawal at Old mill was cancelled') },
    ])
    // A request that was called off stays closed, even for the DM.
    expect(tryAt(cancelled, dm, deciding(cancelled, 'approved', 'late'))).toMatch('already closed')
  })

  test.each([
    ['another number', approved, { quantity: 1 }],
    ['what was not agreed to yet', asked, {}],
    ['what has changed since', applyCommand(approved, dm, { ...moving('withdraw', 'anvil'), purseId: 'ben' }), {}],
  ])('nobody collects %s', (_, table, fields) => {
    expect(tryAt(table, ana, { ...collecting, quantity: 1, id: 'c', ...fields })).toMatch('An unchanged DM-approved')
  })

  // The DM takes one of two pieces for ben without any request. A request for one can still be met
  // with the piece that is left; a request for both can't, so its approval is refused.
  test('what others take of the same lot refuses no request while enough is left', () => {
    const one = done(start, ana, moving('withdraw', 'anvil', 1, { id: 'ask' }))
    const taken = applyCommand(one, dm, unchecked({ ...moving('withdraw', 'anvil'), id: 'dm', purseId: 'ben' }))
    const agreed = done(taken, dm, deciding(taken, 'approved'))
    expect(lotsOf(done(agreed, ana, { ...collecting, quantity: 1 }), 'anvil')).toContainEqual(['ana', 1, undefined])
    const two = applyCommand(asked, dm, unchecked({ ...moving('withdraw', 'anvil'), id: 'dm', purseId: 'ben' }))
    expect(tryAt(two, dm, deciding(two, 'approved'))).toMatch('The requested goods changed.')
  })

  test('an item with a picture can be asked for', () => {
    // The picture alone has 60,000 characters, so asking, approving and collecting must all work
    // for an item whose record is very long.
    const image = `data:image/png;base64,${'A'.repeat(60_000)}`
    const drawn = estate({ goods: [{ ...pebble, unidentified: undefined, image }], site: { withdrawalApproval: true } })
    const table = done(drawn, ana, moving('withdraw', 'anvil', 2, { id: 'ask' }))
    expect(lotsOf(done(done(table, dm, deciding(table, 'approved')), ana, collecting), 'anvil')).toEqual([
      ['ana', 2, undefined],
    ])
  })

  test('in a full list, the oldest request that is over makes room', () => {
    const [request] = requests(asked)
    if (!request) throw new Error('Nobody asked')
    // Fills the list to its limit with one pending request followed by fulfilled ones. The new
    // request pushes out `old-1`, the oldest that is over, while `old-0` stays because it is still
    // waiting for an answer.
    const old = Array.from({ length: mostPropertyRecords.withdrawals }, (_, index) => ({
      ...request,
      id: `old-${index}`,
      purseId: 'ben',
      status: index === 0 ? ('pending' as const) : ('fulfilled' as const),
    }))
    const full = estate({ goods: [pebble], site: { withdrawalApproval: true }, operations: { withdrawals: old } })
    const after = requests(done(full, ana, moving('withdraw', 'anvil', 2, { id: 'ask' })))
    expect([after.length, after[0]?.id, after[1]?.id, after.at(-1)?.id]).toEqual([2000, 'old-0', 'old-2', 'ask'])
  })
})
