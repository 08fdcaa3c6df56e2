/*
 * Shows what the seat has: coin and wealth, what moved lately, counts with links, and a few
 * shortcuts. The sheet and the facts both start from the purses that `treasuryPurses` gives for
 * the seat, and work out their figures from the table inside `useLedgerValue`. `movement` supplies
 * the sheet's line on recent coin, over the running session or else since midnight. The parts pass
 * nothing to each other: each reads the seat for itself, and its role decides which facts,
 * shortcuts and title appear.
 */
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { openShops } from '#model/rules/market/open-shops.ts'
import { periodTotals } from '#model/rules/journal/period-totals.ts'
import { combinedWealth } from '#model/rules/party/wealth.ts'
import { partyPurses } from '#party/party-purses.ts'
import { useTimely } from '#platform/while-seen.ts'
import { LedgerCoverageNote } from '#shell/history/earlier-entries.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import type { Seat } from '#storage/device/seat.ts'
import { buttonClass } from '#ui/controls/button.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { SignedAmount } from '#ui/money/signed-amount.tsx'
import { useDollarEstimate } from '#ui/money/use-dollar-estimate.ts'
import { GreatWorth, Worth } from '#ui/money/worth.tsx'
import { treasuryPurses } from './accounts.ts'
import { campaignNow } from '#storage/state/room-link.ts'

/**
 * The seat's role is the key, so a new role needs a list here. The first entry of a list becomes
 * the primary button, and the labels serve as React keys, so they must differ within a list.
 */
const actions = {
  dm: [
    ['Add loot', '/party?action=add'],
    ['Review requests', '/features/review'],
    ['Manage shops', '/market'],
    ['Economy rules', '/features/financial'],
  ],
  player: [
    ['Your inventory', '/?view=sheet'],
    ['Give', '/party?action=give'],
    ['Browse market', '/market'],
    ['Your party', '/party'],
  ],
} as const

/** What has moved in the session that goes on, or today. */
function movement(table: CampaignTable, seat: Seat, midnight: number) {
  // A session without `endedAt` is the one that runs; if there are several, the first counts.
  const session = table.journal.sessions.find(({ endedAt }) => endedAt === undefined)
  // The purses change with the period: a running session counts those of the treasury, a day
  // without one those of `partyPurses`.
  const purses = session ? treasuryPurses(table, seat) : partyPurses(table, seat)
  const ids = purses.map(({ id }) => id)
  const period = session ?? { startedAt: midnight }
  return {
    session: session?.name,
    // What moved before went into the report of the evening that ended, whether or not its session had a name.
    followsSession: table.journal.reports?.some(({ at }) => at > midnight),
    since: period.startedAt,
    net: periodTotals(table.ledger, period, ids).net,
  }
}

export function DeskTreasury() {
  return (
    <div className="treasury">
      <TreasurySheet />
      <div className="grid gap-4">
        <TreasuryFacts />
        <TreasuryActions />
      </div>
    </div>
  )
}

/** How many there are of what is owned and open, each with the way there. */
export function TreasuryFacts() {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  // The purses and the counts come from one reading of the table, so they agree with each other.
  const found = useLedgerValue((table) => {
    const purses = treasuryPurses(table, seat)
    const ids = new Set(purses.map(({ id }) => id))
    const held = table.holdings.filter(({ purseId }) => ids.has(purseId))
    // A property is in two of these counts: of three holdings with one property among them,
    // `holdings` is 3 and `properties` 1.
    return {
      holdings: held.length,
      shops: openShops(table.shops, isDm ? undefined : seat.shopIds).length,
      characters: purses.length,
      properties: held.filter(({ kind }) => kind === 'property').length,
    }
  })
  // The order matters, because a DM gets only the first two through the `slice` below. A count of
  // 1 takes the singular; 0, or a count that isn't there yet, takes the plural.
  const facts = [
    ['Recorded holding', 'Recorded holdings', found?.holdings, '/party?section=funds'],
    ['Open shop', 'Open shops', found?.shops, '/market'],
    ['Character', 'Characters', found?.characters, '/party'],
    ['Property', 'Properties', found?.properties, '/party'],
  ] as const
  return (
    <nav className="treasury-facts" aria-label="What you have">
      {(isDm ? facts.slice(0, 2) : facts).map(([one, many, count, href]) => (
        <AppLink key={one} href={href}>
          <strong>{count}</strong> {count === 1 ? one : many}
        </AppLink>
      ))}
    </nav>
  )
}

/** What is done most. */
export function TreasuryActions() {
  return (
    <div className="treasury-acts">
      {actions[useSeat().role].map(([label, href], index) => (
        <AppLink key={label} href={href} className={buttonClass(index === 0 ? 'primary' : 'secondary')}>
          {label}
        </AppLink>
      ))}
    </div>
  )
}

/** What the party owns, or a player's characters. */
export function TreasurySheet() {
  const seat = useSeat()
  const wealth = useLedgerValue((table) => combinedWealth(treasuryPurses(table, seat), table.holdings))
  // `setHours` returns milliseconds, so this is a number that compares directly with the times in
  // the journal.
  const midnight = useTimely(() => new Date(campaignNow()).setHours(0, 0, 0, 0))
  const moved = useLedgerValue((table) => movement(table, seat, midnight))
  // Only coin is estimated, not holdings. Zero stands in while there is no wealth, since the hook
  // must run before the early return below.
  const estimate = useDollarEstimate()(wealth?.coin ?? 0)
  const ledger = useLedgerValue((table) => table.ledger) ?? []
  // This has to stay below the hooks, which React needs in the same order at each drawing.
  if (!wealth) return null
  const { coin, items, property, total } = wealth
  // A journal without reports leaves `followsSession` undefined, which the default turns into
  // “today”.
  const { session, followsSession = false, since = 0, net = 0 } = moved ?? {}
  // Used only when no session runs: with a report made after midnight, a net of zero reads “No
  // coin moved since the last session”.
  const otherwise = followsSession ? 'since the last session' : 'today'
  const title = seat.role === 'dm' ? 'Campaign treasury' : 'Your treasury'
  return (
    <section className="sheet treasury-sheet" data-tone="paper" aria-label={title}>
      <h2 className="caps">{title}</h2>
      <p className="mt-2">
        <GreatWorth copper={coin} className={coin >= 10_000_000 ? 'great--mid' : undefined} />
      </p>
      {estimate && <p className="small hint">{estimate}</p>}
      <p className="small my-2">
        {net === 0 ? (
          session ? (
            `No net coin movement · ${session}`
          ) : (
            `No coin moved ${otherwise}`
          )
        ) : (
          <>
            <SignedAmount copper={net} label={formatCopper(Math.abs(net))} />{' '}
            {session ? `net this session · ${session}` : `net ${otherwise}`}
          </>
        )}
      </p>
      <LedgerCoverageNote since={since} ledger={ledger} />
      <dl className="treasury-sum">
        <FactRow label="Holdings value">
          <Worth copper={items + property} />
        </FactRow>
        <div className="total summed">
          <dt>Total wealth</dt>
          <dd>
            <Worth copper={total} />
          </dd>
        </div>
      </dl>
    </section>
  )
}
