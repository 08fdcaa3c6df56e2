/*
 * Tells what a character is attuned to against its limit and, where asked for, lets the DM set
 * that limit. The line is worked out from the purse and holdings handed in. The form keeps only a
 * choice not yet saved, sends it through the ledger, and otherwise shows the limit in force.
 */
import { useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { attunementLimitOf, defaultAttunementLimit, maxAttunementLimit } from '#model/rules/items/attunement.ts'
import { toldHolding } from '#model/rules/items/told-holding.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'

interface AttunementLineProps {
  purse: Purse
  holdings: readonly Holding[]
  /** The DM sets the limit where the character's campaign is open. */
  hasLimitForm: boolean
}

/** What the character is attuned to, against how much it can be. */
export function AttunementLine({ purse, holdings, hasLimitForm }: AttunementLineProps) {
  const { role } = useSeat()
  const limit = attunementLimitOf(purse)
  // Names go through `toldHolding` before they are listed; the count comes from the same list, so
  // the two agree.
  const attuned = holdings.filter((holding) => holding.attuned).map((holding) => toldHolding(holding).name)
  return (
    <>
      <p>
        <strong>
          Attuned {attuned.length}/{limit}
        </strong>
        {attuned.length > limit && ' (past the limit by the DM)'}
        {attuned.length > 0 && `: ${attuned.join(', ')}`}
      </p>
      {hasLimitForm && role === 'dm' && <LimitForm purse={purse} limit={limit} />}
    </>
  )
}

/**
 * One longer than the maximum because 0 is a choice too: a maximum of 3 would give 0, 1, 2 and 3.
 */
const limits = Array.from({ length: maxAttunementLimit + 1 }, (_, limit) => limit)

function LimitForm({ purse, limit }: { purse: Purse; limit: number }) {
  const { setAttunementLimit } = useLedgerActions()
  // Undefined until something is picked; the select then shows the current limit, and the button
  // stays disabled.
  const [chosen, setChosen] = useState<number>()
  const { isBusy: isSaving, whileBusy } = useAction()
  // The id belongs to this purse and this choice, so another choice doesn't go out under the same
  // one.
  const { commandId, renew } = useCommandId(`${purse.id}|${chosen}`)
  const save = async () => {
    if (chosen === undefined) return
    // The default is sent as null instead of as its number.
    const wanted = chosen === defaultAttunementLimit ? null : chosen
    // The choice is cleared only on success; after a failure it stays selected and can be sent
    // again.
    if (await whileBusy(() => setAttunementLimit(purse, wanted, { commandId }))) setChosen(undefined)
    renew()
  }
  return (
    <Form className="flex items-end gap-2" onSend={save}>
      <SelectField
        label="Attunement limit"
        aria-label={`Attunement limit for ${purse.name}`}
        options={limits.map((choice) => ({
          value: choice,
          label: `${choice}${choice === defaultAttunementLimit ? ' (default)' : ''}`,
        }))}
        value={chosen ?? limit}
        onChange={setChosen}
      />
      <Button type="submit" variant="secondary" disabled={isSaving || chosen === undefined || chosen === limit}>
        {isSaving ? 'Saving…' : 'Set limit'}
      </Button>
    </Form>
  )
}
