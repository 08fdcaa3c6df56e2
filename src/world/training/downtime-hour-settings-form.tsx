/*
 * Lets the DM change the usable hours of a day and the hours of a training day, both saved in one
 * action. The stored settings fill a draft, the number fields write to it, and submit sends the
 * draft together with the settings it was drawn from, as before.
 */
import { countOf } from '#model/base/text.ts'
import type { DowntimeSettings } from '#model/records/finance/downtime-activities.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'

/**
 * The keys double as the draft's field names, so one name finds both label and field. Both fields
 * run from 1 to 24; training hours serve as a divisor elsewhere, which zero would break.
 */
const fields = { hoursPerDay: 'Usable hours per downtime day', trainingHoursPerDay: 'Hours per training day' } as const

/** The DM says how many hours a day has for activities. */
export function DowntimeHourSettingsForm({ settings, locked }: { settings: DowntimeSettings; locked: boolean }) {
  const { hoursPerDay, trainingHoursPerDay } = settings
  // Just the two editable numbers are picked out, so the draft matches the fields.
  const edit = useDraft({
    form: 'downtime-hours',
    subject: 'downtime hour',
    stored: { hoursPerDay, trainingHoursPerDay },
  })
  const { draft } = edit
  return (
    <FoldSection
      look="plain"
      title="DM downtime hour settings"
      hint={`${countOf(hoursPerDay, 'usable hour')} a day · ${trainingHoursPerDay} ${trainingHoursPerDay === 1 ? 'makes' : 'make'} a training day`}
    >
      <WorldActionForm
        label="Save downtime hour settings"
        edit={edit}
        submitDisabled={locked}
        submit={() => ({
          kind: 'downtime-settings',
          before: settings,
          settings: draft,
        })}
      >
        <div className="training-pair">
          {(['hoursPerDay', 'trainingHoursPerDay'] as const).map((name) => (
            <NumberField key={name} label={fields[name]} min={1} max={24} {...edit.field(name)} />
          ))}
        </div>
        <p className="small hint">
          Changes apply to newly approved downtime periods. Earlier budgets and training history keep their original
          values.
        </p>
      </WorldActionForm>
    </FoldSection>
  )
}
