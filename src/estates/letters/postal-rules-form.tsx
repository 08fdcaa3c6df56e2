/*
 * Edits the postal rules as one draft: the fee, the delivery time and the list of shops that take
 * letters. The inputs and checkboxes change only the draft, and the form sends it whole, together
 * with the rules it was based on. The heading's hint reads the stored rules instead, so it changes
 * only once the new ones are recorded.
 */
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import './letters.css'

/** The DM says what letters to managers cost, how long they take, and which shops take them. */
export function PostalRulesForm({ state: { postal } }: { state: PropertyOperationsState }) {
  const shops = useLedgerValue((table) => table.shops) ?? []
  const draft = useDraft({ form: 'postal', subject: 'property operation', stored: postal })
  // The offices of the draft, not the stored ones, so that the checkboxes show what was just
  // ticked.
  const { offices } = draft.draft
  const { change } = draft
  return (
    <FoldSection
      look="plain"
      title="City post offices & delivery rules"
      hint={
        postal.offices.length > 0
          ? `${countOf(postal.offices.length, 'office')} · a letter costs ${formatCopper(postal.feeCopper)}`
          : 'None yet'
      }
    >
      <PropertyCommandForm
        title="Postal rules"
        look="columns"
        variant={draft.isDirty ? 'primary' : 'secondary'}
        edit={draft}
        command={() => ({ kind: 'estate-postal', before: draft.base, postal: draft.draft })}
      >
        <CoinAmountField label="Postage per letter (copper)" {...draft.field('feeCopper')} />
        <NumberField label="Letter delivery (campaign days)" max={3650} {...draft.field('deliveryDays')} />
        <ul className="work-wide post-offices">
          {shops.map(({ id, name }) => {
            // A shop is a post office exactly when the list has an entry for it; there is no entry
            // that says “no”.
            const office = offices.find(({ shopId }) => shopId === id)
            // The shop's own entry is left out before a new one is appended, so no shop is listed
            // twice. With offices A and B, ticking C gives A, B, C, and then clearing A leaves B,
            // C. An office whose shop isn't in the list gets no row but stays in the draft.
            const others = offices.filter(({ shopId }) => shopId !== id)
            // A newly ticked office starts without the town exception, even if it had one before
            // it was cleared. The exception's own handler may compare by identity, because
            // `office` was found in this very `offices` array.
            return (
              <li key={id}>
                <CheckboxRow
                  label={`Post office: ${name}`}
                  checked={office !== undefined}
                  onChange={(isOffice) =>
                    change({ offices: isOffice ? [...others, { shopId: id, allowTown: false }] : others })
                  }
                />
                {office && (
                  <CheckboxRow
                    label="DM exception: allow letters from a town"
                    checked={office.allowTown}
                    onChange={(allowTown) =>
                      change({ offices: offices.map((each) => (each === office ? { ...each, allowTown } : each)) })
                    }
                  />
                )}
              </li>
            )
          })}
        </ul>
        <p className="small hint work-wide">
          Assign the shop to the existing city or area location. Closed offices and unknown party locations cannot
          dispatch letters.
        </p>
      </PropertyCommandForm>
    </FoldSection>
  )
}
