import { refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id, key, weight } from '../../records/fields.ts'
import { findJoinedLot } from '../../rules/items/like-lots.ts'
import { defineEstateCommand } from './define-estate-command.ts'

/**
 * The DM says what an item counts as where something is built or forged, and what one of it weighs. Without a material it
 * is only weighed, and no work uses it up.
 */
export const estateMaterial = defineEstateCommand({
  kind: 'estate-material',
  schema: z.object({ holdingId: id, materialKey: key.optional(), weight }),
  describe: () => 'Say what material an item is',
  takes: ({ holdingId }, { holdings }) => {
    const lot = findJoinedLot(holdings, holdingId)
    return lot ? [{ holdingId, quantity: lot.quantity }] : []
  },
  run(work, { holdingId, materialKey, weight: unitWeight }) {
    const holding = work.context.find('holdings', holdingId)
    const isKnown = materialKey === undefined || work.operations.materials.some((each) => each.key === materialKey)
    if (holding?.kind !== 'item' || !isKnown) refuse('Choose an existing item and material definition.')
    holding.weight = unitWeight
    if (materialKey === undefined) delete holding.materialKey
    else holding.materialKey = materialKey
  },
})
