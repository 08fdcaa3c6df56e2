/*
 * Sells chosen goods of a party fund to a shop and splits the proceeds, sent as one ledger
 * command. `SellAndSplitForm` finds the funds, and `SaleForm` works out a plan from the table and
 * the draft on each render. Reviewing keeps that plan as `agreed`, `SaleReview` shows it, and
 * confirming sends it. Where a plan can't be made, its place is taken by the reason as text, so
 * `typeof plan === 'string'` tells the two apart throughout. The choices live in the draft; the
 * shop, the agreed plan and the error are component state beside it.
 */
import { useState } from 'react'
import { appearsOnce } from '#ledger/appears-once.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useIsPlayerCopy } from '#ledger/use-is-player-copy.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { groupBy } from '#model/base/group-by.ts'
import { findById } from '#model/base/index-of-id.ts'
import { addCopperToCoins } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { attempt } from '#model/base/refusal.ts'
import { countOf, joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { RemainderRule } from '#model/records/journal/coin-split.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { joinLikeLots } from '#model/rules/items/like-lots.ts'
import { lotNames } from '#model/rules/items/lot-names.ts'
import { toldHolding } from '#model/rules/items/told-holding.ts'
import { hasMerchantPurse, shopKeeperName, showsMerchantPurse } from '#model/rules/market/merchant-purse.ts'
import { planSellAndSplit, type SellAndSplitPlan } from '#model/rules/market/plan-sell-and-split.ts'
import { quoteSaleToShop, shopSaleRefusal } from '#model/rules/market/quote-sale.ts'
import { partyFunds } from '#model/rules/party/party-funds.ts'
import { isVendorHidden, shopTradeObstacle } from '#model/rules/party/reach.ts'
import { defaultRemainderRule, usualRecipients } from '#model/rules/splits/plan-coin-split.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { onePress } from '#platform/one-press.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useAction } from '#shell/use-action.ts'
import type { Seat } from '#storage/device/seat.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { useFirstChoice } from '#ui/controls/use-first-choice.ts'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { LeftoverRulePicker } from '../split/leftover-rule-picker.tsx'
import { remainderOf } from '../split/use-coin-split.ts'
import { SplitOutcome } from '../split/split-outcome.tsx'
import { SplitPreview } from '../split/split-preview.tsx'
import { SplitRecipientPicker } from '../split/split-recipient-picker.tsx'
import { shopsToSellAt } from '../shops-to-sell-at.ts'
import type { PartyActionProps } from './party-actions.ts'
import { lotText, SaleItem } from './sale-item.tsx'

/** Sells what the party owns together, and shares what it fetches, in one step. */
export function SellAndSplitForm({ purses, purseId, onDone }: PartyActionProps) {
  const table = useTable()
  const isCopy = useIsPlayerCopy()
  if (isCopy)
    return (
      <p>
        Sell and split isn't available on a player link: the other characters live on the DM's device. Ask the DM, or
        sell one item at a shop.
      </p>
    )
  // A fund has to be a party fund and also be among the purses that the user acts for.
  const funds = table ? partyFunds(table).filter(({ id }) => findById(purses, id)) : []
  // The purse that the action was started from wins if it is such a fund; otherwise the first one
  // is taken.
  const first = funds.find(({ id }) => id === purseId) ?? funds[0]
  if (!table || !first) return <p>Sell and split works from a party fund you can spend from.</p>
  // `SaleForm` is mounted only with a table and a fund at hand, so its hooks can count on both.
  return <SaleForm table={table} funds={funds} first={first} onDone={onDone} />
}

/** So many goods that can't be sold are shown at once. */
const mostUnfolded = 3

/**
 * The rate is a fraction: 0.5 reads "pays 50%".
 */
const payText = ({ buyRate }: Shop) => `pays ${Math.round(buyRate * 100)}%`

interface SaleDraft {
  /**
   * Kept as an id and looked up on each render, so that the draft holds no outdated copy of the
   * purse.
   */
  fundId: string
  /** How many of each holding are sold. */
  counts: Readonly<Record<string, number>>
  recipientIds: string[]
  rule: RemainderRule
  /**
   * Belongs to the rule: choosing another rule empties it.
   */
  leftoverId: string
}

/**
 * A sale begins with nothing chosen, as a missing count is read as 0.
 */
const newSale = (table: CampaignTable, role: Seat['role'], { id }: Purse): SaleDraft => ({
  fundId: id,
  counts: {},
  recipientIds: usualRecipients(table, role),
  rule: defaultRemainderRule(table),
  leftoverId: '',
})

interface SaleFormProps {
  table: CampaignTable
  funds: readonly Purse[]
  first: Purse
  onDone: () => void
}

/**
 * Nearly everything below is derived again on each render. When somebody else changes the
 * campaign, the lists, prices and plan follow at once, while the draft keeps what the user chose.
 */
function SaleForm({ table, funds, first, onDone }: SaleFormProps) {
  const seat = useSeat()
  const { role, purseIds } = seat
  const isDm = role === 'dm'
  const { sellAndSplit } = useLedgerActions()
  // The key has the fund that the form was opened with, so sales begun from different funds have
  // drafts of their own. Changing the fund within the form stays in the same draft.
  const edit = useDraft({ form: `sell-split/${first.id}`, subject: 'sale', blank: () => newSale(table, role, first) })
  const { fundId, counts, recipientIds, rule, leftoverId } = edit.draft
  const { change } = edit
  // Used for Cancel and after a successful sale: in both cases the choices are dropped.
  const close = () => {
    edit.discard()
    onDone()
  }
  /** What is being reviewed: just that is sold, or nothing is. */
  const [agreed, agree] = useState<SellAndSplitPlan>()
  /** While it is on its way, the goods may be gone from the campaign before the answer is here. */
  const { isBusy, whileBusy } = useAction()
  const [error, setError] = useState('')

  // The fund in the draft may be gone from the campaign by now; then the one the form was opened
  // with is used.
  const fund = table.purses.find(({ id }) => id === fundId) ?? first
  const held = table.holdings.filter(({ purseId, kind }) => purseId === fund.id && kind === 'item')
  const { near, far } = shopsToSellAt(table, seat, fund.id, held)
  const isOpen = (each: Shop) => !shopTradeObstacle(each, table)
  // The shops within reach come first, so the choice begins with one of them whenever one is open.
  // Shops elsewhere follow.
  const open = [...near, ...far].filter(isOpen)
  const [shopId, setShopId] = useFirstChoice(open[0]?.id)
  // Undefined as soon as the chosen shop is no longer open. All items then count as unsellable,
  // and the plan becomes the text about opening hours.
  const shop = open.find(({ id }) => id === shopId)
  // Lots of the same goods may be joined into one row, so the rows needn't match the holdings one
  // to one. The second argument tells which lots have a count in the draft.
  const items = joinLikeLots(held, (id) => (counts[id] ?? 0) > 0).toSorted((a, b) => compareNames(a.name, b.name))
  const names = lotNames(items.map(toldHolding))
  const nameOf = (holding: Holding) => names(toldHolding(holding))
  const refusals = new Map(
    items.map((holding) => [
      holding,
      shop ? shopSaleRefusal(table, { holding, shop, role, quantity: 1 }) : 'Choose a shop.',
    ]),
  )
  // No refusal means that the shop takes the item. It was asked about a single unit; whether the
  // chosen amounts work out is left to the plan.
  const sellable = items.filter((holding) => refusals.get(holding) === undefined)
  const unsellable = items.filter((holding) => refusals.get(holding) !== undefined)
  // The draft may hold more than is left: with 5 chosen and 3 remaining, this gives 3. Inside this
  // component the name hides the imported `countOf`, which `SaleReview` uses for its heading.
  const countOf = ({ id, quantity }: Holding) => Math.min(counts[id] ?? 0, quantity)
  // An item that this shop refuses is left out even if it was ticked. Its count stays in the draft
  // and applies again at a shop that takes it.
  const chosen = sellable.flatMap((holding) => {
    const quantity = countOf(holding)
    return quantity > 0 ? [{ holdingId: holding.id, quantity }] : []
  })
  // Also of what can't be sold together: whoever asks too much of a merchant has to know by how much.
  const proceeds = sellable.reduce((sum, holding) => {
    const count = countOf(holding)
    // The price is per unit, then multiplied: 5 arrows at 50 copper add 250.
    return shop && count > 0 ? sum + count * quoteSaleToShop(table, { holding, shop, role }).unit : sum
  }, 0)
  // Under review the agreed lots are checked, not the present counts, which shrink with the stock.
  // If 5 were reviewed and 3 are left, the plan for 5 is refused, where the counts would have made
  // it a sale of 3.
  const lots = agreed?.lots ?? chosen
  const remainder = remainderOf(rule, leftoverId)
  // Worked out during a review, too: that is how the form notices that the agreed sale has become
  // impossible. `attempt` turns a refusal into its text.
  const plan = shop
    ? attempt(() =>
        planSellAndSplit(
          table,
          { fundId: fund.id, shopId: shop.id, lots, recipientIds, ...remainder },
          { actor: role, projected: !isDm },
        ),
      )
    : 'No shop here is open to buy. Open the Market to check the hours.'
  // During a review the figures are the agreed ones, so changes in the table don't alter the
  // command id through them.
  const shown = agreed ?? plan
  // With no plan there are no figures, and the key below rests on the choices alone.
  const figures = typeof shown === 'string' ? '' : [shown.proceeds, shown.split.share].join()
  const sold = lots.map(({ holdingId, quantity }) => `${holdingId}:${quantity}`).join()
  // Other figures are another sale: sent under the old id, they would count as the one that was refused.
  const { commandId, renew } = useCommandId(
    [fund.id, shop?.id, sold, recipientIds, rule, remainder.purseId, figures].join('|'),
  )

  // The parameter hides the outer `plan` on purpose of use: what is sent comes from the reviewed
  // plan, not from the one of the latest render.
  const send = async (plan: SellAndSplitPlan) => {
    const { proceeds, split } = plan
    if (isBusy) return
    setError('')
    // The reviewed proceeds, share and receiver of the remainder go along with the command, so
    // that an outcome with other figures can be told from the agreed one.
    const expect = { proceeds, share: split.share, remainderTo: split.remainderTo }
    // The plan's lots also carry names and warnings for display; the command gets just the ids and
    // amounts.
    const sold = plan.lots.map(({ holdingId, quantity }) => ({ holdingId, quantity }))
    const fields = { fundId: plan.fundId, shopId: plan.shopId, lots: sold, recipientIds, remainder, expect }
    const failure = await whileBusy(() => sellAndSplit(fields, { commandId }))
    // Null means success, and anything else is the message to show. The id is renewed only here,
    // so the same sale sent again after a failure still counts as the same command.
    if (failure === null) {
      renew()
      close()
      return
    }
    setError(failure)
    // Leads back to the form, where the error is shown above the choices, which the draft still
    // holds.
    agree(undefined)
  }
  // This sets state while rendering. It can't loop, since the next render has no agreed plan and
  // skips the branch. `!isBusy` matters because a sale that succeeds takes its own goods out of
  // the table: before the answer arrives, that would look like a refusal.
  if (agreed && typeof plan === 'string' && !isBusy) {
    // The review is over, or it would open again by itself as soon as something can be sold.
    agree(undefined)
    // The reason follows the fixed beginning, as in "Nothing was sold or split. Only 3 × Arrow are
    // in Party fund."
    setError(`Nothing was sold or split. ${plan}`)
  } else if (agreed)
    return (
      <SaleReview
        table={table}
        fund={fund}
        plan={agreed}
        isBusy={isBusy}
        onConfirm={() => void send(agreed)}
        onBack={() => agree(undefined)}
      />
    )

  // With a refusal in place of a plan there is nothing to review. Otherwise the plan of this
  // render is the one that gets agreed, and an old error is cleared first.
  const review = () => {
    if (typeof plan === 'string') return
    setError('')
    // A hasty second press must not confirm it, too.
    void onePress(async () => agree(plan))
  }
  // Shops here other than the chosen one, open or not. The hint names them with their state, so
  // that a missing option is explained.
  const others = near.filter((other) => other !== shop)
  // Another fund clears the counts, since they belong to the holdings of the fund before. The
  // preview gets a table in which the fund already has the proceeds, as the split pays out money
  // that the sale has yet to bring in. The proceeds in the foot are summed apart from the plan and
  // so remain visible when the plan is refused.
  return (
    <Form className="split" aria-label="Sell and split" noValidate onSend={review}>
      {error && <ErrorLine>{error} Your choices are kept; check the list and review again.</ErrorLine>}
      <div className="split-from">
        {funds.length > 1 && (
          <SelectField
            label="From"
            aria-label="Sell from"
            options={funds}
            value={fund.id}
            onChange={(value) => change({ fundId: value, counts: {} })}
          />
        )}
        <SelectField
          label="Sell at"
          hint={shopHint(table, [near.some(isOpen), far.some(isOpen)], others)}
          aria-label="Sell at"
          options={open.map((each) => ({
            value: each.id,
            label: [each.name, each.place, payText(each)].filter(Boolean).join(' · '),
          }))}
          value={shopId}
          onChange={setShopId}
        />
      </div>
      <fieldset>
        <legend className="font-semibold">Items</legend>
        {items.length === 0 && <p>{fund.name || 'This fund'} holds no items.</p>}
        {sellable.map((holding) => (
          <SaleItem
            key={holding.id}
            table={table}
            holding={holding}
            name={nameOf(holding)}
            shop={shop}
            count={countOf(holding)}
            onCount={(count) => change({ counts: { ...counts, [holding.id]: count } })}
          />
        ))}
        {unsellable.length > 0 && (
          <Disclosure
            variant="inline"
            summary={`Can't be sold here (${unsellable.length})`}
            open={unsellable.length <= mostUnfolded || sellable.length === 0}
          >
            {/* Most of them have the same reason. */}
            {[...groupBy(unsellable, (holding) => refusals.get(holding))].map(([refusal, held]) => (
              <p key={refusal} className="small py-1">
                <strong>{joinNames(held.map((holding) => lotText(holding, nameOf(holding))))}</strong>{' '}
                <span className="block hint">{refusal}</span>
              </p>
            ))}
          </Disclosure>
        )}
        <p className="small hint">
          Each price is the item's value × the shop's buy rate, rounded to whole copper per unit, exactly as Sell to
          shop does.{shop && purseHint(shop, role)}
        </p>
      </fieldset>
      <SplitRecipientPicker
        table={table}
        actor={role}
        selected={recipientIds}
        onChange={(recipientIds) => change({ recipientIds })}
        you={isDm ? [] : purseIds}
        legend="Split the proceeds evenly among"
      />
      <LeftoverRulePicker
        table={table}
        rule={rule}
        onRule={(next) => change({ rule: next, leftoverId: '' })}
        plan={typeof plan === 'string' ? null : plan.split}
        sourceId={fund.id}
        recipientIds={recipientIds}
        purseId={leftoverId}
        onPurseId={(leftoverId) => change({ leftoverId })}
        isDm={isDm}
        projected={!isDm}
      />
      {typeof plan === 'string' ? (
        // Before anything is chosen, it only says what to do.
        shop && lots.length === 0 ? (
          <p role="status">{plan}</p>
        ) : (
          <ErrorLine role="status">{plan}</ErrorLine>
        )
      ) : (
        <SplitPreview
          plan={plan.split}
          table={withProceeds(table, fund, plan.proceeds)}
          you={isDm ? [] : purseIds}
          note={`sold for ${formatCopper(plan.proceeds)}`}
        />
      )}
      <DialogFoot>
        <DraftNotice of={edit} />
        <p className="small mr-auto max-sm:basis-full" aria-live="polite">
          Proceeds <strong>{formatCopper(proceeds)}</strong>
          {typeof plan !== 'string' && ` · each gets ${formatCopper(plan.split.share)}`}
          {/* The list above may be long, and the reason stands below it, where it is read out. */}
          {typeof plan === 'string' && proceeds > 0 && <span aria-hidden> · {plan}</span>}
        </p>
        <Button variant="ghost" onClick={close}>
          Cancel
        </Button>
        <Button type="submit" disabled={typeof plan === 'string'}>
          Review sale & split
        </Button>
      </DialogFoot>
    </Form>
  )
}

/** Which shops are listed: of those that are open here and elsewhere, and the others here. */
function shopHint(table: CampaignTable, [isHere, isFar]: readonly boolean[], others: readonly Shop[]): string {
  // If nothing is open here but something is elsewhere, the hint reads "No shop here is open.
  // These are elsewhere."
  const open = isFar ? 'Open shops, those where the party is first.' : 'Open shops where the party is.'
  const here = isHere ? open : `No shop here is open.${isFar ? ' These are elsewhere.' : ''}`
  if (others.length === 0) return here
  // Hidden is tested before closed, so a shop that is both reads "hidden".
  const stateText = (shop: Shop) => (isVendorHidden(shop, table) ? 'hidden' : shop.closed ? 'closed' : payText(shop))
  // Four are named at most: of 6 others, the text names 4 and ends with ", and 2 more".
  const named = others.slice(0, 4).map((shop) => `${shop.name} (${stateText(shop)})`)
  const more = others.length > 4 ? `, and ${others.length - 4} more` : ''
  return `${here} Other shops here: ${named.join(', ')}${more}.`
}

/**
 * The text begins with a blank because it is appended to the sentence about prices. A shop without
 * a limited purse adds nothing.
 */
function purseHint(shop: Shop, role: 'dm' | 'player'): string {
  if (!hasMerchantPurse(shop) && !shop.purseLimited) return ''
  // The sum is told only if this role may see it; the warning about the limit is given either way.
  const left =
    hasMerchantPurse(shop) && showsMerchantPurse(shop, role) ? ` (${formatCopper(shop.merchantPurse)} left)` : ''
  return ` ${shopKeeperName(shop)} pays from a limited purse${left}: if it can't cover the whole sale, nothing is sold.`
}

/** The campaign as it is between the sale and the split. */
function withProceeds(table: CampaignTable, { id }: Purse, proceeds: number): CampaignTable {
  // Just the fund's purse is copied, with the proceeds added to its coins. The other purses are
  // passed on as they are, and the table given is not changed.
  const purses = table.purses.map((purse) =>
    purse.id === id ? { ...purse, coins: addCopperToCoins(purse.coins, proceeds) } : purse,
  )
  return { ...table, purses }
}

interface SaleReviewProps {
  table: CampaignTable
  fund: Purse
  /**
   * The plan as it was agreed, not the one worked out since.
   */
  plan: SellAndSplitPlan
  isBusy: boolean
  onConfirm: () => void
  onBack: () => void
}

/**
 * Shows the agreed plan and decides nothing itself. Both buttons are disabled while the sale is on
 * its way, so it can be neither sent twice nor left half done.
 */
function SaleReview({ table, fund, plan, isBusy, onConfirm, onBack }: SaleReviewProps) {
  const { lots, proceeds, shopName, split } = plan
  // These labels serve both the heading and the sentence below it: 5 arrows give "Arrow ×5", a
  // single one just "Arrow".
  const labels = lots.map(({ name, quantity }) => (quantity > 1 ? `${name} ×${quantity}` : name))
  // Decides between "leaves" and "leave". A single lot of 5 arrows still counts as several, so the
  // number of lots alone isn't enough.
  const isOne = lots.length === 1 && lots[0]?.quantity === 1
  return (
    <section className="grid gap-3" aria-busy={isBusy}>
      <h3 className="subheading">
        Sell {lots.length === 1 ? labels[0] : countOf(lots.length, 'item')} to {shopName} and split{' '}
        {formatCopper(proceeds)}?
      </h3>
      <p>
        {joinNames(labels)} {isOne ? 'leaves' : 'leave'} {fund.name}.
      </p>
      <p>
        {fund.name} receives {formatCopper(proceeds)} from {shopName}, then pays it out at once.
      </p>
      <SplitOutcome plan={split} table={table} />
      {lots.map(
        ({ holdingId, name, warning }) =>
          warning && (
            <p key={holdingId}>
              {name}: {warning}
            </p>
          ),
      )}
      <p className="small hint">
        One action: everything happens or nothing does. Pressing again after an error never sells or pays twice.{' '}
        {appearsOnce()}
      </p>
      <DialogFoot>
        <Button variant="ghost" disabled={isBusy} onClick={onBack}>
          Back
        </Button>
        <Button disabled={isBusy} onClick={onConfirm}>
          {isBusy ? 'Selling…' : 'Sell & split'}
        </Button>
      </DialogFoot>
    </section>
  )
}
