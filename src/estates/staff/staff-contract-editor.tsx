/*
 * Edits the terms of one contract as a draft inside a fold. termsOf cuts the contract down to the
 * nine fields that may be changed, ContractForm drafts those, and the command lays them back over
 * the whole contract. What isn't among them, such as the id, the property and the status, comes
 * from the contract as it was last rendered.
 */
import type { EstateStaff } from '#model/records/estates/estate-staff.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { SmallFold } from '../operations/small-fold.tsx'
import { ContractFields, type StaffTerms } from './contract-fields.tsx'

const labels = {
  name: 'Employee name',
  role: 'Employee role',
  wageCopper: 'Contract wage (copper)',
  periodDays: 'Contract wage period (days)',
  manager: 'Delegated property manager',
  budgetCopper: 'Manager spending cap (copper)',
  budgetPeriodDays: 'Manager budget period (days)',
  notes: 'Contract / authority notes',
}

/** The DM changes what somebody is paid for and may do. */
export function StaffContractEditor({ contract }: { contract: EstateStaff }) {
  return (
    <SmallFold title="Edit contract, wages & delegated authority" isQuiet>
      <ContractForm contract={contract} />
    </SmallFold>
  )
}

/** What the form changes: a manager spends meanwhile. */
function termsOf(contract: EstateStaff): StaffTerms {
  const { name, role, wageCopper, periodDays, manager, duties, budgetCopper, budgetPeriodDays, notes } = contract
  // budgetSpentCopper must stay out. If 50 was spent when the draft began and 80 by the time it is
  // saved, the command carries the 80 of the current contract, not an old 50.
  return { name, role, wageCopper, periodDays, manager, duties, budgetCopper, budgetPeriodDays, notes }
}

function ContractForm({ contract }: { contract: EstateStaff }) {
  const form = useDraft({ form: `contract/${contract.id}`, subject: 'property operation', stored: termsOf(contract) })
  // Both halves of the command spread the same contract, so before and after can differ in the
  // drafted terms and in nothing else.
  return (
    <PropertyCommandForm
      look="plain"
      title={`Contract terms: ${contract.name}`}
      edit={form}
      variant={form.isDirty ? 'primary' : 'secondary'}
      command={() => ({
        kind: 'estate-staff',
        before: { ...contract, ...form.base },
        staff: { ...contract, ...form.draft },
      })}
    >
      <ContractFields
        propertyId={contract.propertyId}
        terms={form.draft}
        change={form.change}
        labels={labels}
        showsAll
      />
      <p className="small hint">Paid wages, arrears and spending already recorded are retained.</p>
    </PropertyCommandForm>
  )
}
