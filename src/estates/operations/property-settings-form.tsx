import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import type { PropertySite } from '#model/records/estates/property-site.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { useStoredDraft } from '../use-stored-draft.ts'
import { NumberField, RecordField, TickBox } from './form-fields.tsx'
import { PropertyCommandForm } from './property-command-form.tsx'

const accessLabels: Record<PropertySite['access'], string> = {
  owner: 'Owner only',
  'party-members': 'Assigned party characters (party property)',
  selected: 'Owner and selected characters',
}

interface PropertySettingsFormProps {
  holding: Holding
  state: PropertyOperationsState
}

/** The DM says what a property is run as, and who may use its store. */
export function PropertySettingsForm({ holding, state: { sites, templates } }: PropertySettingsFormProps) {
  const purses = useLedgerValue((table) => table.purses) ?? []
  const stored = sites.find(({ propertyId }) => propertyId === holding.id)
  const edit = useStoredDraft<PropertySite, PropertySite | null>(
    stored ?? {
      propertyId: holding.id,
      templateKey: templates[0]?.key ?? '',
      enabled: false,
      access: findById(purses, holding.purseId)?.kind === 'party' ? 'party-members' : 'owner',
      accessPurseIds: [],
      capacityWeight: null,
      completedTemplates: [],
      notes: '',
    },
    stored ?? null,
  )
  const { draft, change } = edit
  const { access, accessPurseIds, capacityWeight } = draft
  const chooseTemplate = (key: string) => {
    const template = templates.find((each) => each.key === key)
    change({ templateKey: key, capacityWeight: template?.storage?.capacityWeight ?? null })
  }
  const allow = (purseId: string, isAllowed: boolean) => {
    const others = accessPurseIds.filter((id) => id !== purseId)
    change({ accessPurseIds: isAllowed ? [...others, purseId] : others })
  }
  return (
    <PropertyCommandForm
      title="Property settings"
      look="columns"
      disabled={templates.length === 0}
      draft={edit}
      command={() => ({ kind: 'estate-site', before: edit.source, site: draft })}
    >
      {templates.length === 0 && (
        <p className="work-wide">
          Create a property template in the DM estate workshop above, or import a reviewed document.
        </p>
      )}
      <RecordField
        label="Property template"
        value={draft.templateKey}
        options={templates.map(({ key, name }) => ({ value: key, label: name }))}
        set={chooseTemplate}
      />
      <TickBox
        label="Enable this property's operations"
        checked={draft.enabled}
        set={(enabled) => change({ enabled })}
      />
      <FormField label="Storage access">
        <Select
          value={access}
          onChange={({ currentTarget }) => change({ access: currentTarget.value as PropertySite['access'] })}
        >
          {Object.entries(accessLabels).map(([value, label]) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </Select>
      </FormField>
      {access === 'selected' && (
        <div className="work-ticks">
          {purses
            .filter(({ kind }) => kind === 'character')
            .map(({ id, name }) => (
              <TickBox
                key={id}
                label={name}
                checked={accessPurseIds.includes(id)}
                set={(isAllowed) => allow(id, isAllowed)}
              />
            ))}
        </div>
      )}
      <TickBox
        label="Require DM approval before player withdrawals"
        checked={draft.withdrawalApproval ?? false}
        set={(withdrawalApproval) => change({ withdrawalApproval })}
      />
      <TickBox
        label="Unlimited storage weight"
        checked={capacityWeight === null}
        set={(isUnlimited) => change({ capacityWeight: isUnlimited ? null : 0 })}
      />
      {capacityWeight !== null && (
        <NumberField
          label="Storage weight capacity"
          step={0.01}
          value={capacityWeight}
          set={(weight) => change({ capacityWeight: weight })}
        />
      )}
      <div className="work-wide">
        <FormField label="Operating notes">
          <TextArea
            maxLength={4000}
            value={draft.notes}
            onChange={({ currentTarget }) => change({ notes: currentTarget.value })}
          />
        </FormField>
      </div>
    </PropertyCommandForm>
  )
}
