import { expect } from 'vitest'
import { attempt } from '../../base/refusal.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { playerView } from '../../view/player-view.ts'
import { Chance } from './chance.ts'

const isId = (name: string) => /id$/i.test(name)

/** The ids of all records, by where their lists stand in a campaign. */
function idsByPlace(value: unknown, place = '', found = new Map<string, Set<string>>()): Map<string, Set<string>> {
  if (Array.isArray(value)) for (const each of value) idsByPlace(each, place, found)
  else if (typeof value === 'object' && value !== null) {
    if ('id' in value && typeof value.id === 'string') found.set(place, (found.get(place) ?? new Set()).add(value.id))
    for (const [name, inner] of Object.entries(value)) idsByPlace(inner, `${place}.${name}`, found)
  }
  return found
}

function idsIn(value: unknown, name = ''): string[] {
  if (typeof value === 'string') return isId(name) || name.endsWith('Ids') ? [value] : []
  if (Array.isArray(value)) return value.flatMap((each) => idsIn(each, name))
  if (typeof value !== 'object' || value === null) return []
  return Object.entries(value).flatMap(([inner, each]) => idsIn(each, inner))
}

const mostOfEach = 5

/**
 * Tries what a player just did once more with other ids, as a doctored client would: those of records that the player
 * doesn't see have to be answered like one that nothing has.
 */
export function expectUnseenUnknown(
  table: CampaignTable,
  actor: Actor,
  { id: commandId, ...fields }: { id: string },
  apply: (command: { id: string }) => object,
): void {
  const chance = new Chance(commandId.length)
  const text = JSON.stringify(fields)
  // Whoever missed the last of an offer hears that it is sold.
  const listings = table.listings.filter(({ quantity }) => quantity !== 0)
  const [all, shown] = [idsByPlace({ ...table, listings }), idsByPlace(playerView(table, actor, { directory: true }))]
  const known = new Set([...shown.values()].flatMap((ids) => [...ids]))
  const hiddenAt = (place: string) => [...(all.get(place) ?? [])].filter((id) => !known.has(id))
  for (const id of new Set(idsIn(fields))) {
    const answer = (other: string) => {
      const swapped = (value: unknown) => (value === id ? other : value)
      const swap = (name: string, value: unknown): unknown => {
        if (Array.isArray(value)) return name.endsWith('Ids') ? value.map(swapped) : value
        return isId(name) ? swapped(value) : value
      }
      const result = attempt(() => apply({ ...(JSON.parse(text, swap) as object), id: commandId }))
      return typeof result === 'string' ? result : 'done'
    }
    const places = [...shown.keys()].filter((place) => shown.get(place)?.has(id))
    // A new record could get the id of any.
    const hidden = (places.length > 0 ? places : [...all.keys()])
      .flatMap(hiddenAt)
      // Named twice, it is answered for that.
      .filter((other) => !text.includes(JSON.stringify(other)))
    const expected = answer('nothing')
    for (const other of chance.some(hidden, mostOfEach))
      expect(answer(other), `${other} in the place of ${id} in ${text}`).toBe(expected)
  }
}
