/*
 * Offers the ways to get enemies: generated by the server, picked from a searchable index, made up
 * blank, or read from statblocks. The wishes and the last page found live in the caller's search
 * state, while the error and the notice are local. Each action runs through attempt, which turns
 * its result into a notice and a failure into an error line; those that ask the server go through
 * fetching as well, which lets one run at a time. Enemies enter the encounter only by join.
 */
import { Plus } from 'lucide-react'
import { type Dispatch, type SetStateAction, useEffect, useRef, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import type { IndexedCreature } from '#contract/encounters/creature-index.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { failureText } from '#platform/failure-text.ts'
import { countOf } from '#model/base/text.ts'
import { type Combatant, newCustomEnemy } from '#model/records/encounters/combatant.ts'
import type { EncounterBuilderFilters } from '#model/records/encounters/encounter.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { CreatureFace } from '../creature-face.tsx'
import { FormEntry } from '../form-entry.tsx'
import { StatblockImport } from './statblock-import.tsx'

/** What enemies are looked for, besides the encounter's own party and difficulty. */
type Wishes = Omit<EncounterBuilderFilters, 'partySize' | 'level' | 'difficulty'>

export interface EnemySearch {
  /**
   * What the DM typed. Party size, level and difficulty are left out because they belong to the
   * encounter; the filters prop has both together.
   */
  wishes: Wishes
  /** A page of the index. */
  found?: { creatures: readonly IndexedCreature[]; more: boolean; page: number } | undefined
}

/**
 * Without found no result list is drawn at all, which differs from a page with no creatures: that
 * one says nothing matched.
 */
export const blankSearch: EnemySearch = {
  wishes: { mode: 'difficulty', cr: 1, count: 1, enemy: '', environment: '' },
}

interface EnemyFinderProps {
  /** Where the encounter is kept, which is where its enemies come from. */
  code: string
  /**
   * The wishes together with the encounter's party and difficulty, as the server requests need
   * them. The fields below edit search.wishes, not this.
   */
  filters: EncounterBuilderFilters
  search: EnemySearch
  setSearch: Dispatch<SetStateAction<EnemySearch>>
  isClosed: boolean
  /** Refuses whom the encounter has no room for. */
  join: (added: readonly Combatant[]) => void
  /** Somebody joined who is still to be filled in. */
  onAdd: (combatantId: string) => void
}

/** Makes enemies up, finds them in the index, and takes those that the DM brings along. */
export function EnemyFinder({ code, filters, search, setSearch, isClosed, join, onAdd }: EnemyFinderProps) {
  const { wishes, found } = search
  const { isBusy: isFetching, whileBusy } = useAction()
  const [error, setError] = useState('')
  const [notice, setNotice] = useState('')
  const answer = useRef<HTMLDivElement>(null)
  // Runs when the busy state changes, so once a request ends its message is brought into view. The
  // text is already there by then, since attempt sets it before whileBusy finishes. A page read
  // without trouble leaves no text and causes no scrolling.
  useEffect(() => {
    // On a phone it would stand behind the estimate.
    if (!isFetching && answer.current?.textContent) answer.current.scrollIntoView({ block: 'nearest' })
  }, [isFetching])

  // Runs an action and shows how it went. Both old messages are cleared first, so an error never
  // stands beside the notice of an earlier success. The action returns its notice, or an empty one
  // if the change speaks for itself. Failures end here, which is why callers can drop the promise
  // with void.
  const attempt = async (action: () => Promise<string> | string) => {
    setError('')
    setNotice('')
    try {
      setNotice(await action())
    } catch (failure) {
      setError(failureText(failure))
    }
  }
  const fetching = async (action: () => Promise<string>) => {
    // Generating and reading pages share this one busy state, so a click on either is ignored
    // while the other still runs.
    if (isFetching) return
    await whileBusy(() => attempt(action))
  }
  // Used for a custom enemy and for imported statblocks. If join throws, nothing is opened.
  const joinAndOpen = (combatants: readonly Combatant[]) =>
    attempt(() => {
      join(combatants)
      // Several creatures may come at once, but only the first is opened for filling in; an empty
      // list opens none.
      for (const { id } of combatants.slice(0, 1)) onAdd(id)
      return ''
    })
  const generate = () =>
    fetching(async () => {
      // The server chooses the enemies, and they join only after the answer has come. A refusal by
      // join is therefore shown like a failed request.
      const { combatants } = await encounterRequest('encounters/generate', { code, filters })
      join(combatants)
      return `Added ${countOf(combatants.length, 'enemy', 'enemies')}. Review the estimated difficulty and adjust as needed.`
    })
  const readPage = (page: number) =>
    fetching(async () => {
      const answer = await encounterRequest('encounters/index', { code, filters, page })
      // The page number is stored beside the answer so that the paging buttons can count from it.
      // Updating from the current state keeps wishes that were typed while the request ran, and
      // the new page replaces the old one instead of being appended.
      setSearch((now) => ({ ...now, found: { ...answer, page } }))
      return ''
    })

  return (
    <section className="builder-part" aria-labelledby="builder-enemies">
      <h3 id="builder-enemies" className="subheading">
        <FantasyIcon ui="Dice" size={24} className="fantasy-icon--plain" /> Generate editable enemies
      </h3>
      <GeneratorFields
        wishes={wishes}
        change={(part) => setSearch((now) => ({ ...now, wishes: { ...now.wishes, ...part } }))}
      />
      <div className="actions">
        <Button disabled={isClosed} aria-disabled={isFetching} onClick={() => void generate()}>
          {isFetching ? 'Loading Open5e…' : 'Generate & add enemies'}
        </Button>
        <Button variant="secondary" aria-disabled={isFetching} onClick={() => void readPage(1)}>
          Search enemy index
        </Button>
      </div>
      <div className="actions builder-others">
        <Button variant="ghost" disabled={isClosed} onClick={() => void joinAndOpen([newCustomEnemy(randomId())])}>
          <Plus className="ico" aria-hidden />
          Add custom enemy
        </Button>
        <StatblockImport disabled={isClosed} onImport={(creatures) => void joinAndOpen(creatures)} />
      </div>
      <div ref={answer} className="builder-answer">
        <ErrorLine>{error}</ErrorLine>
        <p role="status" className="small">
          {notice}
        </p>
      </div>
      {found && (
        <FoundCreatures
          {...found}
          isClosed={isClosed}
          isFetching={isFetching}
          onPage={readPage}
          onAdd={({ type: _, environments: _environments, ...creature }) =>
            void attempt(() => {
              // A fresh id takes the place of the one from the index, so the same creature can be
              // added several times as separate combatants. Its type and environments serve the
              // result list and were taken off above.
              join([{ ...creature, id: randomId() }])
              return `Added ${creature.name}.`
            })
          }
        />
      )}
      <p className="small hint">
        Generation adds to your existing roster. Difficulty mode selects a creature group near the target; CR mode uses
        the selected CR per enemy. Open5e SRD 5.1 source credits are retained with each creature.
      </p>
    </section>
  )
}

/**
 * Pairs of the numeric rating and its label: the fractions need labels of their own, while the
 * rest are counted up, from index 0 for rating 1 to index 29 for rating 30.
 */
const ratings = [
  [0, '0'],
  [0.125, '1/8'],
  [0.25, '1/4'],
  [0.5, '1/2'],
  ...Array.from({ length: 30 }, (_, index) => [index + 1, String(index + 1)] as const),
] as const

/**
 * Edits the wishes piece by piece: change gets only the altered part, and the caller merges it
 * into the rest. Rating and count are shown just in CR mode, but hiding them doesn't clear them,
 * so they are back when the mode is chosen again.
 */
function GeneratorFields({ wishes, change }: { wishes: Wishes; change: (part: Partial<Wishes>) => void }) {
  const { mode } = wishes
  const { field } = inputsFor(wishes, change)
  return (
    <div className="form-entries">
      <FormEntry label="Generation target" width={mode === 'cr' ? 'half' : 'all'}>
        <Select options={{ difficulty: 'Party difficulty', cr: 'Exact enemy CR' }} {...field('mode')} />
      </FormEntry>
      {mode === 'cr' && (
        <>
          <FormEntry label="Enemy CR">
            <Select options={ratings.map(([value, text]) => ({ value, label: text }))} {...field('cr')} />
          </FormEntry>
          <FormEntry label="Enemy count">
            <NumberInput min={1} max={30} {...field('count')} />
          </FormEntry>
        </>
      )}
      <FormEntry label="Enemy name or type" width="half">
        <TextInput maxLength={100} placeholder="Goblin, undead, beast…" {...field('enemy')} />
      </FormEntry>
      <FormEntry label="Environment filter" width="half">
        <TextInput maxLength={80} placeholder="Forest, caves, urban…" {...field('environment')} />
      </FormEntry>
    </div>
  )
}

interface FoundCreaturesProps {
  creatures: readonly IndexedCreature[]
  /**
   * Decides whether a button for the next page is offered; no total is known here.
   */
  more: boolean
  /**
   * Counted from 1, the page that a new search asks for, so there is a previous page only above 1.
   */
  page: number
  isClosed: boolean
  isFetching: boolean
  onPage: (page: number) => Promise<void>
  onAdd: (creature: IndexedCreature) => void
}

function FoundCreatures({ creatures, more, page, isClosed, isFetching, onPage, onAdd }: FoundCreaturesProps) {
  // An empty page ends here, without the paging buttons.
  if (creatures.length === 0) return <p>No creatures match those filters.</p>
  return (
    <>
      <ul className="builder-found">
        {creatures.map((creature) => (
          <li key={creature.id} className="list-line">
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
