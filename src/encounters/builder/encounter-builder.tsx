/*
 * Lays out the preparation of one encounter: the form for its scene and party, the ways to bring
 * in enemies, and an estimate of the difficulty. The encounter comes in as a prop and edits go out
 * through change as functions of the current encounter, so the estimate follows from the next
 * render. Enemies from the finder and from imported packs pass through the same join. The search
 * state is owned by the caller and handed on to the finder.
 */
import { clsx } from 'clsx'
import type { CSSProperties, Dispatch, SetStateAction } from 'react'
import type { OpenEncounter } from '#ledger/encounters/use-open-encounter.ts'
import { clamp } from '#model/base/clamp.ts'
import { countOf } from '#model/base/text.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import { type Encounter, encounterDifficulties, type EncounterDifficulty } from '#model/records/encounters/encounter.ts'
import { type DifficultyEstimate as Estimate, estimateEncounterDifficulty } from '#model/rules/encounters/difficulty.ts'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { FormEntry } from '../form-entry.tsx'
import { useIsCampaignOpen } from '../use-is-campaign-open.ts'
import { withCombatants } from '#model/rules/encounters/with-combatants.ts'
import { EnemyFinder, type EnemySearch } from './enemy-finder.tsx'
import { ImportedCreatures } from './imported-creatures.tsx'
import { PartyPlan } from './party-plan.tsx'
import './builder.css'

interface EncounterBuilderProps {
  encounter: Encounter
  /** Where the encounter is kept, which is where its enemies come from. */
  code: string
  /**
   * Takes a function from the current encounter to the next one. Edits spread that current value
   * and replace only their own field, so they don't write back stale values from an earlier
   * render.
   */
  change: OpenEncounter['change']
  /**
   * Disables the form's fields as well as adding enemies, whereas the review stops only what
   * isClosed governs.
   */
  isLocked: boolean
  /** Its loot is being decided: nobody joins any more. */
  isInReview: boolean
  /**
   * Held by whoever renders the builder, so the wishes and the page found aren't tied to this
   * component's lifetime.
   */
  search: EnemySearch
  setSearch: Dispatch<SetStateAction<EnemySearch>>
  /** Somebody joined who is still to be filled in. */
  onAdd: (combatantId: string) => void
}

/** Prepares a fight: its scene, its party and its enemies. */
export function EncounterBuilder(props: EncounterBuilderProps) {
  const { encounter, code, change, isLocked, isInReview, search, setSearch, onAdd } = props
  const { partySize, level, difficulty } = encounter
  // The search's wishes are completed with the encounter's own party and difficulty, so changing
  // the party in the form also changes what the finder and the imported creatures generate for.
  const filters = { ...search.wishes, partySize, level, difficulty }
  const isClosed = isLocked || isInReview
  const isCampaignOpen = useIsCampaignOpen(code)
  // The one way for enemies to join. It works on the encounter as it is when the change is
  // applied, so additions made shortly after each other build on one another.
  const join = (added: readonly Combatant[]) => change((now) => withCombatants(now, added))

  return (
    <div className="content builder">
      <section className="builder-part" aria-labelledby="builder-plan">
        <h3 id="builder-plan" className="subheading">
          Encounter builder
        </h3>
        <fieldset className="form-entries" disabled={isLocked}>
          <FormEntry label="Encounter name" width="all">
            <TextInput
              required
              aria-invalid={encounter.name === ''}
              maxLength={120}
              value={encounter.name}
              onChange={(name) => change((now) => ({ ...now, name }))}
            />
          </FormEntry>
          <FormEntry label="Scene & DM notes" width="all">
            <TextArea
              rows={3}
              maxLength={16_000}
              value={encounter.notes}
              onChange={(notes) => change((now) => ({ ...now, notes }))}
            />
          </FormEntry>
          <FormEntry label="Party size">
            <NumberInput
              min={1}
              max={20}
              value={partySize}
              onChange={(value) => change((now) => ({ ...now, partySize: value }))}
            />
          </FormEntry>
          <FormEntry label="Party level">
            <NumberInput
              min={1}
              max={20}
              value={level}
              onChange={(value) => change((now) => ({ ...now, level: value }))}
            />
          </FormEntry>
          <FormEntry label="Desired difficulty" width="half">
            <Select
              className="builder-difficulty"
              options={encounterDifficulties}
              value={difficulty}
              onChange={(difficulty) => change((now) => ({ ...now, difficulty }))}
            />
          </FormEntry>
        </fieldset>
        <PartyPlan
          level={level}
          isCampaignOpen={isCampaignOpen}
          isPersonal={code === 'personal'}
          isClosed={isClosed}
          onUse={(plan) => change((now) => ({ ...now, ...plan }))}
        />
      </section>

      <EnemyFinder
        code={code}
        filters={filters}
        search={search}
        setSearch={setSearch}
        isClosed={isClosed}
        join={join}
        onAdd={onAdd}
      />
      {isCampaignOpen && (
        <ImportedCreatures
          disabled={isClosed}
          filters={filters}
          onAdd={(added) => {
            // Joining comes before the message: if it throws, no success is reported and
            // ImportedCreatures shows the failure instead.
            join(added)
            return `Added ${countOf(added.length, 'imported enemy', 'imported enemies')}. Review their notes and estimated difficulty.`
          }}
        />
      )}
      <div className="builder-beside">
        <DifficultyEstimate encounter={encounter} />
        <p className="small hint">
          D&amp;D 2014 estimate for a same-level party, including group-size multipliers. Custom actions, terrain and
          house rules can change the challenge. XP is never awarded automatically: the loot review suggests it and you
          choose what to give.
        </p>
      </div>
    </div>
  )
}

