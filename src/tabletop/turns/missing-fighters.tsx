/*
 * Shows the DM a notice for each way in which the running fight and the map disagree, with the
 * button that settles it. The notices are worked out at each render from the table, the map and
 * the encounter; what lasts is the choice to go on without figures, in a store outside the
 * component. Tokens join the fight through addTokensToInitiative, and combatants reach the map by
 * a save that is built at the press. Nothing shows unless the encounter is active and not
 * read-only.
 */
import { randomId } from '#contract/cryptography.ts'
import { countOf, joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { hasTurns } from '#model/rules/encounters/turns.ts'
import { mapWithRoster, withoutToken } from '#model/rules/maps/encounter-roster.ts'
import { tokensToFight, tokensWithoutTurn } from '#model/rules/maps/map-combat.ts'
import { shownCombat } from '#model/rules/maps/movement.ts'
import { createStore, useStored } from '#platform/store.ts'
import { toastWithActions } from '#platform/toasts.ts'
import { activateScene } from '#model/rules/visibility/toggle-commands.ts'
import { WorldActionButton, WorldActionForm } from '#shell/world-action-form.tsx'
import { Button } from '#ui/controls/button.tsx'
import { FallenTokens } from '../encounter/fallen-tokens.tsx'
import { bringPartyAlong } from '../groups/bring-party.ts'
import { withAutomaticGrid } from '../workspace/automatic-grid.ts'
import { addTokensToInitiative } from './initiative-changes.ts'
import { type MapFight, useEncounterOnMap } from './use-map-fight.ts'
import './turns.css'

const placed = 'Placed on the first free squares. All but the party’s characters stay hidden until you show them.'

/** Who goes on without a figure, by their fight: a guard behind the door, or whoever is fought in words. */
const withoutFigure = createStore<ReadonlySet<string>>(new Set())

interface MissingFightersProps {
  map: MapRecord
  table: CampaignTable
  fight: Pick<MapFight, 'encounter'>
}

/**
 * Tells the DM who on the map the fight would leave out, and who of the fight isn’t on the map, and brings them there; also
 * the players, if they don’t see it. Whom an earlier fight left dead there would be taken for the creatures of this one.
 */
export function MissingFighters({ map, table, fight: { encounter } }: MissingFightersProps) {
  const isEarlier = ({ kind, encounterId }: MapToken) =>
    kind !== 'character' && encounterId !== undefined && encounterId !== encounter?.id
  // Reads one earlier fight, that of the last such token in the list, and none while no encounter
  // is here. It has to stay above the early return, as hooks must run on each render.
  const { value: earlier } = useEncounterOnMap(encounter && map.tokens?.findLast(isEarlier)?.encounterId)
  const left = useStored(withoutFigure)
  if (encounter?.status !== 'active' || encounter.readOnly) return null
  const { combatants } = encounter.body
  const players = tokensWithoutTurn(table, map, combatants)
  const others = tokensToFight(table, map, combatants)
  const { combat } = readWorld(table.journal.world)
  // Without squares, many fight without figures: they are asked only until the first turn.
  const needsTokens = combat?.mapId === map.id && (combat.mode === 'grid' || !encounter.body.activeId)
  // The encounter is part of the key, so that going on without a guard in one fight doesn't
  // silence the same combatant id in another.
  const keyOf = ({ id }: Pick<Combatant, 'id'>) => `${encounter.id}/${id}`
  // Of ana, orc, ogre and a troll with 0 hits, the troll drops out here. If ana has her token,
  // withoutToken leaves two to ask for.
  const asked = combatants.filter((one) => hasTurns(one) && !left.has(keyOf(one)))
  const unplaced = needsTokens ? withoutToken(table, map, encounter.id, asked) : []
  // Built at the press, since the grid has to be awaited first. The map as it was drawn goes along
  // as what the change started from. randomId is handed over uncalled, so that more than one id
  // can be drawn from it.
  const place = async () => ({
    kind: 'map-save' as const,
    mapId: map.id,
    before: map,
    map: mapWithRoster(table, await withAutomaticGrid(map), encounter.id, unplaced, randomId),
  })
  // The promise may be let go, because addTokensToInitiative tells of success and failure itself.
  const join = (tokens: readonly MapToken[]) => void addTokensToInitiative(map, encounter.id, tokens)
  const isOne = others.length === 1
  // A missing presentation is what counts here; one that shows another map doesn't bring this
  // notice.
  const isUnseen = shownCombat(table)?.mapId === map.id && !table.journal.world?.tabletop?.presentation
  return (
    <>
      {isUnseen && (
        <div role="status" className="map-missing">
          <p>This is no longer the players’ active scene, and they don’t see the fight.</p>
          <WorldActionButton input={activateScene(table.journal, map.id, randomId())}>Call them back</WorldActionButton>
        </div>
      )}
      {players.length > 0 && (
        <div role="status" className="map-missing">
          <p>
            <strong>{joinNames(players.map(({ label }) => label))}</strong> {players.length === 1 ? 'isn’t' : 'aren’t'}{' '}
            in the turn order and can’t move.
          </p>
          <Button onClick={() => join(players)}>Add to initiative</Button>
        </div>
      )}
      {others.length > 0 && (
        <div role="status" className="map-missing">
          <p>
            <strong>{isOne ? others[0]?.label : countOf(others.length, 'other token')}</strong>{' '}
            {isOne ? 'isn’t' : 'aren’t'} in the turn order.
          </p>
          <Button variant="secondary" onClick={() => join(others)}>
            {isOne ? 'Add it' : 'Add them'}
          </Button>
        </div>
      )}
      {unplaced.length > 0 && (
        <div role="status" className="map-missing">
          <p>
            <strong>{unplaced.length === 1 ? unplaced[0]?.name : countOf(unplaced.length, 'combatant')}</strong>{' '}
            {unplaced.length === 1 ? 'has' : 'have'} no token on this map.
          </p>
          <WorldActionForm
            label="Place on the map"
            variant="secondary"
            submit={place}
            onDone={() => toastWithActions(placed, { next: bringPartyAlong(map.id) })}
          />
          <Button variant="ghost" onClick={() => withoutFigure.write(new Set([...left, ...unplaced.map(keyOf)]))}>
            Go on without
          </Button>
        </div>
      )}
      {earlier && <FallenTokens className="map-missing" fight={earlier} />}
    </>
  )
}
