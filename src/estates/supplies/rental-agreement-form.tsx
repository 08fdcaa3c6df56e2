/*
 * Shows the tenancy of a property, as a sentence for players and as an editable agreement for the
 * DM. Both views read one draft, which starts from the stored rental or, where there is none, from
 * terms suggested by `newRental`. The reason for a pause is worked out from that draft, so the DM
 * sees the effect of a change before saving it with an `estate-rent` command.
 */
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { periodText } from '#model/base/text.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import type { PropertyRental } from '#model/records/estates/property-rental.ts'
import type { PropertySite } from '#model/records/estates/property-site.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { rentPause } from '#model/rules/estates/operating-readiness.ts'
import { siteTemplates } from '#model/rules/estates/property-storage.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import type { PropertyPart } from '../operations/property-part.ts'
import './supplies.css'

/** Who lives at a property, and what it pays. Only the DM agrees on it. */
export function RentalAgreementForm({ holding, site, state }: PropertyPart) {
  const isDm = useSeat().role === 'dm'
  // Undefined until an agreement has been recorded. This decides both what the draft starts from
  // and what the command names as `before`.
  const stored = state.rentals.find(({ propertyId }) => propertyId === holding.id)
  const draft = useDraft({
    form: `rental/${holding.id}`,
    subject: 'property operation',
    stored: stored ?? newRental(holding.id, site, state),
  })
  // The finance rules matter here because money owed on them can pause the rent.
  const rules = useLedgerValue(({ journal }) => parseFinance(journal.finance).rules) ?? []
  const { tenant, occupied, incomeCopper, upkeepCopper, periodDays } = draft.draft
  // Gives the reason as text that completes a sentence, such as "nobody lives there", or something
  // falsy while rent is due.
  const pause = rentPause(draft.draft, state, rules, site, holding)
  // This return has to stay below the hooks above, since React needs the same hooks on each render
  // whatever the role.
  if (!isDm)
    return (
      <p className="work-wide">
        {tenant || 'No tenant'} · {occupied ? 'Occupied' : 'Vacant'} · {pause ? 'Rental paused' : 'Rental active'}. Rent{' '}
        {formatCopper(incomeCopper)}, upkeep {formatCopper(upkeepCopper)} per {periodText(periodDays)}. The DM controls
        tenancy terms.
      </p>
    )
  // Typing the first letter of a name into an empty field also ticks residence and schedules.
  // Later letters leave the ticks alone, so a DM who clears one keeps that choice while finishing
  // the name. Emptying the field does not clear them.
  const { change } = draft
  // Without a stored agreement `before` is null, although the draft does have a base: that base is
  // a suggestion which was never recorded.
  return (
    <div className="work-wide tenancy">
      <PropertyCommandForm
        title="Rental agreement"
        look="columns"
        variant={draft.isDirty ? 'primary' : 'secondary'}
        edit={draft}
        command={() => ({ kind: 'estate-rent', before: stored ? draft.base : null, rental: draft.draft })}
      >
        <TextField
          label="Tenant / household"
          maxLength={160}
          value={tenant}
          onChange={(text) =>
            // Whoever moves in pays, unless the DM says otherwise.
            change({ tenant: text, ...(!tenant && text && { occupied: true, active: true }) })
          }
        />
        <CoinAmountField label="Rent income (copper)" {...draft.field('incomeCopper')} />
        <CoinAmountField label="Separate upkeep (copper)" {...draft.field('upkeepCopper')} />
        <NumberField label="Rental period (campaign days)" min={1} max={3650} {...draft.field('periodDays')} />
        <LongTextField label="Tenancy and owner storage notes" rows={2} maxLength={2000} {...draft.field('notes')} />
        <div className="tenancy-ticks">
          <CheckboxRow label="Tenant is in residence" {...draft.tick('occupied')} />
          <CheckboxRow label="Activate rental schedules" {...draft.tick('active')} />
        </div>
        {incomeCopper > 0 && (
          <p className="work-wide">
            {pause ? (
              <>
                <strong>Paused</strong>: {pause}.
              </>
            ) : (
              `${tenant || 'The tenant'} pays ${formatCopper(incomeCopper)} every ${periodText(periodDays)}.`
            )}
          </p>
        )}
        <p className="small hint work-wide">
          Tenant goods are not added to party inventory. Rent pauses when occupancy, condition or required operating
          staff prevent it; arrears remain recorded.
        </p>
      </PropertyCommandForm>
    </div>
  )
}

/** The terms that the property's kind suggests, with nobody living there yet. */
function newRental(propertyId: string, site: PropertySite, state: PropertyOperationsState): PropertyRental {
  // Takes the first template that has rental terms. Templates without any are passed over.
  const terms = siteTemplates(state, site).find(({ rental }) => rental)?.rental
  // The order matters: template terms replace the zeros and the 30 days above them, while `notes`
  // comes after and stays empty. A mill, for example, starts at 850 copper rent, 120 upkeep and 14
  // days. With no template the spread adds nothing and the plain values remain.
  return {
    propertyId,
    tenant: '',
    occupied: false,
    active: false,
    incomeCopper: 0,
    upkeepCopper: 0,
    periodDays: 30,
    ...terms,
    notes: '',
  }
}
