import type { Kysely } from 'kysely'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import type { MapCombatHud, MapCombatOrder } from '#model/records/world/map-combat.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { combatStatus, type Fight, mapCombatHud, mapCombatOrder } from '#model/rules/maps/map-combat.ts'
import { activeCombatOnMap, type MapTurnState } from '#model/rules/maps/movement.ts'
import type { Schema } from '../database/schema.ts'
import { admitSeat, roomOf } from './admit-seat.ts'
import type { Room, Seat } from './room.ts'
import { viewOf } from './seat-view.ts'
import type { RoomService } from './room-service.ts'
import { actorOf } from './seats.ts'

type Asked = RoomInput<'mapCombat'>

/** One of the room's own encounters. Those of a device or an account, nobody else here could follow. */
async function readFight(db: Kysely<Schema>, { code }: Room, id: string): Promise<Fight | undefined> {
  const kept = db.selectFrom('encounter').select(['status', 'body']).where('id', '=', id).where('code', '=', code)
  const found = await kept.executeTakeFirst()
  return found && { id, status: found.status, body: JSON.parse(found.body) as Encounter }
}

/** Whose turn it is in the fight that is played on a map, for the rules of who may move. */
export async function readTurnState(db: Kysely<Schema>, room: Room): Promise<{ mapCombat?: MapTurnState }> {
  const { combat } = readWorld(room.table.journal.world)
  if (combat?.phase !== 'active') return {}
  const fight = await readFight(db, room, combat.encounterId)
  if (!fight) return { mapCombat: 'unavailable' }
  const { status, body } = fight
  return { mapCombat: { encounterId: fight.id, status: combatStatus(status), activeId: body.activeId || undefined } }
}

/** Tells of the fight on a map as the seat sees that map; nothing while the DM doesn't show it. */
async function tellFight<Told>(
  service: RoomService,
  { mapId, ...credential }: Asked,
  tell: (map: MapRecord, fight: Fight, room: Room, seat: Seat) => Told,
): Promise<Told | null> {
  const { room, seat } = await roomOf(service, await admitSeat(service, credential))
  const world = readWorld(viewOf(room, seat).journal.world)
  const shown = findById(world.maps, mapId)
  const whole = findById(readWorld(room.table.journal.world).maps, mapId)
  const combat = activeCombatOnMap(room.table, mapId)
  if (!shown || !whole || !combat || (seat.role === 'player' && world.tabletop?.presentation?.id !== combat.id))
    return null
  const fight = await readFight(service.db, room, combat.encounterId)
  // What a seat sees doesn't tell which figure is whose in the fight.
  const tokens = whole.tokens?.filter(({ id }) => findById(shown.tokens ?? [], id))
  return fight ? tell({ ...shown, tokens }, fight, room, seat) : null
}

export async function readMapCombatOrder(service: RoomService, asked: Asked): Promise<MapCombatOrder | null> {
  const order = await tellFight(service, asked, (map, fight, room, seat) =>
    mapCombatOrder(map, fight, actorOf(room, seat), room.table),
  )
  if (!order || asked.fallen) return order
  const { fallen: _, ...known } = order
  return known
}

export function readMapCombatPresentation(service: RoomService, asked: Asked): Promise<MapCombatHud | null> {
  return tellFight(service, asked, mapCombatHud)
}
