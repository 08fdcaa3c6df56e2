/*
 * Edits an exchange with its place, its notes and the offers it trades in, and saves it as a
 * `trade-exchange` command. The draft is compared with the stored exchange while the user works:
 * changes made elsewhere go through `mergedExchange`, and saving is blocked while a clash remains.
 * The offers are checked one by one before the exchange as a whole, so that a fault can be named
 * by its good and its row unfolded. Money is kept apart: opening funds go along with a new
 * exchange, and later changes go through the separate treasury form.
 */
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { must, parseOrRefuse } from '#model/base/refusal.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'
import { exchangeOfferSchema, type TradeExchange, tradeExchangeSchema } from '#model/records/trade/trade-exchange.ts'
import { offerOf } from '#model/rules/trade/exchange-offer.ts'
import { mergedExchange } from '#model/rules/trade/merge-exchange.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { FootBar } from '#shell/frame/foot-bar.tsx'
import { locationOptions } from '#shell/location-options.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { ReasonField } from './economy-fields.tsx'
import { OfferList } from './offer-list.tsx'
import './workshop.css'

/**
 * Makes up both ids at once, so that the exchange already points to the purse of its treasury
 * before either is saved. A `locationId` of `null` means campaignwide; the select shows it as an
 * empty string and turns it back on change.
 */
const newExchange = (): TradeExchange => ({
  id: randomId(),
  name: '',
  locationId: null,
  purseId: randomId(),
  open: true,
  visible: true,
  notes: '',
  offers: [],
})

interface ExchangeEditorProps {
  economy: TradeEconomy
  /** None for a new one. */
  current?: TradeExchange | undefined
  /**
   * Gets the id from the draft, which for a new exchange was made up in `newExchange`.
   */
  onSaved: (id: string) => void
}

/** Where an exchange stands, what it trades in and at which prices. */
export function ExchangeEditor({ economy, current, onSaved }: ExchangeEditorProps) {
  // May be missing, in which case the location select offers just the campaignwide choice.
  const market = useLedgerValue(({ journal }) => readMarket(journal.market))
  // Drafts are kept per exchange, with `new` for those not yet saved.
  const edit = useDraft({
    form: `exchange/${current?.id ?? 'new'}`,
    subject: 'exchange',
    stored: current,
    blank: newExchange,
    merge: mergedExchange,
  })
  const { draft, base, change } = edit
  // The goods whose terms the user has to decide on stand open.
  const inQuestion = current && edit.isClashing ? contested(base, draft, current) : []
  const { isBusy, error, notice, send, hush } = useCommandForm()
  // Opening funds, used for a new exchange only; for an existing one the field isn't shown.
  const [copper, setCopper] = useState(0)
  const treasury = useLedgerValue(({ purses }) => findById(purses, current?.purseId ?? ''))
  // A new exchange has no purse to be found, so the amount typed above counts. Either way, 0
  // brings up the hint that nobody can sell here.
  const funds = treasury ? coinsToCopper(treasury.coins) : copper
  const [reason, setReason] = useState('DM exchange configuration')
  // Ids of the goods that stand open. Those in question are added on rendering and not stored
  // here, so they stop being forced open as soon as the clash is settled.
  const [unfolded, setUnfolded] = useState<readonly string[]>([])
  // Adds to what is open without closing anything or listing an id twice: `iron` with `iron` and
  // `salt` gives `iron` and `salt`.
  const unfold = (ids: readonly string[]) => setUnfolded((last) => [...new Set([...last, ...ids])])

  // Goes through the offers in their order and stops at the first faulty one, so the user gets one
  // fault at a time.
  const checked = (): TradeExchange => {
    for (const offer of draft.offers) {
      const fault = exchangeOfferSchema.safeParse(offer).error?.issues[0]?.message
      // Has to come before `must`, which ends the check on a fault; the row would otherwise stay
      // folded over the field to correct.
      if (fault) unfold([offer.commodityId])
      // A good that the economy no longer lists is named by its id, so the message still points to
      // something.
      const name = economy.commodities.find(({ id }) => id === offer.commodityId)?.name ?? offer.commodityId
      must(!fault, `${name}: ${fault}`)
    }
    // With each offer passed, this covers what belongs to the exchange itself, such as its name.
    return parseOrRefuse(tradeExchangeSchema, draft)
  }
  // Handed to `send` as a function, so the checks run when the form is sent and not on each
  // render.
  const command = (): DeviceCommand => {
    const exchange = checked()
    const treasury = { name: `${exchange.name} treasury`, copper }
    // `treasury` is left out for an existing exchange, so that saving its terms can't reset its
    // balance. `before` is `null` for a new one and otherwise the version the draft started from.
    return { kind: 'trade-exchange', before: current ? base : null, exchange, reason, ...(!current && { treasury }) }
  }
  // The treasury form stands beside this one and not inside it, since HTML doesn't allow a form
  // within a form. Each has its own button, draft and command.
  return (
    <div className="workshop-part">
      <Form
        className="workshop-part"
        onInput={hush}
        onSend={() => {
          // The button is disabled during a clash as well; this stops a submit that comes without
          // it.
          if (edit.isClashing) return
          void send(command, () => {
            // The draft is settled first, and only then is the id passed on, as `onSaved` may lead
            // away from this editor.
            edit.settle()
            onSaved(draft.id)
          })
        }}
      >
        <fieldset disabled={isBusy} className="workshop-part">
          <div className="workshop-fields">
            <TextField required label="Exchange name" maxLength={140} {...edit.field('name')} />
            <SearchSelectField
              label="Exchange location"
              value={draft.locationId ?? ''}
              options={[{ value: '', label: 'Campaignwide exchange' }, ...(market ? locationOptions(market) : [])]}
              onChange={(locationId) => change({ locationId: locationId || null })}
            />
            {!current && (
              <CoinAmountField label="Explicit opening treasury funds (cp)" value={copper} onChange={setCopper} />
            )}
          </div>
          {funds === 0 && (
            <p className="small hint">
              Its treasury is empty: nobody can sell here.
              {current && ' “Adjust exchange treasury” below fills it.'}
            </p>
          )}
          <div className="flex flex-wrap gap-x-6">
            <CheckboxRow label="Exchange open" {...edit.tick('open')} />
            <CheckboxRow label="Visible to players here" {...edit.tick('visible')} />
          </div>
          <LongTextField
            rows={3}
            maxLength={4000}
            label="Exchange notes"
            hint="Players who can trade there read them."
            {...edit.field('notes')}
          />
          <OfferList
            economy={economy}
            offers={draft.offers}
            onChange={(offers) => change({ offers })}
            unfolded={[...unfolded, ...inQuestion]}
            onFold={setUnfolded}
          />
        </fieldset>
        <FootBar label="Save exchange" className="exchange-save">
          <DraftNotice of={edit} />
          <FormMessages error={error} notice={notice} />
          <ReasonField label="Reason for exchange change" value={reason} onChange={setReason} />
          <Button type="submit" disabled={isBusy || edit.isClashing}>
            {isBusy ? 'Saving…' : 'Save exchange'}
          </Button>
        </FootBar>
      </Form>
      {current && <TreasuryFundingForm exchange={current} />}
    </div>
  )
}

