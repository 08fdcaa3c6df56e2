import type { Dispatch, SetStateAction } from 'react'
import type { OpenEncounter } from '#ledger/encounters/use-open-encounter.ts'
import { countOf } from '#model/base/text.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import { type Encounter, encounterDifficulties } from '#model/records/encounters/encounter.ts'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { FormEntry } from '../form-entry.tsx'
import { useIsCampaignOpen } from '../use-is-campaign-open.ts'
import { withCombatants } from '#model/rules/encounters/with-combatants.ts'
import { DifficultyEstimate } from './difficulty-estimate.tsx'
import { EnemyFinder, type EnemySearch } from './enemy-finder.tsx'
import { ImportedCreatures } from './imported-creatures.tsx'
import { PartyPlan } from './party-plan.tsx'
import './builder.css'

interface EncounterBuilderProps {
  encounter: Encounter
  /** Where the encounter is kept, which is where its enemies come from. */
  code: string
  change: OpenEncounter['change']
  isLocked: boolean
  /** Its loot is being decided: nobody joins any more. */
  isInReview: boolean
  search: EnemySearch
  setSearch: Dispatch<SetStateAction<EnemySearch>>
  /** Somebody joined who is still to be filled in. */
  onAdd: (combatantId: string) => void
}

/** Prepares a fight: its scene, its party and its enemies. */
export function EncounterBuilder(props: EncounterBuilderProps) {
  const { encounter, code, change, isLocked, isInReview, search, setSearch, onAdd } = props
  const { partySize, level, difficulty } = encounter
  const filters = { ...search.wishes, partySize, level, difficulty }
  const isClosed = isLocked || isInReview
  const isCampaignOpen = useIsCampaignOpen(code)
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
