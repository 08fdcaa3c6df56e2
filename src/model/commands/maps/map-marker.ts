/*
 * Adds, changes or removes one marker on a map and writes an event for that map. The new list is
 * worked out from the table before the command and then set on the draft's map.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { withReplaced } from '../../base/with-replaced.ts'
import { id } from '../../records/fields.ts'
import { mapMarkerSchema } from '../../records/world/map-record.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { defineCommand } from '../define-command.ts'
import { draftMap, writeMapEvent } from '../tabletop/open-map.ts'

/** The DM marks a spot on a map. */
export const mapMarker = defineCommand({
  kind: 'map-marker',
  countsAtOnce: true,
  schema: z.object({ mapId: id, markerId: id, before: mapMarkerSchema.nullable(), marker: mapMarkerSchema.nullable() }),
  describe: () => 'Change a marker on a map',
  terms: 'This marker changed. Reload before saving.',
  saves: 'marker',
  run(context, { mapId, markerId, marker }) {
    const map = findById(readWorld(context.before.journal.world).maps, mapId) ?? refuse('Map no longer exists.')
    const stored = findById(map.markers, markerId)
    // Otherwise a marker could be stored under another ID than the one that was looked up and
    // compared.
    must(!marker || marker.id === markerId, 'Marker identity cannot change.')
    draftMap(context, mapId).markers = withReplaced(map.markers, stored, marker)
    writeMapEvent(context, map, 'Map markers updated')
    // Gives back the marker as it was, for comparison with `before`; there is none if the marker
    // is new.
    return stored
  },
})
