import { refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id, key, weight } from '../../records/fields.ts'
import { assertMayRule, defineEstateCommand } from './define-estate-command.ts'

/** The DM says what an item counts as where something is built or forged, and what one of it weighs. */
export const estateMaterial = defineEstateCommand({
  kind: 'estate-material',
  schema: z.object({ holdingId: id, materialKey: key, weight }),
  run(work, { holdingId, materialKey, weight: unitWeight }) {
    assertMayRule(work)
    const holding = work.context.find('holdings', holdingId)
    if (holding?.kind !== 'item' || !work.operations.materials.some(({ key: known }) => known === materialKey))
      refuse('Choose an existing item and material definition.')
    Object.assign(holding, { materialKey, weight: unitWeight })
  },
})
