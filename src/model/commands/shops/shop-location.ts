/*
 * Replaces a shop's place and picture as one pair. The stored pair is first compared with the pair
 * the sender last saw, then the new values are written to the shop and an event is recorded.
 */
import { findById } from '../../base/index-of-id.ts'
import { refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id, image } from '../../records/fields.ts'
import { defineCommand } from '../define-command.ts'

const whereabouts = { locationId: id.nullable(), image: image.nullable() }

/** The DM puts a shop somewhere, and gives it a picture. */
export const shopLocation = defineCommand({
  kind: 'shop-location',
  schema: z.object({ shopId: id, before: z.object(whereabouts), ...whereabouts }),
  describe: () => 'Change a shop’s location and image',
  saves: true,
  terms({ shops }, { shopId, before }) {
    // A shop that is gone reads as two nulls here, just like one with neither field set.
    const { locationId: place = null, image: picture = null } = findById(shops, shopId) ?? {}
    return {
      "This shop's location or image changed elsewhere. Refresh before saving.": [
        { locationId: place, image: picture },
        before,
      ],
    }
  },
  run(context, { shopId, locationId, image: picture }) {
    const shop = context.find('shops', shopId) ?? refuse('This shop no longer exists.')
    // Null removes the field instead of being stored, and the terms above read that absence back
    // as null.
    if (locationId === null) delete shop.locationId
    else shop.locationId = locationId
    if (picture === null) delete shop.image
    else shop.image = picture
    context.writeEvent({ summary: `Shop location and image saved: ${shop.name}`, shopId })
  },
})
