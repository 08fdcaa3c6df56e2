/*
 * Asks for a batch of generated goods from a small form inside a fold. The category, the wanted
 * rarities and the count live in local state, the last two seeded from the preferences, and go to
 * the ledger's invent action together. The count is checked first, and the run goes through
 * useAction, whose busy flag disables the button meanwhile.
 */
import { useRef, useState } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { rarityOptions, shopCategoryOptions } from '#model/records/option-lists.ts'
import type { MarketCategory } from '#model/records/trade/market-category.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { reportFault } from '#ui/controls/report-fault.ts'
import { SelectField } from '#ui/controls/select.tsx'

/** Makes items up, as many and as rare as this device's settings say at first. */
export function GenerateGoods() {
  const { invent } = useLedgerActions()
  const { prefs } = usePreferences()
  const [category, setCategory] = useState<MarketCategory>('general')
  // Read from the preferences at the first render only, so a later change there doesn't reach a
  // mounted form. The keys must match the values of rarityOptions, since each checkbox reads and
  // writes flags[value]: clearing "rare" replaces that one key and carries the other three over.
  const [flags, setFlags] = useState({
    common: prefs.carryCommon,
    uncommon: prefs.carryUncommon,
    rare: prefs.carryRare,
    magic: prefs.carryMagic,
  })
  const [count, setCount] = useState(prefs.inventCount)
  const { isBusy, report } = useAction()
  const part = useRef<HTMLDivElement>(null)
  const generate = async () => {
    // The ref spans just the row with the count, so that is the part examined. A truthy answer
    // ends the run before anything is invented.
    if (reportFault(part.current)) return
    await report(() => invent({ category, flags, count }))
  }
  return (
    <FoldSection title="Generate items" hint="Generated items with list prices. No PDF required.">
      <div className="generate-goods">
        <p className="small hint">Generated items with list prices. No PDF required.</p>
        <SelectField label="Generated category" options={shopCategoryOptions} value={category} onChange={setCategory} />
        <div className="generate-rarities">
          {rarityOptions.map(({ value, label }) => (
            <CheckboxRow
              key={value}
              label={label}
              checked={flags[value]}
              onChange={(isWanted) => setFlags({ ...flags, [value]: isWanted })}
            />
          ))}
        </div>
        <div ref={part} className="generate-count">
          <NumberField label="How many" min={1} max={12} value={count} onChange={setCount} />
          <Button variant="secondary" disabled={isBusy} onClick={() => void generate()}>
            Generate
          </Button>
        </div>
      </div>
    </FoldSection>
  )
}
