/*
 * Changes the lists of a random campaign over 400 rounds and keeps a second set of stores up to
 * date from the changed rows alone. Each round goes from storesOf through changesBetween and
 * withRecords to tableOf, whose result must equal the campaign.
 */
import { expect, test } from 'vitest'
import { deepFreeze } from '#model/base/frozen.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { emptyStores, storesOf, tableOf } from './campaign-stores.ts'
import { changesBetween, withRecords } from './record-changes.ts'

/** A list after somebody put something in, took something out or moved it. */
function changed(list: readonly { id: string }[], round: number, chance: Chance): { id: string }[] {
  // May equal the length: in a list of three, place 3 moves and removes nothing, and inserts at
  // the end.
  const place = chance.below(list.length + 1)
  const [moved] = list.slice(place)
  switch (chance.below(5)) {
    case 0:
      return list.toSpliced(place, 1)
    case 1:
      return [...list.toSpliced(place, 1), ...(moved ? [moved] : [])]
    case 2:
      return list.toSpliced(place, 0, { id: `inserted-${round}` })
    case 3:
      return []
    default:
      return [...list, { id: `added-${round}` }, { id: `and-${round}` }]
  }
}

test('whoever reads only the rows that changed has the very same campaign, whatever moves in its lists', () => {
  const chance = new Chance(42)
  let table = randomCampaign() as CampaignTable & { journal: Record<string, unknown> }
  let stores = storesOf(table)
  let copy = withRecords(emptyStores, changesBetween(emptyStores, stores))
  let written = 0
  for (let round = 0; round < 400; round += 1) {
    const { events, factions = [], quests } = table.journal as Record<string, { id: string }[]>
    const { list = [] } = (quests ?? {}) as { list?: { id: string }[] }
    // The day changes the section's own row each round, even when its list stays. Factions are
    // missing in about one round of nine, so their rows must go and come back.
    const journal = {
      ...table.journal,
      events: changed(events ?? [], round, chance),
      quests: { list: chance.below(2) ? changed(list, round, chance) : list, day: round % 3, names: ['a'] },
      ...(chance.below(9) ? { factions: changed(factions, round, chance) } : { factions: undefined }),
    }
    // Frozen sections are taken apart once and remembered, so an unchanged one yields the same
    // lists again.
    table = deepFreeze({ ...table, journal }) as unknown as typeof table
    // The previous stores go in so that rows keep their numbers where possible.
    const next = storesOf(table, stores)
    const changes = changesBetween(stores, next)
    written += changes.length
    copy = withRecords(copy, JSON.parse(JSON.stringify(changes)) as typeof changes)
    stores = next
    expect(tableOf(copy)).toEqual(JSON.parse(JSON.stringify(table)))
  }
  // Fewer than 4800 rows in all: the copy could be right even if every round wrote everything.
  expect(written).toBeLessThan(400 * 12)
})
