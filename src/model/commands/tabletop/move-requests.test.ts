/*
 * Checks how a player's wish to move a token waits for the DM on a map where moves need approval.
 * `ask` files a request with the square that the token leaves and the one it should reach, and
 * `review` answers it; both go through `act`, which returns the table for the next step, so nested
 * calls read from the inside out.
 */
import { expect, test } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { emptyWorld, readWorld } from '../../records/world/world-state.ts'
import { campaign, dm, mapRecord, player } from '../../testing/campaign.ts'
import { unchecked } from '../../testing/unchecked.ts'

const table = (movement: 'approval' | 'auto' = 'approval') =>
  campaign({
    journal: {
      world: {
        ...emptyWorld(),
        maps: [
          mapRecord('hall', {
            name: 'Hall',
            grid: { columns: 8, rows: 8 },
            tokens: [
              {
                id: 'ana-token',
                label: 'Ana',
                kind: 'character' as const,
                entityId: 'ana',
                column: 1,
                row: 1,
                visibility: 'party',
              },
            ],
            tabletop: { movement },
          }),
        ],
      },
    },
  })

const ana = player('ana')
let count = 0
/**
 * The running count gives each command an id of its own, across tests too.
 */
const act = (on: CampaignTable, actor: Actor, kind: string, fields: object) =>
  applyCommand(on, actor, unchecked({ id: `c${(count += 1)}`, kind, ...fields }))
const mapOf = ({ journal }: CampaignTable) => readWorld(journal.world).maps[0]
/**
 * The request's id comes from the column, so `ask(on, 3)` files `r3`. `before` has to match the
 * token's square, or the request is refused.
 */
const ask = (on: CampaignTable, column: number, fields: object = {}) =>
  act(on, ana, 'map-move-request', {
    requestId: `r${column}`,
    mapId: 'hall',
    grid: canonicalJson(mapOf(on)?.grid),
    tokenId: 'ana-token',
    before: { column: 1, row: 1 },
    after: { column, row: 1 },
    ...fields,
  })
const review = (on: CampaignTable, requestId: string, approve: boolean) =>
  act(on, dm, 'map-move-request-review', { requestId, approve })
const requests = ({ journal }: CampaignTable) =>
  journal.world?.moveRequests?.map(({ id, status, reason }) => [id, status, reason])
const columnOf = (on: CampaignTable) => mapOf(on)?.tokens?.[0]?.column

test('a token moves once the DM agrees, by the newest wish alone', () => {
  const asked = ask(ask(table(), 3), 5)
  expect([requests(asked), columnOf(asked)]).toEqual([
    [
      ['r3', 'withdrawn', 'Replaced by a newer move.'],
      ['r5', 'pending', undefined],
    ],
    1,
  ])
  const moved = review(asked, 'r5', true)
  expect([columnOf(moved), moved.journal.events.at(-1)?.summary]).toEqual([5, 'Ana moved (approved by the DM)'])
  expect(() => review(moved, 'r5', true)).toThrow('This request is already decided.')
  // Starts from `asked` again, because `r5` is already decided in `moved`.
  const kept = review(asked, 'r5', false)
  expect([columnOf(kept), requests(kept)?.at(-1)]).toEqual([1, ['r5', 'denied', 'Ana stays where it is.']])
})

test('what the DM moved meanwhile stays where the DM put it', () => {
  // Square 7,7 is the last of the 8 by 8 grid. Approving `r3` afterwards doesn't throw: its
  // `before` of 1,1 no longer fits, so the request is cancelled and the token isn't pulled to
  // column 3.
  const moves = [{ tokenId: 'ana-token', before: { column: 1, row: 1 }, after: { column: 7, row: 7 } }]
  const moved = review(act(ask(table(), 3), dm, 'map-token-move', { mapId: 'hall', moves }), 'r3', true)
  expect([columnOf(moved), requests(moved)?.at(-1)?.[2]]).toEqual([7, 'Ana moved since; the request was cancelled.'])
})

test.each([
  ['where players move by themselves', table('auto'), {}, "You can't move this token on this map."],
  ['off the grid', table(), { after: { column: 9, row: 1 } }, 'Keep tokens inside the combat grid.'],
  ['from where the token isn’t', table(), { before: { column: 2, row: 1 } }, 'This token moved or changed.'],
])('nobody asks %s', (_, on, fields, sentence) => {
  expect(() => ask(on, 3, fields)).toThrow(sentence)
})
