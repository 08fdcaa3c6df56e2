import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CharacterSheet } from '../../records/characters/character-sheet.ts'
import { id } from '../../records/fields.ts'

/** The last rest of each kind that the DM gave a character, by its id. */
export const lastRestsSchema = z.object({ short: id.optional(), long: id.optional() })
export type LastRests = Partial<Record<'short' | 'long', string | undefined>>

const kinds = ['long', 'short'] as const

const lastRest = ({ journal }: CampaignTable, purseId: string, kind: keyof LastRests) =>
  journal.world?.timeHistory?.findLast(({ rest, purseIds }) => rest === kind && purseIds.includes(purseId))

export function lastRests(table: CampaignTable, purseId: string): LastRests {
  return { short: lastRest(table, purseId, 'short')?.id, long: lastRest(table, purseId, 'long')?.id }
}

/** Whether a long rest has healed somebody since. */
export const hasSleptSince = (table: CampaignTable, purseId: string, at: number) =>
  (lastRest(table, purseId, 'long')?.at ?? 0) > at

/** How somebody has rested since: a long rest gives back what a short one does. */
export function restSince(earlier: LastRests, now: LastRests): keyof LastRests | undefined {
  return kinds.find((kind) => now[kind] !== undefined && now[kind] !== earlier[kind])
}

/** As long as a rest may take to be heard of on all devices. */
const hearing = 10_000

/**
 * The rest that a change of a sheet comes from before, though it arrives after it. Whoever knows of none, but did it much
 * later, had no connection: that was after the rest.
 */
export function restMeanwhile(
  table: CampaignTable,
  purseId: string,
  known: LastRests,
  doneAt: number,
): keyof LastRests | undefined {
  return kinds.find((kind) => {
    const last = lastRest(table, purseId, kind)
    return last !== undefined && last.id !== known[kind] && doneAt < last.at + hearing
  })
}

export function afterShortRest({ resources }: CharacterSheet): Pick<CharacterSheet, 'resources'> {
  return { resources: recovered(resources, (recovery) => recovery === 'short') }
}

/** Temporary hit points, hit dice and conditions are for the players to settle. */
export function afterLongRest({ maxHp, slots, resources }: CharacterSheet): Partial<CharacterSheet> {
  return {
    hp: maxHp,
    deathSuccesses: 0,
    deathFailures: 0,
    slots: slots.map((slot) => ({ ...slot, used: 0 })),
    resources: recovered(resources, (recovery) => recovery !== 'manual'),
  }
}

/** The sheet after a rest. */
export function applyRest(sheet: CharacterSheet, rest: 'short' | 'long'): CharacterSheet {
  return { ...sheet, ...(rest === 'long' ? afterLongRest(sheet) : afterShortRest(sheet)) }
}

/** Whoever died in the party lies there until the DM moves them, and no rest brings them back. */
export const hasDied = (sheet: Pick<CharacterSheet, 'hp' | 'deathFailures'> | undefined) =>
  sheet?.hp === 0 && sheet.deathFailures === 3

/** What no rest gives back: as imported sheets have it, until somebody says how their resources recover. */
export const staysUsedUp = ({ resources }: Pick<CharacterSheet, 'resources'>) =>
  resources.filter(({ recovery, current, max }) => recovery === 'manual' && current < max)

type Resources = CharacterSheet['resources']

function recovered(resources: Resources, isDue: (recovery: Resources[number]['recovery']) => boolean): Resources {
  return resources.map((resource) => (isDue(resource.recovery) ? { ...resource, current: resource.max } : resource))
}
