/*
 * Lets somebody roll a formula of their own or record a total from real dice. DiceTray holds the
 * three typed texts and passes them as one request to useSheetRoll, which gives back the result,
 * the progress and the fault to show. Whether totals are typed is not state of the tray but the
 * device's rollMode preference, which the quick rolls read as well, so switching it here switches
 * them too.
 */
import { useState } from 'react'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { useLedgerValue, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { signedNumber } from '#model/records/characters/abilities.ts'
import type { CharacterRoll } from '#model/records/characters/character-roll.ts'
import { isCharacterVisible } from '#model/rules/party/character-placement.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { RollSlip } from '#shell/dice/roll-slip.tsx'
import { asTyped } from '#ui/controls/as-typed.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { manualTotals, readManualTotal, useSheetRoll } from './sheet-rolls.tsx'
import './rolls.css'

interface DiceTrayProps {
  open: OpenSheet
  isDisabled: boolean
  onRoll: (text: string) => void
}

/** Rolls any dice for a character, or takes the total of the player's own. */
export function DiceTray({ open, isDisabled, onRoll }: DiceTrayProps) {
  const { prefs, setPrefs } = usePreferences()
  const isManual = prefs.rollMode === 'manual'
  // Has three states: true, false when the DM has turned manual totals off, and undefined until
  // the campaign answers. Both of the latter keep the total and the button disabled in manual
  // mode, but each has its own message. The checkbox can still be cleared then, so nobody is stuck
  // in a mode that isn't allowed.
  const { manualAllowed } = open
  const [label, setLabel] = useState('Custom roll')
  const [formula, setFormula] = useState('1d20')
  const [typed, setTyped] = useState('')
  // Undefined has two meanings: dice are rolled for the user, or the typed text can't be read as a
  // total. Submitting therefore checks isManual as well.
  const total = isManual ? readManualTotal(typed) : undefined
  // The place is compared with last below, so the slip is marked as the latest only while no roll
  // made elsewhere has followed it.
  const { result, last, isRolling, fault, setFault, roll } = useSheetRoll(open, {
    place: 'tray',
    ask: { kind: 'custom', label, formula, manual: isManual, total },
    // Clearing the total keeps a second press from recording it again, while label and formula
    // stay for a repeat. A roll labelled "Custom roll" with a total of 14 is reported as "Custom
    // roll 14".
    onDone: (done) => {
      setTyped('')
      onRoll(`${done.label} ${done.total}`)
    },
  })
  // The form is marked noValidate, so a missing total is caught here and explained in the error
  // line.
  const submit = () => {
    if (isManual && total === undefined) setFault('Enter a whole-number manual total.')
    else void roll()
  }
  const idleText = isManual ? 'Record manual roll' : 'Roll dice'
  return (
    <Form className="dice-tray" noValidate onSend={submit}>
      <TextField label="Roll label" maxLength={120} value={label} onChange={setLabel} />
      <TextField label="Dice formula" maxLength={120} {...asTyped} value={formula} onChange={setFormula} />
      <p className="small hint">
        Examples: 1d20+5, 2d6+3. Changing the roll source also changes your device’s Roll mode setting.
      </p>
      <SeenByPlayers open={open} />
      {isManual && (
        <FormField label="Manual roll total" hint="Final total, including modifiers.">
          <NumberText {...manualTotals} required disabled={!manualAllowed} value={typed} onChange={setTyped} />
        </FormField>
      )}
      <CheckboxRow
        label="Enter a manual total"
        checked={isManual}
        disabled={!manualAllowed && !isManual}
        onChange={(isOn) => setPrefs({ rollMode: isOn ? 'manual' : 'virtual' })}
      />
      {open.isEditable && manualAllowed === false && (
        <p className="small hint">The DM has disabled manual rolls. Reload the sheet after a policy change.</p>
      )}
      {isManual && manualAllowed === undefined && (
        <p role="status" className="small hint">
          Manual totals open as soon as the campaign answers.
        </p>
      )}
      <Button
        type="submit"
        variant="secondary"
        disabled={isDisabled || (isManual && !manualAllowed)}
        aria-disabled={isRolling}
      >
        {isRolling ? 'Recording…' : idleText}
      </Button>
      {/* The dice read it out. */}
      <output aria-live="off">
        {result && (
          <RollSlip total={result.total} isLast={last === 'tray'} label={result.label}>
            {madeOf(result)}
          </RollSlip>
        )}
      </output>
      <ErrorLine>{fault}</ErrorLine>
    </Form>
  )
}

/** A DM may think that nobody sees what is rolled behind the screen. */
function SeenByPlayers({ open: { purse } }: Pick<DiceTrayProps, 'open'>) {
  const { role } = useSeat()
  const { joined } = useRoomLink()
  // Without a purse this is false, and the warning stays away. It needs all three: a DM, a joined
  // room and a character the players can see.
  const isKnown = useLedgerValue((table) => purse !== undefined && isCharacterVisible(table, purse))
  if (role !== 'dm' || !joined || !isKnown) return null
  return (
    <p className="small">
      Players see this roll and its label at once. What you roll under “Roll history” in Encounters stays with you.
    </p>
  )
}

/**
 * A manual result carries no dice to list. Otherwise dice of 4 and 6 read as [4, 6] followed by
 * the signed modifier, and any source but "device" is called a server roll.
 */
function madeOf({ source, dice, modifier }: CharacterRoll): string {
  if (source === 'manual') return 'Manual result'
  return `${source === 'device' ? 'Device roll' : 'Server roll'} [${dice.join(', ')}] ${signedNumber(modifier)}`
}
