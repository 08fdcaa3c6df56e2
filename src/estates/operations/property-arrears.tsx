/*
 * Shows a payment form for each finance rule of a property that has unpaid expenses. The rules are
 * read from the campaign's finances, and each form sends the rule's id with the amount to pay. A
 * rule paid in full no longer passes the filter, so its form goes away.
 */
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { FinanceRule } from '#model/records/finance/finance-rule.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { PropertyCommandForm } from './property-command-form.tsx'

/** Wages, upkeep and the like that fell due and couldn't be paid. */
export function PropertyArrears({ propertyId }: { propertyId: string }) {
  const rules = useLedgerValue(({ journal }) =>
    parseFinance(journal.finance).rules.filter(
      ({ holdingId, estateOperation, arrears }) => holdingId === propertyId && estateOperation && arrears > 0,
    ),
  )
  // Covers both a ledger that isn't read yet and a property that owes nothing.
  if (!rules?.length) return null
  return (
    <div className="operations-arrears">
      {rules.map((rule) => (
        <ArrearsForm key={rule.id} rule={rule} />
      ))}
    </div>
  )
}

function ArrearsForm({ rule: { id, name, arrears } }: { rule: FinanceRule }) {
  /** All of it, until somebody types less. */
  const edit = useDraft<{ typed?: number | undefined }>({
    form: `arrears/${id}`,
    subject: 'payment of arrears',
    blank: () => ({}),
  })
  // While nothing is typed the amount follows the debt: at 120 owed the form offers 120, and if
  // that grows to 150, it offers 150. A typed 50 stays 50.
  const copper = edit.draft.typed ?? arrears
  return (
    <PropertyCommandForm
      title={`Settle arrears: ${name}`}
      label={`Pay ${formatCopper(copper)}`}
      variant="secondary"
      command={() => ({ kind: 'estate-arrears', ruleId: id, copper })}
      edit={edit}
      onRecorded={edit.discard}
    >
      <p className="say">
        Recorded unpaid expense: {formatCopper(arrears)}. Pausing or dismissing a contract does not forgive it.
      </p>
      <CoinAmountField
        label="Amount to pay (copper)"
        min={1}
        max={arrears}
        value={copper}
        onChange={(typed) => edit.change({ typed })}
      />
    </PropertyCommandForm>
  )
}
