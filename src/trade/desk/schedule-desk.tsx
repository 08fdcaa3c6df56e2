import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { findById } from '#model/base/index-of-id.ts'
import { maxCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { FinanceRule, FinanceRuleTerms } from '#model/records/finance/finance-rule.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { hasPendingDowntime } from '#model/rules/finance/pending-downtime.ts'
import { compareAccounts } from '#platform/compare-names.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { FinanceReadinessNotice } from '#shell/finance-readiness-notice.tsx'
import { FormMessages } from '#shell/form-messages.tsx'
import { propertyAnchorId } from '#shell/links/anchors.ts'
import { type CommandForm, useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { Select } from '#ui/controls/select.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { CoinNumberField } from '#ui/money/coin-number-field.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { AccountSelect } from './account-select.tsx'
import { DeskBlock, deskSubject, deskTexts } from './desk-head.tsx'
import { FormBeside } from './form-beside.tsx'

const blankRule: FinanceRuleTerms = {
  id: '',
  name: '',
  purseId: '',
  kind: 'income',
  copper: 100,
  periodDays: 1,
  holdingId: '',
  active: true,
}

/** What comes in and goes out again and again: wages, rents, dues. */
export function ScheduleDesk({ table }: { table: CampaignTable }) {
  const { rules } = parseFinance(table.journal.finance)
  const isPending = hasPendingDowntime(table)
  const form = useCommandForm(deskTexts)
  const [saved, setSaved] = useState(blankRule)
  const [draft, setDraft] = useState(saved)
  const isDirty = !sameParts(draft, saved)
  const isIdle = !form.isBusy && !isPending
  useDraftGuard(isDirty, deskSubject)

  const load = (next: FinanceRuleTerms) => {
    setSaved(next)
    setDraft(next)
  }
  const edit = async ({ carryDays: _, arrears: _arrears, ...terms }: FinanceRule) => {
    const question = {
      title: 'Discard unsaved recurring schedule?',
      body: 'You are about to edit another schedule.',
      tone: 'discard',
    } as const
    if (isDirty && !(await askConfirm(question))) return
    form.hush()
    load(terms)
  }
  return (
    <DeskBlock title="Recurring financial agreements" table={table} className="finance">
      <FinanceReadinessNotice pendingDowntime={isPending} />
      <div className="finance-parts">
        <section className="finance-list" aria-label="Recurring revenue & expenses">
          <h3 className="caps">Recurring revenue &amp; expenses</h3>
          {rules.length === 0 && (
            <p className="hint py-3">Nothing is agreed. Wages, rents and dues stand here, and downtime settles them.</p>
          )}
          {rules.map((rule, index) => (
            <ScheduleEntry
              key={rule.id}
              rule={rule}
              account={findById(table.purses, rule.purseId)?.name ?? 'Missing account'}
              isFirstOfSource={rules.findIndex(({ holdingId }) => holdingId === rule.holdingId) === index}
              isIdle={isIdle}
              onEdit={() => void edit(rule)}
            />
          ))}
        </section>
        <FormBeside label="Add a schedule" loaded={draft.id}>
          <ScheduleForm
            key={draft.id}
            table={table}
            draft={draft}
            form={form}
            isIdle={isIdle}
            onChange={setDraft}
            onSaved={() => load(blankRule)}
          />
        </FormBeside>
      </div>
    </DeskBlock>
  )
}

interface ScheduleEntryProps {
  rule: FinanceRule
  account: string
  /** Links to a property's finances lead to its first schedule. */
  isFirstOfSource: boolean
  isIdle: boolean
  onEdit: () => void
}

function ScheduleEntry({ rule, account, isFirstOfSource, isIdle, onEdit }: ScheduleEntryProps) {
  const { name, kind, copper, periodDays, active, carryDays, arrears, holdingId } = rule
  const anchorId = holdingId && isFirstOfSource ? propertyAnchorId(holdingId) : undefined
  useAddressed(anchorId)
  return (
    <article id={anchorId} className="finance-entry" aria-label={name}>
      <div>
        <h4 className="name">{name}</h4>
        <p className="meta">
          {account} · {kind} · {formatCopper(copper)} every {countOf(periodDays, 'day')} ·{' '}
          {active ? 'Active' : 'Paused'} · {countOf(carryDays, 'day')} carried
          {arrears > 0 && <strong className="loss"> · Unpaid {formatCopper(arrears)}</strong>}
        </p>
      </div>
      <Worth copper={kind === 'income' ? copper : -copper} {...(kind === 'income' && { sign: '+' })} />
      <Button variant="outline" disabled={!isIdle} onClick={onEdit}>
        Edit schedule
      </Button>
    </article>
  )
}

interface ScheduleFormProps {
  table: CampaignTable
  draft: FinanceRuleTerms
  form: CommandForm
  isIdle: boolean
  onChange: (draft: FinanceRuleTerms) => void
  onSaved: () => void
}

function ScheduleForm({ table, draft, form, isIdle, onChange, onSaved }: ScheduleFormProps) {
  const { holdings } = table
  const purses = table.purses.toSorted(compareAccounts)
  const isStored = draft.id !== ''
  const rule = { ...draft, purseId: chosenOrOnly(purses, draft.purseId)?.id ?? draft.purseId }
  const change = (changes: Partial<FinanceRuleTerms>) => {
    form.hush()
    onChange({ ...draft, ...changes })
  }
  const title = isStored ? 'Edit schedule' : 'Add a schedule'
  return (
    <form
      aria-label={title}
      onSubmit={(event) => {
        event.preventDefault()
        if (isIdle)
          void form.send(() => ({ kind: 'finance-rule', rule: { ...rule, id: rule.id || randomId() } }), onSaved)
      }}
    >
      <h3 className="subheading">{title}</h3>
      <fieldset disabled={!isIdle} className="finance-fields">
        <FormField label="Schedule name">
          <TextInput
            required
            maxLength={100}
            value={rule.name}
            onChange={({ currentTarget }) => change({ name: currentTarget.value })}
          />
        </FormField>
        <div className="finance-pair">
          <AccountSelect
            label="Campaign account"
            purses={purses}
            value={rule.purseId}
            disabled={isStored}
            onChange={(purseId) => change({ purseId, holdingId: '' })}
          />
          <FormField label="Type">
            <Select
              value={rule.kind}
              disabled={isStored}
              onChange={({ currentTarget }) =>
                change({ kind: currentTarget.value as FinanceRuleTerms['kind'], holdingId: '' })
              }
            >
              <option value="income">Revenue</option>
              <option value="expense">Expense / recurring payment</option>
            </Select>
          </FormField>
        </div>
        <CoinNumberField
          label="Amount per period (cp)"
          min={1}
          max={maxCopper}
          value={rule.copper}
          set={(copper) => change({ copper })}
        />
        <FormField label="Every (in-game days)">
          <NumberInput
            required
            min={1}
            max={3650}
            value={rule.periodDays}
            onChange={(periodDays) => change({ periodDays })}
          />
        </FormField>
        {rule.kind === 'income' && (
          <FormField label="Optional inventory source">
            <Select value={rule.holdingId} onChange={({ currentTarget }) => change({ holdingId: currentTarget.value })}>
              <option value="">No inventory link</option>
              {holdings
                .filter(({ purseId }) => purseId === rule.purseId)
                .map(({ id, name }) => (
                  <option key={id} value={id}>
                    {name}
                  </option>
                ))}
            </Select>
          </FormField>
        )}
        <SwitchRow label="Active" checked={rule.active} onChange={(active) => change({ active })} />
        <p className="small hint">
          An inventory link requires that holding to remain in the selected account; it does not consume or sell items.
          Pausing stops new accrual and payment attempts while retaining unpaid amounts.
        </p>
      </fieldset>
      <FormMessages error={form.error} notice={form.notice} />
      <Button
        type="submit"
        variant={rule.name.trim() ? 'primary' : 'secondary'}
        className="justify-self-start"
        disabled={!isIdle || purses.length === 0}
      >
        Save schedule
      </Button>
    </form>
  )
}