/** The goods whose terms were changed both here and elsewhere. */
function contested(base: TradeExchange, mine: TradeExchange, theirs: TradeExchange): string[] {
  // Each side is compared with the common base and not with the other side. From a base price of
  // 100, 120 here and 90 elsewhere are both changes; 120 here and 100 elsewhere is a change on one
  // side only.
  const isChanged = (exchange: TradeExchange, id: string) => !sameParts(offerOf(exchange, id), offerOf(base, id))
  // Runs over the goods in the draft, so one that was taken out here isn't listed: it has no row
  // to unfold.
  return mine.offers.map(({ commodityId }) => commodityId).filter((id) => isChanged(mine, id) && isChanged(theirs, id))
}

/** Sets what an exchange can pay with. Somebody who traded there meanwhile must not lose what they paid. */
function TreasuryFundingForm({ exchange: { id, purseId } }: { exchange: TradeExchange }) {
  const treasury = useLedgerValue(({ purses }) => findById(purses, purseId))
  // A purse that isn't found counts as an empty treasury.
  const balance = treasury ? coinsToCopper(treasury.coins) : 0
  // The stored value follows the live balance. If the form starts at 500 and a player then pays in
  // 200, the stored amount is 700 while the base is still 500, and that difference is what the
  // clash message reports. The reason is part of this draft, unlike in the form above.
  const edit = useDraft({
    form: `exchange-treasury/${id}`,
    subject: 'exchange treasury',
    stored: { copper: balance, reason: 'DM treasury adjustment' },
  })
  const { copper, reason } = edit.draft
  // `copper` is the new balance and not an amount to add, so `beforeCopper` has to go with it: it
  // states the balance that the DM's figure was based on.
  return (
    <WorldActionForm
      label="Adjust exchange treasury"
      variant="secondary"
      edit={edit}
      clash={`Somebody traded meanwhile: the treasury is ${formatCopper(balance)} by now. Nothing was saved.`}
      submit={() => ({ kind: 'trade-funding', exchangeId: id, beforeCopper: edit.base.copper, copper, reason })}
    >
      <p className="small hint">
        Current treasury {formatCopper(balance)}. Player trades conserve money; this explicit DM adjustment is recorded
        in the ledger.
      </p>
      <div className="workshop-fields">
        <CoinAmountField label="Set treasury balance (cp)" {...edit.field('copper')} />
        <ReasonField label="Treasury adjustment reason" {...edit.field('reason')} />
      </div>
    </WorldActionForm>
  )
}
