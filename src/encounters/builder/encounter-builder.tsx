import { Plus } from 'lucide-react'
import { useState } from 'react'
import type { IndexedCreature } from '#contract/encounters/creature-index.ts'
import { randomId } from '#contract/cryptography.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import type { OpenEncounter } from '#ledger/encounters/use-open-encounter.ts'
import { failureText } from '#ledger/run.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { type Combatant, newCustomEnemy } from '#model/records/encounters/combatant.ts'
import {
  type Encounter,
  type EncounterBuilderFilters,
  encounterDifficulties,
  type EncounterDifficulty,
} from '#model/records/encounters/encounter.ts'
import { Button } from '#ui/controls/button.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { CreatureFace } from '../creature-face.tsx'
import { FormEntry } from '../form-entry.tsx'
import { withCombatants } from '../with-combatants.ts'
import { DifficultyEstimate } from './difficulty-estimate.tsx'
import { ImportedCreatures } from './imported-creatures.tsx'
import { PartyPlan } from './party-plan.tsx'
import { StatblockImport } from './statblock-import.tsx'
import './builder.css'

interface EncounterBuilderProps {
  encounter: Encounter
  /** Where the encounter is kept, which is where its enemies come from. */
  code: string
  change: OpenEncounter['change']
  isLocked: boolean
  /** Its loot is being decided: nobody joins any more. */
  isInReview: boolean
  /** Somebody joined who is still to be filled in. */
  onAdd: (combatantId: string) => void
}

/** What the generator makes besides the encounter's own party and difficulty. */
type Wishes = Omit<EncounterBuilderFilters, 'partySize' | 'level' | 'difficulty'>

