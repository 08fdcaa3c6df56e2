/*
 * Links an item among the holdings to a material definition and sets the weight of one unit. The
 * checks come first, then the holding is changed in place and an event is written under the
 * command's own ID.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { id, key, weight } from '../../records/fields.ts'
import { hasPendingDowntime } from '../../rules/finance/pending-downtime.ts'
import { defineCommand } from '../define-command.ts'

/** The DM says what an item counts as where something is built or forged, and what one of it weighs. */
export const estateMaterial = defineCommand({
  kind: 'estate-material',
  schema: z.object({ holdingId: id, materialKey: key, weight }),
  run(context, { id: eventId, holdingId, materialKey, weight: unitWeight }) {
    const { before, actor } = context
    must(
      !hasPendingDowntime(before),
      'Cancel or apply the pending downtime preview before changing property operations.',
    )
    must(actor.role === 'dm', 'Only the DM can approve property rules and agreements.')
    const { materials } = readPropertyOperations(before.journal.propertyOperations)
    const isItem = findById(before.holdings, holdingId)?.kind === 'item'
    // Both conditions must hold before the holding is fetched for changing: it is an item, and the
    // material key is among the stored definitions. Otherwise `holding` stays undefined.
    const holding =
      isItem && materials.some((material) => material.key === materialKey)
        ? context.find('holdings', holdingId)
        : undefined
    // The target is evaluated before anything is assigned, so a refusal leaves the holding without
    // a half-made change.
    Object.assign(holding ?? refuse('Choose an existing item and material definition.'), {
      materialKey,
      weight: unitWeight,
    })
    context.writeEvent({ id: eventId, summary: 'Property operation recorded: material.' })
  },
})
