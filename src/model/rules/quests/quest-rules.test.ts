/*
 * Pins down the quest rules as their readers meet them: how lists are ordered and split, what
 * counts as progress or news, and what players and the DM read in labels, maps and receipts. The
 * tests build plain records, pass them to the rules and compare the results. The shared builders
 * fill in whatever a test leaves out, and some expectations lean on those defaults: a quest built
 * without an id is `ledger`, and a plain purse is Ana's, with the id `ana`.
 */
import { expect, test } from 'vitest'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import type { Quest } from '../../records/quests/quest.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { campaign, dm, player, purse, quest } from '../../testing/campaign.ts'
import { questAudienceText } from './quest-audience-text.ts'
import { questAudienceLabel } from './quest-labels.ts'
import { compareQuests, diffQuestUpdates, questBucket, questProgress } from './quest-lists.ts'
import { questMapLink, questMapMarkers, questsAtLocation } from './quest-map.ts'
import { receiptLinkLabel } from './receipt-link-label.ts'

const party = { kind: 'party' } as const

test('main quests come first, then whatever changed last, then the title', () => {
  // `edited` at 9 beats `new`, whose stamps are 5 and 3. `B` is listed before `A`, so a comparison
  // that ended in a tie would leave them in the wrong order.
  const quests = [
    quest({ id: 'b', title: 'B' }),
    quest({ id: 'a', title: 'A' }),
    quest({ id: 'new', updatedAt: 5, editedAt: 3 }),
    quest({ id: 'edited', editedAt: 9 }),
    quest({ id: 'main', main: true }),
  ]
  expect(quests.toSorted(compareQuests).map(({ id }) => id)).toEqual(['main', 'edited', 'new', 'a', 'b'])
})

// The `done` row keeps the same default audience that makes the first row a draft, so the status
// outranks the audience. The last row is completed too, so `archived` outranks the status.
test.each<[string, Partial<Quest>]>([
  ['drafts', {}],
  ['play', { audience: party }],
  ['done', { status: 'completed' }],
  ['failed', { status: 'failed', audience: party }],
  ['archived', { status: 'completed', archived: true }],
])('a quest stands in the list "%s" alone', (bucket, fields) => {
  expect(questBucket(quest(fields))).toBe(bucket)
})

test('progress counts what players know and have to do', () => {
  const done = { text: 'Step', state: 'done' } as const
  // All three are done, yet the hidden and the optional one drop out of both numbers, which leaves
  // 1 of 1.
  const objectives = [
    { ...done, id: '1' },
    { ...done, id: '2', hidden: true },
    { ...done, id: '3', optional: true },
  ]
  expect(questProgress({ objectives })).toEqual({ done: 1, total: 1 })
})

test('news are quests that are new or changed since the last look; one that was gone is no new one', () => {
  const [old, changed, archived] = ['old', 'changed', 'archived'].map((id) => quest({ id, updatedAt: 5 }))
  const all = [old, changed, archived].flatMap((one) => one ?? [])
  expect(diffQuestUpdates(undefined, all).changed).toEqual([])
  // A look at an empty list must not forget the quests seen before, or they would all come back as
  // new.
  const seen = diffQuestUpdates(diffQuestUpdates(undefined, all).next, []).next
  // `archived` gets the later stamp 6 just as `changed` does, but going to the archive is no news.
  const now = [...all, quest({ id: 'new' })].map((one) =>
    one === old || one.id === 'new' ? one : { ...one, updatedAt: 6, archived: one === archived },
  )
  const news = diffQuestUpdates(seen, now).changed.map(({ quest: { id }, isNew }) => [id, isNew])
  expect(news).toEqual([
    ['changed', false],
    ['new', true],
  ])
  // Going back to `all` shows the older stamp 5 and lacks `new`. What is remembered must not fall
  // back with it, or the same news would be told twice.
  const after = diffQuestUpdates(diffQuestUpdates(seen, now).next, all).next
  expect(diffQuestUpdates(after, now).changed).toEqual([])
})

