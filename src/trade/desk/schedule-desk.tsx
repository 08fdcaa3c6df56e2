/*
 * Shows a campaign's recurring incomes and expenses that aren't over, grouped by kind, and lets
 * one at a time be added, changed or deleted in a sheet. The desk keeps which schedule is being
 * edited, its draft and the command form, and lends them to the sheet, so it can ask before
 * unsaved changes are lost. Rows, links and buttons go through leave or load to switch schedules.
 * The sheet turns the draft into a command, and once that has succeeded the desk discards the
 * draft and closes the sheet. While downtime is pending or a command is under way, the sheet's
 * fields and commands are disabled.
 */
import { removedPurse } from '#model/records/characters/purse.ts'
import { useLocation } from '@tanstack/react-router'
import { Plus } from 'lucide-react'
import { Fragment, useId, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { askToRemove } from '#ledger/ask-to-remove.ts'
import { tellOutcome } from '#ledger/run.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper, emptyCoins, maxCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { periodText } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type FinanceRule, type FinanceRuleTerms, ruleTermsOf } from '#model/records/finance/finance-rule.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { isOver, schedulePauseNow } from '#model/rules/estates/operating-readiness.ts'
import { hasPendingDowntime } from '#model/rules/finance/pending-downtime.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { useChanged } from '#platform/use-changed.ts'
import { accountsToChoose } from '#shell/accounts-to-choose.ts'
import { type Draft, useDraft } from '#shell/drafts/use-draft.ts'
import { FinanceReadinessNotice } from '#shell/finance-readiness-notice.tsx'
import { propertyAnchorId, scheduleAnchorId } from '#shell/links/anchors.ts'
import { type CommandForm, useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { Form } from '#ui/controls/form.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { AccountPicture } from '#ui/icons/account-picture.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { FigureUnits } from '#ui/lists/figure-table.tsx'
import { RowSheet, RowsWithSheet, SheetRow } from '#ui/lists/rows-with-sheet.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { columnsFor, Worth } from '#ui/money/worth.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { AccountSelect } from './account-select.tsx'
import {
  AwaitingApproval,
  campaignRecordsOnly,
  CampaignTotals,
  deskAnchor,
  DeskFault,
  deskSubject,
  deskTexts,
} from './desk-head.tsx'
import { ScheduleArrears } from './write-off.tsx'

/**
 * What a new schedule starts from, and also what is loaded when a sheet closes. It has no id that
 * could match a stored schedule; one is made when it is sent.
 */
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

/**
 * Names the draft of a schedule that isn't stored yet, and serves as the React key of its sheet.
 */
const newSchedule = 'new'
const kinds = [
  ['income', 'Revenue'],
  ['expense', 'Expenses'],
] as const

/** What comes in and goes out again and again: wages, rents, dues. */
export function ScheduleDesk({ table }: { table: CampaignTable }) {
  // Read from the table at each render, so a change made elsewhere shows up here. A rule that is
  // over drops out, and then neither a link nor editedId finds it.
  const rules = parseFinance(table.journal.finance).rules.filter((rule) => !isOver(table, rule))
  const isPending = hasPendingDowntime(table)
  const form = useCommandForm(deskTexts)
  // Only the id is state. The rule itself is looked up below, so the draft is held against the
  // schedule as it is stored now, not as it was when the sheet opened.
  const [editedId, setEditedId] = useState('')
  const stored = findById(rules, editedId)
  // The form name holds the id, which gives each schedule a draft of its own and new ones a shared
  // one. Only the terms take part: arrears and carried days aren't edited here.
  const edited = useDraft({
    form: `schedule-rule/${stored?.id ?? newSchedule}`,
    subject: deskSubject,
    stored: stored && ruleTermsOf(stored),
    blank: () => blankRule,
  })
  const { draft } = edited
  const [isOpen, setOpen] = useState(false)
  // What an earlier page left of a new schedule waits until that is opened.
  const isWriting = isOpen && edited.isDirty
  // Sending and pending downtime both block changes. The sheet hands this on to its fields, its
  // buttons and the arrears part, so they are locked and released together.
  const isIdle = !form.isBusy && !isPending
  useAddressed(deskAnchor)
  const titleId = useId()

  // Switches to another schedule without asking and without discarding anything. Callers must have
  // seen to that: leave asks first, onSaved has discarded the draft, and the link below waits
  // while something is being written.
  const load = (next: FinanceRuleTerms, opens: boolean) => {
    setEditedId(next.id)
    setOpen(opens)
    form.hush()
  }

  // Links lead to a schedule, or with a property's name to its first one.
  const hash = useLocation({ select: (location) => location.hash })
  // The first match in the order of the rules wins, which matters for a property with several
  // schedules. The check of holdingId keeps schedules without a property out of the second
  // comparison.
  const linked = rules.find(
    ({ id, holdingId }) => scheduleAnchorId(id) === hash || (holdingId && propertyAnchorId(holdingId) === hash),
  )
  // The id is joined with what useAddressed returns, so a change in either counts as a new link,
  // and the same schedule can be opened again after its sheet was closed.
  const timesLinked = useAddressed(linked && hash)
  const link = linked && `${linked.id} ${timesLinked}`
  // useChanged is a hook and must stay first in this condition, so that it runs in each render.
  // load sets state while rendering, which React accepts only if the condition turns false again;
  // without the check for a change this would loop. Unsaved changes in an open sheet keep the link
  // from replacing it.
  if (useChanged(link, null) && linked && !isWriting) load(ruleTermsOf(linked), true)

  // The way out of a sheet that may hold unsaved changes. A refusal returns before anything has
  // changed. Discarding comes before load, while edited still stands for the schedule being left.
  // With the sheet closed nothing is discarded, so a waiting draft of a new schedule appears when
  // Add a schedule is pressed.
  const leave = async (next: FinanceRuleTerms, opens: boolean, body?: string) => {
    const question = { title: 'Discard unsaved recurring schedule?', tone: 'discard', ...(body && { body }) } as const
    if (isWriting && !(await askConfirm(question))) return
    if (isOpen) edited.discard()
    load(next, opens)
  }
  // Pressing the open row closes it; pressing another one switches to it. The extra sentence is
  // seen only if there are unsaved changes, as leave asks nothing otherwise.
  const press = (rule: FinanceRule) => {
    if (isOpen && draft.id === rule.id) void leave(blankRule, false)
    else void leave(ruleTermsOf(rule), true, 'You are about to edit another schedule.')
  }
  // Called once without a rule, above the list, and once below each row. The comparison with the
  // draft's id picks the place where the sheet appears. The key gives each schedule a fresh sheet,
  // so messages of its arrears part don't carry over to the next one.
  const sheet = (rule?: FinanceRule) =>
    isOpen &&
    draft.id === (rule?.id ?? '') && (
      <ScheduleSheet
        key={rule?.id ?? newSchedule}
        table={table}
        stored={rule}
        edited={edited}
        form={form}
        isIdle={isIdle}
        onSaved={() => {
          // The draft goes first, because load switches to the blank schedule and edited would
          // then stand for another draft.
          edited.discard()
          load(blankRule, false)
        }}
        onClose={() => void leave(blankRule, false)}
      />
    )
  // The column width comes from the dearest schedule of both kinds, so figures line up across the
  // two groups: amounts of 250 and 1200 give 1200. The 0 is for an empty list, where Math.max
  // alone would return minus infinity.
  return (
    <section id={deskAnchor} aria-labelledby={titleId} className="desk-part">
      <CampaignTotals table={table} />
      <FinanceReadinessNotice pendingDowntime={isPending} />
      <header className="section-head">
        <h2 id={titleId} className="heading">
          Recurring financial agreements
          <AwaitingApproval table={table} />
        </h2>
        <Button variant="secondary" onClick={() => void leave(blankRule, true)}>
          <Plus className="ico" aria-hidden />
          Add a schedule
        </Button>
      </header>
      <RowsWithSheet className="desk-schedules" style={columnsFor(Math.max(0, ...rules.map(({ copper }) => copper)))}>
        {sheet()}
        {rules.length === 0 && (
          <p className="hint py-3">Nothing is agreed. Add wages, rents and dues here: downtime settles them.</p>
        )}
        {kinds.map(([kind, title]) => {
          // A kind without schedules gets no heading either.
          const agreed = rules.filter((rule) => rule.kind === kind)
          return (
            agreed.length > 0 && (
              <Fragment key={kind}>
                <div className="rows-heads">
                  <h3 className="caps">{title}</h3>
                  <FigureUnits />
                </div>
                {agreed.map((rule) => (
                  <Fragment key={rule.id}>
                    <ScheduleRow
                      rule={rule}
                      table={table}
                      anchorId={rule === linked ? hash : undefined}
                      isChosen={isOpen && draft.id === rule.id}
                      onChoose={() => press(rule)}
                    />
                    {sheet(rule)}
                  </Fragment>
                ))}
              </Fragment>
            )
          )
        })}
      </RowsWithSheet>
      <p className="small hint">{campaignRecordsOnly}</p>
    </section>
  )
}

interface ScheduleRowProps {
  rule: FinanceRule
  table: CampaignTable
  /**
   * The hash of the address itself, set only on the row it leads to. That way a link by property
   * finds the row just as one by schedule does.
   */
  anchorId: string | undefined
  isChosen: boolean
  onChoose: () => void
}

function ScheduleRow({ rule, table, anchorId, isChosen, onChoose }: ScheduleRowProps) {
  const { name, purseId, copper, periodDays, active, arrears } = rule
  // Undefined means that the schedule runs. Anything else reads as paused, with the reason after a
  // colon if there is one. A schedule that is switched off is paused without a reason, and
  // schedulePauseNow isn't asked about it.
  const pause = active ? schedulePauseNow(table, rule) : ''
  // The purse may be gone while its schedule remains; the row then shows the text for a removed
  // purse.
  const account = findById(table.purses, purseId)
  return (
    <SheetRow
      name={name}
      id={anchorId}
      picture={<AccountPicture account={account} small />}
      about={
        <>
          {account?.name ?? removedPurse}
          {pause !== undefined && ` · paused${pause && `: ${pause}`}`}
          {arrears > 0 && <span className="loss"> · unpaid {formatCopper(arrears)}</span>}
        </>
      }
      isChosen={isChosen}
      onChoose={onChoose}
    >
      <p className="is-wide small hint">every {periodText(periodDays)}</p>
      <Worth copper={copper} ruled className="desk-figure" />
    </SheetRow>
  )
}

interface ScheduleSheetProps {
  table: CampaignTable
  /** As it is agreed; none for a new one. */
  stored: FinanceRule | undefined
  /**
   * Belongs to the desk, not to the sheet, so it outlives the sheet and the desk can tell whether
   * something is unsaved.
   */
  edited: Draft<FinanceRuleTerms>
  form: CommandForm
  isIdle: boolean
  /**
   * Runs after a save and after a deletion alike. It closes the sheet, so nothing may count on the
   * sheet being there afterwards.
   */
  onSaved: () => void
  onClose: () => void
}

function ScheduleSheet(props: ScheduleSheetProps) {
  const { table, stored, edited, form, isIdle, onSaved, onClose } = props
  const { draft, base, setDraft, isClashing } = edited
  const purses = accountsToChoose(table)
  // The draft with its purse settled: the one chosenOrOnly returns, or else the id as drafted. The
  // fields show this rule and it is also what gets sent, so a purse that was filled in for the
  // user isn't lost on saving.
  const rule = { ...draft, purseId: chosenOrOnly(purses, draft.purseId)?.id ?? draft.purseId }
  // Builds on the last draft instead of the one from this render, so that two changes in quick
  // succession both stay.
  const change = (changes: Partial<FinanceRuleTerms>) => {
    form.hush()
    setDraft((last) => ({ ...last, ...changes }))
  }
  // Shared by saving and deleting. The outcome is told outside the form before onSaved takes the
  // sheet away.
  const onSent: Parameters<CommandForm['send']>[1] = (outcome) => {
    // The sheet goes, and with it what it could tell.
    tellOutcome(outcome, deskTexts.done)
    onSaved()
  }
  // The same removal is put to the user and then sent, so the question can't be about something
  // else. The button for it stands only at a stored schedule that has no estate operation and owes
  // nothing.
  const remove = async () => {
    const question = {
      title: `Delete “${stored?.name}”?`,
      named: {},
      body: 'Nothing is paid by it any more. What it brought or cost so far stays in the records.',
      confirmLabel: 'Delete schedule',
      alwaysAsks: true,
    }
    const removal = { kind: 'finance-rule-delete', ruleId: draft.id } as const
    if (await askToRemove(removal, question)) await form.send(() => removal, onSent)
  }
  const title = stored ? 'Edit schedule' : 'Add a schedule'
  const { field, tick } = inputsFor(rule, change)
  // Purse and type can be chosen only while the schedule is new; later they are shown as facts.
  // Changing either clears the inventory source, since sources are offered for income only and
  // must belong to the chosen purse. For arrears, a removed purse counts as having no coins: with
  // 500 owed and 120 in the purse the button offers 120, and with none there is only the
  // write-off.
  return (
    <RowSheet title={title} onClose={onClose}>
      {stored && stored.arrears > 0 && (
        <ScheduleArrears
          agreementId={stored.id}
          copper={stored.arrears}
          coins={coinsToCopper(findById(table.purses, stored.purseId)?.coins ?? emptyCoins())}
          isIdle={isIdle}
        />
      )}
      <Form
        aria-label={title}
        className="desk-fields"
        onSend={() => {
          // The save button is disabled in these cases too; this check holds however the form gets
          // submitted.
          if (!isIdle || isClashing) return
          // A new schedule gets its id here, while a stored one keeps its own. Only a stored one
          // is sent with the base of its draft, as there is nothing earlier to compare a new one
          // with.
          void form.send(
            () => ({
              kind: 'finance-rule',
              rule: { ...rule, id: rule.id || randomId() },
              ...(stored && { before: base }),
            }),
            onSent,
          )
        }}
      >
        <fieldset disabled={!isIdle} className="desk-fields">
          <TextField label="Schedule name" required maxLength={100} {...field('name')} />
          {stored ? (
            <AgreedFacts rule={stored} account={findById(purses, stored.purseId)?.name ?? removedPurse} />
          ) : (
            <>
              <AccountSelect
                label="Whose purse"
                purses={purses}
                value={rule.purseId}
                onChange={(purseId) => change({ purseId, holdingId: '' })}
              />
              <SelectField
                label="Type"
                options={typeLabels}
                value={rule.kind}
                onChange={(kind) => change({ kind, holdingId: '' })}
              />
            </>
          )}
          <CoinAmountField label="Amount per period (cp)" min={1} max={maxCopper} {...field('copper')} />
          <NumberField label="Every (in-game days)" min={1} max={3650} {...field('periodDays')} />
          {rule.kind === 'income' && (
            <SelectField
              label="Optional inventory source"
              none="No inventory link"
              options={table.holdings.filter(({ purseId }) => purseId === rule.purseId)}
              {...field('holdingId')}
            />
          )}
          <SwitchRow label="Active" {...tick('active')} />
        </fieldset>
        <p className="small hint">
          An inventory link requires that holding to remain in the selected account; it does not consume or sell items.
          Pausing stops new accrual and payment attempts while retaining unpaid amounts.
          {rule.kind === 'expense' &&
            ' No other purse gets what is paid: for dues, add revenue for the party’s fund as well.'}
        </p>
        <div className="rows-foot">
          <DeskFault edited={edited} form={form} clash="This schedule changed elsewhere, too. Nothing was saved." />
          <p className="small">
            <Worth copper={rule.kind === 'income' ? rule.copper : -rule.copper} />
            <span className="block">every {periodText(rule.periodDays)}</span>
          </p>
          {stored && !stored.estateOperation && stored.arrears === 0 && (
            <Button variant="ghost" disabled={!isIdle} onClick={() => void remove()}>
              Delete schedule
            </Button>
          )}
          <Button type="submit" disabled={!isIdle || isClashing || purses.length === 0}>
            Save schedule
          </Button>
        </div>
      </Form>
    </RowSheet>
  )
}

/**
 * Used by the type field and by the facts of a stored schedule, so both call a type the same. The
 * keys must be the kinds of a rule.
 */
const typeLabels = { income: 'Revenue', expense: 'Expense / recurring payment' }

/** What stays as it was agreed. */
function AgreedFacts({ rule: { kind, carryDays, arrears }, account }: { rule: FinanceRule; account: string }) {
  // The keys are both the labels and the React keys, and they are listed in the order written
  // here. Unpaid is left out when nothing is owed.
  const facts = {
    'Whose purse': account,
    Type: typeLabels[kind],
    'Days carried': carryDays,
    ...(arrears > 0 && { Unpaid: formatCopper(arrears) }),
  }
  return (
    <dl className="lines small">
      {Object.entries(facts).map(([label, fact]) => (
        <FactRow key={label} label={label}>
          {fact}
        </FactRow>
      ))}
    </dl>
  )
}
