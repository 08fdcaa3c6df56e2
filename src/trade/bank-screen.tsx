/*
 * Shows the bank in two forms, one for the DM and one for players. Both hold the same list of
 * financial requests with the service requests inside it; the DM's adds the campaign's totals and
 * the lending desk, the player's adds their own loans and a form to ask for one. Both read the
 * campaign through `useTable` and have to cope with its absence at first.
 */
import { useLocation } from '@tanstack/react-router'
import { approvalText, FinancialRequests } from '#encounters/journal/financial-requests.tsx'
import { useTable } from '#ledger/use-ledger.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { hasPendingDowntime } from '#model/rules/finance/pending-downtime.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { FeatureGround, type FeatureProps } from '#shell/features/feature-screen.tsx'
import { FinanceReadinessNotice } from '#shell/finance-readiness-notice.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { ServiceRequestList } from '#world/services/service-request-list.tsx'
import { campaignRecordsOnly, CampaignTotals } from './desk/desk-head.tsx'
import { FinanceDesk } from './desk/finance-desk.tsx'
import { OwnLoans } from './finances/player-finances.tsx'
import { LoanRequestPanel } from './loan-request-panel.tsx'

/** Where players ask for money and pay it back, the DM lends it, and everybody follows what was asked. */
export function BankScreen({ dm }: FeatureProps) {
  // Two components rather than one with branches, so that each calls just the hooks it needs.
  return dm ? <LoanOffice /> : <BankCounter />
}

function LoanOffice() {
  const table = useTable()
  // The totals and the check for pending downtime need a table, so the whole office waits for it.
  if (!table) return null
  return (
    <>
      <CampaignTotals table={table} />
      <FinanceReadinessNotice pendingDowntime={hasPendingDowntime(table)} />
      <FinancialRequests>
        <ServiceRequestList />
      </FinancialRequests>
      <FinanceDesk section="bank" />
      <FoldSection
        look="plain"
        title="How loans, approvals and repayments work"
        hint="Loan officer desk · applications, terms and repayments"
      >
        <div className="grid gap-2 max-w-176 small hint">
          <p>{approvalText}</p>
          <p>{campaignRecordsOnly}</p>
        </div>
      </FoldSection>
    </>
  )
}

/**
 * Unlike the office, the counter is drawn before there is a table; only the player's loans wait
 * for it.
 */
function BankCounter() {
  // The bank comes from the address's search part and may be absent. The cast checks nothing, so
  // the value is whatever the address holds. Selecting this one field spares a render when other
  // parts of the address change.
  const bank = useLocation({ select: ({ search }) => (search as { bank?: string }).bank })
  const table = useTable()
  return (
    <>
      <FeatureGround>
        <p>
          Campaign day <strong>{parseFinance(table?.journal.finance).day}</strong>
        </p>
        <FeatureLink feature="finances" />
      </FeatureGround>
      <div className="owing">
        {table && <OwnLoans table={table} bank />}
        <div className="grid gap-6">
          <LoanRequestPanel bankProviderId={bank} />
          <FinancialRequests>
            <ServiceRequestList />
          </FinancialRequests>
        </div>
      </div>
    </>
  )
}
