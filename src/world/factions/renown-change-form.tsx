/*
 * A form that changes the renown or the Favor of the whole party or of one character with a
 * faction, and records why. One amount serves both modes; the mode picks the command kind, the
 * limit on the amount and whether the whole party may be chosen. On submit the input is checked
 * here first, and only then sent as a single command covering all targets. The reason is kept as a
 * draft until the command goes through.
 */
import { useState } from 'react'
import type { Purse } from '#model/records/characters/purse.ts'
import { type Faction, maxRenownChange } from '#model/records/factions/faction.ts'
import { mostFavor } from '#model/records/factions/favor-market.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { Select, SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'

interface RenownChangeFormProps {
  faction: Faction
  party: readonly Purse[]
  characters: readonly Purse[]
}

/** Stands for everybody who travels with the party. */
const wholeParty = ''

/** A deed or a debt: what a faction thinks of characters from now on, and why. */
export function RenownChangeForm({ faction, party, characters }: RenownChangeFormProps) {
  const [mode, setMode] = useState<'renown' | 'favor'>('renown')
  // Starts on the whole party, a choice that exists only for renown. After a switch to Favor the
  // select becomes required, so a character has to be picked before the form submits.
  const [who, setWho] = useState(wholeParty)
  const [amount, setAmount] = useState(10)
  // The amount isn't kept: it would be sent by a form that looks as it always does.
  const edit = useTextDraft({ form: `renown/${faction.id}`, subject: 'renown change' })
  const { text: reason } = edit
  const [fault, setFault] = useState('')
  // Written as JSON rather than joined with a separator, because the reason is free text and could
  // contain the separator itself.
  const inputs = JSON.stringify([faction.id, mode, who, amount, reason])
  const { isBusy, error, notice, send } = useLocationCommand(inputs)
  const isRenown = mode === 'renown'
  // The same limit applies both ways: the field runs from minus this number to plus this number.
  const most = isRenown ? maxRenownChange : mostFavor

  const change = async () => {
    // An id that is no longer among the characters gives an empty list, which the check below
    // stops.
    const targets = who === wholeParty ? party : characters.filter(({ id }) => id === who)
    const found = faultOf(amount, reason, targets)
    // Set on every submit, so a passing check also clears the message of an earlier one.
    setFault(found)
    if (found) return
    // Every target gets the same full amount, not a share of it: 10 for a party of four becomes
    // four entries with a delta of 10 each.
    const command = {
      kind: isRenown ? ('faction-renown' as const) : ('faction-favor-grant' as const),
      factionId: faction.id,
      characters: targets.map(({ id }) => ({ characterId: id, delta: amount })),
      reason: reason.trim(),
    }
    // The reason is settled only after success, so a failed send leaves it there to try again.
    // Mode, target and amount stay as they were.
    if (await send(command, isRenown ? 'Renown changed.' : 'Favor changed.')) edit.settle()
  }
  return (
    <Form aria-label={`Change renown or Favor with ${faction.name}`} className="faction-change" onSend={change}>
      <fieldset disabled={isBusy} className="faction-change-fields">
        <SelectField
          label="Change"
          options={{ renown: 'Renown (gains earn Favor)', favor: 'Favor only' }}
          value={mode}
          onChange={setMode}
        />
        <FormField label="Who">
          {/* Favor is given to somebody: the browser asks for whom. */}
          <Select
            required={!isRenown}
            none={isRenown ? `Whole party (${party.length})` : undefined}
            prompt="Choose a character"
            options={characters}
            value={who}
            onChange={setWho}
          />
        </FormField>
        <NumberField label="Amount" min={-most} max={most} value={amount} className="figure" onChange={setAmount} />
        <TextField label="Reason" maxLength={200} value={reason} onChange={edit.write} />
        <p className="small hint">
          Negative to lower it. Favor never goes below 0.
          {isRenown && amount < 0 && ' Losing renown never removes Favor: choose “Favor only” for that.'}
          {!faction.hidden && ' The characters’ players read the reason.'}
        </p>
        <Button type="submit">{isBusy ? 'Saving…' : isRenown ? 'Change renown' : 'Change Favor'}</Button>
      </fieldset>
      <DraftNotice of={edit} />
      <FormMessages error={fault || error} notice={notice} />
    </Form>
  )
}

/**
 * Gives the first fault found, in the order amount, reason, targets, or an empty text when the
 * change may be sent. A reason of blanks counts as none, matching the trim before sending.
 */
function faultOf(delta: number, reason: string, targets: readonly Purse[]): string {
  if (delta === 0) return 'Choose a whole number other than 0.'
  if (!reason.trim()) return 'Give a reason; it goes in the campaign history.'
  return targets.length === 0 ? 'Nobody is travelling with the party.' : ''
}
