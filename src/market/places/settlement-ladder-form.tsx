import { useLedgerValue } from '#ledger/use-ledger.ts'
import { sameCanonical } from '#model/base/canonical-json.ts'
import { ownField } from '#model/base/own-field.ts'
import { optionLabel, wealthOptions } from '#model/records/option-lists.ts'
import { type SettlementLadderChoice, settlementLadderKeys } from '#model/records/places/settlements.ts'
import { settlementLadder, settlementLadderPresets } from '#model/rules/settlements/settlement-ladders.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { useStoredDraft } from './use-stored-draft.ts'

/** One name for every tier of the ladder. */
const fieldsOf = ({ ladder, names }: SettlementLadderChoice) => ({
  ladder,
  names: Object.fromEntries(
    settlementLadderPresets[ladder].tiers.map(({ id, name }) => [id, ownField(names, id) ?? name]),
  ),
})

/** By which sizes towns are told apart, and what these are called. */
export function SettlementLadderForm() {
  const stored = useLedgerValue(({ journal }) => settlementLadder(journal.settlements ?? {}))
  return stored ? <LadderFields stored={stored} /> : null
}

function LadderFields({ stored }: { stored: SettlementLadderChoice }) {
  const { before, fields, set, drop } = useStoredDraft(stored, fieldsOf)
  const { tiers } = settlementLadderPresets[fields.ladder]
  const ownNames = tiers.flatMap(({ id, name }): [string, string][] => {
    const typed = fields.names[id]?.trim()
    return typed && typed !== name ? [[id, typed]] : []
  })
  const after = { ladder: fields.ladder, names: Object.fromEntries(ownNames) }
  const dirty = !sameCanonical(before, after)
  const { isBusy, error, notice, send } = useLocationCommand(
    `settlement-ladder|${JSON.stringify(before)}|${JSON.stringify(after)}`,
  )
  useDraftGuard(dirty, 'settlement ladder')
  const save = async () => {
    if (await send({ kind: 'settlement-ladder', before, after }, 'Settlement ladder saved.')) drop()
  }
  return (
    <form
      aria-label="Settlement sizes"
      className="places-form"
      onSubmit={(event) => {
        event.preventDefault()
        if (dirty) void save()
      }}
    >
      <p className="small hint">
        Give cities and towns a size. A size sets the wealth new shops there start with; shops already open keep their
        own.
      </p>
      <fieldset disabled={isBusy} className="places-fields">
        <div className="places-wide max-w-md">
          <FormField label="Ladder">
            <Select
              options={settlementLadderKeys.map((key) => ({ value: key, label: settlementLadderPresets[key].name }))}
              value={fields.ladder}
              onChange={(ladder) => set(fieldsOf(ladder === before.ladder ? before : { ladder, names: {} }))}
            />
          </FormField>
        </div>
        {tiers.map(({ id, name, wealth }) => (
          <FormField key={id} label={`${name} · new shops ${optionLabel(wealthOptions, wealth)}`}>
            <TextInput
              maxLength={40}
              value={fields.names[id] ?? ''}
              onChange={({ currentTarget }) => set({ names: { ...fields.names, [id]: currentTarget.value } })}
            />
          </FormField>
        ))}
      </fieldset>
      <Button type="submit" variant="secondary" className="justify-self-start" disabled={isBusy || !dirty}>
        {isBusy ? 'Saving…' : 'Save sizes'}
      </Button>
      <FormMessages error={error} notice={notice} />
    </form>
  )
}
