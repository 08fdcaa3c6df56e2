import { findById } from '../../base/index-of-id.ts'
import { mergeUnlessClashing } from '../../base/merge-changes.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { tabletopSessionSchema } from '../../records/world/tabletop-session.ts'
import {
  isStillOpen,
  mapTabletopSettings,
  maxPlayerViews,
  playerViewFrameSchema,
  tabletopSettingsSchema,
} from '../../records/world/tabletop-settings.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { expandedFogHistories, rebaseFogOnSave } from '../../rules/maps/fog.ts'
import { shownCombat } from '../../rules/maps/movement.ts'
import { sameSettings } from '../../rules/maps/same-map.ts'
import { overtakenRenders } from '../../view/world/missing-frames.ts'
import { defineCommand } from '../define-command.ts'
import { onlyDm, openMap, storeSettings, writeMapEvent } from './open-map.ts'

/** The DM chooses what the whole table looks at. */
export const tabletopSession = defineCommand({
  kind: 'tabletop-session',
  onlyDm,
  batchable: true,
  countsAtOnce: true,
  schema: z.strictObject({ before: tabletopSessionSchema.nullable(), session: tabletopSessionSchema }),
  describe: () => 'Change what players see of the maps',
  saves: 'session',
  terms({ journal }, { before }) {
    const stored = journal.world?.tabletop
    // Earlier clients know no presentation.
    const or = () => (stored ? [{ ...stored, presentation: undefined }] : [])
    return { 'Tabletop session controls changed. Refresh before saving.': [stored, before, { or }] }
  },
  run(context, { session }) {
    const shown = context.before.journal.world?.tabletop?.presentation
    const presentation = session.presentation === undefined ? shown : session.presentation
    const isStaged = presentation?.mapId === session.activeMapId
    // The table may have looked at another map meanwhile.
    const fight = shownCombat(context.before)
    const fought = fight?.mapId === session.activeMapId ? { id: fight.id, mapId: fight.mapId, mode: fight.mode } : null
    const { journal } = context.draft
    journal.world ??= emptyWorld()
    journal.world.tabletop = {
      ...session,
      ...((presentation !== undefined || fought) && { presentation: isStaged ? presentation : fought }),
    }
    context.writeEvent({ summary: 'Online tabletop session controls updated' })
  },
})

/** The DM changes how a map is played on. */
export const mapTabletop = defineCommand({
  kind: 'map-tabletop',
  onlyDm,
  countsAtOnce: true,
  schema: z.strictObject({
    mapId: id,
    before: tabletopSettingsSchema.nullable(),
    settings: tabletopSettingsSchema,
  }),
  describe: () => 'Change the settings of a map',
  run(context, { mapId, before, settings }) {
    const map = openMap(context, mapId)
    const { tabletop } = map
    const isSeen = sameSettings(tabletop, before) || (tabletop && sameSettings(expandedFogHistories(tabletop), before))
    // Two devices may build walls at once: only what both changed is for somebody to decide.
    const merged = isSeen ? settings : tabletop && before && mergeUnlessClashing(before, settings, tabletop)
    must(merged, 'Map configuration changed. Your draft is retained; refresh before saving.')
    const { fog, frames, revision } = mapTabletopSettings(map)
    storeSettings(context, map, {
      ...rebaseFogOnSave(merged, (isSeen && before?.fog) || fog),
      frames,
      revision,
    })
    writeMapEvent(context, map, 'Map tabletop configuration updated')
  },
})

/** The DM's device brings a picture of what somebody sees of a map: players move on anybody's turn, and wait for it. */
export const mapRender = defineCommand({
  kind: 'map-render',
  onlyDm,
  anyTurn: true,
  needsConnection: true,
  schema: z.strictObject({
    mapId: id,
    revision: z.int().min(0),
    /** The picture that it replaces. */
    beforeFrameId: z.uuid().nullable(),
    frame: playerViewFrameSchema.extend({ id: z.uuid() }),
  }),
  describe: () => 'Send what players see of a map',
  run(context, { mapId, revision, beforeFrameId, frame }) {
    const map = openMap(context, mapId)
    const settings = mapTabletopSettings(map)
    // While the DM uncovers more and more, or characters walk on, players see how it was a moment ago.
    const isNews = revision <= settings.revision && isStillOpen(settings, { revision })
    must(isNews && frame.revision === revision, overtakenRenders.changed)
    const { audience } = frame
    const replaced = settings.frames.find((known) => known.audience === audience)
    must((replaced?.id ?? null) === beforeFrameId, overtakenRenders.published)
    const [, purseId = ''] = audience.split(/^purse:/)
    must(
      audience === 'party' || findById(context.before.purses, purseId)?.kind === 'character',
      "Choose an existing character's view.",
    )
    // Players who have it already don't hear that it was drawn again.
    const isSame = replaced?.revision === revision && replaced.media.sha256 === frame.media.sha256
    const kept = isSame ? { ...frame, id: replaced.id, media: replaced.media } : frame
    const frames = [...settings.frames.filter((known) => known !== replaced), kept]
    must(frames.length <= maxPlayerViews, 'Too many player views.')
    storeSettings(context, map, { ...settings, frames })
  },
})
