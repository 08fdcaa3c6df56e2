/*
 * Draws an offer's two sides as halves, each with its participant, coins and goods. The goods are
 * read from the `before` text that the offer carries, not from the table's holdings, so a lot
 * still reads as it was offered after it has changed hands. The table is only passed on to the
 * participant cards. Pending offers and opened history entries are drawn through the same
 * component.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import { cutText } from '#model/base/text.ts'
import { copperToCoins } from '#model/base/money/coins.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { BarterTrade, TradeSide } from '#model/records/npcs/barter-trade.ts'
import { itemDetailsLabel } from '#model/rules/items/item-details.ts'
import { usesForNewLot } from '#model/rules/items/lot-uses.ts'
import { readLot } from '#model/rules/npcs/barter/trade-side.ts'
import { CoinStack } from '#ui/money/coin-stack.tsx'
import { BarterLotArt } from '#world/counter/lot-tile.tsx'
import { BarterParticipantCard } from './participant-card.tsx'

/** What both sides laid on the table, as it was recorded with the offer. */
export function BarterReadout({ table, offer: { left, right } }: { table: CampaignTable; offer: BarterTrade }) {
  return (
    <div className="barter-halves">
      <Side table={table} side={left} />
      <Side table={table} side={right} />
    </div>
  )
}

const noteLength = 160

/**
 * A side that gives nothing says so twice, with “0 cp” and “No goods offered”, so a one-sided
 * offer can't be mistaken for one that failed to load.
 */
function Side({ table, side: { purseId, copper, items } }: { table: CampaignTable; side: TradeSide }) {
  return (
    <div>
      <BarterParticipantCard table={table} id={purseId} />
      <p className="barter-coins">
        {copper > 0 ? <CoinStack coins={copperToCoins(copper)} /> : <span className="hint">0 cp</span>}{' '}
        <span className="hint">offered</span>
      </p>
      {items.length === 0 && <p className="hint">No goods offered</p>}
      <ul>
        {items.map(({ holdingId, quantity, before }) => {
          // `quantity` is what is offered, `lot.quantity` what the recorded lot held. With 2 of 5
          // offered, the worth counts 2, and `usesForNewLot` is told that 3 stay behind.
          const lot = readLot(before)
          if (!lot) return null
          const worth = `${formatCopper(lot.unitCopper * quantity)} recorded value`
          // Nobody buys an empty wand unseen.
          const state = itemDetailsLabel({ ...lot, uses: usesForNewLot(lot, lot.quantity - quantity) })
          // Trimmed first, so notes of mere blanks draw no quotation marks, and blanks at the ends
          // don't count towards the 160: a note of 160 characters stands whole, one of 161 is cut
          // and gets the ellipsis.
          const notes = lot.notes.trim()
          return (
            <li key={holdingId} className="barter-goods">
              <BarterLotArt holding={lot} />
              <span>
                <span className="font-semibold">
                  {quantity} × {lot.name}
                </span>
                <span className="small hint block">
                  {lot.kind === 'property' && 'Property deed · '}
                  {worth}
                  {state && ` · ${state}`}
                </span>
                {notes && (
                  <span className="small hint block">
                    “{cutText(notes, noteLength)}
                    {notes.length > noteLength && '…'}”
                  </span>
                )}
              </span>
            </li>
          )
        })}
      </ul>
    </div>
  )
}
