import { FinanceDesk } from '#trade/desk/finance-desk.tsx'
import { EconomicRules } from './economic-rules.tsx'

/** What the campaign's money follows: agreements that repeat, and the rules of its prices. */
export function FinancialSettings() {
  return (
    <>
      <FinanceDesk section="settings" />
      <EconomicRules />
    </>
  )
}
