/*
 * Builds the save command for a map on which one record's pin is added, changed or removed, and
 * looks up the portrait for such a pin. Nothing is stored here: the caller gets the map before and
 * after, and the map passed in stays untouched.
 */
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ConnectedMap, RecordPlacement } from '#model/records/world/connected-map.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { type RecordReference, sameRecordReference } from '#model/records/world/record-reference.ts'
import { readWorld } from '#model/records/world/world-state.ts'

/** The kinds of records whose pins may show a portrait. */
export const portraitPinKinds: readonly RecordReference['kind'][] = ['npc', 'character']

interface PinChange extends Partial<Pick<RecordPlacement, 'x' | 'y' | 'visibility'>> {
  /** Undefined goes back to the icon. */
  style?: RecordPlacement['style'] | undefined
}

/** The command that pins a record to a map, changes its pin or, with null, removes it. */
export function pinSaveCommand(
  map: MapRecord,
  reference: RecordReference,
  change: PinChange | null,
  newId: () => string,
): { kind: 'map-save'; mapId: string; before: MapRecord; map: MapRecord } {
  // Leaves `placedRecords` out of the saved map while the rest of `connected` is kept.
  const { placedRecords: _, ...connected }: ConnectedMap = map.connected ?? { links: [], placements: [] }
  const isPin = ({ record }: RecordPlacement) => sameRecordReference(record, reference)
  const pin = connected.placements.find(isPin)
  // Drops each placement of this record, so several pins of one record become a single one on the
  // next change.
  const others = connected.placements.filter((other) => !isPin(other))
  if (!change) must(pin, 'This record has no exact pin on this map.')
  const placements = change ? [...others, changedPin(pin, reference, change, newId)] : others
  return { kind: 'map-save', mapId: map.id, before: map, map: { ...map, connected: { ...connected, placements } } }
}

function changedPin(
  pin: RecordPlacement | undefined,
  { kind, id }: RecordReference,
  change: PinChange,
  newId: () => string,
): RecordPlacement {
  // Defaults apply to undefined alone, so a coordinate of 0 counts as given. With a pin at 0.1,
  // 0.2, a change of just x to 0.7 gives 0.7, 0.2.
  const { x = pin?.x, y = pin?.y, visibility = pin?.visibility ?? 'party' } = change
  must(x !== undefined && y !== undefined, 'Choose where the pin goes on the map.')
  // A style that is present but undefined clears the portrait; a missing key keeps the old style.
  // A plain `??` would mix up the two.
  const style = Object.hasOwn(change, 'style') ? change.style : pin?.style
  return {
    id: pin?.id ?? newId(),
    record: { kind, id },
    x,
    y,
    visibility,
    ...(pin?.label !== undefined && { label: pin.label }),
    // An icon is what every pin has.
    ...(style === 'portrait' && portraitPinKinds.includes(kind) && { style }),
  }
}

/** The face that a pin may show. */
export function recordPortrait(table: CampaignTable, { kind, id }: RecordReference): string | undefined {
  if (!portraitPinKinds.includes(kind)) return undefined
  const npc = kind === 'npc' ? findById(readWorld(table.journal.world).npcs, id) : undefined
  // An NPC without a portrait of its own falls back to the purse with the same id, which is also
  // where characters are looked up.
  return npc?.portrait ?? findById(table.purses, id)?.portrait
}
