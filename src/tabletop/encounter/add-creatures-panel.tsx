/*
 * Lets the DM search creatures, set how many of each are wanted, choose an encounter, and place
 * them all around one point. The search hook keeps the picks apart from the latest results, so
 * several searches can fill one group. On placing, the picks become creatures with fixed ids,
 * joinEncounter saves them in the encounter, and the commands it returns put their tokens on the
 * map. The creatures made for an attempt are kept until the picks or the encounter change, which
 * is what makes a second attempt harmless.
 */
import { useRef, useState } from 'react'
import type { IndexedCreature } from '#contract/encounters/creature-index.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { runCommands, tellOutcome } from '#ledger/run.ts'
import { failureText } from '#platform/failure-text.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import type { EncounterBuilderFilters } from '#model/records/encounters/encounter.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { WorldState } from '#model/records/world/world-state.ts'
import type { Formation } from '#model/rules/maps/formation.ts'
import { mapEncounterId } from '#model/rules/maps/map-combat.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { Stepper } from '#ui/controls/stepper.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { SidePanel } from '../frame/side-panel.tsx'
import { type CreaturePick, joinEncounter, mostOfOneKind, type NewCreature, newCreatures } from './add-creatures.ts'
import { encounterOn, useUnfinishedEncounters } from './use-unfinished-encounters.ts'
import './encounter.css'

/**
 * A complete set of filters, as the request expects. A search replaces only enemy with the typed
 * words and leaves the others as they stand here.
 */
const anyCreature: EncounterBuilderFilters = {
  partySize: 4,
  level: 1,
  difficulty: 'medium',
  mode: 'difficulty',
  cr: 0,
  count: 1,
  enemy: '',
  environment: '',
}

interface AddCreaturesPanelProps {
  map: MapRecord
  world: WorldState
  point: MapPoint
  formation: Formation
  /** Nothing can be placed now. */
  isLocked: boolean
  onClose: () => void
}

/** Finds creatures, lets them join an encounter, and puts them around a point of the map, hidden from players. */
export function AddCreaturesPanel(props: AddCreaturesPanelProps) {
  const { map, world, point, formation, isLocked, onClose } = props
  const { maps, combat } = world
  const ownId = mapEncounterId(map, combat)
  const [wanted, setWanted] = useState('')
  const [chosenId, choose] = useState<string>()
  const { code, encounters: listed, nextName, add } = useUnfinishedEncounters()
  // As long as there is no list, the panel works with an empty one and offers the map's own
  // encounter by its id alone.
  const encounters = listed ?? []
  const { picks, setCount, error, search, rows } = useCreatureSearch(code)
  // Nobody joins an encounter that is over, nor one that waits on another map.
  const usual =
    encounterOn(map, encounters) ??
    findById(encounters, combat?.encounterId ?? '') ??
    encounters.find((one) => !maps.some((other) => encounterOn(other, [one])))
  // An explicit choice comes first, and the empty string counts as one: it means a new encounter
  // and passes through ?? untouched. Without a choice, a loaded list gives the usual encounter,
  // otherwise the map's own id is used. If none of these exists, the empty string again leads to a
  // new encounter.
  const encounterId = chosenId ?? (listed ? usual?.id : ownId) ?? ''
  const form = useCommandForm({ done: '', failed: 'The creatures could not be added. Try again.' })
  /** What a failed attempt may have saved already: trying again adds nobody twice. */
  const begun = useRef<readonly NewCreature[]>(undefined)
  const total = picks.reduce((sum, { count }) => sum + count, 0)
  const creatures = countOf(total, 'creature')

  const place = () =>
    form.run(
      async () => {
        // Made only on the first attempt. A retry sends the same combatant and token ids, by which
        // joinEncounter sees who is already there; fresh ids would let three wolves join as six.
        begun.current ??= newCreatures(picks)
        const joining = { map, point, formation, encounterId, name: nextName(map), creatures: begun.current }
        // Called once a new encounter is saved, before its tokens are on the map. Choosing it here
        // makes a retry join that encounter instead of creating a second one. The kept creatures
        // must not be reset at this point.
        const commands = await joinEncounter(joining, (id, name) => {
          add(name, id)
          choose(id)
        })
        // With every token on the map already there is nothing to run, and the attempt counts as
        // committed.
        return commands.length > 0 ? runCommands(commands) : { status: 'committed' }
      },
      (outcome) => {
        tellOutcome(outcome, `Added ${creatures} to the encounter, hidden from players`)
        onClose()
      },
    )
  return (
    <SidePanel
      title="Add creatures here"
      closeLabel="Close Add creatures here"
      className="map-adding"
      asked={point}
      onClose={onClose}
      footer={
        <Button disabled={total === 0 || form.isBusy || isLocked || !map.grid} onClick={() => void place()}>
          {total === 0 ? 'Choose creatures to add' : `Add ${creatures} here`}
        </Button>
      }
    >
      <Form
        className="map-finder"
        onSend={() => {
          // The error line prefers the form's error to the search's own, so an old one left
          // standing would cover what this search reports.
          form.hush()
          void search(wanted)
        }}
      >
        <SearchField
          label="Search SRD creatures"
          placeholder="Search SRD creatures (goblin, undead…)"
          maxLength={100}
          value={wanted}
          onChange={setWanted}
        />
        <Button type="submit" variant="secondary">
          Search
        </Button>
      </Form>
      <ErrorLine>{form.error || error}</ErrorLine>
      {rows.length > 0 && (
        <ul className="map-creatures" aria-label="Creatures">
          {rows.map(({ creature, count }) => (
            <li key={creature.sourceKey} className="list-line">
              <span>
                <strong>{creature.name}</strong>
                <small>
                  CR {creature.cr} · {creature.type} · HP {creature.maxHp} · AC {creature.ac}
                </small>
              </span>
              <Stepper
                value={count}
                max={mostOfOneKind}
                less={`One fewer ${creature.name}`}
                more={`Add ${creature.name}`}
                onChange={(next) => {
                  // The kept creatures were made for the old counts. Without this, going from
                  // three wolves to four after a failed attempt would still place three.
                  begun.current = undefined
                  setCount(creature, next)
                }}
              />
            </li>
          ))}
        </ul>
      )}
      <SelectField
        label="Encounter"
        aria-label="Encounter for the creatures"
        options={[
          ownId !== undefined && !listed && { value: ownId, label: 'The encounter on this map' },
          ...encounters.map(({ id, name }) => ({ value: id, label: id === ownId ? `${name} · on this map` : name })),
          { value: '', label: 'New encounter' },
        ]}
        value={encounterId}
        onChange={(id) => {
          // Another encounter gets creatures with ids of their own, not those that may have been
          // saved in the one chosen before.
          begun.current = undefined
          choose(id)
        }}
      />
      <p className="small hint">
        Creatures join the encounter’s tracker and appear here hidden from players; reveal them when the fight begins.
        Open5e SRD 5.1 credits stay with each creature.
      </p>
    </SidePanel>
  )
}

