/*
 * Draws the terms of a staff contract for the form that holds them and keeps no state of its own.
 * Values come in as `terms`, and each edit goes out through `change` with just the fields it
 * touches. The ledger is asked only whether the property is a ship, which adds a hint to the role.
 */
import type { ReactNode } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { type EstateStaff, managerDuties } from '#model/records/estates/estate-staff.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import './staff.css'

/** What a contract says, apart from how it stands and what was spent. */
export type StaffTerms = Pick<
  EstateStaff,
  'name' | 'role' | 'wageCopper' | 'periodDays' | 'manager' | 'duties' | 'budgetCopper' | 'budgetPeriodDays' | 'notes'
>

interface ContractFieldsProps {
  /**
   * Only used to find out whether the property is a ship.
   */
  propertyId: string
  terms: StaffTerms
  /**
   * Gets a part of the terms; the caller has to merge it into the rest.
   */
  change: (changes: Partial<StaffTerms>) => void
  /**
   * Duties need no label here, because their rows stand in a group with a fixed name.
   */
  labels: Readonly<Record<Exclude<keyof StaffTerms, 'duties'>, string>>
  /** A manager's duties and budget show for others, too. */
  showsAll?: boolean
  /** Stands between the wage and the duties. */
  children?: ReactNode
}

/**
 * In days, for the wage and the budget period alike.
 */
const longestPeriod = 3650

export function ContractFields({ propertyId, terms, change, labels, showsAll = false, children }: ContractFieldsProps) {
  const { duties } = terms
  // The property is a ship if some vessel of the fleet carries its id. While there is no ledger
  // value, the hint is simply left out.
  const sails = useLedgerValue(({ journal }) =>
    readFleet(journal.fleet).vessels.some((vessel) => vessel.propertyId === propertyId),
  )
  // Both give a control its value and its handler in one spread. Within the loop over name and
  // role below, `field` is a key instead and hides this function.
  const { field, tick } = inputsFor(terms, change)
  // Unticking the manager hides the duties and the budget but doesn't clear them: they stay in
  // `terms` and show again when the tick returns. With `showsAll` they stay visible for anybody,
  // but the hint about missing duties still appears only for a manager.
  return (
    <>
      {(['name', 'role'] as const).map((field) => (
        <TextField
          key={field}
          label={labels[field]}
          hint={
            field === 'role' && sails
              ? 'A sailor, crew, navigator or captain sails the ship: one hand for each contract.'
              : undefined
          }
          required
          maxLength={160}
          value={terms[field]}
          onChange={(text) => change({ [field]: text })}
        />
      ))}
      <div className="work-pair staff-pair">
        <CoinAmountField required label={labels.wageCopper} {...field('wageCopper')} />
        <NumberField label={labels.periodDays} min={1} max={longestPeriod} {...field('periodDays')} />
      </div>
      {children}
      <CheckboxRow label={labels.manager} {...tick('manager')} />
      {(showsAll || terms.manager) && (
        <>
          <div className="staff-duties" role="group" aria-label="Delegated duties">
            <TickRows
              rows={managerDuties.map((duty) => ({ id: duty, name: duty }))}
              ticked={duties}
              onTick={(ticked) => change({ duties: ticked })}
            />
          </div>
          {terms.manager && duties.length === 0 && (
            <p className="small hint">Tick what this manager may do: without a duty, every order is refused.</p>
          )}
          <div className="work-pair staff-pair">
            <CoinAmountField required label={labels.budgetCopper} {...field('budgetCopper')} />
            <NumberField label={labels.budgetPeriodDays} min={1} max={longestPeriod} {...field('budgetPeriodDays')} />
          </div>
        </>
      )}
      <LongTextField label={labels.notes} hint="Players read them." rows={2} maxLength={2000} {...field('notes')} />
    </>
  )
}
