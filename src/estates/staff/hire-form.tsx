/*
 * Fills in a contract for a new member of staff and sends it as an `estate-staff` command.
 * `ContractFields` draws the shared terms, and this form adds the link to an NPC and what the
 * command needs besides: an id, a status and the start of the budget period. The draft is kept per
 * property, and the seat decides which status and button label are used.
 */
import { randomId } from '#contract/cryptography.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { ContractFields, type StaffTerms } from './contract-fields.tsx'

/**
 * The units belong in these texts, since the terms hold plain numbers: copper for amounts,
 * campaign days for periods.
 */
const labels = {
  name: 'Staff name',
  role: 'Staff role',
  wageCopper: 'Wage (copper per period)',
  periodDays: 'Wage period (campaign days)',
  manager: 'Manager with delegated duties',
  budgetCopper: 'Manager spending cap (copper)',
  budgetPeriodDays: 'Spending cap period (campaign days)',
  notes: 'Contract notes',
}

/**
 * The role is free text and gives no rights: it starts as "manager" while the `manager` flag is
 * off, and only the flag brings up duties and budget.
 */
const blank: StaffTerms = {
  name: '',
  role: 'manager',
  wageCopper: 0,
  periodDays: 1,
  manager: false,
  duties: [],
  budgetCopper: 0,
  budgetPeriodDays: 30,
  notes: '',
}

/** Hires somebody for a property. Whom the DM hires begins at once, a player's choice waits for the DM. */
export function HireForm({ propertyId }: { propertyId: string }) {
  const isDm = useSeat().role === 'dm'
  // The budget period of the new contract starts on this day, or on day 0 if the ledger has no
  // value.
  const day = useLedgerValue(({ journal }) => parseFinance(journal.finance).day) ?? 0
  const edit = useDraft({
    form: `hire/${propertyId}`,
    subject: 'staff contract',
    // `npcId` isn't one of the `StaffTerms`, so it is added beside them. Empty text means no link.
    blank: () => ({ ...blank, npcId: '' }),
  })
  const { draft, change } = edit
  // Splits the link off, so that `terms` holds nothing but the contract. The command adds `npcId`
  // only if it isn't empty; spreading empty text adds no key.
  const { npcId, ...terms } = draft
  // These three are carried into the next draft after a hire. Name, duties, budget, notes and the
  // NPC link start blank again.
  const { role, wageCopper, periodDays } = draft
  return (
    <PropertyCommandForm
      title="Hire property staff"
      label={isDm ? 'Approve contract' : 'Propose hire'}
      // Whoever was hired would stand there to be hired again; but the next sailor of a crew is hired like the last one.
      edit={{ ...edit, settle: () => edit.settle({ ...blank, role, wageCopper, periodDays, npcId: '' }) }}
      command={() => ({
        kind: 'estate-staff',
        before: null,
        staff: {
          id: randomId(),
          propertyId,
          ...terms,
          status: isDm ? 'active' : 'proposed',
          budgetStartDay: day,
          budgetSpentCopper: 0,
          ...(npcId && { npcId }),
        },
      })}
    >
      <ContractFields propertyId={propertyId} terms={terms} change={change} labels={labels}>
        {isDm && <NpcField npcId={npcId} set={(npcId) => change({ npcId })} />}
      </ContractFields>
    </PropertyCommandForm>
  )
}

function NpcField({ npcId, set }: { npcId: string; set: (npcId: string) => void }) {
  // The purses are asked for without a seat and then narrowed to those that an NPC controls. The
  // empty choice in front of them lets a link be taken back.
  const npcs = useLedgerValue((table) => pursesToChoose(table).filter(({ control }) => control === 'npc')) ?? []
  return (
    <SearchSelectField
      label="Optional existing NPC"
      value={npcId}
      options={[{ value: '', label: 'No NPC link' }, ...npcs]}
      onChange={set}
    />
  )
}
