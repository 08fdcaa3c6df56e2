import { useLocation } from '@tanstack/react-router'
import { FinancialRequests } from '#encounters/journal/financial-requests.tsx'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import type { FeatureProps } from '#shell/features/feature-screen.tsx'
import { ServiceRequestList } from '#world/services/service-request-list.tsx'
import { FinanceDesk } from './desk/finance-desk.tsx'
import { OwnLoans } from './finances/player-finances.tsx'
import { LoanRequestPanel } from './loan-request-panel.tsx'

/** Where players ask for money and pay it back, the DM lends it, and everybody follows what was asked. */
export function BankScreen({ dm }: FeatureProps) {
  return (
    <>
      <p className="hint">
        {dm
          ? 'Loan officer desk · applications, terms and repayments'
          : 'Banking services · loans, repayments and financial requests'}
      </p>
      {dm ? <FinanceDesk section="bank" /> : <BankCounter />}
      <FinancialRequests>
        <ServiceRequestList />
      </FinancialRequests>
    </>
  )
}

function BankCounter() {
  const bank = useLocation({ select: ({ search }) => (search as { bank?: string }).bank })
  const table = useLedgerValue((whole) => whole)
  return (
    <div className="owing">
      {table && <OwnLoans table={table} bank />}
      <div className="grid gap-4">
        <LoanRequestPanel bankProviderId={bank} />
        <p>
          <FeatureLink feature="finances" />
        </p>
      </div>
    </div>
  )
}