/** What was found last, and whoever was chosen before. */
function useCreatureSearch(code: string) {
  // Replaced by each successful search, while picks stay until their count is set to zero.
  const [found, setFound] = useState<readonly IndexedCreature[]>([])
  const [picks, setPicks] = useState<readonly CreaturePick[]>([])
  const [error, setError] = useState('')
  const searching = useRef<AbortController>(undefined)
  // Compared by sourceKey and not by object, because a new search brings new objects for the same
  // creature.
  const isIn = (list: readonly IndexedCreature[], { sourceKey }: IndexedCreature) =>
    list.some((one) => one.sourceKey === sourceKey)
  const countOfKind = ({ sourceKey }: IndexedCreature) =>
    picks.find(({ creature }) => creature.sourceKey === sourceKey)?.count ?? 0

  const search = async (wanted: string) => {
    // Only the latest search may fill the list. Each call keeps its own signal, so the one stopped
    // here finds its signal aborted in the catch and reports nothing, and the newer search's error
    // stays untouched.
    searching.current?.abort()
    const { signal } = (searching.current = new AbortController())
    setError('')
    try {
      const request = { code, filters: { ...anyCreature, enemy: wanted.trim() }, page: 1 }
      const { creatures } = await encounterRequest('encounters/index', request, signal)
      setFound(creatures)
      if (creatures.length === 0) setError('No creatures match. Try another name or type.')
    } catch (fault) {
      if (!signal.aborted) setError(failureText(fault, 'The creature index could not be searched.'))
    }
  }
  // The rows begin with picks that the last search didn't find, then come the results with their
  // counts, zero if not picked. After picking 3 wolves and searching for goblins, the wolves stay
  // on top and can still be changed; a creature in both lists appears once.
  return {
    picks,
    error,
    search,
    rows: [
      ...picks.filter(({ creature }) => !isIn(found, creature)),
      ...found.map((creature) => ({ creature, count: countOfKind(creature) })),
    ],
    setCount: (creature: IndexedCreature, count: number) => {
      const others = picks.filter((pick) => pick.creature.sourceKey !== creature.sourceKey)
      // If filtering took nobody out, the creature wasn't picked before.
      const isNew = others.length === picks.length
      if (count === 0) return setPicks(others)
      if (isNew) return setPicks([...picks, { creature, count }])
      // Replaces the pick where it stands, so the rows above the results don't change places while
      // a count is being altered.
      return setPicks(picks.map((pick) => (others.includes(pick) ? pick : { creature, count })))
    },
  }
}
