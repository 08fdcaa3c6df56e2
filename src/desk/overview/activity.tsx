import { ArrowDownLeft, ArrowUpRight } from 'lucide-react'
import { lazy, Suspense } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { toldSummary } from '#model/rules/ledger/voided-line.ts'
import { partyPurses } from '#party/party-purses.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { useMediaQuery } from '#platform/use-media-query.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { useHistoryState } from '#shell/history/use-history.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { AccountPicture } from '#ui/icons/account-picture.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { CoinStack } from '#ui/money/coin-stack.tsx'
import { SignedAmount } from '#ui/money/signed-amount.tsx'
import { latestEntries } from './latest-entries.ts'
import { relativeAge } from './relative-age.ts'

const WideDeskPanels = lazy(async () => ({ default: (await import('./wide-desk-panels.tsx')).WideDeskPanels }))

interface AccountsProps {
  purses: readonly Purse[]
  isDm: boolean
}

/** What moved lately, who has what, and what was said last. */
export function Activity() {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const isWide = useMediaQuery('(min-width: 1024px)')
  const purses = useLedgerValue((table) => partyPurses(table, seat)) ?? []
  const message = useLedgerValue(({ notes }) => latestEntries(notes, 1)[0]?.text)
  return (
    <div className="overview-activity" data-beside={!isDm || undefined}>
      {isDm && isWide ? (
        <Suspense fallback={<p role="status">Loading…</p>}>
          <WideDeskPanels />
        </Suspense>
      ) : (
        <RecentActivity purses={purses} isDm={isDm} />
      )}
      <div>
        <Funds purses={purses} isDm={isDm} />
        {message !== undefined && (
          <AppLink href="/share" className="overview-row mt-4">
            <NavigationEmblem icon="message" size={40} />
            <span className="min-w-0">
              <span className="block font-semibold">Latest message</span>{' '}
              <span className="small hint block truncate">{message}</span>
            </span>
            <span className="arrow">→</span>
          </AppLink>
        )}
      </div>
    </div>
  )
}

function RecentActivity({ purses, isDm }: AccountsProps) {
  const { more } = useHistoryState().ledger
  const { ledgerRows } = usePreferences().prefs
  const ledger = useLedgerValue((table) => table.ledger) ?? []
  const names = new Map(purses.map(({ id, name }) => [id, name]))
  const lines = ledger.filter(({ purseId }) => names.has(purseId))
  const latest = latestEntries(lines, ledgerRows)
  return (
    <section aria-labelledby="recent-activity">
      <div className="section-head">
        <h2 className="subheading" id="recent-activity">
          Recent activity
        </h2>
        <FeatureLink feature={isDm ? 'reports' : 'finances'}>Full ledger</FeatureLink>
      </div>
      {latest.length === 0 ? (
        <EmptyState
          title="No transactions yet"
          body="Record a payment or trade at a shop to see your activity."
          // Players ask for payments at the Bank.
          action={
            isDm && (
              <AppLink href="/party?action=pay" className="link">
                Record a payment <span className="arrow">→</span>
              </AppLink>
            )
          }
        />
      ) : (
        <>
          <p className="small hint">
            Latest {latest.length} of {lines.length}
            {more && '+'} transactions
          </p>
          <ul>
            {latest.map((line) => (
              <ActivityRow key={line.id} line={line} account={names.get(line.purseId) ?? ''} />
            ))}
          </ul>
        </>
      )}
    </section>
  )
}

function ActivityRow({ line: { summary, copper, at }, account }: { line: LedgerLine; account: string }) {
  const isIn = copper >= 0
  const Arrow = isIn ? ArrowDownLeft : ArrowUpRight
  return (
    <li className="overview-row">
      <Arrow className={isIn ? 'ico gain' : 'ico loss'} aria-hidden />
      <span className="min-w-0">
        <span className="block font-semibold">{toldSummary(summary)}</span>{' '}
        <span className="small hint">
          {account} · {relativeAge(at)}
        </span>
      </span>
      <SignedAmount copper={copper} label={formatCopper(Math.abs(copper))} />
    </li>
  )
}

function Funds({ purses, isDm }: AccountsProps) {
  return (
    <section aria-labelledby="overview-funds">
      <div className="section-head">
        <h2 className="subheading" id="overview-funds">
          {isDm ? 'Party funds' : 'Your funds'}
        </h2>
        <AppLink href="/party" className="link">
          View all <span className="arrow">→</span>
        </AppLink>
      </div>
      {purses.length === 0 && (
        <EmptyState
          title="No account assigned"
          body="Your character’s coins will appear when an account is assigned."
        />
      )}
      <ul className="overview-funds">
        {purses.slice(0, 6).map(({ id, name, kind, portrait, coins }) => (
          <li key={id}>
            <AppLink href="/party" className="overview-row">
              <AccountPicture account={{ name, kind, portrait }} />
              <span className="min-w-0">
                <span className="block font-semibold">{name}</span>{' '}
                <span className="small hint">{kind === 'party' ? 'Shared fund' : 'Character'}</span>
              </span>
              <CoinStack coins={coins} />
            </AppLink>
          </li>
        ))}
      </ul>
    </section>
  )
}
