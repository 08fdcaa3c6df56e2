import { removedPurse } from '#model/records/characters/purse.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { runningSessionTotals } from '#model/rules/journal/period-totals.ts'
import { toldLine } from '#model/rules/ledger/told-summary.ts'
import { openShops } from '#model/rules/market/open-shops.ts'
import { financialRequests } from '#model/rules/review/review-queue.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { LedgerCoverageNote } from '#shell/history/earlier-entries.tsx'
import { useHistoryState } from '#shell/history/use-history.ts'
import { useNoneYet } from '#shell/history/use-none-yet.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { SignedAmount } from '#ui/money/signed-amount.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { latestTransactions } from './latest-entries.ts'

/** Where the Desk has room for it: the latest transactions, what is asked for, and what the session moved. */
export function WideDeskPanels() {
  return (
    <div className="wide-panels">
      <LatestTransactions />
      <div>
        <Requests />
        <SessionEconomy />
      </div>
    </div>
  )
}

/**
 * Joins each of the latest entries with the name of its purse, and sets the number shown against
 * the number of entries in the ledger. The empty state depends on that whole number, not on the
 * rows picked.
 */
function LatestTransactions() {
  // Set when the ledger at hand isn't all there is. The count then gets a plus: 120 entries are
  // given as “120+”.
  const { more } = useHistoryState().ledger
  const { ledgerRows } = usePreferences().prefs
  // A purse that is gone leaves `account` undefined. The table below relies on this, because the
  // default `removedPurse` in its destructuring steps in for undefined alone.
  const shown = useLedgerValue(({ ledger, purses }) => ({
    all: ledger.length,
    latest: latestTransactions(ledger, ledgerRows).map((line) => ({
      line,
      account: findById(purses, line.purseId)?.name,
    })),
  }))
  const { all, latest } = shown ?? { all: 0, latest: [] }
  // Asked for at each drawing, though only an empty ledger shows it, because a hook can't be
  // called under a condition.
  const none = useNoneYet('transactions', 'No transactions recorded yet.')
  return (
    <section aria-labelledby="latest-transactions">
      <div className="section-head">
        <h2 className="subheading" id="latest-transactions">
          Recent activity
        </h2>
        <FeatureLink feature="reports" anchor="full-activity">
          Full ledger
        </FeatureLink>
      </div>
      <p className="small hint">
        {all > 0
          ? `Latest ${latest.length} of ${countOf(more ? `${all}+` : all, 'transaction')}`
          : 'Campaign transactions appear here as you play.'}
      </p>
      {all === 0 ? (
        <p className="py-3">
          {none} <ArrowLink href="/party?section=funds&action=pay">Record a payment</ArrowLink>
        </p>
      ) : (
        <table className="latest-table">
          <thead>
            <tr>
              <th scope="col">Transaction</th>
              <th scope="col">Purse</th>
              <th scope="col">When</th>
              <th scope="col">Coin movement</th>
            </tr>
          </thead>
          <tbody>
            {latest.map(({ line, account = removedPurse }) => (
              <tr key={line.id}>
                <td>{toldLine(line)}</td>
                <td>{account}</td>
                <td>
                  <time dateTime={new Date(line.at).toISOString()}>{formatMoment(line.at)}</time>
                </td>
                <td>
                  <SignedAmount copper={line.copper} label={formatCopper(Math.abs(line.copper))} />
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </section>
  )
}

/**
 * Turns the requests for payments and loans into rows of one shape, so that the list below needn't
 * know the kinds apart. A request without an amount counts as 0 copper, and one without a note
 * says so.
 */
function Requests() {
  const requests =
    useLedgerValue((table) =>
      financialRequests(table).map(({ key, kind, purseId = '', who, what, copper = 0 }) => {
        // Only a payment can be unassigned. A loan whose purse isn't found still goes by `who`.
        const isUnassigned = kind === 'payment' && !findById(table.purses, purseId)
        return {
          key,
          name: isUnassigned ? 'Unassigned' : who,
          kind: kind === 'loan' ? 'Loan' : 'Payment',
          what,
          copper,
        }
      }),
    ) ?? []
  return (
    <section aria-labelledby="financial-requests">
      <div className="section-head">
        <h2 className="subheading" id="financial-requests">
          Financial requests
        </h2>
        <FeatureLink feature="bank">Open Bank</FeatureLink>
      </div>
      <p className="small hint">{countOf(requests.length, 'pending request')}</p>
      {requests.length === 0 && (
        <p className="py-2">All caught up. Payment and loan requests will appear here for review.</p>
      )}
      <ul className="lines">
        {requests.map(({ key, name, kind, what, copper }) => (
          <li key={key}>
            <span className="py-1.5">
              <strong className="block font-semibold">{name}</strong>{' '}
              <span className="small hint">
                {kind} · {what || 'No note'}
              </span>
            </span>
            <Worth copper={copper} />
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * Shows the totals of the running session, or a hint to start one when `runningSessionTotals`
 * gives nothing. Received, spent and net keep the order in which they are written, since
 * `Object.entries` follows it for such keys.
 */
function SessionEconomy() {
  const totals = useLedgerValue(runningSessionTotals)
  // Read on its own for the coverage note, which needs the entries themselves beside the start of
  // the session.
  const ledger = useLedgerValue((table) => table.ledger) ?? []
  // Shops are counted here without a list of ids, unlike for a player in the treasury. With two
  // open out of five the text is “2 / 5”. The holdings are those of the whole table, whoever has
  // them.
  const counts = useLedgerValue(({ shops, holdings }) => ({
    shops: `${openShops(shops).length} / ${shops.length}`,
    holdings: holdings.length,
  }))
  return (
    <section aria-labelledby="session-economy">
      <h2 className="subheading" id="session-economy">
        Session & economy
      </h2>
      {totals ? (
        <>
          <p className="font-semibold">{totals.session.name}</p>
          <dl className="lines">
            {Object.entries({
              Received: totals.received,
              Spent: totals.spent,
              'Net coin movement': totals.net,
            }).map(([label, copper]) => (
              <FactRow key={label} label={label}>
                <Worth copper={copper} />
              </FactRow>
            ))}
          </dl>
          <p className="small hint">Coins that characters gave each other are left out.</p>
          <LedgerCoverageNote since={totals.session.startedAt} ledger={ledger} />
        </>
      ) : (
        <p className="small hint">No active session. Start one to track this session’s received and spent coins.</p>
      )}
      <dl className="lines">
        <FactRow label="Open shops" className="figure font-semibold">
          {counts?.shops}
        </FactRow>
        <FactRow label="Inventory entries" className="figure font-semibold">
          {counts?.holdings}
        </FactRow>
      </dl>
      <FeatureLink feature="journal">Session journal</FeatureLink>
    </section>
  )
}
