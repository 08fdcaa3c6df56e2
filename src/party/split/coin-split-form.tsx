import { useState } from 'react'
import { appearsOnce } from '#ledger/appears-once.ts'
import { useIsPlayerCopy } from '#ledger/use-is-player-copy.ts'
import { useLedgerValue, useSeat, useTable } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { RemainderRule } from '#model/records/journal/coin-split.ts'
import { isStanding } from '#model/rules/ledger/voided-line.ts'
import { defaultPartyFundId } from '#model/rules/party/party-funds.ts'
import { defaultRemainderRule, type SplitPlan, usualRecipients } from '#model/rules/splits/plan-coin-split.ts'
import { onePress } from '#platform/one-press.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { LateNotice } from '#ui/messages/late-notice.tsx'
import { MoneyField } from '#ui/money/money-input.tsx'
import type { LinkedActionProps } from '../actions/party-actions.ts'
import { LeftoverRulePicker } from './leftover-rule-picker.tsx'
import { SplitOutcome } from './split-outcome.tsx'
import { SplitPreview } from './split-preview.tsx'
import { SplitRecipientPicker } from './split-recipient-picker.tsx'
import { useCoinSplit } from './use-coin-split.ts'
import { orNewFund, useFoundCoins } from './use-found-coins.ts'

/** Divides money evenly: choose, see what comes out, and pay everyone at once. */
export function CoinSplitForm({ purses, purseId, copper, isLocked, onDone }: LinkedActionProps) {
  const table = useTable()
  const isCopy = useIsPlayerCopy()
  // Whoever may put in what was found can also split from an empty purse.
  const sources = purses.filter((purse) => !isLocked || coinsToCopper(purse.coins) > 0)
  // Until the room has answered, its device shows the purse as emptied: what was chosen has to outlive that.
  const [hasBegun, setBegun] = useState(false)
  if (sources.length > 0 && !hasBegun) setBegun(true)
  if (isCopy)
    return (
      <p>
        Splitting coins isn't available on a player link: the other characters live on the DM's device. Ask the DM to
        split, or use Give for one character at a time.
      </p>
    )
  if (!table || (sources.length === 0 && !hasBegun)) return <p>None of your purses holds coins to split.</p>
  const first = chosenOrOnly(sources, purseId, isLocked ? '' : defaultPartyFundId(table))
  // What the DM comes to split may just have been found: a fund's own coins join only where somebody asks for them.
  const isWhole = first !== undefined && (isLocked || first.id === purseId)
  const amount = copper === undefined ? (isWhole ? balanceText(first) : '') : formatCopper(copper)
  return <SplitForm table={table} sources={sources} first={first} amount={amount} mayFind={!isLocked} onDone={onDone} />
}

interface SplitFormProps {
  table: CampaignTable
  sources: readonly Purse[]
  first: Purse | undefined
  amount: string
  /** Coins that nobody has yet can be put in. */
  mayFind: boolean
  onDone: () => void
}

function SplitForm({ table, sources, first, mayFind, onDone, ...begun }: SplitFormProps) {
  const { role, purseIds } = useSeat()
  const isDm = role === 'dm'
  const [chosenId, setChosenId] = useState(first?.id ?? '')
  const [amount, setAmount] = useState(begun.amount)
  const [recipientIds, setRecipients] = useState(() => usualRecipients(table, role))
  const [rule, setRule] = useState<RemainderRule>(() => defaultRemainderRule(table))
  const [leftoverId, setLeftoverId] = useState('')
  const [makeDefault, setMakeDefault] = useState(false)
  const [isConfirming, setConfirming] = useState(false)
  /** This much is in the purse for sure: nobody is asked whether it was just found. */
  const [heldAmount, setHeldAmount] = useState(begun.amount)
  /** The ledger's line of what was just put in. */
  const [receivedId, setReceivedId] = useState('')

  // Coins spent elsewhere meanwhile never make another purse pay: the chosen one stays, and has too little.
  const fundId = mayFind ? defaultPartyFundId(table) : undefined
  const sourceId = chosenId || (fundId ?? '')
  const source = findById(table.purses, sourceId)
  const needsFund = mayFind && !fundId && !source
  const { copper = null } = readMoney(amount, 'gp')
  const choices = { sourceId, copper, recipientIds, rule, leftoverId, makeDefault: isDm && makeDefault }
  const { plan, problem, isOver, isBusy, error, send } = useCoinSplit(table, choices)
  const mayBeFound = isOver || needsFund || (source?.kind === 'party' && amount !== heldAmount)
  const asksWhetherFound = mayFind && copper !== null && copper > 0 && mayBeFound
  const you = isDm ? [] : purseIds

  // Whoever takes back what was found must not share other coins in its place.
  if (isTakenBack(table, receivedId)) {
    setReceivedId('')
    setHeldAmount('')
    setConfirming(false)
  }
  // A review that has ended doesn't come back by itself, while somebody types.
  if (isConfirming && !plan) setConfirming(false)
  if (isConfirming && plan)
    return (
      <SplitConfirmation
        plan={plan}
        table={table}
        isBusy={isBusy}
        onConfirm={() => void send().then((isSplit) => (isSplit ? onDone() : setConfirming(false)))}
        onBack={() => setConfirming(false)}
      />
    )

  const review = () => {
    // A hasty second press must not confirm it, too.
    void onePress(async () => setConfirming(true))
  }
  return (
    <Form className="split" onSend={review}>
      {error && <ErrorLine>{error} Your choices are kept.</ErrorLine>}
      <div className="split-from">
        <SelectField
          label="From"
          hint="Paid out with exact change, smallest coins first, as for any payment."
          required
          aria-label="Split from"
          options={(!source || sources.includes(source) ? sources : [source, ...sources]).map((purse) => ({
            value: purse.id,
            label: `${purse.name}${purse.kind === 'party' ? ' · party fund' : ''} · ${balanceText(purse)}`,
          }))}
          value={source?.id}
          onChange={(id) => {
            const chosen = findById(sources, id)
            setChosenId(id)
            if (chosen && !mayFind) setAmount(balanceText(chosen))
          }}
          {...(mayFind && !fundId && orNewFund)}
        />
        <div>
          <MoneyField
            label="Amount"
            hint={
              mayFind
                ? `For example 50 gp.${asksWhetherFound ? '' : ' Coins that were just found go in here, too.'}`
                : source && coinsToCopper(source.coins) > 5000
                  ? 'Type a smaller amount, for example 50 gp.'
                  : 'Or type a smaller amount.'
            }
            aria-label="Amount to split"
            data-autofocus
            fault={isOver && `More than the balance.${isDm ? '' : ' The DM puts in coins that were found.'}`}
            value={amount}
            onChange={setAmount}
          />
          {source && coinsToCopper(source.coins) > 0 && (
            <TextButton
              onClick={() => {
                setAmount(balanceText(source))
                setHeldAmount(balanceText(source))
              }}
            >
              Use whole balance ({balanceText(source)})
            </TextButton>
          )}
        </div>
      </div>
      {asksWhetherFound && (
        <FoundCoins
          purse={source}
          copper={copper}
          onReceived={(lineId) => {
            setReceivedId(lineId)
            setHeldAmount(amount)
            setConfirming(true)
          }}
        />
      )}
      <SplitRecipientPicker
        table={table}
        actor={role}
        selected={recipientIds}
        onChange={setRecipients}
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
        sourceId={sourceId}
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
      {plan ? (
        <SplitPreview plan={plan} table={table} you={you} />
      ) : needsFund && copper !== null ? null : amount.trim() ? (
        <ErrorLine role="status">{problem}</ErrorLine>
      ) : (
        <p role="status">{problem}</p>
      )}
      <p className="small hint">
        An even split adds the same to everyone, so it never closes a gap.{' '}
        <ArrowLink href="/party?section=fairness">See who is behind in Fairness</ArrowLink>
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
        <Button type="submit" disabled={(source !== undefined || needsFund) && !plan}>
          Review split
        </Button>
      </DialogFoot>
    </Form>
  )
}

