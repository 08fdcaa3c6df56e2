import { useLocation } from '@tanstack/react-router'
import { FinancialRequests } from '#encounters/journal/financial-requests.tsx'
import type { FeatureProps } from '#shell/features/feature-screen.tsx'
import { ServiceRequestList } from '#world/services/service-request-list.tsx'
import { LoanRequestPanel } from './loan-request-panel.tsx'

/** Where players ask for money, and everybody follows what was asked. */
export function BankScreen({ dm }: FeatureProps) {
  const bank = useLocation({ select: ({ search }) => (search as { bank?: string }).bank })
  return (
    <>
      <p className="hint">
        {dm
          ? 'Loan officer desk · applications, terms and repayments'
          : 'Banking services · loans, repayments and financial requests'}
      </p>
      {!dm && <LoanRequestPanel bankProviderId={bank} />}
      <FinancialRequests>
        <ServiceRequestList />
      </FinancialRequests>
    </>
  )
}
