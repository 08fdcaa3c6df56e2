import { findById } from '../../base/index-of-id.ts'
import { cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Combatant } from '../../records/encounters/combatant.ts'
import type { DeviceEncounter } from '../../records/encounters/kept-encounter.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import type { PlayerDisplayFrame, PlayerDisplaySettings } from '../../records/world/player-display.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { encounterLootJournalNote } from '../../rules/encounters/loot-journal-note.ts'
import { encounterOfToday } from '../../rules/encounters/encounter-of-today.ts'
import { combatStatus, fallenTokens } from '../../rules/maps/map-combat.ts'
import { isActingToken } from '../../rules/maps/movement.ts'
import { tokenBox, tokenImagePoint } from '../../rules/maps/tokens.ts'
import { characterPlacement, isCharacterVisible, isNpcCharacter } from '../../rules/party/character-placement.ts'
import { secretPeopleFor } from '../../rules/party/secret-people.ts'
import { toldName } from '../../rules/items/told-holding.ts'
import { isMasked, playerMapView } from './player-map-view.ts'

/** An encounter as the DM's device has it, wherever it is kept. */
export type ShownEncounter = Pick<DeviceEncounter, 'id' | 'status' | 'award' | 'body'> & { code: string }

/** Nobody's own view: what the party sees together. */
const party = { id: '', role: 'player', purseIds: [] } as const

/** A map as the whole party sees it, if players may open it at all. */
function partyMapView(table: CampaignTable, mapId: string): MapRecord | undefined {
  const map = findById(readWorld(table.journal.world).maps, mapId)
  return map?.visible ? playerMapView(table, map, party, true) : undefined
}

/** What the display at the table shows. While it is blanked, nothing of the campaign leaves the DM's window. */
export function buildPlayerDisplayFrame(
  table: CampaignTable,
  loaded: ShownEncounter | undefined,
  settings: PlayerDisplaySettings,
  code: string,
): PlayerDisplayFrame {
  const { paused, rotation, zoom, panX, panY, tilePixels } = settings
  const camera = { rotation, zoom, panX, panY, tilePixels }
  if (paused) return { version: 1, paused, camera, map: null, encounter: null, loot: null }
  const encounter = loaded?.id === settings.encounterId && loaded.code === code ? loaded : undefined
  return {
    version: 1,
    paused,
    camera,
    map: shownMap(table, encounter, settings),
    encounter:
      encounter && isTurnOrderTold(table, encounter, settings) ? shownEncounter(table, encounter, settings) : null,
    loot: encounter && settings.showLoot ? shownLoot(encounter) : null,
  }
}

/** Nobody at the table has to know that a fight is only prepared; and one that is over leaves the next scene its place. */
function isTurnOrderTold(
  { journal }: CampaignTable,
  { id, status }: ShownEncounter,
  { mapId, combatantIds }: PlayerDisplaySettings,
): boolean {
  const { combat } = readWorld(journal.world)
  const isStillThere = mapId === '' || (combat?.encounterId === id && combat.mapId === mapId)
  return status === 'active' || (combatantIds.length > 0 && (status === 'draft' || isStillThere))
}

function shownMap(table: CampaignTable, encounter: ShownEncounter | undefined, settings: PlayerDisplaySettings) {
  const map = partyMapView(table, settings.mapId)
  if (!map) return null
  const { grid, markers, tokens = [] } = map
  const isShown = ({ kind, entityId, encounterId, combatantId, column, row, visibility }: MapToken): boolean => {
    if (visibility !== 'party' || !grid || column >= grid.columns || row >= grid.rows) return false
    if (kind === 'character') {
      const purse = findById(table.purses, entityId ?? '')
      return purse !== undefined && isCharacterVisible(table, purse)
    }
    if (kind !== 'creature') return true
    return encounter?.id === encounterId && settings.combatantIds.includes(combatantId ?? '')
  }
  const fallen = encounter ? fallenTokens(tokens, encounter) : []
  return {
    name: cutText(map.name, 160),
    image: map.image,
    grid: grid ?? null,
    showGrid: settings.grid,
    markers: markers
      .filter(({ visibility }) => visibility === 'party')
      .map(({ x, y, label }) => ({ x, y, label: cutText(label, 160) })),
    tokens:
      settings.tokens && grid
        ? tokens.filter(isShown).map((token) => ({
            ...tokenImagePoint(grid, token),
            ...(tokenBox(token).size !== 1 && { squares: tokenBox(token).size }),
            label: cutText(token.label, 160),
            active: encounter !== undefined && isActing(encounter, token),
            ...(fallen.includes(token) && { fallen: true as const }),
            // Nobody selects anything there.
            ...((token.style?.labels ?? 'always') !== 'always' && { unnamed: true as const }),
            ...(token.kind === 'character' && !isMasked(table, token) && { face: faceOf(table, token) }),
          }))
        : [],
    areas: grid
      ? mapTabletopSettings(map).templates.map(({ kind, origin, distanceFeet, widthFeet, direction, angle }) => ({
          kind,
          origin,
          distanceFeet,
          widthFeet,
          direction,
          angle,
        }))
      : [],
  }
}