function isTakenBack({ ledger }: CampaignTable, lineId: string): boolean {
  const line = findById(ledger, lineId)
  return line !== undefined && !isStanding(ledger, line)
}

/** Whether a purse got just this since it last paid: whoever has put in what was found shall not do so again. */
function cameInLast({ ledger }: CampaignTable, purseId: string, copper: number): boolean {
  let sum = 0
  for (const line of ledger.filter((one) => one.purseId === purseId).toSorted((a, b) => b.at - a.at)) {
    if (line.copper < 0 || sum >= copper) break
    sum += line.copper
  }
  return sum === copper
}

function balanceText(purse: Purse): string {
  return formatCopper(coinsToCopper(purse.coins))
}

interface FoundCoinsProps {
  /** None yet: they begin a party fund. */
  purse: Purse | undefined
  copper: number
  onReceived: (lineId: string) => void
}

/** Puts in what is to be split, where it was found and nobody has it yet. */
function FoundCoins({ purse, copper, onReceived }: FoundCoinsProps) {
  const missing = copper - (purse ? coinsToCopper(purse.coins) : 0)
  const all = useFoundCoins(purse?.id ?? '', copper)
  const rest = useFoundCoins(purse?.id ?? '', missing)
  const isBusy = all.isBusy || rest.isBusy
  const isThere = useLedgerValue((table) => purse !== undefined && cameInLast(table, purse.id, copper))
  const put = (coins: typeof all) => void onePress(coins.receive).then((lineId) => lineId && onReceived(lineId))
  // The purse could pay what was found out of its own coins, and nobody would notice.
  if (purse && missing <= 0)
    return (
      <TextButton className="justify-self-start" disabled={isBusy} onClick={() => put(all)}>
        {isThere
          ? `Found another ${formatCopper(copper)}? Put them in first`
          : `Just found? Put in ${formatCopper(copper)} first`}
      </TextButton>
    )
  return (
    <div className="grid justify-items-start gap-2">
      <p>Were these coins just found? {purse?.name ?? 'A new party fund'} gets them first, then they are split.</p>
      <Button variant="secondary" disabled={isBusy} onClick={() => put(all)}>
        Put in {formatCopper(copper)}
      </Button>
      {missing < copper && (
        <TextButton disabled={isBusy} onClick={() => put(rest)}>
          Put in only the missing {formatCopper(missing)}
        </TextButton>
      )}
    </div>
  )
}

interface SplitConfirmationProps {
  plan: SplitPlan
  table: CampaignTable
  isBusy: boolean
  onConfirm: () => void
  onBack: () => void
}

function SplitConfirmation({ plan, table, isBusy, onConfirm, onBack }: SplitConfirmationProps) {
  return (
    <div className="grid gap-3">
      <h3 className="subheading">Split {formatCopper(plan.copper)}?</h3>
      <p>
        From {findById(table.purses, plan.sourceId ?? '')?.name} to {countOf(plan.n, 'character')}:
      </p>
      <SplitOutcome plan={plan} table={table} />
      <p className="small hint">
        This is one transaction: everyone is paid or nobody is. {appearsOnce()} It can't be voided from the ledger;
        correct it with a Give or a payment.
      </p>
      <LateNotice isWaiting={isBusy}>Waiting for the campaign to confirm. Pressing again can't pay twice.</LateNotice>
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
