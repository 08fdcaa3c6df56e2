/*
 * Answers one withdrawal request with a status fixed by the caller: the typed reason lives in a
 * text draft and goes out with an `estate-withdrawal-review` command, next to the canonical JSON
 * of the request as it was last rendered.
 */
import { canonicalJson } from '#model/base/canonical-json.ts'
import type { StorageWithdrawal } from '#model/records/estates/property-site.ts'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import { TextField } from '#ui/controls/text-field.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'

/**
 * The keys double as the statuses that the form accepts, through `keyof typeof labels`, so a new
 * answer needs its label here first.
 */
const labels = {
  approved: 'Approve withdrawal',
  denied: 'Deny withdrawal',
  cancelled: 'Cancel withdrawal',
} as const

interface WithdrawalDecisionFormProps {
  request: StorageWithdrawal
  status: keyof typeof labels
}

/** One answer to a request for stored goods. */
export function WithdrawalDecisionForm({ request, status }: WithdrawalDecisionFormProps) {
  // The status is part of the form name because a denial and a cancellation of one request can
  // stand side by side, and a shared name would not tell their reasons apart.
  const edit = useTextDraft({ form: `withdrawal/${request.id}/${status}`, subject: 'withdrawal decision' })
  return (
    <PropertyCommandForm
      title={`Withdrawal ${status}`}
      label={labels[status]}
      look="line"
      edit={edit}
      variant="outline"
      command={() => ({
        kind: 'estate-withdrawal-review',
        requestId: request.id,
        before: canonicalJson(request),
        status,
        reason: edit.text,
      })}
    >
      <TextField
        label="Withdrawal decision reason"
        hint="Players read it."
        maxLength={1000}
        value={edit.text}
        onChange={edit.write}
      />
    </PropertyCommandForm>
  )
}
