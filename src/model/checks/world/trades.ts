/*
 * Checks barter trades against themselves: who takes part, whose turn it is, and whether the
 * offered goods match the record stored with them. That record is JSON text in `before`, and it is
 * compared with the offer, not with the holdings the campaign has now.
 */
import { must, refuse } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import { z } from '../../base/schema.ts'
import type { BarterTrade, TradeSide } from '../../records/npcs/barter-trade.ts'
import type { CampaignIndex } from './campaign-index.ts'
import { assertDistinct } from './distinct.ts'

const offeredHolding = z.looseObject({ id: z.string(), purseId: z.string(), quantity: z.number() })

const assertSoundTrade = remembered(({ left, right, awaitingId }: BarterTrade) => {
  must(
    left.purseId !== right.purseId && [left.purseId, right.purseId].includes(awaitingId),
    'Invalid trade participants.',
  )
  assertSoundSide(left)
  assertSoundSide(right)
})

function assertSoundSide({ purseId, items }: TradeSide): void {
  assertDistinct(
    items.map((item) => item.holdingId),
    'offered item',
  )
  for (const item of items) {
    // Text that parses but has the wrong shape leaves `holding` undefined, which fails the test
    // below. Text that isn't JSON is refused earlier, in `readJson`, with the parser's own
    // message.
    const holding = offeredHolding.safeParse(readJson(item.before)).data
    // An offer of 2 ropes passes if the record says 2, and is refused if it says 1.
    must(
      holding?.id === item.holdingId && holding.purseId === purseId && holding.quantity >= item.quantity,
      'Invalid trade inventory receipt.',
    )
  }
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch (error) {
    return refuse(error instanceof Error ? error.message : 'Invalid trade inventory receipt.')
  }
}

export function assertTrades({ world }: CampaignIndex): void {
  for (const trade of world.trades) assertSoundTrade(trade)
}
