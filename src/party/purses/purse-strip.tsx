/*
 * Shows the coins of one or more purses as a single stack, with buttons that hand the actual work
 * to the parent through callbacks. It keeps no state: sums and permissions are worked out afresh
 * from the purses on each draw.
 */
import { type Coin, coinsToCopper } from '#model/base/money/coins.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { mayEditSheetField } from '#model/rules/characters/may-edit-sheet-field.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { characterSheetHref } from '#shell/links/anchors.ts'
import { Button } from '#ui/controls/button.tsx'
import { CoinStack } from '#ui/money/coin-stack.tsx'

/**
 * canSplit governs both splitting buttons. Selling also needs a party fund among the purses, but
 * unlike Split it stays enabled when there are no coins.
 */
interface PurseStripProps {
  purses: readonly Purse[]
  canSplit: boolean
  onGive: () => void
  onSplit: () => void
  onSellSplit: () => void
}

/** A player's coins in one line, with what can be done with them. */
export function PurseStrip({ purses, canSplit, onGive, onSplit, onSellSplit }: PurseStripProps) {
  // Sums one kind of coin without carrying over: purses with 3 gp 12 sp and 5 gp 4 sp give 8 gp 16
  // sp. No purses at all give 0.
  const total = (coin: Coin) => purses.reduce((sum, purse) => sum + purse.coins[coin], 0)
  const coins = { pp: total('pp'), gp: total('gp'), ep: total('ep'), sp: total('sp'), cp: total('cp') }
  // Whoever may enter their own looks for the place here.
  const open = purses.find(
    (purse) =>
      purse.kind === 'character' && (mayEditSheetField(purse, 'coins') || mayEditSheetField(purse, 'equipment')),
  )
  // When several characters may be edited, the link goes to the first in the order of purses; when
  // none may, the line is left out.
  return (
    <section
      aria-label="Coins"
      className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 border-b border-line pb-4 mb-4"
    >
      {purses.length > 1 && <p className="small hint basis-full">{purses.map((purse) => purse.name).join(' · ')}</p>}
      <CoinStack coins={coins} />
      <div className="ml-auto flex flex-wrap gap-2">
        <Button onClick={onGive}>Give</Button>
        {canSplit && (
          <Button variant="secondary" onClick={onSplit} disabled={coinsToCopper(coins) === 0}>
            Split
          </Button>
        )}
        {canSplit && purses.some(({ kind }) => kind === 'party') && (
          <Button variant="secondary" onClick={onSellSplit}>
            Sell & split
          </Button>
        )}
      </div>
      {open && (
        <p className="small hint basis-full">
          Your DM lets you enter what you own: open <TextLink href={characterSheetHref(open.id)}>your sheet</TextLink>,
          then Edit sheet → Inventory & currency.
        </p>
      )}
    </section>
  )
}
