/*
 * Plays requests to leave the party through the command engine, on a campaign of four characters,
 * three maps and a split rule that can be varied. Tables pass from one command to the next, and
 * the checks read the newest request, the last event and the map that holds Ana's token. The list
 * of seats in the options matters throughout: it decides who gets a vote when a request is made
 * and whose vote is still waited for later.
 */
import { expect, test, vi } from 'vitest'
import { applyCommand, runCommand } from '../../engine/apply-command.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { SplitRule } from '../../records/party/split-rule.ts'
import { mapRecordSchema } from '../../records/world/map-record.ts'
import { tabletopSessionSchema } from '../../records/world/tabletop-session.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { groupMembers } from '../../rules/party/group-members.ts'
import { campaign, dm, player, position, purse } from '../../testing/campaign.ts'
import { unchecked } from '../../testing/unchecked.ts'
import { zoneVoterLeft } from './zone-requests.ts'

const plain = { image: '/art/map.webp', locationId: null, visible: true, anchors: [], markers: [] }
const grid = { columns: 10, rows: 10 }
const token = {
  id: 'ana-token',
  kind: 'character' as const,
  entityId: 'ana',
  label: 'Ana',
  column: 1,
  row: 1,
  visibility: 'party',
}
const entrance = { id: 'door', x: 0, y: 0, targetMapId: 'cave', label: 'Door', visibility: 'party' }
/**
 * The road links to both dungeons, so two characters can ask to go different ways. Only the road
 * belongs to a place and holds a token at the start.
 */
const maps = [
  mapRecordSchema.parse({
    ...plain,
    id: 'road',
    name: 'Road',
    locationId: 'town',
    grid,
    tokens: [token],
    connected: { links: [entrance, { ...entrance, id: 'shaft', targetMapId: 'mine' }] },
  }),
  mapRecordSchema.parse({ ...plain, id: 'cave', name: 'Cave', type: 'dungeon', grid }),
  mapRecordSchema.parse({ ...plain, id: 'mine', name: 'Mine', type: 'dungeon', grid }),
]
const names = ['Ana', 'Ben', 'Cleo', 'Dario']

/**
 * A vote by majority within five minutes unless a test overrides a part of the rule.
 */
const party = (splitRule: Partial<SplitRule> = {}) =>
  campaign({
    purses: names.map((name) => purse({ id: name.toLowerCase(), name })),
    journal: {
      market: {
        locations: [
          { id: 'coast', kind: 'region', parentId: null, name: 'Coast', description: '' },
          { id: 'town', kind: 'town', parentId: 'coast', name: 'Town', description: '' },
        ],
        currentLocationId: 'town',
      },
      world: {
        ...emptyWorld(),
        maps,
        splitRule: { rule: 'vote', majority: 'majority', minutes: 5, ...splitRule },
        tabletop: tabletopSessionSchema.parse({ followView: true }),
      },
    },
  })

/**
 * The seat's id differs from the character's, because votes are stored under the seat while
 * membership of the group goes by the character.
 */
const seat = (name: string): Actor => ({ ...player(name), id: `${name}-seat` })
const playerSeats = ['ana', 'ben', 'cleo', 'dario'].map(seat)

let count = 0
/**
 * Each command gets an id of its own from the counter. The given fields are spread last, so they
 * can replace the request id or any part of the default wish.
 */
const act = (
  table: CampaignTable,
  actor: Actor,
  kind: string,
  fields: object = {},
  options: object = { playerSeats },
) => {
  const ask = { purseId: 'ana', fromMapId: 'road', toMapId: 'cave', grid: '', at: { column: 3, row: 4 } }
  // Only the request itself gets the details of the journey: the schemas of the other commands are
  // strict and don't list them.
  const own = kind === 'zone-request' ? ask : {}
  return applyCommand(
    table,
    actor,
    unchecked({ id: `c${(count += 1)}`, kind, requestId: 'r', ...own, ...fields }),
    options,
  )
}
/**
 * New requests are pushed to the end of the list, so the last one is the newest.
 */
const request = ({ journal }: CampaignTable) => journal.world?.zoneRequests?.at(-1)
const told = ({ journal }: CampaignTable) => journal.events.at(-1)?.summary
/**
 * Looks for the character rather than the token's id, and takes a map without tokens as empty.
 */
const mapOf = ({ journal }: CampaignTable) =>
  journal.world?.maps.find(({ tokens = [] }) => tokens.some(({ entityId }) => entityId === 'ana'))?.id

const vote = (table: CampaignTable, name: string, cast: 'yes' | 'no') =>
  act(table, seat(name), 'zone-vote', { vote: cast })