function faceOf(table: CampaignTable, { entityId = '' }: MapToken): string {
  const purse = findById(table.purses, entityId)
  if (!purse) return ''
  const { sheetVisible } = characterPlacement(table, purse)
  return purse.portrait || (sheetVisible && purse.sheet?.portrait) || ''
}

/** Whose turn it is. After the fight it is nobody's, though the tracker keeps who was last. */
const actingId = ({ status, body }: ShownEncounter) => (combatStatus(status) === 'concluded' ? '' : body.activeId)

/** A character fights under its own id, everybody else under the combatant's. */
function isActing(encounter: ShownEncounter, { kind, entityId, encounterId, combatantId }: MapToken): boolean {
  const activeId = actingId(encounter)
  if (activeId === '') return false
  if (kind === 'character' && entityId === activeId) return true
  return encounterId === encounter.id && combatantId === activeId
}

/**
 * What players call a combatant: as its figure. A new name in the tracker is the figure's, too, unless the DM gave it
 * another one on the map; then players don't know the tracker's, not even once the figure hides.
 */
export function toldCombatantName(
  table: CampaignTable,
  { mapId, encounterId }: Pick<PlayerDisplaySettings, 'mapId' | 'encounterId'>,
  { id, name }: Pick<Combatant, 'id' | 'name'>,
): string {
  // A character stands on many maps, and may be somebody else at a masked ball.
  const figures = readWorld(table.journal.world).maps.flatMap((map) =>
    (map.tokens ?? []).filter(({ kind }) => kind !== 'character' || map.id === mapId),
  )
  return cutText(figures.find((token) => isActingToken(token, encounterId, id))?.label ?? name, 120)
}

function shownEncounter(table: CampaignTable, kept: ShownEncounter, settings: PlayerDisplaySettings) {
  const { combatantIds, showHp, showConditions } = settings
  const { round, combatants } = encounterOfToday(kept, table)
  const activeId = actingId(kept)
  return {
    round,
    status: kept.status,
    combatants: combatants
      .filter(({ id }) => combatantIds.includes(id))
      .map(({ id, name, initiative, hp, maxHp, conditions }) => ({
        name: toldCombatantName(table, settings, { id, name }),
        initiative,
        active: id === activeId,
        hp: showHp ? hp : null,
        maxHp: showHp ? maxHp : null,
        conditions: showConditions ? conditions : '',
      })),
  }
}

function shownLoot(encounter: ShownEncounter) {
  const note = encounterLootJournalNote(encounter)
  if (!note) return null
  const items = encounter.body.loot.map((line) => ({ name: cutText(toldName(line), 120), quantity: line.quantity }))
  return { receiptId: note.receiptId, text: note.text, items }
}

/** Whether the table's display may show what somebody rolls, and that they fight: a character of the party whom everybody knows. */
export function mayShowRollOnDisplay(table: CampaignTable, characterId: string): boolean {
  if (characterId === '') return false
  const purse = findById(table.purses, characterId) ?? table.purses.find(({ profileId }) => profileId === characterId)
  if (purse?.kind !== 'character') return false
  const { visible, inParty, downtime, sheetVisible } = characterPlacement(table, purse)
  if (!visible || !inParty || downtime || secretPeopleFor(table, party).has(purse.id)) return false
  if (findById(readWorld(table.journal.world).npcs, purse.id)?.visible === false) return false
  return !isNpcCharacter(table, purse) || sheetVisible
}
