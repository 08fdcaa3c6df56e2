/*
 * Adds, replaces or removes the forge configuration of one shop and keeps material names
 * consistent across the campaign. The profile list is rebuilt from the state before the command,
 * after the checks on ownership and open orders. The materials of a new profile are then matched
 * against the shared list, and the former profile is returned for comparison with what the DM saw.
 */
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { withReplaced } from '../../base/with-replaced.ts'
import { emptyPropertyOperations } from '../../records/estates/property-operations.ts'
import { id } from '../../records/fields.ts'
import { readBlacksmith } from '../../records/smithing/blacksmith-state.ts'
import { isOpenOrder } from '../../records/places/service-order.ts'
import { type SmithMaterial, smithProfileSchema } from '../../records/smithing/smith-profile.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { draftBlacksmith, onlyDm, writeSmithEvent } from './smithing.ts'

/** The DM sets up a shop's forge, changes it or takes it away. */
export const smithProfile = defineCommand({
  kind: 'smith-profile',
  onlyDm,
  schema: z.strictObject({
    shopId: id,
    before: smithProfileSchema.nullable(),
    profile: smithProfileSchema.nullable(),
  }),
  describe: () => 'Change what a smith offers',
  terms: 'Smith configuration changed. Review the current settings.',
  saves: 'profile',
  run(context, { shopId, profile }) {
    const blacksmith = draftBlacksmith(context)
    const { profiles, orders } = readBlacksmith(context.before.journal.blacksmith)
    const stored = profiles.find((forge) => forge.shopId === shopId)
    must(!profile || profile.shopId === shopId, 'The profile must belong to this shop.')
    // This applies to removal alone. A forge with open orders can still be changed, since each
    // order carries its own agreed terms.
    must(
      profile || !orders.some((order) => order.terms.shopId === shopId && isOpenOrder(order)),
      "Resolve outstanding commissions before removing this forge's configuration.",
    )
    // Replacing in position matters: the order of the list stays as it was when a profile changes.
    blacksmith.profiles = withReplaced(profiles, stored, profile)
    if (profile) nameMaterials(context, profile.materials)
    // Players get no word of the change, because a new or altered forge could reveal the DM's
    // plans.
    writeSmithEvent(context, 'profile', { dmOnly: true })
    return stored
  },
})

/** Forges and properties share their materials: what one calls steel is steel to all. */
function nameMaterials({ draft }: CommandContext, offered: readonly SmithMaterial[]): void {
  draft.journal.propertyOperations ??= emptyPropertyOperations()
  const { materials } = draft.journal.propertyOperations
  for (const { materialKey, name, unit } of offered) {
    // The search includes entries pushed earlier in this loop, so one profile can't list the same
    // key twice with different names or units.
    const known = materials.find(({ key }) => key === materialKey)
    must(
      !known || (known.name === name && known.unit === unit),
      'Existing material keys must retain their canonical name and unit. Use another key for a new material.',
    )
    // Entries are added but not removed, so a key keeps its name and unit after the forge that
    // introduced it is gone.
    if (!known) materials.push({ key: materialKey, name, unit })
  }
}
