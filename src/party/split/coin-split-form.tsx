import { type SubmitEvent, useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useIsPlayerCopy } from '#ledger/use-is-player-copy.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper, parseCoinText } from '#model/base/money/money-text.ts'
import { countOf, joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { RemainderRule } from '#model/records/journal/coin-split.ts'
import { isNpcCharacter } from '#model/rules/party/character-placement.ts'
import {
  defaultRemainderRule,
  eligibleSplitRecipients,
  planCoinSplit,
  type SplitPlan,
} from '#model/rules/splits/plan-coin-split.ts'
import { splitLeftoverText } from '#model/rules/splits/split-text.ts'
import { onePress } from '#platform/one-press.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { PurseSelect } from '#ui/controls/purse-select.tsx'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { AmountField } from '../actions/amount-field.tsx'
import type { PartyActionProps } from '../actions/party-actions.ts'
import { LeftoverRulePicker } from './leftover-rule-picker.tsx'
import { SplitPreview } from './split-preview.tsx'
import { SplitRecipientPicker } from './split-recipient-picker.tsx'

/** Divides money evenly: choose, see what comes out, and pay everyone at once. */
export function CoinSplitForm({ purses, purseId, onDone }: PartyActionProps) {
  const table = useLedgerValue((campaign) => campaign)
  const isCopy = useIsPlayerCopy()
  const sources = purses.filter((purse) => coinsToCopper(purse.coins) > 0)
  if (isCopy)
    return (
      <p>
        Splitting coins isn't available on a player link: the other characters live on the DM's device. Ask the DM to
        split, or use Give for one character at a time.
      </p>
    )
  if (!table || sources.length === 0) return <p>None of your purses holds coins to split.</p>
  return <SplitForm table={table} sources={sources} first={chosenOrOnly(sources, purseId)} onDone={onDone} />
}

interface SplitFormProps {
  table: CampaignTable
  sources: readonly Purse[]
  first: Purse | undefined
  onDone: () => void
}

function SplitForm({ table, sources, first, onDone }: SplitFormProps) {
  const { role, purseIds } = useSeat()
  const isDm = role === 'dm'
  const { split } = useLedgerActions()
  const [sourceId, setSourceId] = useState(first?.id ?? '')
  const [amount, setAmount] = useState(() => (first ? balanceText(first) : ''))
  const [ticked, setTicked] = useState(() =>
    eligibleSplitRecipients(table, role)
      .filter((purse) => !isNpcCharacter(table, purse))
      .map((purse) => purse.id),
  )
  const [rule, setRule] = useState<RemainderRule>(() => defaultRemainderRule(table))
  const [leftoverId, setLeftoverId] = useState('')
  const [makeDefault, setMakeDefault] = useState(false)
  const [isConfirming, setConfirming] = useState(false)
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState('')

  // Coins spent elsewhere meanwhile never make another purse pay: the chosen one stays, and has too little.
  const source = findById(table.purses, sourceId)
  const eligible = new Set(eligibleSplitRecipients(table, role).map((purse) => purse.id))
  const recipientIds = ticked.filter((id) => eligible.has(id))
  const copper = amount.trim() ? parseCoinText(amount) : null
  const sentId = rule === 'recipient' || rule === 'party-fund' ? leftoverId : ''
  const remainder = { rule, ...(sentId && { purseId: sentId }) }
  const inputs = [source?.id, copper, recipientIds.join(','), rule, sentId, makeDefault].join('|')
  const { commandId, renew } = useCommandId(inputs)
  const { plan, problem } = planned()
  const isOver = plan !== null && source !== undefined && plan.debit > coinsToCopper(source.coins)
  const you = isDm ? [] : purseIds

  function planned(): { plan: SplitPlan | null; problem: string } {
    if (!source) return { plan: null, problem: 'Choose whose coins are split.' }
    if (copper === null) return { plan: null, problem: 'Enter an amount, for example 50 gp.' }
    try {
      const input = { sourceId: source.id, copper, recipientIds, ...remainder }
      return { plan: planCoinSplit(table, input, { actor: role, projected: !isDm }), problem: '' }
    } catch (refusal) {
      return { plan: null, problem: refusal instanceof Error ? refusal.message : 'Check the split.' }
    }
  }

  const send = async (confirmed: SplitPlan) => {
    if (isBusy || !source) return
    setBusy(true)
    const { share, remainderTo } = confirmed
    const fields = { sourceId: source.id, copper: confirmed.copper, recipientIds, remainder }
    const failure = await split(
      { ...fields, expect: { share, remainderTo }, ...(isDm && makeDefault && { makeDefault }) },
      { commandId },
    )
    setBusy(false)
    if (failure === null) {
      renew()
      onDone()
      return
    }
    setError(failure)
    setConfirming(false)
  }

  if (isConfirming && plan && !isOver)
    return (
      <SplitConfirmation
        plan={plan}
        table={table}
        isBusy={isBusy}
        onConfirm={() => void send(plan)}
        onBack={() => setConfirming(false)}
      />
    )

  const review = (event: SubmitEvent) => {
    event.preventDefault()
    setError('')
    // A hasty second press must not confirm it, too.
    void onePress(async () => setConfirming(true))
  }
  return (
    <form className="split" onSubmit={review}>
      {error && <ErrorLine>Nothing was split. {error} Your choices are kept.</ErrorLine>}
      <div className="split-from">
        <FormField label="From" hint="Paid out with exact change, smallest coins first, as for any payment.">
          <PurseSelect
            aria-label="Split from"
            purses={!source || sources.includes(source) ? sources : [source, ...sources]}
            describe={(purse) =>
              `${purse.name}${purse.kind === 'party' ? ' · party fund' : ''} · ${balanceText(purse)}`
            }
            value={source?.id}
            onChange={(id) => {
              const chosen = findById(sources, id)
              setSourceId(id)
              if (chosen) setAmount(balanceText(chosen))
            }}
          />
        </FormField>
        <div>
          <AmountField
            label="Amount"
            aria-label="Amount to split"
            data-autofocus
            hint="Type a smaller amount, for example 50 gp."
            fault={isOver && 'More than the balance.'}
            value={amount}
            onText={setAmount}
          />
          {source && (
            <button type="button" className="text-button" onClick={() => setAmount(balanceText(source))}>
              Use whole balance ({balanceText(source)})
            </button>
          )}
        </div>
      </div>
      <SplitRecipientPicker
        table={table}
        actor={role}
        selected={recipientIds}
        onChange={setTicked}
        you={you}
        showBalances={isDm}
      />
      <LeftoverRulePicker
        table={table}
        rule={rule}
        onRule={(next) => {
          setRule(next)
          setLeftoverId('')
        }}
        plan={plan}
        sourceId={source?.id ?? ''}
        recipientIds={recipientIds}
        purseId={leftoverId}
        onPurseId={setLeftoverId}
        isDm={isDm}
        projected={!isDm}
      />
      {isDm && (
        <CheckboxRow
          label="Make this the default for this campaign"
          hint={`DM only. Today's default: ${defaultRemainderRule(table).replace('-', ' ')}.`}
          checked={makeDefault}
          onChange={setMakeDefault}
        />
      )}
      {plan ? <SplitPreview plan={plan} table={table} you={you} /> : <ErrorLine role="status">{problem}</ErrorLine>}
      <p className="small hint">
        An even split adds the same to everyone, so it never closes a gap.{' '}
        <AppLink href="/party?section=fairness" className="link">
          See who is behind in Fairness <span className="arrow">→</span>
        </AppLink>
      </p>
      <DialogFoot>
        {plan && (
          <p className="small hint mr-auto max-sm:basis-full">
            {plan.n} × {formatCopper(plan.share)}
          </p>
        )}
        <Button variant="ghost" onClick={onDone}>
          Cancel
        </Button>
        <Button type="submit" disabled={source && (!plan || isOver)}>
          Review split
        </Button>
      </DialogFoot>
    </form>
  )
}

function balanceText(purse: Purse): string {
  return formatCopper(coinsToCopper(purse.coins))
}

interface SplitConfirmationProps {
  plan: SplitPlan
  table: CampaignTable
  isBusy: boolean
  onConfirm: () => void
  onBack: () => void
}

function SplitConfirmation({ plan, table, isBusy, onConfirm, onBack }: SplitConfirmationProps) {
  const nameOf = (id: string | null) => table.purses.find((purse) => purse.id === id)?.name ?? 'the party fund'
  return (
    <div className="grid gap-3">
      <h3 className="subheading">Split {formatCopper(plan.copper)}?</h3>
      <p>
        From {nameOf(plan.sourceId)} to {countOf(plan.n, 'character')}:
      </p>
      <p className="font-semibold">
        {joinNames(plan.recipientIds.map(nameOf))} {plan.n === 1 ? 'gets' : 'each get'} {formatCopper(plan.share)}.
      </p>
      {plan.remainder > 0 && (
        <p>
          Afterwards: <span>{splitLeftoverText(plan, nameOf)}</span>
        </p>
      )}
      <p className="small hint">
        This is one transaction: everyone is paid or nobody is. It appears once in Activity and the party chat. It can't
        be voided from the ledger; correct it with a Give or a payment.
      </p>
      {isBusy && (
        <p role="status" className="small">
          Waiting for the campaign to confirm. Pressing again can't pay twice: the split keeps one command ID until it
          succeeds.
        </p>
      )}
      <DialogFoot>
        <Button variant="secondary" disabled={isBusy} onClick={onBack}>
          Back to edit
        </Button>
        <Button disabled={isBusy} onClick={onConfirm}>
          {isBusy ? 'Splitting…' : 'Split coins'}
        </Button>
      </DialogFoot>
    </div>
  )
}