/** How hard the fight would be, in a word and as a rod: shaded is what is wanted, the mark is what there is. */
function DifficultyEstimate({ encounter }: { encounter: Encounter }) {
  const estimate = estimateEncounterDifficulty(encounter)
  const { label, adjusted, raw, limits } = estimate
  // Part 0 of the rod lies before the first word, for a trivial fight, so the word at index 0
  // begins at 1. The labels below are shifted in the same way.
  const wanted = encounterDifficulties.indexOf(encounter.difficulty) + 1
  return (
    <section className="builder-estimate" data-tone="paper" aria-label="Difficulty">
      <p aria-live="polite">
        <span className="caps">Estimated:</span> <strong className="great">{label}</strong>
      </p>
      <div className="builder-rod" aria-hidden style={{ '--at': reach(estimate) } as CSSProperties}>
        <i className="builder-wanted" style={{ '--from': wanted } as CSSProperties} />
        {encounterDifficulties.map((word, index) => (
          <span
            key={word}
            className={clsx(word === label && 'is-here')}
            style={{ '--from': index + 1 } as CSSProperties}
          >
            {word}
            <b className="figure">{limits[word].toLocaleString('en')}</b>
          </span>
        ))}
        <i className="builder-mark" />
      </div>
      <p className="small figure builder-xp">
        <strong>{adjusted.toLocaleString('en')}</strong> adjusted XP · <strong>{raw.toLocaleString('en')}</strong> base
        XP
      </p>
    </section>
  )
}

/** Where the mark stands, from 0 to 5: each word takes one part of the rod, however much experience it spans. */
function reach({ label, adjusted, limits }: Estimate): number {
  // Trivial is handled apart from the listed difficulties. Its −1 makes the sum at the end start
  // at 0.
  const index = label === 'trivial' ? -1 : encounterDifficulties.indexOf(label)
  const limitOf = (place: number) => {
    const word: EncounterDifficulty | undefined = encounterDifficulties[place]
    // Past the last word there is no limit to read, so twice the deadly limit closes the last
    // part. The undefined in the type above keeps this case visible to the compiler.
    return word ? limits[word] : limits.deadly * 2
  }
  // For a trivial fight the part starts at 0 experience. Asking limitOf for place −1 would find no
  // word and give the doubled deadly limit.
  const from = index < 0 ? 0 : limitOf(index)
  // The whole number picks the part, the fraction the place within it. With limits of 100 and 200
  // for the first two words, 150 adjusted XP at the first word gives 0 + 1 + 50/100 = 1.5, and a
  // trivial 50 gives 0 + 50/100 = 0.5. The clamp keeps the mark inside its part, also when a
  // deadly fight exceeds the doubled limit.
  return index + 1 + clamp((adjusted - from) / (limitOf(index + 1) - from), 0, 1)
}
