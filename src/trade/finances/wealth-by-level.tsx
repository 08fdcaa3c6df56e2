/*
 * Compares the party's net worth with a guide, which is either the SRD starting gold or a target
 * in gp per character level. The target in force is held in state and also kept on the device, so
 * it is there again at the next mount. What is typed stays apart from it until the form is sent,
 * and only then does the comparison change.
 */
import { useState } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readCoinCount } from '#model/base/money/read-money.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { srdStartingGoldCopper, wealthComparison } from '#model/rules/finance/health/wealth-by-level.ts'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { CoinCountInput } from '#ui/money/money-input.tsx'
import { FormField } from '#ui/controls/form-field.tsx'

const targetKey = anybodysKey('velto.economy-health.target.v1')

/**
 * A missing text is read as an empty one, and a result of 0 or undefined becomes null, so a target
 * in force is never zero.
 */
const asTarget = (text: string | null) => readCoinCount(text ?? '', 'gp') || null

/** What the party owns beside what characters of its levels are expected to, or the DM expects. */
export function WealthByLevel({ table }: { table: CampaignTable }) {
  // The device is read once, at mount, because the reader is passed as an initializer.
  const [target, setTarget] = useState(() => asTarget(readValue(targetKey)))
  // The field wants undefined for empty, where the target uses null.
  const [typed, setTyped] = useState(target ?? undefined)
  // Gives copper for one character: at a target of 100 gp, level 5 makes 5 × 100 × 100 = 50000
  // copper.
  const guide = target === null ? srdStartingGoldCopper : (level: number) => level * target * 100
  const { characters, guideCopper, worthCopper } = wealthComparison(table, guide)
  const levels = characters.map(({ level }) => level).join(', ')
  // State and device change together, or the next mount would bring back the old target. Null
  // stands for the SRD table in both.
  const apply = (next: number | null) => {
    setTarget(next)
    keepValue(targetKey, next === null ? null : String(next))
  }
  const submit = () => {
    // An empty field or a 0 also goes back to the SRD table.
    apply(typed || null)
  }
  return (
    <section className="grid gap-2" role="note" aria-label="Wealth by level (advisory)">
      <h3 className="subheading">Wealth by level · advisory</h3>
      <p>
        Party net worth <strong>{formatCopper(worthCopper)}</strong> for{' '}
        {countOf(characters.length, 'player character')}
        {characters.length > 0 && ` (${characters.length === 1 ? 'level' : 'levels'} ${levels})`}.{' '}
        {target !== null ? (
          <>
            Your target: {target} gp per character level, <strong>{formatCopper(guideCopper)}</strong> in all.
          </>
        ) : guideCopper > 0 ? (
          <>
            The SRD 5.2.1 starting gold for characters of these levels comes to{' '}
            <strong>{formatCopper(guideCopper)}</strong>.
          </>
        ) : (
          'The SRD 5.2.1 table suggests no extra starting gold below level 5.'
        )}
        {guideCopper > 0 && (
          <>
            {' '}
            The party holds <strong>{Math.round((worthCopper / guideCopper) * 100)}%</strong> of that.
          </>
        )}
      </p>
      <p className="small hint">
        An advisory comparison, like the encounter-difficulty estimate: tables differ, and the SRD figure is the average
        gold for a character created at that level, without its magic items.
      </p>
      <Form className="flex flex-wrap items-end gap-2" onSend={submit}>
        <FormField label="Your own target (gp per character level, this device)">
          <CoinCountInput coin="gp" nullable required={false} value={typed} onChange={setTyped} />
        </FormField>
        <Button type="submit" variant="secondary">
          Use target
        </Button>
        {target !== null && (
          <Button
            variant="ghost"
            onClick={() => {
              // `apply` leaves the field alone, so the old number has to be cleared here.
              setTyped(undefined)
              apply(null)
            }}
          >
            Use the SRD table
          </Button>
        )}
      </Form>
    </section>
  )
}
