/*
 * Draws the campaign's split rule as a row of radio buttons, with two more fields that appear for
 * a vote. The form holds no copy of the rule: it shows what the table says, and a choice goes out
 * as a command, so the new value is seen once the table has it.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { defaultSplitRule, type SplitRule } from '#model/records/party/split-rule.ts'
import { splitRuleKinds } from '#model/records/party/zone.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { partySplitRule, zonesFingerprint } from '#model/rules/world/place-travel.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { RadioRow } from '#ui/controls/radio-row.tsx'
import { type Choice, SelectField } from '#ui/controls/select.tsx'
import { splitQuestion, splitRuleLabels } from './zone-words.ts'
import './zones.css'

/**
 * Typed by the rule's own values, so that a new kind of majority without a label here does not
 * compile.
 */
const majorities: Readonly<Record<SplitRule['majority'], string>> = {
  majority: 'Majority (a tie keeps the party together)',
  unanimous: 'Unanimous',
}

/**
 * 0 is no length of time: it stands for a vote that stays open until the session ends.
 */
const closings: readonly Choice<SplitRule['minutes']>[] = [
  { value: 2, label: '2 minutes' },
  { value: 5, label: '5 minutes' },
  { value: 15, label: '15 minutes' },
  { value: 0, label: 'When the session ends' },
]

/** The campaign's rule for moves that would split the party. Each choice is saved at once. */
export function SplitRuleForm({ table }: { table: CampaignTable }) {
  const { isBusy, error, notice, send } = useCommandForm({ done: '', failed: 'The setting could not be saved.' })
  const rule = partySplitRule(table)
  // The changed part is laid over the current rule, so `{ rule: 'vote' }` keeps the majority and
  // minutes chosen earlier. The command carries the zones as well, which go along unchanged with a
  // fingerprint taken from the same table.
  const save = (changed: Partial<SplitRule>) =>
    void send(() => ({
      kind: 'zone-save',
      before: zonesFingerprint(table),
      zones: readWorld(table.journal.world).zones ?? [],
      splitRule: { ...rule, ...changed },
    }))
  // A disabled fieldset disables the controls inside it, so no second choice can be made while one
  // is being saved.
  return (
    <fieldset className="split-rule" disabled={isBusy}>
      <legend className="label">{splitQuestion}</legend>
      {splitRuleKinds.map((kind) => (
        <RadioRow
          key={kind}
          name="split-rule"
          label={splitRuleLabels[kind]}
          checked={rule.rule === kind}
          onChoose={() => save({ rule: kind })}
        />
      ))}
      {rule.rule === 'vote' && (
        <div className="split-vote">
          <SelectField
            label="Votes"
            options={majorities}
            value={rule.majority}
            onChange={(majority) => save({ majority })}
          />
          <SelectField
            label="Closes after"
            options={closings}
            value={rule.minutes}
            onChange={(minutes) => save({ minutes })}
          />
        </div>
      )}
      <p className="small hint">
        Zones can override it. Moves inside a zone never split the party; journeys still need your approval. Default:{' '}
        {splitRuleLabels[defaultSplitRule.rule]}.
      </p>
      <FormMessages error={error} notice={notice} />
    </fieldset>
  )
}