/** Prepares a fight: its scene, its party and its enemies. */
export function EncounterBuilder({ encounter, code, change, isLocked, isInReview, onAdd }: EncounterBuilderProps) {
  const { partySize, level, difficulty } = encounter
  const [wishes, setWishes] = useState<Wishes>({ mode: 'difficulty', cr: 1, count: 1, enemy: '', environment: '' })
  const filters = { ...wishes, partySize, level, difficulty }
  const isClosed = isLocked || isInReview
  const { joined, mine, code: roomCode } = useRoomLink()
  const isCampaignOpen = code === 'device' ? !joined : joined && mine && roomCode === code
  const [found, setFound] = useState<{ creatures: readonly IndexedCreature[]; more: boolean; page: number }>()
  const [isFetching, setFetching] = useState(false)
  const [error, setError] = useState('')
  const [notice, setNotice] = useState('')

  const attempt = async (action: () => Promise<string> | string) => {
    setError('')
    setNotice('')
    try {
      setNotice(await action())
    } catch (failure) {
      setError(failureText(failure, 'Unable to complete request.'))
    }
  }
  const fetching = async (action: () => Promise<string>) => {
    if (isFetching) return
    setFetching(true)
    await attempt(action)
    setFetching(false)
  }
  const join = (added: readonly Combatant[]) => change((now) => withCombatants(now, added))
  const joinAndOpen = (combatant: Combatant) =>
    attempt(() => {
      join([combatant])
      onAdd(combatant.id)
      return ''
    })
  const generate = () =>
    fetching(async () => {
      const { combatants } = await encounterRequest('encounters/generate', { code, filters })
      join(combatants)
      return `Added ${combatants.length} enemies. Review the estimated difficulty and adjust as needed.`
    })
  const search = (page: number) =>
    fetching(async () => {
      const answer = await encounterRequest('encounters/index', { code, filters, page })
      setFound({ ...answer, page })
      return ''
    })

  return (
    <div className="content builder">
      <section className="builder-part" aria-labelledby="builder-plan">
        <h3 id="builder-plan" className="subheading">
          Encounter builder
        </h3>
        <fieldset className="form-entries" disabled={isLocked}>
          <FormEntry label="Encounter name" width="all">
            <TextInput
              maxLength={120}
              value={encounter.name}
              onChange={({ currentTarget: { value } }) => change((now) => ({ ...now, name: value }))}
            />
          </FormEntry>
          <FormEntry label="Scene & DM notes" width="all">
            <TextArea
              rows={3}
              maxLength={16_000}
              value={encounter.notes}
              onChange={({ currentTarget: { value } }) => change((now) => ({ ...now, notes: value }))}
            />
          </FormEntry>
          <FormEntry label="Party size">
            <NumberInput
              min={1}
              max={20}
              value={partySize}
              onChange={(value) => change((now) => ({ ...now, partySize: Math.max(1, value) }))}
            />
          </FormEntry>
          <FormEntry label="Party level">
            <NumberInput
              min={1}
              max={20}
              value={level}
              onChange={(value) => change((now) => ({ ...now, level: Math.max(1, value) }))}
            />
          </FormEntry>
          <FormEntry label="Desired difficulty" width="half">
            <Select
              className="builder-difficulty"
              value={difficulty}
              onChange={({ currentTarget: { value } }) =>
                change((now) => ({ ...now, difficulty: value as EncounterDifficulty }))
              }
            >
              {encounterDifficulties.map((word) => (
                <option key={word} value={word}>
                  {word}
                </option>
              ))}
            </Select>
          </FormEntry>
        </fieldset>
        <PartyPlan
          level={level}
          isCampaignOpen={isCampaignOpen}
          isPersonal={code === 'personal'}
          isClosed={isClosed}
          onUse={(plan) => {
            change((now) => ({ ...now, ...plan }))
            setNotice(
              'Reviewed party size and common level applied to this encounter draft. Save to keep them; difficulty and generator choices remain unchanged.',
            )
          }}
        />
      </section>

      <section className="builder-part" aria-labelledby="builder-enemies">
        <h3 id="builder-enemies" className="subheading">
          <FantasyIcon ui="Dice" size={24} className="fantasy-icon--plain" /> Generate editable enemies
        </h3>
        <GeneratorFields wishes={wishes} change={(part) => setWishes((now) => ({ ...now, ...part }))} />
        <div className="actions">
          <Button disabled={isClosed} aria-disabled={isFetching} onClick={() => void generate()}>
            {isFetching ? 'Loading Open5e…' : 'Generate & add enemies'}
          </Button>
          <Button variant="secondary" aria-disabled={isFetching} onClick={() => void search(1)}>
            Search enemy index
          </Button>
        </div>
        <div className="actions builder-others">
          <Button variant="ghost" disabled={isClosed} onClick={() => void joinAndOpen(newCustomEnemy(randomId()))}>
            <Plus className="ico" aria-hidden />
            Add custom enemy
          </Button>
          <StatblockImport disabled={isClosed} onImport={(creature) => void joinAndOpen(creature)} />
        </div>
        <ErrorLine>{error}</ErrorLine>
        <p role="status" className="small">
          {notice}
        </p>
        {found && (
          <FoundCreatures
            {...found}
            isClosed={isClosed}
            isFetching={isFetching}
            onPage={search}
            onAdd={({ type: _, environments: _environments, ...creature }) =>
              void attempt(() => {
                join([{ ...creature, id: randomId() }])
                return `Added ${creature.name}.`
              })
            }
          />
        )}
        <p className="small hint">
          Generation adds to your existing roster. Difficulty mode selects a creature group near the target; CR mode
          uses the selected CR per enemy. Open5e SRD 5.1 source credits are retained with each creature.
        </p>
      </section>

      {isCampaignOpen && (
        <ImportedCreatures
          disabled={isClosed}
          filters={filters}
          onAdd={(added) => {
            join(added)
            return `Added ${added.length} imported enemies. Review their notes and estimated difficulty.`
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

const ratings = [
  [0, '0'],
  [0.125, '1/8'],
  [0.25, '1/4'],
  [0.5, '1/2'],
  ...Array.from({ length: 30 }, (_, index) => [index + 1, String(index + 1)] as const),
] as const

function GeneratorFields({ wishes, change }: { wishes: Wishes; change: (part: Partial<Wishes>) => void }) {
  const { mode, cr, count, enemy, environment } = wishes
  return (
    <div className="form-entries">
      <FormEntry label="Generation target" width={mode === 'cr' ? 'half' : 'all'}>
        <Select
          value={mode}
          onChange={({ currentTarget: { value } }) => change({ mode: value === 'cr' ? 'cr' : 'difficulty' })}
        >
          <option value="difficulty">Party difficulty</option>
          <option value="cr">Exact enemy CR</option>
        </Select>
      </FormEntry>
      {mode === 'cr' && (
        <>
          <FormEntry label="Enemy CR">
            <Select value={cr} onChange={({ currentTarget: { value } }) => change({ cr: Number(value) })}>
              {ratings.map(([value, text]) => (
                <option key={value} value={value}>
                  {text}
                </option>
              ))}
            </Select>
          </FormEntry>
          <FormEntry label="Enemy count">
            <NumberInput min={1} max={30} value={count} onChange={(value) => change({ count: value })} />
          </FormEntry>
        </>
      )}
      <FormEntry label="Enemy name or type" width="half">
        <TextInput
          maxLength={100}
          placeholder="Goblin, undead, beast…"
          value={enemy}
          onChange={({ currentTarget }) => change({ enemy: currentTarget.value })}
        />
      </FormEntry>
      <FormEntry label="Environment filter" width="half">
        <TextInput
          maxLength={80}
          placeholder="Forest, caves, urban…"
          value={environment}
          onChange={({ currentTarget }) => change({ environment: currentTarget.value })}
        />
      </FormEntry>
    </div>
  )
}

interface FoundCreaturesProps {
  creatures: readonly IndexedCreature[]
  more: boolean
  page: number
  isClosed: boolean
  isFetching: boolean
  onPage: (page: number) => Promise<void>
  onAdd: (creature: IndexedCreature) => void
}

function FoundCreatures({ creatures, more, page, isClosed, isFetching, onPage, onAdd }: FoundCreaturesProps) {
  if (creatures.length === 0) return <p>No creatures match those filters.</p>
  return (
    <>
      <ul className="builder-found">
        {creatures.map((creature) => (
          <li key={creature.id}>
            <CreatureFace creature={creature} />
            <div>
              <p className="name">{creature.name}</p>
              <p className="meta">
                CR {creature.cr} · {creature.type} · HP {creature.maxHp} · AC {creature.ac}
              </p>
              <p className="meta">{creature.environments}</p>
            </div>
            <Button variant="secondary" className="as-icon" disabled={isClosed} onClick={() => onAdd(creature)}>
              <Plus className="ico" aria-hidden />
              <span>
                Add <span className="read-aloud">{creature.name}</span>
              </span>
            </Button>
          </li>
        ))}
      </ul>
      <div className="actions">
        {page > 1 && (
          <Button variant="ghost" aria-disabled={isFetching} onClick={() => void onPage(page - 1)}>
            Previous enemies
          </Button>
        )}
        {more && (
          <Button variant="ghost" aria-disabled={isFetching} onClick={() => void onPage(page + 1)}>
            More enemies
          </Button>
        )}
      </div>
    </>
  )
}
