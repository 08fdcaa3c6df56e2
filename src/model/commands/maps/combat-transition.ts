/*
 * Moves an encounter's map through its phases: prepared, then active, then gone. A `binding`
 * enters or advances the transition by way of `enter`, and null ends it by way of `leave`. The
 * state lives in two places of the world, `combat` for the transition itself and `tabletop` for
 * what is on the table; the transition's ID, written into both, tells later whether the table
 * still shows this fight.
 */
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { type CombatPresentation, combatPresentationSchema } from '../../records/world/combat-presentation.ts'
import { tabletopSessionOf, tabletopSessionSchema } from '../../records/world/tabletop-session.ts'
import { readWorld } from '../../records/world/world-state.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import { draftWorld } from '../groups/draft-group.ts'

/** The DM takes an encounter onto a map, and the table back from there. */
export const mapCombatTransition = defineCommand({
  kind: 'map-combat-transition',
  // A fight begins when it does. Its steps build on each other, and would take a round of turns each.
  anyTurn: true,
  // Players see the fight with the figures that the DM has just set down, on a map that was just shared.
  countsAtOnce: true,
  schema: z.strictObject({
    before: combatPresentationSchema.nullable(),
    binding: combatPresentationSchema.nullable(),
    beforeSession: tabletopSessionSchema.nullable(),
  }),
  describe: () => 'Open or leave an encounter’s map',
  // Both places are compared, with a missing value counted as null. A scene that was switched
  // meanwhile therefore stops the transition even if the fight itself is unchanged.
  terms: ({ journal: { world } }, { before, beforeSession }) => ({
    'The encounter map or active scene changed. Refresh and review the transition.': [
      [world?.combat ?? null, world?.tabletop ?? null],
      [before, beforeSession],
    ],
  }),
  run(context, { binding }) {
    const { combat } = readWorld(context.before.journal.world)
    if (!binding) return combat ? leave(context, combat) : nothingChanged
    // While one transition is stored, a binding may just carry that one on.
    if (combat) assertGoesOn(combat, binding)
    enter(context, binding)
  },
})

function assertGoesOn(combat: CombatPresentation, next: CombatPresentation): void {
  must(next.id === combat.id, 'Finish or return from the current encounter map before starting another transition.')
  // The phase may go from prepared to active or stay as it is, but an active encounter can't
  // become prepared again.
  must(
    next.encounterId === combat.encounterId &&
      next.mapId === combat.mapId &&
      next.returnMapId === combat.returnMapId &&
      (next.phase === 'active' || combat.phase === 'prepared'),
    'A prepared encounter transition cannot change its identity or destination.',
  )
}

function enter(context: CommandContext, combat: CombatPresentation): void {
  const { id, mapId, mode, encounterId, phase, showPlayers } = combat
  const world = draftWorld(context)
  world.combat = combat
  const isOpen = phase === 'active'
  // While the encounter is being prepared, the map isn't tied to it yet.
  const map = isOpen ? world.maps.find((candidate) => candidate.id === mapId) : undefined
  if (map) map.encounterId = encounterId
  // Without `showPlayers` the fight opens for the DM, and the table stays on the scene it had. The
  // camera is cleared, as it belonged to the earlier scene.
  if (isOpen && showPlayers)
    world.tabletop = {
      ...tabletopSessionOf(context.before.journal.world ?? {}),
      activeMapId: mapId,
      activationId: id,
      camera: null,
      presentation: { id, mapId, mode },
    }
  context.writeEvent({
    summary: isOpen ? 'Encounter map opened' : 'Encounter map transition prepared',
    // Players learn of a fight when they see it.
    ...(isOpen && showPlayers ? { forParty: true } : { dmOnly: true }),
  })
}

function leave(context: CommandContext, { id, mapId, returnMapId }: CombatPresentation): void {
  const world = draftWorld(context)
  const { tabletop, maps } = readWorld(context.before.journal.world)
  // If the table has moved on to another map or presentation since, leaving must not pull it back.
  const isShown = tabletop?.presentation?.id === id && tabletop.activeMapId === mapId
  if (isShown) {
    // A return map that is hidden or no longer there leaves the table with no active map.
    const isBack = maps.some((map) => map.id === returnMapId && map.visible)
    world.tabletop = {
      ...tabletop,
      activeMapId: isBack ? returnMapId : null,
      activationId: context.run.command.id,
      camera: null,
      presentation: null,
    }
  }
  // The transition ends even if the table wasn't showing it; the party then isn't told.
  delete world.combat
  context.writeEvent({ summary: 'Returned from encounter map', ...(isShown ? { forParty: true } : { dmOnly: true }) })
}
