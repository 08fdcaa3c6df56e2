/*
 * Collects an XP or milestone award in a draft, shows what it would do, and sends it to the ledger
 * as one command. Each render turns the draft into an award and asks the model for a plan; the
 * answer is either a plan or a sentence saying why there is none. That one value decides whether
 * the preview or the sentence is shown, whether the remainder can be assigned, and whether the
 * button works. The draft goes away on cancel or once the award is recorded, and stays for another
 * try when recording fails.
 */
import { useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { formatCount } from '#model/base/money/money-text.ts'
import { attempt } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { maxXpAward } from '#model/records/encounters/encounter-xp-request.ts'
import { planXpAward, type XpAwardPlan } from '#model/rules/characters/plan-xp-award.ts'
import { eligibleSplitRecipients, usualRecipients } from '#model/rules/splits/plan-coin-split.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { SplitRecipientPicker } from '../split/split-recipient-picker.tsx'
import type { PartyActionProps } from './party-actions.ts'

/** What the party learned: experience or milestones, for those who took part. */
export function XpAwardForm({ onDone }: PartyActionProps) {
  // Checked out here, so that the form below has a table from its first render and can fill its
  // draft with the usual recipients. Without a table, or with nobody eligible, the same hint
  // stands in its place.
  const table = useTable()
  if (!table || eligibleSplitRecipients(table, 'dm').length === 0)
    return <p>Add a party character before awarding XP.</p>
  return <AwardForm table={table} onDone={onDone} />
}

/**
 * What the draft holds: the raw choices, some of which may not apply at the moment. What is sent
 * is derived from them on each render.
 */
interface Award {
  purseIds: string[]
  unit: 'xp' | 'milestone'
  /**
   * Kept while milestones are chosen, though it has no effect then, so switching back to XP finds
   * the earlier choice again.
   */
  chosenRule: 'split' | 'each'
  /**
   * Undefined while the field is empty, which is different from a number the plan refuses.
   */
  amount: number | undefined
  /**
   * Empty until somebody is chosen. It may name someone who has since been taken off the list, so
   * read it through remainderTo.
   */
  remainderId: string
  reason: string
}

/**
 * The draft before anything is typed: a split in XP among the usual recipients, without an amount,
 * so it can't be sent yet.
 */
const newAward = (table: CampaignTable): Award => ({
  purseIds: usualRecipients(table, 'dm'),
  unit: 'xp',
  chosenRule: 'split',
  amount: undefined,
  remainderId: '',
  reason: '',
})

function AwardForm({ table, onDone }: { table: CampaignTable; onDone: () => void }) {
  const { awardXp } = useLedgerActions()
  const edit = useDraft({ form: 'xp-award', subject: 'award', blank: () => newAward(table) })
  const { purseIds, unit, chosenRule, amount, remainderId, reason } = edit.draft
  const { change } = edit
  // Discards before leaving. Otherwise a cancelled or already recorded award could be waiting in
  // the form the next time.
  const close = () => {
    edit.discard()
    onDone()
  }
  const { isBusy, whileBusy } = useAction()

  const isXp = unit === 'xp'
  // Milestones are never divided: each recipient gets the full number, whatever was chosen for XP.
  const rule = isXp ? chosenRule : 'each'
  // Drops a choice that no longer fits. If Ana was to get the remainder and is then deselected, or
  // the rule becomes 'each', nobody is named, while the draft still remembers her should she be
  // selected again.
  const remainderTo = rule === 'split' && purseIds.includes(remainderId) ? remainderId : undefined
  // The award as it is planned and sent. An empty amount becomes NaN only to keep the field a
  // number: no plan is made from it, so it never reaches the ledger. Optional parts are left out
  // instead of being set to undefined, and a reason of blanks counts as none.
  const award = {
    unit,
    rule,
    amount: amount ?? Number.NaN,
    purseIds,
    ...(remainderTo && { remainderTo }),
    ...(reason.trim() && { reason: reason.trim() }),
  }
  // The id is tied to the award's text, so a change to the recipients, amount, rule or reason
  // counts as a different command, while a second try at the same award has the same text. It is
  // renewed once recorded, so that an equal award later on is a new one.
  const { commandId, renew } = useCommandId(JSON.stringify(award))
  const missing = isXp ? 'Enter the XP to award.' : 'Enter how many milestones.'
  /** What is being awarded: the sheets have it before the answer is here, and would seem to get it twice. */
  const [sent, setSent] = useState<XpAwardPlan>()
  // A plan being sent comes first, then the plan for what is typed, and the prompt while the
  // amount is empty. A string here means it can't be sent.
  const plan = sent ?? (amount !== undefined ? attempt(() => planXpAward(table, award)) : missing)

  // Holds on to the plan while the command runs and lets go of it afterwards, whether it succeeded
  // or not. Only a recorded award renews the id and closes the form; after a failure, both draft
  // and id are left as they were.
  const submit = async () => {
    if (isBusy || typeof plan === 'string') return
    setSent(plan)
    const isRecorded = await whileBusy(() => awardXp(award, { commandId }))
    setSent(undefined)
    if (!isRecorded) return
    renew()
    close()
  }
  return (
    <Form className="grid gap-4" aria-busy={isBusy} onSend={submit}>
      <SegmentedControl
        label="Award type"
        value={unit}
        onChange={(chosen) => {
          // Nearly always it's one level for everybody; and 1,200 XP are no 1,200 milestones.
          if (chosen !== unit) change({ unit: chosen, amount: chosen === 'milestone' ? 1 : undefined })
        }}
        options={{ xp: 'Experience points', milestone: 'Milestones' }}
      />
      <NumberField
        label={isXp ? 'XP' : 'Milestones for each character'}
        hint={
          isXp
            ? `Whole numbers, up to ${formatCount(maxXpAward)} per award.`
            : 'Each milestone is one level (the usual milestone rule).'
        }
        nullable
        min={1}
        max={maxXpAward}
        data-autofocus
        aria-label={isXp ? 'XP to award' : 'Milestones to award'}
        placeholder={isXp ? 'For example 1,200' : '1'}
        {...edit.field('amount')}
      />
      {isXp && (
        <SegmentedControl
          label="How to give it"
          {...edit.field('chosenRule')}
          options={{ split: 'Split evenly', each: 'Each gets this' }}
        />
      )}
      <SplitRecipientPicker
        table={table}
        actor="dm"
        selected={purseIds}
        onChange={(purseIds) => change({ purseIds })}
        legend={rule === 'split' ? 'Split among' : 'Award to'}
      />
      {typeof plan !== 'string' && plan.remainder > 0 && (
        <SelectField
          label={`Remainder: ${formatCount(plan.remainder)} XP`}
          hint={`${formatCount(plan.amount)} doesn't divide evenly by ${plan.shares.length}. Nothing is given away unless you choose who gets it.`}
          aria-label="Who gets the remainder"
          none="Keep it unawarded"
          options={plan.shares.map(({ purseId, name }) => ({ value: purseId, label: `Give it to ${name}` }))}
          value={plan.remainderTo}
          onChange={(remainderId) => change({ remainderId })}
        />
      )}
      <TextField
        label="What for (optional)"
        hint="The whole party reads it, also when only some get the award."
        aria-label="What the award is for"
        maxLength={120}
        placeholder="For example: Cleared the goblin warren"
        {...edit.field('reason')}
      />
      {typeof plan === 'string' ? <p role="status">{plan}</p> : <AwardPreview plan={plan} />}
      <DialogFoot>
        <DraftNotice of={edit} />
        <Button variant="ghost" onClick={close}>
          Cancel
        </Button>
        <Button type="submit" disabled={isBusy || typeof plan === 'string'}>
          {isBusy ? 'Awarding…' : isXp ? 'Award XP' : 'Award milestones'}
        </Button>
      </DialogFoot>
    </Form>
  )
}

/**
 * Shows the plan's own figures and calculates only the milestone step: from level 3 to level 4 it
 * reads "+1 → level 4", while XP shows the gain and the new total. The remainder is mentioned only
 * if there is one and nobody gets it.
 */
function AwardPreview({ plan }: { plan: XpAwardPlan }) {
  const { unit, shares, remainder, remainderTo, npc } = plan
  return (
    <section aria-label="Award preview" className="sheet p-4" data-tone="paper">
      <ul className="lines">
        {shares.map(({ purseId, name, gain, before, after, ready }) => (
          <li key={purseId}>
            <span>{name}</span>
            <span className="figure">
              {unit === 'xp'
                ? `+${formatCount(gain)} XP → ${formatCount(after)} XP`
                : `+${after - before} → level ${after}`}
              {ready !== null && ` · ready to level up to ${ready}`}
            </span>
          </li>
        ))}
      </ul>
      {remainder > 0 && remainderTo === null && <p className="small">{formatCount(remainder)} XP is not awarded.</p>}
      <p className="small hint">
        {npc ? 'With an NPC among them, only you read who got what.' : 'Each of them is told who got what.'} Levels
        don't change until each character's player (or you) confirms the level on the sheet.
      </p>
    </section>
  )
}
