/*
 * Lets an administrator set a report's status and priority and write the response. The fields work
 * on a draft that starts from the stored values, and sending hands that draft to the parent, which
 * saves it. Meanwhile the form keeps the parent informed whether anything is unsaved.
 */
import { useEffect } from 'react'
import type { BugReportDetails } from '#contract/accounts/reports-operations.ts'
import { bugPriorities, bugStatuses } from '#contract/bug-reports.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { type Draft, useDraft } from '#shell/drafts/use-draft.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'

/** What administrators decide about a report. */
export type Triage = Pick<BugReportDetails, 'status' | 'priority' | 'response'>

interface BugReportTriageProps {
  report: BugReportDetails
  isSaving: boolean
  /**
   * Gets the draft itself and not just its values, because the caller has to settle it once the
   * service has accepted the update.
   */
  save: (edit: Draft<Triage>) => void
  onDirtyChange: (isDirty: boolean) => void
}

export function BugReportTriage({ report, isSaving, save, onDirtyChange }: BugReportTriageProps) {
  // The id is part of the form's name, so that what is written for one report isn't taken for
  // another's.
  const edit = useDraft<Triage>({
    form: `bug-triage/${report.id}`,
    subject: 'administrator response',
    stored: { status: report.status, priority: report.priority, response: report.response },
  })
  const { isDirty } = edit
  // The cleanup takes the flag back when the form goes away, or the parent would go on asking
  // about changes that are no longer on screen. The callback should keep its identity, as a state
  // setter does: a new one on each render would run this each time.
  useEffect(() => {
    onDirtyChange(isDirty)
    return () => onDirtyChange(false)
  }, [isDirty, onDirtyChange])
  return (
    <Form aria-label="Administrator triage" onSend={() => save(edit)}>
      <fieldset disabled={isSaving} className="grid gap-3">
        <h5 className="font-semibold">Administrator triage</h5>
        <div className="account-part-form">
          <SelectField label="Status" aria-label="Report status" options={bugStatuses} {...edit.field('status')} />
          <SelectField
            label="Priority"
            aria-label="Report priority"
            options={bugPriorities}
            {...edit.field('priority')}
          />
        </div>
        <LongTextField
          label="Response visible to reporter"
          aria-label="Response to reporter"
          rows={3}
          maxLength={2000}
          {...edit.field('response')}
        />
        <DraftNotice of={edit} />
        <Button type="submit" className="justify-self-start" disabled={edit.isClashing}>
          {isSaving ? 'Saving…' : 'Save report update'}
        </Button>
      </fieldset>
    </Form>
  )
}
