/*
 * Draws the form that sends a dice roll to the open encounter and, under it, the log of the rolls
 * it holds. Label, formula and typed total live in local state, while the choice between manual
 * and virtual is a preference, so it outlasts this form. A submit passes all of them to
 * `open.roll`. The log is drawn from `open.rolls` alone, so a new result shows up once the
 * encounter hands it back. While a roll is pending, the submit button is disabled and a second one
 * offers `open.retryRoll` instead.
 */
import { useState } from 'react'
import type { OpenEncounter } from '#ledger/encounters/use-open-encounter.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import '#shell/dice/rolls.css'
import { asTyped } from '#ui/controls/as-typed.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { Select } from '#ui/controls/select.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { FormEntry } from '../form-entry.tsx'

interface EncounterRollsProps {
  open: OpenEncounter
  /** Nothing is rolled any more. */
  isClosed: boolean
}

/** What was rolled in this encounter, and the next roll. */
export function EncounterRolls({ open, isClosed }: EncounterRollsProps) {
  // `isDirty` locks the fields and the submit button, as `isClosed` does; `isRollPending` locks
  // only the button, so the fields can still be edited meanwhile. `isBusy` disables nothing here,
  // so `roll` has to check it.
  const { isBusy, isDirty, isRollPending, rolls, hasOlderRolls } = open
  const { prefs, setPrefs } = usePreferences()
  // Any other stored mode counts as virtual, both for the select and for what is sent.
  const isManual = prefs.rollMode === 'manual'
  // Label and formula stay after a roll, so the same one can be repeated with another press.
  const [label, setLabel] = useState('Encounter roll')
  const [formula, setFormula] = useState('1d20')
  // Undefined stands for an empty field, which differs from a typed 0.
  const [typed, setTyped] = useState<number>()
  const roll = async () => {
    if (isBusy || isRollPending) return
    // With `??` a typed 0 stays 0; only an empty field becomes null.
    const total = typed ?? null
    // A total typed before switching to virtual is still in state, though its field is gone. With
    // 17 typed, manual sends 17 and virtual sends null.
    const isRecorded = await open.roll({ label, formula, manual: isManual, total: isManual ? total : null })
    // If the roll was not recorded, the typed number stays in the field and needn't be entered
    // again.
    if (isRecorded) setTyped(undefined)
  }
  return (
    <div className="content encounter-rolls">
      <Form noValidate onSend={roll}>
        <h3 className="subheading">
          <FantasyIcon ui="Dice" size={24} className="fantasy-icon--plain" /> Encounter rolls
        </h3>
        <fieldset className="form-entries" disabled={isClosed || isDirty}>
          <FormEntry label="Roll label" width="half">
            <TextInput maxLength={120} value={label} onChange={setLabel} />
          </FormEntry>
          <FormEntry label="Dice formula" width="half">
            <TextInput placeholder="1d20+3" {...asTyped} value={formula} onChange={setFormula} />
          </FormEntry>
          <FormEntry label="Roll source" width={isManual ? 'half' : 'all'}>
            <Select
              options={{ manual: 'Manual / physical dice', virtual: 'App-generated' }}
              value={isManual ? 'manual' : 'virtual'}
              onChange={(rollMode) => setPrefs({ rollMode })}
            />
          </FormEntry>
          {isManual && (
            <FormEntry label="Manual total" width="half">
              <NumberInput nullable min={-1_000_000} max={1_000_000} value={typed} onChange={setTyped} />
            </FormEntry>
          )}
        </fieldset>
        <div className="actions">
          <Button type="submit" disabled={isClosed || isDirty || isRollPending}>
            {isManual ? 'Record manual roll' : 'Roll dice'}
          </Button>
          {isRollPending && (
            <Button variant="secondary" onClick={() => void open.retryRoll()}>
              Retry pending roll
            </Button>
          )}
        </div>
        <p className="small hint">
          Physical results are labeled Manual. Virtual rolls are generated and recorded by the app. Changing the source
          changes your device’s Roll mode setting. Apply results to initiative, HP and gameplay yourself.
        </p>
      </Form>
      <section className="roll-log" aria-label="Roll history">
        {rolls.length === 0 && <p>No rolls recorded yet.</p>}
        {rolls.length > 0 && (
          <ol>
            {rolls.map((entry) => (
              <li key={entry.seq}>
                <strong className="roll-log-total">{entry.total}</strong>
                <div>
                  <p className="font-semibold">{entry.label}</p>
                  <p className="small hint">
                    {entry.source === 'manual' ? 'Manual' : 'App-generated'} · {entry.formula}
                    {entry.resultName && ` · ${entry.resultName}`}
                  </p>
                </div>
                <p className="small hint roll-log-when">{formatMoment(entry.at)}</p>
              </li>
            ))}
          </ol>
        )}
        {hasOlderRolls && (
          <Button variant="secondary" onClick={() => void open.readOlderRolls()}>
            Older rolls
          </Button>
        )}
      </section>
    </div>
  )
}
