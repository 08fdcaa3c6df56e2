import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { must, parseOrRefuse } from '#model/base/refusal.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'
import { exchangeOfferSchema, type TradeExchange, tradeExchangeSchema } from '#model/records/trade/trade-exchange.ts'
import { offerOf } from '#model/rules/trade/exchange-offer.ts'
import { mergedExchange } from '#model/rules/trade/merge-exchange.ts'
import { locationOptions } from '#shell/location-options.tsx'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { CoinNumberField } from '#ui/money/coin-number-field.tsx'
import { LongTextField, ReasonField, TextField } from './economy-fields.tsx'
import { OfferList } from './offer-list.tsx'
import { TreasuryFundingForm } from './treasury-funding-form.tsx'
import { useEconomyDraft } from './use-economy-draft.ts'
import './workshop.css'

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
  onSaved: (id: string) => void
}

/** Where an exchange stands, what it trades in and at which prices. */
export function ExchangeEditor({ economy, current, onSaved }: ExchangeEditorProps) {
  const market = useLedgerValue(({ journal }) => readMarket(journal.market))
  const form = useEconomyDraft({ stored: current, blank: newExchange, merge: mergedExchange })
  const { draft, base, change } = form
  const [copper, setCopper] = useState(0)
  const [reason, setReason] = useState('DM exchange configuration')
  const [unfolded, setUnfolded] = useState<readonly string[]>([])
  const unfold = (ids: readonly string[]) => setUnfolded((last) => [...new Set([...last, ...ids])])

  const checked = (): TradeExchange => {
    if (current) unfold(contested(base, draft, current))
    form.mustBeFresh()
    for (const offer of draft.offers) {
      const fault = exchangeOfferSchema.safeParse(offer).error?.issues[0]?.message
      if (fault) unfold([offer.commodityId])
      const name = economy.commodities.find(({ id }) => id === offer.commodityId)?.name ?? offer.commodityId
      must(!fault, `${name}: ${fault}`)
    }
    return parseOrRefuse(tradeExchangeSchema, draft)
  }
  return (
    <div className="workshop-part">
      <WorldActionForm
        label="Save exchange"
        dirty={current ? form.isDirty : draft.name !== ''}
        draft="exchange"
        submit={() => {
          const exchange = checked()
          const treasury = { name: `${exchange.name} treasury`, copper }
          return {
            kind: 'trade-exchange',
            before: current ? base : null,
            exchange,
            reason,
            ...(!current && { treasury }),
          }
        }}
        onDone={() => {
          form.settle(draft)
          onSaved(draft.id)
        }}
      >
        <div className="workshop-fields">
          <TextField label="Exchange name" maxLength={140} value={draft.name} onChange={(name) => change({ name })} />
          <FormField label="Exchange location">
            <SearchSelect
              label="Exchange location"
              value={draft.locationId ?? ''}
              options={[{ value: '', label: 'Campaignwide exchange' }, ...(market ? locationOptions(market) : [])]}
              onChange={(locationId) => change({ locationId: locationId || null })}
            />
          </FormField>
          {!current && <CoinNumberField label="Explicit opening treasury funds (cp)" value={copper} set={setCopper} />}
        </div>
        <div className="workshop-checks">
          <CheckboxRow label="Exchange open" checked={draft.open} onChange={(open) => change({ open })} />
          <CheckboxRow
            label="Visible to players here"
            checked={draft.visible}
            onChange={(visible) => change({ visible })}
          />
        </div>
        <LongTextField label="Exchange notes" value={draft.notes} onChange={(notes) => change({ notes })} />
        <OfferList
          economy={economy}
          offers={draft.offers}
          onChange={(offers) => change({ offers })}
          unfolded={unfolded}
          onFold={setUnfolded}
        />
        <ReasonField label="Reason for exchange change" value={reason} onChange={setReason} />
      </WorldActionForm>
      {current && <TreasuryFundingForm exchange={current} />}
    </div>
  )
}

/** The goods whose terms were changed both here and elsewhere. */
function contested(base: TradeExchange, mine: TradeExchange, theirs: TradeExchange): string[] {
  const isChanged = (exchange: TradeExchange, id: string) => !sameParts(offerOf(exchange, id), offerOf(base, id))
  return mine.offers.map(({ commodityId }) => commodityId).filter((id) => isChanged(mine, id) && isChanged(theirs, id))
}
