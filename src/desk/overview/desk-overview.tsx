/*
 * Folds the campaign overview into the DM's Desk. Treasury and activity wait for the ledger to be
 * ready, while the journal and the campaign tools are drawn regardless, so backups can be reached
 * even when the ledger reports a fault.
 */
import { Suspense } from 'react'
import { useLedgerState, useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { PlaySessions } from '#encounters/journal/play-sessions.tsx'
import { formatCopper } from '#model/base/money/money-text.ts'
import { combinedWealth } from '#model/rules/party/wealth.ts'
import { RoomStatusLine } from '#shell/connection/room-status-line.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { treasuryPurses } from './accounts.ts'
import { DeskActivity } from './activity.tsx'
import { DeskTreasury } from './treasury.tsx'
import './overview.css'

/**
 * Given no loading text here, unlike on the player's page; the Suspense boundary around it shows
 * the Desk's own.
 */
const CampaignTools = lazyPart(async () => (await import('./campaign-tools.tsx')).CampaignTools)

/** The campaign's money and what happened lately, folded into the DM's Desk. */
export function DeskOverview() {
  const { ready, fault } = useLedgerState()
  const loading = <p role="status">Loading…</p>
  return (
    <>
      <RoomStatusLine />
      {ready ? (
        <>
          <TreasuryFold />
          <FoldSection title="Activity & balances" hint="Recent transactions, review queue, balances and messages.">
            <DeskActivity />
          </FoldSection>
        </>
      ) : (
        !fault && loading
      )}
      <div id="journal" className="scroll-mt-24">
        <PlaySessions />
      </div>
      <FoldSection title="Campaigns & backups" hint="Display options, copies, and which campaign is open.">
        <Suspense fallback={loading}>
          <CampaignTools />
        </Suspense>
      </FoldSection>
    </>
  )
}

/** Its sums change with every purchase, which needn't draw the rest again. */
function TreasuryFold() {
  const seat = useSeat()
  // Returns the finished sentence instead of the sums, so a change that leaves both amounts alike
  // yields an equal value. With 1000 copper on a character, 5000 in the shared fund and one
  // holding worth 1 gp, it reads "60 gp in coins · 1 gp in holdings".
  const treasury = useLedgerValue((table) => {
    const { coin, items, property } = combinedWealth(treasuryPurses(table, seat), table.holdings)
    return `${formatCopper(coin)} in coins · ${formatCopper(items + property)} in holdings`
  })
  return (
    <FoldSection title="Campaign treasury" hint={treasury}>
      <DeskTreasury />
    </FoldSection>
  )
}