test('the party lets somebody go as soon as most are for it, and the token goes with them', () => {
  const asked = act(party(), seat('ana'), 'zone-request')
  expect([request(asked)?.status, mapOf(asked)]).toEqual(['open', 'road'])
  // Cleo and Dario haven't answered yet, so one yes from the three others decides nothing.
  const one = vote(asked, 'ben', 'yes')
  expect(request(one)?.status).toBe('open')
  // This makes two of the three others, and the move happens within Cleo's own command, without
  // waiting for Dario.
  const gone = vote(one, 'cleo', 'yes')
  expect([request(gone)?.status, mapOf(gone)]).toEqual(['applied', 'cave'])
  expect(groupMembers(gone, 'main').map(({ id }) => id)).toEqual(['ben', 'cleo', 'dario'])
})

// The reason counts only the votes of the others, so one yes and one no read as a tie even where
// all must agree. A vote that stays open writes no event, which is why the middle row still finds
// the text of the request.
test.each<[string, Partial<SplitRule>, Record<string, 'yes' | 'no'>, string, string]>([
  ['that most are against', {}, { ben: 'no', cleo: 'no' }, 'failed', "Ana stays with the party: the vote didn't pass."],
  ['while it may go either way', {}, { ben: 'yes', cleo: 'no' }, 'open', 'Ana asked the party to go to Cave.'],
  [
    'that one is against, where all must agree',
    { majority: 'unanimous' },
    { ben: 'yes', cleo: 'no' },
    'failed',
    'Ana stays with the party: the vote tied.',
  ],
])('a vote %s', (_, rule, votes, status, summary) => {
  let table = act(party(rule), seat('ana'), 'zone-request')
  // Votes are cast in the order written, and the one that decides has to come last: a vote on a
  // decided request is refused.
  for (const [name, cast] of Object.entries(votes)) table = vote(table, name, cast)
  expect([request(table)?.status, told(table), mapOf(table)]).toEqual([status, summary, 'road'])
})

test('a vote that nobody casts in time ends when somebody looks, and a late one counts no more', () => {
  // With the clock held at 1000, two minutes put the deadline at 1000 + 120 000 = 121 000.
  vi.useFakeTimers({ now: 1000 })
  const asked = act(party({ minutes: 2 }), seat('ana'), 'zone-request')
  expect(() => act(asked, seat('cleo'), 'zone-request-resolve', { action: 'settle' })).toThrow(
    'The vote is still open.',
  )
  // Exactly at the deadline is already too late. Ben's yes closes the vote without being counted,
  // so both ways give the reason that nobody else voted.
  vi.setSystemTime(1000 + 120_000)
  for (const table of [
    vote(asked, 'ben', 'yes'),
    act(asked, seat('cleo'), 'zone-request-resolve', { action: 'settle' }),
  ])
    expect(request(table)).toMatchObject({ status: 'failed', reason: 'Ana stays with the party: nobody else voted.' })
  vi.useRealTimers()
})

test('a vote that waits only for somebody who is gone ends without them', () => {
  const asked = vote(act(party(), seat('ana'), 'zone-request'), 'ben', 'yes')
  // Cutting the last five characters takes "-seat" off, so seats can be named by their character.
  const stay = (...names: string[]) => ({
    playerSeats: playerSeats.filter(({ id }) => names.includes(id.slice(0, -5))),
  })
  // Each run starts again from the same table, so the three departures don't build on one another.
  const run = (options: object) =>
    runCommand(asked, dm, zoneVoterLeft, { id: 'left', kind: zoneVoterLeft.kind }, { source: 'server', ...options })
  expect(request(run(stay('ana', 'ben', 'cleo')))?.status).toBe('open')
  // With Cleo and Dario gone, Ben is the only other voter left, and he has said yes.
  const gone = run(stay('ana', 'ben'))
  expect([request(gone)?.status, mapOf(gone)]).toEqual(['applied', 'cave'])
  // When the asking player leaves, the request is cancelled, although Ben's yes is there.
  const unasked = run(stay('ben', 'cleo', 'dario'))
  expect([request(unasked), mapOf(unasked)]).toMatchObject([
    { status: 'cancelled', reason: "Cancelled: Ana's player left." },
    'road',
  ])
})

