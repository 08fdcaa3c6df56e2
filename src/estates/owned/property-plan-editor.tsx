/*
 * Reduces a property's finance rules to four plain values and lets the DM edit those as a draft.
 * planOf does the reducing and gives the draft its stored side; being exported, it can supply the
 * same figures to a summary outside the editor. Saving sends the whole plan rather than a change
 * to one rule. A pending downtime, a busy form or a clash holds the save, but an unchanged plan
 * may be sent.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import type { FinanceRule } from '#model/records/finance/finance-rule.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { propertyAnchorId } from '#shell/links/anchors.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Form } from '#ui/controls/form.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'

/** What a property's agreements come to, as the editor's fields have it. A paused one among active ones counts as none. */
export function planOf(rules: readonly FinanceRule[]) {
  // The first rule of each kind stands for it; further ones of that kind don't count towards the
  // amount.
  const [income, expense] = (['income', 'expense'] as const).map((kind) => rules.find((rule) => rule.kind === kind))
  const isActive = rules.some(({ active }) => active)
  // With revenue of 900 active and upkeep of 90 paused, the plan is 900 and 0. With both paused it
  // is 900 and 90 and `active` is false, so a paused plan keeps its amounts in the fields.
  const copperOf = (rule: FinanceRule | undefined) => (rule && (rule.active || !isActive) ? rule.copper : 0)
  // The period comes from the revenue rule even if that is paused, then from upkeep. A property
  // without rules starts as an active plan of zero every 7 days.
  return {
    income: copperOf(income),
    upkeep: copperOf(expense),
    periodDays: income?.periodDays ?? expense?.periodDays ?? 7,
    active: isActive || rules.length === 0,
  }
}

interface PropertyPlanEditorProps {
  holding: Holding
  ownerName: string
  /** The property's agreements, whoever they are with. */
  rules: readonly FinanceRule[]
  /**
   * Holds saving while true; the fields and reloading stay usable.
   */
  isDowntimePending: boolean
}

/** The DM says what a property brings in and costs. */
export function PropertyPlanEditor({ holding, ownerName, rules, isDowntimePending }: PropertyPlanEditorProps) {
  const { id, name, purseId } = holding
  const edit = useDraft({ form: `plan/${id}`, subject: 'property financial plan', stored: planOf(rules) })
  const { draft, isDirty, settle, reload } = edit
  const form = useCommandForm({
    done: 'Property plan saved.',
    failed: 'Property plan failed. Your draft is retained.',
  })
  const { income, upkeep, periodDays, active } = draft
  // Read from the rules, not the draft, so editing the upkeep doesn't change what is owed. A
  // paused upkeep rule still shows its arrears.
  const owed = rules.find(({ kind }) => kind === 'expense')?.arrears ?? 0
  const isHeld = form.isBusy || isDowntimePending || edit.isClashing

  const save = () =>
    form.send(
      () => ({
        kind: 'property-plan',
        holdingId: id,
        income,
        upkeep,
        periodDays,
        active,
      }),
      () => settle(),
    )
  const loadAgain = async () => {
    if (await reload('Discard unsaved property plan changes and reload?')) form.hush()
  }
  return (
    <Form aria-label={`Financial plan for ${name}`} className="grid gap-3" onSend={() => !isHeld && save()}>
      <p className="small hint">
        Owner: {ownerName}. Saving updates existing linked revenue/upkeep rather than adding another set.
      </p>
      {rules.some((rule) => rule.purseId !== purseId) && (
        <ErrorLine>
          This property has a former owner’s agreements. Settle/review those rules before transferring its plan;
          obligations are not forgiven or reassigned.
        </ErrorLine>
      )}
      <fieldset disabled={form.isBusy} className="plan-fields">
        <CoinAmountField label="Property revenue (cp)" {...edit.field('income')} />
        <CoinAmountField label="Property upkeep (cp)" {...edit.field('upkeep')} />
        <NumberField label="Property period in days" min={1} max={3650} {...edit.field('periodDays')} />
        <CheckboxRow label="Active property plan" {...edit.tick('active')} />
      </fieldset>
      <p className="small">
        Planned net per period: <strong>{formatCopper(income - upkeep)}</strong>. Upkeep owed: {formatCopper(owed)}.
        Pausing preserves unpaid upkeep and partial periods.
      </p>
      <DraftNotice of={edit} />
      <FormMessages error={form.error} notice={form.notice} />
      <div className="owned-acts">
        <Button type="submit" variant={isDirty ? 'primary' : 'secondary'} disabled={isHeld}>
          Save {name} plan
        </Button>
        <Button variant="ghost" disabled={form.isBusy} onClick={() => void loadAgain()}>
          Reload {name} plan
        </Button>
        <TextLink href={`/features/financial#${propertyAnchorId(id)}`}>Review all linked recurring rules</TextLink>
      </div>
    </Form>
  )
}
