import { useLedgerValue } from '#ledger/use-ledger.ts'
import { useHistoryState } from './use-history.ts'

type Cleared = 'transactions' | 'activity' | 'rolls' | 'price changes' | 'character edits'

/**
 * What an empty list of them says. A session that ends takes them along into its report, and a shared campaign sends the
 * latest transactions first: there is nothing "yet" only before all that.
 */
export function useNoneYet(what: Cleared, yet: string): string {
  // An evening without a named session leaves only its report.
  const isFirst =
    useLedgerValue(
      ({ journal: { sessions, reports } }) =>
        !reports?.length && sessions.every(({ endedAt }) => endedAt === undefined),
    ) ?? true
  const { more } = useHistoryState().ledger
  if (more && what === 'transactions') return 'No transactions among those loaded so far.'
  return isFirst ? yet : `No ${what} since the last session ended.`
}