test('two who want to go to different places leave at once, when both votes waited for the same player', () => {
  // Replaces the request's id, character and destination, so Ben's wish stands beside Ana's and
  // doesn't replace it.
  const ben = { requestId: 's', purseId: 'ben', toMapId: 'mine' }
  const asked = act(vote(act(party(), seat('ana'), 'zone-request'), 'ben', 'yes'), seat('ben'), 'zone-request', ben)
  // Now each of the two has the other's yes, and both requests wait for Cleo and Dario.
  const both = act(asked, seat('ana'), 'zone-vote', { requestId: 's', vote: 'yes' })
  const left = { id: 'left', kind: zoneVoterLeft.kind }
  // The first two seats are Ana's and Ben's, so a single command has to settle both votes, each
  // into a group of its own.
  const options = { source: 'server', playerSeats: playerSeats.slice(0, 2) } as const
  const { world } = runCommand(both, dm, zoneVoterLeft, left, options).journal
  expect(world?.zoneRequests?.map(({ status }) => status)).toEqual(['applied', 'applied'])
  expect(world?.groups?.map(({ name }) => name)).toEqual(['Ana — Cave', 'Ben — Mine'])
})

test('a vote waits for nobody whose character the DM hides', () => {
  // Ben and Cleo agree, but the rule wants everybody, so the request is open for Dario's vote
  // alone.
  const asked = vote(
    vote(act(party({ majority: 'unanimous' }), seat('ana'), 'zone-request'), 'ben', 'yes'),
    'cleo',
    'yes',
  )
  expect(request(asked)?.status).toBe('open')
  const before = position({ purseId: 'dario' })
  // This command only changes Dario's position and visibility, yet the vote has to be looked at
  // again after it.
  const hide = { ...before, id: 'h', kind: 'character-position', before, visible: false } as const
  expect(request(applyCommand(asked, dm, hide, { playerSeats }))?.status).toBe('applied')
})

test('who plays alone at a device goes at once', () => {
  // Empty options name no seats, so the vote has no voters besides Ana and passes within the
  // request.
  const gone = act(party(), seat('ana'), 'zone-request', {}, {})
  expect([request(gone)?.status, mapOf(gone)]).toEqual(['applied', 'cave'])
})

test('the DM decides at the end of the session, and a move that became impossible says why', () => {
  const asked = act(party({ rule: 'session-end' }), seat('ana'), 'zone-request')
  expect(told(asked)).toBe('Ana will go to Cave when the session ends, if the DM agrees.')
  const decide = (table: CampaignTable, action: string) => act(table, dm, 'zone-request-resolve', { action })
  expect(mapOf(decide(asked, 'approve'))).toBe('cave')
  const kept = decide(asked, 'decline')
  expect([request(kept)?.status, told(kept)]).toEqual(['declined', 'The DM kept Ana with the party.'])
  const { world } = asked.journal
  const hidden = world?.maps.map((map) => (map.id === 'cave' ? { ...map, visible: false } : map)) ?? []
  // Hides the cave in the table directly, after the request was made, so only the approval meets
  // the change. The approval doesn't throw: it closes the request with the reason.
  const lost = { ...asked, journal: { ...asked.journal, world: { ...emptyWorld(), ...world, maps: hidden } } }
  expect(request(decide(lost, 'approve'))).toMatchObject({
    status: 'cancelled',
    reason: "Can't apply: the destination is no longer available.",
  })
})

test('a wish ends by itself once the token or the group is elsewhere, and a newer one takes its place', () => {
  const asked = act(party(), seat('ana'), 'zone-request')
  const moves = [{ tokenId: 'ana-token', before: { column: 1, row: 1 }, after: { column: 2, row: 1 } }]
  // The request remembers where the token stood, so one square, from column 1 to 2, is enough to
  // end it.
  const moved = applyCommand(asked, dm, { id: 'm', kind: 'map-token-move', mapId: 'road', moves })
  expect(request(moved)).toMatchObject({ status: 'cancelled', reason: "Cancelled: Ana's token moved." })
  // Starts from the table before the token moved, where the first request is still open. That one
  // is withdrawn and stays in the list ahead of the new one.
  const again = act(asked, seat('ana'), 'zone-request', { requestId: 'r2' })
  expect(again.journal.world?.zoneRequests?.map(({ status }) => status)).toEqual(['withdrawn', 'open'])
})

// Ana's seat is among the stored votes with its own yes, so being listed isn't enough to vote. The
// sentences may be parts of the message, as toThrow looks for a substring.
test.each([
  ['the one who asked', 'ana', 'zone-vote', { vote: 'yes' }, "You don't have a vote on this request."],
  ['another player', 'ben', 'zone-request-withdraw', {}, 'Only the player who asked'],
  ['another player', 'ben', 'zone-request-resolve', { action: 'approve' }, 'Only the DM can approve or reject'],
])('%s has no say in it (%s, %s)', (_, name, kind, fields, sentence) => {
  const asked = act(party(), seat('ana'), 'zone-request')
  expect(() => act(asked, seat(name), kind, fields)).toThrow(sentence)
})
