/*
 * Checks how events and ledger lines turn into rows. The first test pins down the wording of the
 * treasure pool's rows, the second the ids and order of the merged list for the DM and for the
 * player of `ana`. Both start from the same four events, listed out of time order so that the
 * sorting shows.
 */
import { expect, test } from 'vitest'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import type { LootResolution } from '../../records/treasure/loot-resolution.ts'
import { purse } from '../../testing/campaign.ts'
import { activityRows } from './activity-rows.ts'
import { treasurePoolRows } from './treasure-pool-rows.ts'

const purses = [
  purse({ id: 'ana', name: 'Ana Reed' }),
  purse({ id: 'ben', name: 'Ben Holt' }),
  purse({ id: 'fund', name: 'Party fund', kind: 'party' }),
]

const event = (id: string, at: number, fields: Partial<ActivityEvent> = {}): ActivityEvent => ({
  id,
  at,
  kind: 'management',
  summary: id,
  ...fields,
})

/**
 * Only `c2` has an earlier choice, which is why its row reads "Greed → Need" and that of `c1` just
 * "Need".
 */
const claim = (id: string, at: number, purseId: string, by: 'dm' | 'player' = 'player') =>
  event(id, at, {
    lootClaim: { holdingId: 'ring', purseId, name: 'Ring', choice: 'need', previous: id === 'c2' ? 'greed' : null, by },
  })

/**
 * Two pieces at 250 copper make the 5 gp in the row. Both rolled 74 first, so only the second
 * numbers, 88 and 21, tell the two apart.
 */
const lot: LootResolution['lots'][number] = {
  holdingId: 'ring',
  fundId: 'fund',
  name: 'Ring',
  poolQuantity: 2,
  quantity: 2,
  unitCopper: 250,
  tier: 'need',
  claims: [],
  unmarked: [],
  rolls: [
    { purseId: 'ben', d100: [74, 21] },
    { purseId: 'ana', d100: [74, 88] },
  ],
  awards: [{ purseId: 'ana', quantity: 2, choice: 'need', holdingId: 'ring-2' }],
  kept: 0,
}
/**
 * Two lots of two pieces each give the total of 4 items and 10 gp. The rope has no rolls, hence
 * "no roll needed", and `favour` doesn't list it, so its row has no "favoured".
 */
const resolution: LootResolution = {
  id: 'r',
  method: 'random',
  rolls: 'server',
  lots: [lot, { ...lot, holdingId: 'rope', name: 'Rope', rolls: [] }],
}
/**
 * The totals are in copper: 900 reads as 9 gp and 20 as 2 sp.
 */
const favour = {
  id: 'r',
  basis: 'session',
  totals: [
    { purseId: 'ben', copper: 900 },
    { purseId: 'ana', copper: 20 },
  ],
  lots: [{ holdingId: 'ring', purseIds: ['ana'] }],
} as const

/**
 * The prices event at 2 lies between the claims at 1 and 3, yet they become one row, with its id
 * from the first claim and its time from the last.
 */
const events = [
  event('solved', 9, { lootResolution: resolution, lootFavour: structuredClone(favour) as never }),
  claim('c1', 1, 'ana'),
  event('prices', 2, { kind: 'prices' }),
  claim('c2', 3, 'ben', 'dm'),
]

test('claims in a row are one entry, and what came of them another', () => {
  expect(treasurePoolRows(events, purses, { ownPurseIds: ['ana'] })).toMatchObject([
    {
      id: 'r',
      title: 'Treasure pool resolved · 2 items to 1 character',
      detail:
        'treasure pool · by the DM · random among Need, then Greed · server rolls · favoured whoever was behind (this session; totals used: Ana 2 sp, Ben 9 gp)',
      total: '4 items · 10 gp',
      lines: [
        {
          who: 'Party fund → Ana Reed',
          item: 'Ring × 2',
          detail: 'Need · server d100: Ana 74/88, Ben 74/21 · favoured (behind) · value 5 gp',
          own: true,
        },
        { item: 'Rope × 2', detail: 'Need · no roll needed · value 5 gp' },
      ],
    },
    {
      id: 'claims-c1',
      at: 3,
      title: 'Claims marked · 2 changes',
      lines: [
        { who: 'Ana Reed', detail: 'Need', own: true },
        { who: 'Ben Holt', detail: 'Greed → Need · marked by the DM', own: false },
      ],
    },
  ])
})

test('players read of money what is theirs, and of all else what concerns everybody', () => {
  const line = (id: string, purseId: string): LedgerLine => ({
    id,
    purseId,
    shopId: null,
    summary: id,
    copper: 5,
    at: 4,
  })
  // These three daily lines fold into a single row, which keeps the id `1`.
  const days = ['1', '2', '10'].map((day) => ({ ...line(day, 'ana'), at: 2, summary: `Finance: Barn, day ${day}` }))
  const ledger = [...days, line('own', 'ana'), line('other', 'ben')]
  const all = [
    ...events,
    event('pooled', 5, { purseId: 'ben', lootPool: { holdingId: 'ring', name: 'Ring', quantity: 1, pooled: true } }),
    event('of-ben', 6, { purseId: 'ben' }),
  ]
  const idsFor = (dm: boolean) =>
    activityRows({ ledger, events: all, purses }, { dm, ownPurseIds: dm ? [] : ['ana'] }).map(({ id }) => id)
  // Rows of the same time keep the order in which they were joined: `own` before `other` at 4, and
  // at 2 the ledger's `1` before the event `prices`.
  expect(idsFor(true)).toEqual(['r', 'of-ben', 'pooled', 'own', 'other', 'claims-c1', '1', 'prices'])
  // `other` and `of-ben` are Ben's alone and fall away. `pooled` names his purse too but stays,
  // since pooling treasure concerns everybody.
  expect(idsFor(false)).toEqual(['r', 'pooled', 'own', 'claims-c1', '1', 'prices'])
})
