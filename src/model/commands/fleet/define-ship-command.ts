import { derivedId } from '../../base/derived-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { emptyFleet, type FleetState } from '../../records/fleet/fleet-state.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import { shipAsDecidedOn, shipWithCargo } from '../../rules/fleet/ship-fingerprint.ts'
import { shipHolding } from '../../rules/fleet/ship-records.ts'
import { playerView } from '../../view/player-view.ts'
import { defineCommand, type Sent, type WrittenCommand } from '../define-command.ts'
import { type EstateCommandWork, estateWork, isOpenProperty } from '../estates/define-estate-command.ts'
import type { Terms } from '../terms.ts'

/** A command at work on ships, docks and voyages. */
export interface ShipCommandWork extends EstateCommandWork {
  /** The section under change. */
  readonly fleet: FleetState
}

interface ShipCommand<
  Kind extends string,
  Shape extends z.core.$ZodLooseShape,
  Config extends z.core.$ZodObjectConfig,
> extends WrittenCommand<Kind, Shape, Config> {
  /** Gives what the campaign's history tells of it. */
  run: (
    work: ShipCommandWork,
    command: NoInfer<Sent<Kind, Shape, Config>>,
  ) => Pick<ActivityEvent, 'summary'> & Partial<ActivityEvent>
}

/** A command about ships: prepared days build on where they are and what they cost, so it waits for them. */
export function defineShipCommand<
  const Kind extends string,
  Shape extends z.core.$ZodLooseShape,
  Config extends z.core.$ZodObjectConfig,
>({ run, ...traits }: ShipCommand<Kind, Shape, Config>) {
  return defineCommand({
    onlyDm: 'Only the DM can approve ship rules or use this override.',
    ...traits,
    run(context, command) {
      context.assertNoDaysPrepared('Approve or cancel pending downtime before changing ships.')
      const work = estateWork(context)
      const fleet = (context.draft.journal.fleet ??= emptyFleet())
      const event = run({ ...work, fleet }, command)
      const purseId = event.propertyId && context.find('holdings', event.propertyId)?.purseId
      context.writeEvent({ id: derivedId(command.id, '-ship'), ...(purseId && { purseId }), ...event })
    },
  })
}

/** The campaign as far as whoever acts knows it: no answer tells a player whether there is more. */
export function tableAsKnown({ context }: Pick<ShipCommandWork, 'context'>): CampaignTable {
  const { before, actor, options } = context
  return actor.role === 'dm' || options.preview ? before : playerView(before, actor, { directory: true })
}

/** Whoever moves a ship or has it mended decided on the ship, and on where it lies. */
export function shipTerms(table: CampaignTable, { propertyId, before }: { propertyId: string; before: string }): Terms {
  return {
    'The ship or campaign changed. Review a fresh action.': [
      shipAsDecidedOn(table, propertyId),
      before,
      { or: () => [shipWithCargo(table, propertyId)] },
    ],
  }
}

/** A ship that is open to whoever acts. */
export function usableShip(work: ShipCommandWork, propertyId: string): { vessel: Vessel; ship: Holding } {
  const { table, fleet } = work
  must(isOpenProperty(work, propertyId), 'You do not have access to this ship.')
  const vessel = fleet.vessels.find((one) => one.propertyId === propertyId) ?? refuse('This ship is missing.')
  const ship = shipHolding(table, propertyId)
  return { vessel, ship }
}
