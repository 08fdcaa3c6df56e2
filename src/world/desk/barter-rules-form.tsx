/*
 * Edits the campaign's barter rules as one draft and shows at once which DCs they lead to. The
 * number fields and checkboxes are laid out from two lists whose rows name the rule they edit, and
 * that name binds the control to the draft. Saving sends the whole set of rules along with the
 * revision they were shown at. The table of DCs follows the unsaved draft, while the section's
 * hint keeps to the stored mode and stance.
 */
import { maxCopper } from '#model/base/money/coins.ts'
import type { NpcBarterRules } from '#model/records/npcs/npc-barter-rules.ts'
import { barterStances } from '#model/records/npcs/npc-barter-words.ts'
import { barterDc, stanceDcOffsets } from '#model/rules/npcs/barter/barter-odds.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { barterModeLabels, stanceLabels } from './barter-labels.ts'

/**
 * Collects the names of the rules that hold a number. Any other rule maps to `never`, which drops
 * out of the union, so a row for a text or yes/no rule in the list below fails to compile.
 */
type NumberRule = {
  [Key in keyof NpcBarterRules]: NpcBarterRules[Key] extends number ? Key : never
}[keyof NpcBarterRules]

/**
 * The order of the rows is the order on screen. `min` and `max` go to the input as its limits, and
 * the percentages are whole percents here, unlike the ratios of the DC table.
 */
const numbers: readonly (readonly [rule: NumberRule, label: string, min: number, max: number, hint?: string])[] = [
  [
    'receivePercent',
    'Goods an NPC receives count at (% of recorded value)',
    0,
    100,
    "Like a shop's buy rate. The NPC's own goods count at full value.",
  ],
  ['acceptPercent', 'Accept without a roll at (% received ÷ given)', 100, 300],
  ['refusePercent', 'Refuse without a roll below (%)', 10, 100],
  ['counterMargin', 'Counter-offer when a roll misses by at most', 0, 10, '0 turns counters off.'],
  [
    'cooldownMinutes',
    'Wait after a failed roll (in-game minutes)',
    0,
    10_080,
    'Equal or worse offers are locked; clearly better ones may try at a higher DC.',
  ],
  ['repeatDc', 'DC added per failed try in 24 in-game hours', 0, 5],
  ['attemptsBeforeQueue', 'Failed tries before offers go to your queue', 1, 10],
  ['offerCapCopper', 'Queue offers where the NPC gives more than (copper)', 0, maxCopper],
  ['dailyCapCopper', 'Queue once the NPC gives the party more than this in 24 in-game hours (copper)', 0, maxCopper],
  ['unitCap', 'Units of the same good an NPC values per 24 in-game hours', 1, 100],
]

/**
 * `as const` keeps the rule names as literals, so that `edit.tick` gets a known key and not just
 * any string.
 */
const switches = [
  ['partyMemory', 'Refusals apply to the whole party (otherwise per player)'],
  ['combineTrades', 'Judge barters with the same NPC in 24 in-game hours as one deal'],
  ['unreferencedToDm', 'Send goods without a reference price to the DM'],
] as const

/** How NPCs answer offers, unless one has its own way. */
export function BarterRulesForm({ rules, revision }: { rules: NpcBarterRules; revision: number }) {
  // The stored rules are what the draft is measured against; "Discard changes" stays disabled
  // until the two differ.
  const edit = useDraft({ form: 'barter-rules', subject: 'barter rules', stored: rules })
  const { draft } = edit
  return (
    <FoldSection
      look="line"
      title="NPC barter rules"
      hint={`${barterModeLabels[rules.mode]} · ${stanceLabels[rules.stance]}`}
    >
      <WorldActionForm
        label="Save barter rules"
        edit={edit}
        submit={() => ({ kind: 'npc-barter-rules', revision, rules: draft })}
      >
        <div className="people-fields">
          <SelectField
            label="Who answers offers to NPCs without a controller"
            hint="DM decides: offers wait in your queue. Server rolls, DM confirms: the roll happens at once, nothing moves until you confirm. Automatic: the NPC answers at once."
            options={barterModeLabels}
            {...edit.field('mode')}
          />
          <SelectField label="Default haggling stance" options={stanceLabels} {...edit.field('stance')} />
          {numbers.map(([rule, label, min, max, hint]) => (
            <NumberField key={rule} label={label} hint={hint} min={min} max={max} {...edit.field(rule)} />
          ))}
        </div>
        <div>
          {switches.map(([rule, label]) => (
            <CheckboxRow key={rule} label={label} {...edit.tick(rule)} />
          ))}
        </div>
        <ResultingDcs rules={draft} />
        <Button variant="secondary" className="justify-self-start" disabled={!edit.isDirty} onClick={edit.discard}>
          Discard changes
        </Button>
      </WorldActionForm>
    </FoldSection>
  )
}

/**
 * Sample ratios in tenths of a percent: 1250 stands for 125%, which is why the row heading divides
 * by 10. They are fixed and don't move with the rules.
 */
const ratios = [1250, 1100, 1000, 900, 800, 700, 600, 500]

/**
 * The column headings are written by hand while the cells follow `barterStances`, so the order of
 * that list has to stay Generous, Fair, Shrewd for the numbers to stand under the right word.
 */
function ResultingDcs({ rules: { acceptPercent, refusePercent } }: { rules: NpcBarterRules }) {
  // The rules count in percent and the ratios in tenths of one, hence the factor 10. With
  // acceptance at 110 and refusal below 60, 1100 needs no roll, 600 still gets a DC, and 500 is
  // refused.
  const outcome = (ratio: number, offset: number) => {
    // Acceptance is tested first, which decides the case where both limits are 100: a ratio of
    // 1000 needs no roll, and 900 is refused.
    if (ratio >= acceptPercent * 10) return 'no roll'
    return ratio < refusePercent * 10 ? 'refused' : `DC ${barterDc(ratio, offset, 0, 0)}`
  }
  return (
    <table className="barter-dcs">
      <caption>Resulting DCs</caption>
      <thead>
        <tr>
          <th scope="col">Received ÷ given</th>
          <th scope="col">Generous</th>
          <th scope="col">Fair</th>
          <th scope="col">Shrewd</th>
        </tr>
      </thead>
      <tbody>
        {ratios.map((ratio) => (
          <tr key={ratio}>
            <th scope="row">{ratio / 10}%</th>
            {barterStances.map((stance) => (
              <td key={stance}>{outcome(ratio, stanceDcOffsets[stance])}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  )
}
