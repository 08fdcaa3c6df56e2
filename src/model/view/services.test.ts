/*
 * Plays purchases in random towns to check that what a player can work out from their own view
 * agrees with what the full table says. Each round seats a player, passes their view through JSON,
 * views that copy again, then quotes and buys the offers and rumours in it against both tables. A
 * table with a purchase in it may carry over into the next round.
 */
import { expect, test } from 'vitest'
import { deepFreeze } from '../base/frozen.ts'
import { attempt } from '../base/refusal.ts'
import { applyCommand } from '../engine/apply-command.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { readServices } from '../records/places/services-state.ts'
import { quoteServiceOrder } from '../rules/services/quote-service-order.ts'
import { quoteRumourPurchase } from '../rules/services/rumours.ts'
import { approvedOffers } from '../rules/services/service-offers.ts'
import { dm, money, player } from '../testing/campaign.ts'
import { Chance } from '../testing/random/chance.ts'
import { randomTown } from '../testing/random/random-town.ts'
import { someRequest } from '../testing/random/service-commands.ts'
import { playerView } from './player-view.ts'
import { seatOf } from './seat-of.ts'
import { unchecked } from '../testing/unchecked.ts'

/**
 * A refusal passes through as its sentence, so two quotes agree only if both have the same basis
 * or both are refused in the same words.
 */
const basisOf = (quote: { before: string } | string | undefined) => (typeof quote === 'object' ? quote.before : quote)

/** The campaign after a purchase, or the sentence that refuses it. */
const bought = (table: CampaignTable, command: { purseId: string }, options = {}) =>
  attempt(() => applyCommand(table, player(command.purseId), unchecked(command), options))
const left = (after: CampaignTable | string, purseId: string) =>
  typeof after === 'string' ? after : money(after, purseId)

test.each([1, 2, 3, 4])('what a player’s screen offers, the room accepts at that price, once (seed %i)', (seed) => {
  const chance = new Chance(seed * 32_452_843)
  const accepted = new Set<string>()
  let later: CampaignTable | undefined
  for (let round = 0; round < 150; round += 1) {
    // Now and then others have bought something before, or days wait for the DM.
    const table: CampaignTable = (chance.below(3) > 0 && later) || randomTown(chance)
    // A round that sells nothing leaves this unset, so the next one starts from a new town.
    later = undefined
    // Whom players don't know, nobody plays.
    const actor = seatOf(table, player(...chance.some(['ana', 'ben'], 2)))
    // `seatOf` may have dropped both purses, and then nobody is left to pay.
    if (actor.purseIds.length === 0) continue
    const sent = JSON.stringify(playerView(table, actor, { directory: true }))
    // The device looks at its copy once more through the same eyes.
    const copy = playerView(deepFreeze(JSON.parse(sent) as CampaignTable), actor, { directory: true })
    for (const provider of readServices(copy.journal.services).providers) {
      const purseId = chance.pick(actor.purseIds) ?? ''
      const purchases = [
        ...approvedOffers(provider).map((offer) => {
          // Made once, outside `quote`, so that the copy and the full table are asked for the very
          // same thing.
          const request = someRequest(copy, provider, offer, purseId, chance)
          const quote = (of: CampaignTable) => quoteServiceOrder(of, provider.id, offer.key, purseId, request)
          return { name: offer.key, quote, fields: { kind: 'service-order' as const, offerKey: offer.key, request } }
        }),
        ...(provider.rumours ?? []).map(({ id }) => {
          const quote = (of: CampaignTable) => quoteRumourPurchase(of, provider.id, id, purseId)
          return { name: `rumour-${id}`, quote, fields: { kind: 'service-rumour' as const, rumourId: id } }
        }),
      ]
      for (const { name, quote, fields } of purchases) {
        const [told, meant] = [copy, table].map((of) => attempt(() => quote(of)))
        const doing = JSON.stringify([name, fields, purseId])
        expect(basisOf(told), doing).toBe(basisOf(meant))
        if (typeof told !== 'object') continue
        const command = { ...fields, id: `c${round}`, providerId: provider.id, purseId, before: told.before }
        const done = bought(table, command)
        // The preview runs on the player's copy and the purchase on the full table: both must
        // leave the same money or give the same refusal.
        expect(left(bought(copy, command, { preview: true }), purseId), doing).toBe(left(done, purseId))
        if (typeof done === 'string') continue
        // Sending the same command again to the resulting table must be refused, or one purchase
        // could be paid for twice.
        expect(typeof bought(done, command), doing).toBe('string')
        accepted.add(name)
        // Purchases of a round all start from `table`, so only the last accepted one is kept. On a
        // draw of 0 the DM also plans a day of downtime on top of it.
        later = chance.below(9)
          ? done
          : applyCommand(done, dm, { kind: 'downtime-plan', id: 'd', days: 1, name: 'Rest' })
      }
    }
  }
  // Of every kind, some were sold.
  expect([...accepted].toSorted()).toEqual([
    'coach',
    'cure',
    'identify',
    'letter',
    'rooms',
    'rumour-character',
    'rumour-party',
    'scroll',
    'stall',
    'sword',
  ])
})
