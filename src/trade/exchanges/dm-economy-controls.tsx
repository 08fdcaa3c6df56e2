/*
 * Gathers the DM's forms for the trade economy into folding sections, with the catalogue below
 * them. The economy comes in as a prop, and this component keeps only two choices: the id of the
 * commodity and of the exchange being edited. Each choice is looked up in the current economy, and
 * the result feeds both the select and the editor under it. The editors report back through
 * onSaved, which sets the same choice, so a saved record becomes the one being edited.
 */
import { useState } from 'react'
import { useLedgerValue, useTable } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import { readNextSeason } from '#model/records/trade/next-season.ts'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { type Choices, SelectField } from '#ui/controls/select.tsx'
import { CommodityCatalogue } from '../workshop/commodity-catalogue.tsx'
import { CommodityEditor } from '../workshop/commodity-editor.tsx'
import { EconomyRulesForm } from '../workshop/economy-rules-form.tsx'
import { ExchangeEditor } from '../workshop/exchange-editor.tsx'
import { SeasonPlanPanel } from '../workshop/season-plan-panel.tsx'
import { TradeLinksForm } from './trade-links-form.tsx'

/** Where the DM sets up the campaign's trade and lets its seasons come. */
export function DmEconomyControls({ economy }: { economy: TradeEconomy }) {
  const table = useTable()
  // Whether a next season is waiting in the journal. The section for manual season control is
  // revealed only on a definite true, so a ledger value that isn't there yet doesn't open it.
  const isPending = useLedgerValue(({ journal }) => readNextSeason(journal.nextSeason).pending !== undefined)
  // An empty id stands for a new record, here and for the exchange.
  const [commodityId, setCommodity] = useState('')
  const [exchangeId, setExchange] = useState('')
  // Looked up anew on each render instead of being kept in state, so the editor gets the record as
  // the economy now has it. An id that finds nothing, such as that of a record since removed,
  // makes select and editor fall back to a new one.
  const commodity = findById(economy.commodities, commodityId)
  const exchange = findById(economy.exchanges, exchangeId)
  // Each editor's key follows the chosen record, so another choice mounts a fresh form and no
  // half-typed fields carry over from one record to the next. The key uses the same fallback as
  // the select, which keeps the two in step. Commodity labels include the unit, which tells apart
  // goods of one name; exchanges serve as options as they are.
  return (
    <>
      <h2 className="heading">DM economy controls</h2>
      <div className="trade-controls">
        <FoldSection
          look="plain"
          title="Economy rules · Classic or Automatic"
          hint={`${economy.settings.mode === 'automatic' ? 'Automatic' : 'Classic'} Mode, trading ${economy.settings.enabled ? 'enabled' : 'disabled'}`}
        >
          <EconomyRulesForm economy={economy} />
        </FoldSection>
        <FoldSection
          look="plain"
          title="Commodity catalogue · stable goods and units"
          hint={countOf(economy.commodities.length, 'good')}
        >
          <EditedRecord
            label="Edit commodity"
            none="New commodity"
            options={economy.commodities.map(({ id, name, unit }) => ({ value: id, label: `${name} · ${unit}` }))}
            value={commodity ? commodityId : ''}
            onChange={setCommodity}
          />
          <CommodityEditor key={commodity ? commodityId : ''} current={commodity} onSaved={setCommodity} />
        </FoldSection>
        <FoldSection
          look="plain"
          title="Exchange workshop · stock, quotes and treasury"
          hint={`${countOf(economy.exchanges.length, 'exchange')}, ${economy.exchanges.filter(({ open }) => open).length} open`}
        >
          <p className="small hint">
            Each city starts with a trade exchange. Set its goods, stock and treasury here; new exchanges start empty.
          </p>
          <EditedRecord
            label="Edit exchange"
            none="New exchange"
            options={economy.exchanges}
            value={exchange ? exchangeId : ''}
            onChange={setExchange}
          />
          <ExchangeEditor key={exchange ? exchangeId : ''} economy={economy} current={exchange} onSaved={setExchange} />
        </FoldSection>
        <FoldSection
          look="plain"
          title="Link existing inventory &amp; shop activity"
          hint="What the party owns and shops sell, as goods of an exchange"
        >
          <TradeLinksForm economy={economy} />
        </FoldSection>
        <FoldSection
          look="plain"
          anchorId="trade-manual-season"
          title="Manual season control &amp; DM overrides"
          hint={`Season ${economy.epoch} holds`}
          reveal={isPending === true}
        >
          {table && <SeasonPlanPanel table={table} />}
        </FoldSection>
      </div>
      <CommodityCatalogue economy={economy} />
    </>
  )
}

interface EditedRecordProps {
  label: string
  /**
   * The label for choosing no record, which stands for the empty value.
   */
  none: string
  options: Choices<string>
  value: string
  onChange: (id: string) => void
}

/** Chooses what the form below it is for. */
function EditedRecord({ label, ...choice }: EditedRecordProps) {
  // Only the label is named here; none, options, value and onChange pass through to the select
  // untouched.
  return (
    <div className="max-w-md py-3">
      <SelectField label={label} {...choice} />
    </div>
  )
}
