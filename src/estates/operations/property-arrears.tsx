import { useLedgerValue } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { PropertyCommandForm } from './property-command-form.tsx'

/** Wages, upkeep and the like that fell due and couldn't be paid. */
export function PropertyArrears({ propertyId }: { propertyId: string }) {
  const rules = useLedgerValue(({ journal }) =>
    parseFinance(journal.finance).rules.filter(
      ({ holdingId, estateOperation, arrears }) => holdingId === propertyId && estateOperation && arrears > 0,
    ),
  )
  if (!rules?.length) return null
  return (
    <div className="operations-arrears">
      {rules.map(({ id, name, arrears }) => (
        <PropertyCommandForm
          key={id}
          title={`Settle arrears: ${name}`}
          label={`Pay ${formatCopper(arrears)}`}
          variant="secondary"
          command={() => ({ kind: 'estate-arrears', ruleId: id, copper: arrears })}
        >
          <p className="say">
            Recorded unpaid expense: {formatCopper(arrears)}. Pausing or dismissing a contract does not forgive it.
          </p>
        </PropertyCommandForm>
      ))}
    </div>
  )
}
