/*
 * Lets the user pick a ladder of settlement sizes and rename its tiers. The draft holds a name for
 * every tier so that each field has something to show, while storage holds only the names that
 * differ. `fieldsOf` fills the names in on the way to the form, and `LadderFields` strips them
 * again before comparing and sending.
 */
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { sameCanonical } from '#model/base/canonical-json.ts'
import { ownField } from '#model/base/own-field.ts'
import { optionLabel, wealthOptions } from '#model/records/option-lists.ts'
import { type SettlementLadderChoice, settlementLadderKeys } from '#model/records/places/settlements.ts'
import { settlementLadder, settlementLadderPresets } from '#model/rules/settlements/settlement-ladders.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'

/** One name for every tier of the ladder. */
const fieldsOf = ({ ladder, names }: SettlementLadderChoice) => ({
  ladder,
  names: Object.fromEntries(
    settlementLadderPresets[ladder].tiers.map(({ id, name }) => [id, ownField(names, id) ?? name]),
  ),
})

/** By which sizes towns are told apart, and what these are called. */
export function SettlementLadderForm() {
  // Nothing is rendered until there is a choice to read, so `LadderFields` can rely on `stored`.
  const stored = useLedgerValue(({ journal }) => settlementLadder(journal.settlements ?? {}))
  return stored ? <LadderFields stored={stored} /> : null
}

function LadderFields({ stored }: { stored: SettlementLadderChoice }) {
  const edit = useDraft({ form: 'settlement-ladder', subject: 'settlement ladder', stored: fieldsOf(stored) })
  const { draft: fields, change: set } = edit
  // Follows the ladder in the draft, not the stored one, so the name fields change as soon as
  // another ladder is picked. That ladder starts with its own names; going back to the stored
  // ladder brings the stored names back.
  const { tiers } = settlementLadderPresets[fields.ladder]
  // Leaves out blank names and those equal to the tier's own. " Crown " for a capital is kept as
  // "Crown"; a cleared field falls back to the ladder's name.
  const ownNames = tiers.flatMap(({ id, name }): [string, string][] => {
    const typed = fields.names[id]?.trim()
    return typed && typed !== name ? [[id, typed]] : []
  })
  const after = { ladder: fields.ladder, names: Object.fromEntries(ownNames) }
  // Compares what would be stored, not what was typed, so an added space alone doesn't enable
  // saving.
  const isSavable = !sameCanonical(stored, after) && !edit.isClashing
  const { isBusy, error, notice, send } = useLocationCommand(
    `settlement-ladder|${JSON.stringify(stored)}|${JSON.stringify(after)}`,
  )
  // `before` tells which state the edit started from. The draft is settled only after a successful
  // send, so a refused one keeps the typed names.
  const save = async () => {
    if (await send({ kind: 'settlement-ladder', before: stored, after }, 'Settlement ladder saved.')) edit.settle()
  }
  return (
    <Form aria-label="Settlement sizes" className="places-form" onSend={() => isSavable && save()}>
      <p className="small hint">
        Give cities and towns a size. A size sets the wealth new shops there start with; shops already open keep their
        own.
      </p>
      <fieldset disabled={isBusy} className="places-fields">
        <div className="col-span-full max-w-md">
          <SelectField
            label="Ladder"
            options={settlementLadderKeys.map((key) => ({ value: key, label: settlementLadderPresets[key].name }))}
            value={fields.ladder}
            onChange={(ladder) => set(fieldsOf(ladder === stored.ladder ? stored : { ladder, names: {} }))}
          />
        </div>
        {tiers.map(({ id, name, wealth }) => (
          <TextField
            key={id}
            label={`${name} · new shops ${optionLabel(wealthOptions, wealth)}`}
            maxLength={40}
            value={fields.names[id] ?? ''}
            onChange={(name) => set({ names: { ...fields.names, [id]: name } })}
          />
        ))}
      </fieldset>
      <Button type="submit" variant="secondary" className="justify-self-start" disabled={isBusy || !isSavable}>
        {isBusy ? 'Saving…' : 'Save sizes'}
      </Button>
      <DraftNotice of={edit} />
      <FormMessages error={error} notice={notice} />
    </Form>
  )
}
