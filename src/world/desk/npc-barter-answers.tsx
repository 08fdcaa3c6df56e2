/*
 * Edits how one NPC answers offers, kept as exceptions to the campaign's rules. A key that is
 * absent from the draft means that the campaign's way applies, so the controls work by adding and
 * removing keys through `change`. `normalConfig` reduces a draft to what is worth saving, and the
 * same reduction decides whether the draft differs from the stored answers. The labels and
 * placeholders name the campaign's choice wherever the NPC has none.
 */
import { sameParts } from '#model/base/same-parts.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { NpcBarterConfig } from '#model/records/npcs/npc-barter-config.ts'
import { barterLineKeys } from '#model/records/npcs/npc-barter-words.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { marketCategories } from '#model/records/trade/market-category.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { barterLineTables, npcBarterMode, npcBarterStance } from '#model/rules/npcs/barter/barter-lines.ts'
import { readNpcBarter } from '#model/rules/npcs/barter/quote-npc-barter.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { barterLineLabels, barterModeLabels, stanceLabels } from './barter-labels.ts'

/** Only what was really chosen; null for somebody who does as the campaign does. */
function normalConfig({ mode, stance, wants, lines }: NpcBarterConfig): NpcBarterConfig | null {
  // A line of nothing but spaces counts as not written. The trimming serves the test alone: a line
  // that is kept goes in as it was typed.
  const own = Object.entries(lines ?? {}).filter(([, text]) => text.trim() !== '')
  // Each key is spread in only if it was set. An empty `wants` list is truthy and therefore stays,
  // which matters: `[]` means no category is ticked, while a missing key means every category.
  const config = {
    ...(mode && { mode }),
    ...(stance && { stance }),
    ...(wants && { wants }),
    ...(own.length > 0 && { lines: Object.fromEntries(own) }),
  }
  // An empty object and no config at all mean the same, so both are saved as null.
  return Object.keys(config).length > 0 ? config : null
}

/** How one NPC answers offers, where it isn't as the campaign's rules have it. */
export function NpcBarterAnswers({ npc, table }: { npc: Npc; table: CampaignTable }) {
  // `barter` goes out again as `before` in the command, with null standing for an NPC that has no
  // config.
  const { id: npcId, name, barter = null, controllerPurseId } = npc
  const { rules } = readNpcBarter(readWorld(table.journal.world))
  const edit = useDraft<NpcBarterConfig>({
    form: `npc-barter/${npcId}`,
    subject: 'barter answers',
    stored: barter ?? {},
    // Compares the reduced forms, so typing a line and emptying it again leaves no change to save,
    // although the draft then holds an empty text where the stored config has no key.
    isSame: (a, b) => sameParts(normalConfig(a), normalConfig(b)),
  })
  const { mode, stance, wants, lines = {} } = edit.draft
  const config = normalConfig(edit.draft)
  // `undefined` as a value means "take this key out", which is how a control returns to the
  // campaign's rule. A change that names one key leaves the others as they are.
  const change = (changes: { [Key in keyof NpcBarterConfig]: NpcBarterConfig[Key] | undefined }) =>
    edit.setDraft((now) => {
      // Builds on the latest draft instead of the one from this render. A draft with a mode and a
      // stance, changed by `{ mode: undefined }`, keeps just the stance.
      const all = Object.entries({ ...now, ...changes }).filter(([, value]) => value !== undefined)
      return Object.fromEntries(all)
    })
  // Adds the categories in use on the table's holdings to the built-in ones. The set removes
  // repeats and keeps the built-in ones in front; `category || []` makes `flatMap` skip holdings
  // with none or an empty one.
  const categories = [
    ...new Set<string>([...marketCategories, ...table.holdings.flatMap(({ category }) => category || [])]),
  ]
  // Follows the draft, so the placeholders switch to the lines of a newly picked stance before
  // anything is saved.
  const spoken = stance ?? rules.stance
  // Counted from the reduced config, so blank lines don't add to the number.
  const written = Object.keys(config?.lines ?? {}).length
  return (
    <FoldSection
      look="line"
      title="Barter answers"
      hint={`${barterModeLabels[npcBarterMode(npc, rules)]} · ${npcBarterStance(npc, rules)}`}
    >
      {controllerPurseId !== null && (
        <p className="small hint mb-3">
          This NPC has a player controller, who answers offers. These choices are kept for later.
        </p>
      )}
      <WorldActionForm
        label={`Save ${name} barter answers`}
        variant="secondary"
        edit={edit}
        submit={() => ({ kind: 'npc-barter-npc', npcId, before: barter, config })}
      >
        <div className="people-fields">
          <SelectField
            label="Who answers"
            none={`Campaign rule (${barterModeLabels[rules.mode]})`}
            options={barterModeLabels}
            value={mode}
            onChange={(mode) => change({ mode: mode || undefined })}
          />
          <SelectField
            label="Haggling stance"
            none={`Campaign stance (${stanceLabels[rules.stance]})`}
            options={stanceLabels}
            value={stance}
            onChange={(stance) => change({ stance: stance || undefined })}
          />
        </div>
        <fieldset>
          <legend className="label">Goods {name} wants</legend>
          <CheckboxRow
            label="Every category"
            checked={!wants}
            onChange={(isAny) => change({ wants: isAny ? undefined : [] })}
          />
          {wants && (
            <div className="people-fields">
              <TickRows
                rows={categories.map((category) => ({ id: category, name: category }))}
                ticked={wants}
                onTick={(ticked) => change({ wants: ticked })}
              />
            </div>
          )}
        </fieldset>
        <FoldSection
          look="line"
          title="Dialogue lines"
          hint={written > 0 ? `${written} written for ${name}` : `As the ${spoken} stance has them`}
        >
          <p className="small hint">
            Empty lines use the {spoken} stance default. {'{coins}, {time}, {item} and {character}'} are filled in.
            Players only hear the lines you write here or the defaults; nothing is generated.
          </p>
          <div className="people-fields">
            {barterLineKeys.map((key) => (
              <LongTextField
                key={key}
                label={barterLineLabels[key]}
                rows={2}
                maxLength={500}
                placeholder={barterLineTables[spoken][key]}
                value={lines[key] ?? ''}
                onChange={(text) => change({ lines: { ...lines, [key]: text } })}
              />
            ))}
          </div>
        </FoldSection>
      </WorldActionForm>
    </FoldSection>
  )
}
