import { type ReactNode, useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readNextSeason } from '#model/records/trade/next-season.ts'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { CommodityCatalogue } from '../workshop/commodity-catalogue.tsx'
import { CommodityEditor } from '../workshop/commodity-editor.tsx'
import { EconomyRulesForm } from '../workshop/economy-rules-form.tsx'
import { ExchangeEditor } from '../workshop/exchange-editor.tsx'
import { SeasonPlanPanel } from '../workshop/season-plan-panel.tsx'
import { TradeLinksForm } from './trade-links-form.tsx'

/** Where the DM sets up the campaign's trade and lets its seasons come. */
export function DmEconomyControls({ economy }: { economy: TradeEconomy }) {
  const table = useLedgerValue((whole) => whole)
  const isPending = useLedgerValue(({ journal }) => readNextSeason(journal.nextSeason).pending !== undefined)
  const [commodityId, setCommodity] = useState('')
  const [exchangeId, setExchange] = useState('')
  const commodity = findById(economy.commodities, commodityId)
  const exchange = findById(economy.exchanges, exchangeId)
  return (
    <>
      <h2 className="heading">DM economy controls</h2>
      <CommodityCatalogue economy={economy} />
      <FoldSection title="Economy rules · Classic or Automatic">
        <EconomyRulesForm economy={economy} />
      </FoldSection>
      <FoldSection title="Commodity catalogue · stable goods and units">
        <EditedRecord label="Edit commodity" value={commodity ? commodityId : ''} onChange={setCommodity}>
          <option value="">New commodity</option>
          {economy.commodities.map(({ id, name, unit }) => (
            <option key={id} value={id}>
              {name} · {unit}
            </option>
          ))}
        </EditedRecord>
        <CommodityEditor key={commodity ? commodityId : ''} current={commodity} onSaved={setCommodity} />
      </FoldSection>
      <FoldSection title="Exchange workshop · stock, quotes and treasury">
        <p className="small hint">
          Each city starts with a trade exchange. Set its goods, stock and treasury here; new exchanges start empty.
        </p>
        <EditedRecord label="Edit exchange" value={exchange ? exchangeId : ''} onChange={setExchange}>
          <option value="">New exchange</option>
          {economy.exchanges.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </EditedRecord>
        <ExchangeEditor key={exchange ? exchangeId : ''} economy={economy} current={exchange} onSaved={setExchange} />
      </FoldSection>
      <FoldSection title="Link existing inventory &amp; shop activity">
        <TradeLinksForm economy={economy} />
      </FoldSection>
      <FoldSection
        anchorId="trade-manual-season"
        title="Manual season control &amp; DM overrides"
        reveal={isPending === true}
      >
        {table && <SeasonPlanPanel table={table} />}
      </FoldSection>
    </>
  )
}

interface EditedRecordProps {
  label: string
  value: string
  onChange: (id: string) => void
  children: ReactNode
}

/** Chooses what the form below it is for. */
function EditedRecord({ label, value, onChange, children }: EditedRecordProps) {
  return (
    <div className="max-w-md py-3">
      <FormField label={label}>
        <Select value={value} onChange={({ currentTarget }) => onChange(currentTarget.value)}>
          {children}
        </Select>
      </FormField>
    </div>
  )
}
