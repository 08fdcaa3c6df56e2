/*
 * Adds, replaces or removes one area template in a map's tabletop settings. `run` checks identity,
 * ownership, sight of the origin and the count before it stores anything. It returns the template
 * as stored before the change, which is held against the `before` that the command sends.
 */
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { withReplaced } from '../../base/with-replaced.ts'
import { id } from '../../records/fields.ts'
import {
  type AreaTemplate,
  areaTemplateSchema,
  mapTabletopSettings,
  maxTemplates,
} from '../../records/world/tabletop-settings.ts'
import { defineCommand } from '../define-command.ts'
import { openMap, sightOn, storeSettings, writeMapEvent } from './open-map.ts'

/** Somebody lays the area of a spell or a trap on a map, changes it or takes it away. */
export const mapTemplate = defineCommand({
  kind: 'map-template',
  forPlayers: true,
  countsAtOnce: true,
  schema: z.strictObject({
    mapId: id,
    templateId: id,
    before: areaTemplateSchema.nullable(),
    template: areaTemplateSchema.nullable(),
  }),
  describe: () => 'Change an area on a map',
  terms: 'This area template changed. Refresh before saving.',
  saves: 'template',
  run(context, { mapId, templateId, template }) {
    const { actor } = context
    const map = openMap(context, mapId)
    const settings = mapTabletopSettings(map)
    const stored = findById(settings.templates, templateId)
    // A null `template` takes the stored one away, so it has no identity or origin to check.
    must(!template || template.id === templateId, 'Template identity cannot change.')
    const isOwn = ({ visibility, controllerPurseId = '' }: AreaTemplate) =>
      visibility === 'party' && actor.purseIds.includes(controllerPurseId)
    // For players both sides must be their own, so they can neither take over another's area nor
    // hand theirs on. A missing side passes: adding has no stored one, removing no new one.
    must(
      actor.role === 'dm' || (settings.playerTemplates && [stored, template].every((each) => !each || isOwn(each))),
      'You cannot edit this area template.',
    )
    must(!template || sightOn(context, map)(template.origin), 'Choose a visible template origin.')
    const templates = withReplaced(settings.templates, stored, template)
    // Counted after the change, so a full map still lets an area be replaced or removed.
    must(templates.length <= maxTemplates, 'A map supports up to 200 saved area templates.')
    storeSettings(context, map, { ...settings, templates })
    writeMapEvent(context, map, 'Map area template updated')
    return stored
  },
})