test('a player reads who else knows of a quest', () => {
  const table = { purses: [purse(), purse({ id: 'ben', name: 'Ben' })] }
  // `x` has no purse in the table and stands for a character that can't be found.
  const told = (...purseIds: string[]) => ({ audience: { kind: 'characters' as const, purseIds } })
  expect(questAudienceLabel(table, told('ana', 'ben', 'x'), player('ana'))).toBe('You, Ben, A character')
  expect(questAudienceLabel(table, told('ana'), player('ana'))).toBe('Only you know this')
  expect(questAudienceLabel(table, told('ana', 'ben'), dm)).toBe('Ana, Ben')
})

test('a map shows each quest once at a spot, and to players nothing that is hidden', () => {
  const marker = { id: 'm', x: 0.2, y: 0.2, label: 'Docks', description: '', visibility: 'party' as const }
  const map: MapRecord = {
    id: 'map',
    name: 'City',
    image: '/art/city.webp',
    locationId: null,
    visible: true,
    anchors: [{ x: 0.2, y: 0.2, locationId: 'city' }],
    markers: [marker],
  }
  const pin = { mapId: 'map', markerId: 'm' }
  // The quest reaches the spot at 0.2, 0.2 three ways: by its own pin, by this objective's pin and
  // by the anchor of `city`. That must still make one pin.
  const trap = { id: 'trap', text: 'Survive', state: 'open', hidden: true, marker: pin } as const
  const area = { id: 'a', mapId: 'map', x: 0.5, y: 0.5, r: 0.1, objectiveId: 'trap' }
  const shown = quest({ audience: party, markers: [pin], locationIds: ['city'], objectives: [trap], areas: [area] })
  const city = { id: 'city', kind: 'region', parentId: null, name: 'City', description: '' } as const
  const docks = { ...city, id: 'docks', kind: 'city', parentId: 'city' } as const
  const table = campaign({
    journal: {
      quests: { quests: [shown, quest({ id: 'draft', markers: [pin] })] },
      market: { currentLocationId: 'docks', locations: [city, docks] },
      world: { ...emptyWorld(), maps: [map] },
    },
  })
  const ana = player('ana')
  expect(questMapMarkers(table, map, ana)).toMatchObject([
    { pins: [{ key: 'ledger:m:m', x: 0.2, y: 0.2 }], areas: [], openObjectives: [] },
  ])
  // The DM gets the hidden objective's area, and the draft as a second entry without areas.
  expect(questMapMarkers(table, map, dm).map(({ areas }) => areas.length)).toEqual([1, 0])
  expect(questMapLink(table, shown, ana)).toBe('/maps?quest=ledger')
  expect(questMapLink(table, quest({ locationIds: ['far'] }), ana)).toBe('/maps?record=location%3Afar')
  expect(questMapLink(campaign({}), quest({ locationIds: ['far'] }), ana)).toBeUndefined()
  // The party is at `docks`, while the quest names its parent `city`.
  expect(questsAtLocation(table, ana).map(({ id }) => id)).toEqual(['ledger'])
})

function line(id: string, at: number, copper: number, fields: Partial<LedgerLine> = {}): LedgerLine {
  return { id, at, copper, purseId: 'ana', shopId: null, summary: 'Bought rope', ...fields }
}

// 100 copper make 1 gp and 10 make 1 sp, so a payment of 120 reads as 1 gp, 2 sp, without its
// sign.
test.each([
  ['ledger', [line('1', 0, -120, { summary: 'Bounty' })], 'Bounty · 1 gp, 2 sp'],
  ['ledger', [line('1', 0, 0, { summary: 'A favour' })], 'A favour'],
  [
    'encounter-award',
    [line('1', 0, 100, { summary: 'Goblins: coins' }), line('2', 0, -5), line('3', 0, 50)],
    'Goblins · 1 gp, 5 sp',
  ],
  ['encounter-award', [line('1', 0, 0, { summary: ': coins' })], 'Encounter award'],
  ['loot-resolution', [line('1', 0, 100)], 'Treasure-pool resolution'],
] as const)('a quest names a receipt of kind %s', (kind, lines, label) => {
  expect(receiptLinkLabel(kind, lines)).toBe(label)
})

test('a quest’s audience reads in words, also when a character is gone', () => {
  const table = { purses: [purse()] }
  // A missing character is written in lower case here, unlike in `questAudienceLabel`.
  expect(questAudienceText(table, { kind: 'characters', purseIds: ['ana', 'gone'] })).toBe('Ana, a character')
  expect(questAudienceText(table, { kind: 'none' })).toBe('nobody (draft)')
})
