import type { SubmitEvent } from 'react'
import type { BugReportDetails } from '#contract/accounts/reports-operations.ts'
import { bugPriorities, bugStatuses } from '#contract/bug-reports.ts'
import { Button } from '#ui/controls/button.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'

/** What administrators decide about a report. */
export type Triage = Pick<BugReportDetails, 'status' | 'priority' | 'response'>

interface BugReportTriageProps {
  value: Triage
  isSaving: boolean
  onChange: (value: Triage) => void
  onSubmit: (event: SubmitEvent) => void
}

export function BugReportTriage({ value, isSaving, onChange, onSubmit }: BugReportTriageProps) {
  const { status, priority, response } = value
  const change = (fields: Partial<Triage>) => onChange({ status, priority, response, ...fields })
  return (
    <form aria-label="Administrator triage" onSubmit={onSubmit}>
      <fieldset disabled={isSaving} className="grid gap-3">
        <h5 className="font-semibold">Administrator triage</h5>
        <div className="account-part-form">
          <FormField label="Status">
            <Select
              aria-label="Report status"
              options={bugStatuses}
              value={status}
              onChange={(status) => change({ status })}
            />
          </FormField>
          <FormField label="Priority">
            <Select
              aria-label="Report priority"
              options={bugPriorities}
              value={priority}
              onChange={(priority) => change({ priority })}
            />
          </FormField>
        </div>
        <FormField label="Response visible to reporter">
          <TextArea
            aria-label="Response to reporter"
            rows={3}
            maxLength={2000}
            value={response}
            onChange={({ currentTarget }) => change({ response: currentTarget.value })}
          />
        </FormField>
        <Button type="submit" className="justify-self-start">
          {isSaving ? 'Saving…' : 'Save report update'}
        </Button>
      </fieldset>
    </form>
  )
}
