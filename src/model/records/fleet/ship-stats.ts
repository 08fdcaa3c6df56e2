/*
 * Describes a ship's stats and its components, and exports the number ranges that configurations,
 * facilities and work reuse. Field limits come first; refinements then compare fields with each
 * other, HP within a component and identities across the list.
 */
import { z } from '../../base/schema.ts'
import { allDistinct, id, name } from '../fields.ts'

export const shipCount = z.int().min(0).max(1_000_000_000)
/**
 * Unlike shipCount this accepts fractions, as does milesPerDay.
 */
export const cargoWeight = z.number().min(0).max(1_000_000_000_000)
export const milesPerDay = z.number().min(0).max(10_000)

/**
 * A component may be at 0 HP, but its maximum is at least 1.
 */
export const shipComponentSchema = z
  .strictObject({
    id,
    name,
    kind: z.enum(['hull', 'helm', 'movement', 'weapon', 'other']),
    ac: shipCount.max(100),
    hp: shipCount,
    maxHp: shipCount.min(1),
    /** Damage below it does nothing. */
    threshold: shipCount,
  })
  .refine((component) => component.hp <= component.maxHp, 'Current HP cannot exceed maximum HP.')

export type ShipComponent = z.infer<typeof shipComponentSchema>

/**
 * Exactly one component must be of kind `hull`; the other kinds may be absent or repeat, as long
 * as the ids differ.
 */
export const shipStatsSchema = z
  .strictObject({
    vesselType: name,
    size: name,
    dimensions: z.string().max(160),
    lengthFeet: shipCount.min(1),
    str: shipCount.max(30),
    dex: shipCount.max(30),
    con: shipCount.max(30),
    speedFeet: shipCount,
    milesPerDay,
    minimumCrew: shipCount.max(1000),
    passengers: shipCount.max(10_000),
    /** The hold; the storage of the ship's property holds as much. */
    cargoWeight,
    components: z.array(shipComponentSchema).min(1).max(30),
    defenses: z.string().max(2000),
    actions: z.string().max(4000),
  })
  .refine(
    ({ components }) =>
      components.filter((component) => component.kind === 'hull').length === 1 &&
      allDistinct(components.map((component) => component.id)),
    'A ship needs one hull and unique component identities.',
  )

export type ShipStats = z.infer<typeof shipStatsSchema>
