/*
 * These tests drive the placement commands through applyCommand against a small campaign with one
 * location, two players' purses and one companion, and read the result back with
 * characterPlacement. The helpers at the top build that campaign and fill in a command from the
 * character's current placement, so a test names just what it changes. The cases run from joining
 * and leaving the party, through downtime and its end, to merged groups, ships at sea and
 * refusals.
 */
import { describe, expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { emptyMarket } from '../../records/places/market-state.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { characterLocationId } from '../../rules/party/character-location.ts'
import { characterPlacement } from '../../rules/party/character-placement.ts'
import { groupPlace } from '../../rules/party/party-groups.ts'
import { campaign, dm, player, purse } from '../../testing/campaign.ts'
import { atSea } from '../../testing/ship-at-sea.ts'
import { unchecked } from '../../testing/unchecked.ts'

/**
 * The id equals that of the purse made in start, which is how a companion's journal entry and
 * purse are matched. Its description is what the new sheet must show later.
 */
const npc = {
  id: 'mira',
  name: 'Mira',
  description: 'Sells maps.',
  locationId: 'inn',
  visible: true,
  barterAllowed: false,
  controllerPurseId: null,
}
/**
 * The given fields are spread last, so a test can turn the active default into a merged group.
 */
const group = (id: string, fields: object = {}) => ({
  id,
  name: id,
  letter: 'B',
  colour: 'blue',
  locationId: null,
  status: 'active',
  createdAt: 1,
  ...fields,
})
/**
 * Whatever is passed as world is spread over the defaults, so a test can add groups and positions,
 * or replace the companion list altogether.
 */
const start = (world: object = {}) => {
  const table = campaign({
    purses: [
      purse(),
      purse({ id: 'ben', name: 'Ben' }),
      purse({ id: 'mira', name: 'Mira', control: 'npc', nonParty: true }),
    ],
  })
  // With the inn as the sole location, a move to any other id, such as x, has to be refused.
  const market = {
    ...emptyMarket(),
    locations: [{ id: 'inn', name: 'Inn', kind: 'region', parentId: null, description: '' }],
  }
  const journal = { ...table.journal, market, world: { ...emptyWorld(), npcs: [npc], ...world } }
  return { ...table, journal } as unknown as CampaignTable
}
/**
 * An id that matches no purse falls back to the default purse instead of failing, so a mistyped id
 * shows up only in later expectations.
 */
const placeOf = (table: CampaignTable, id: string) =>
  characterPlacement(table, table.purses.find((candidate) => candidate.id === id) ?? purse())
/**
 * The command carries the placement the table holds now as its before value, so it counts as up to
 * date. Passing before among the fields overrides that, which is how stale requests are made.
 */
const act = (table: CampaignTable, kind: string, purseId: string, fields: object = {}, actor: Actor = dm) =>
  applyCommand(
    table,
    actor,
    unchecked({ id: `${kind}-${purseId}`, kind, purseId, before: placeOf(table, purseId), ...fields }),
  )
/**
 * The command needs every placement field, so the current ones are filled in first and the given
 * ones replace them.
 */
const move = (table: CampaignTable, purseId: string, fields: object) =>
  act(table, 'character-position', purseId, { ...placeOf(table, purseId), purseId, ...fields })
const away = { name: 'Study', days: 2, locationId: 'inn' }

describe('the place of a character', () => {
  test('a companion who joins is one in all its records, and has a sheet', () => {
    const joined = move(start(), 'mira', { inParty: true, locationId: null })
    expect(placeOf(joined, 'mira')).toMatchObject({ inParty: true, locationId: null })
    const [, , mira] = joined.purses
    // The purse had no sheet and no revision, so opening the sheet counts from 0 to 1.
    expect(mira).toMatchObject({ nonParty: false, sheet: { description: 'Sells maps.' }, sheetRevision: 1 })
    // Leaving the party must reach the companion's journal entry too, not just the stored
    // position.
    const hidden = move(joined, 'mira', { inParty: false, locationId: 'inn', visible: false })
    expect(hidden.journal.world?.npcs).toMatchObject([{ visible: false, locationId: 'inn' }])
    expect(hidden.journal.events.at(-1)).toMatchObject({
      summary: 'Mira: placement and visibility updated.',
      dmOnly: true,
    })
  })

  test('time away ends early or when the clock says so, and brings everybody back', () => {
    // The length of 36 × 60 = 2160 minutes wins over the two days in away. The clock starts at 0
    // here, so the finish is minute 2160.
    const gone = act(start(), 'character-downtime-start', 'ana', { ...away, durationMinutes: 36 * 60 })
    expect(placeOf(gone, 'ana')).toMatchObject({ inParty: false, locationId: 'inn', downtime: { finishMinute: 2160 } })
    expect(placeOf(act(gone, 'character-downtime-cancel', 'ana'), 'ana')).toEqual(placeOf(start(), 'ana'))
    // Two days take the clock to 2880, past the finish at 2160, so applying them ends the downtime
    // without a cancel command.
    const planned = applyCommand(gone, dm, { id: 'd', kind: 'downtime-plan', name: 'Rest', days: 2 })
    const done = applyCommand(planned, dm, { id: 'a', kind: 'downtime-apply', downtimeId: 'd', endSession: false })
    expect(placeOf(done, 'ana')).toEqual(placeOf(start(), 'ana'))
  })

  test('a group that merged meanwhile takes its member back in the one it joined', () => {
    // Stored positions must be complete, so each one starts from the character's ordinary
    // placement and only gains a group.
    const member = (purseId: string, groupId: string) => ({
      ...placeOf(start(), purseId),
      groupId,
    })
    const positions = [member('ana', 'scouts'), member('ben', 'scouts')]
    const split = start({ groups: [group('scouts')], characterPositions: positions })
    const gone = act(split, 'character-downtime-start', 'ana', away)
    expect(placeOf(gone, 'ana').downtime?.returnGroupId).toBe('scouts')
    const [merged, riders] = [{ status: 'merged', mergedInto: 'riders' }, group('riders')]
    // The merge is written by hand while Ana is away: Ben moves to the riders, but Ana's downtime
    // still names the scouts as the group to return to.
    const world = {
      ...gone.journal.world,
      groups: [group('scouts', merged), riders],
      characterPositions: gone.journal.world?.characterPositions.map((position) =>
        position.purseId === 'ben' ? { ...position, groupId: 'riders' } : position,
      ),
    }
    const later = { ...gone, journal: { ...gone.journal, world } } as CampaignTable
    // The remembered scouts now point to the riders through mergedInto, so the return has to
    // follow that link.
    expect(placeOf(act(later, 'character-downtime-cancel', 'ana'), 'ana').groupId).toBe('riders')
    // Leaving out just the group imitates a client that doesn't know of groups, which gets its own
    // sentence instead of the advice to reload.
    const { groupId: _, ...ungrouped } = placeOf(split, 'ana')
    expect(() => act(split, 'character-downtime-start', 'ana', { ...away, before: ungrouped })).toThrow(
      'The party is split into groups. Update Coinreckoner to act for Ana.',
    )
  })

  test.each([
    ['stay there, while all others are at sea', [], 'mill'],
    ['go to those who stayed in port', [purse({ id: 'dara', name: 'Dara' })], 'docks'],
  ])('whoever went overboard and comes back to the party ashore: %s', (_, others, place) => {
    const voyage = atSea()
    // The first move takes Ana off the ship to the mill and out of the party's position; the next
    // one brings her back from there.
    const ashore = move({ ...voyage, purses: [...voyage.purses, ...others] }, 'ana', { locationId: 'mill' })
    const back = move(ashore, 'ana', { inParty: true, locationId: null })
    expect(characterLocationId(back, { id: 'ana' })).toBe(place)
    // Her return must not give the scouts a place on land.
    expect(groupPlace(back, 'scouts').locationId).toBeNull()
  })

  // Both tables are built while the suite is collected and shared by the cases below, so a failure
  // here stops the whole file, not one test.
  const onDowntime = act(start(), 'character-downtime-start', 'ana', away)
  const pending = applyCommand(start(), dm, { id: 'd', kind: 'downtime-plan', name: 'Rest', days: 2 })

  // Each case wraps its command in a function, so that the refusal is thrown inside expect. The
  // sentences are parts of the full messages, since toThrow looks for a substring.
  test.each([
    ['by a player', () => act(start(), 'character-downtime-start', 'ana', away, player('ana')), 'Only the DM can move'],
    ['to nowhere', () => move(start(), 'ana', { inParty: false, locationId: 'x' }), 'Choose an existing location.'],
    ['seen otherwise', () => move(start(), 'ana', { before: placeOf(onDowntime, 'ana') }), 'placement changed. Reload'],
    ['while away', () => move(onDowntime, 'ana', { inParty: true }), "Cancel this character's downtime"],
    ['away twice', () => act(onDowntime, 'character-downtime-start', 'ana', away), 'already has an active downtime'],
    ['while days are prepared', () => move(pending, 'ana', { inParty: false }), 'Approve or cancel pending campaign'],
  ])('a move %s is refused', (_, run, sentence) => expect(run).toThrow(sentence))

  // Pending days block changes of place only. Visibility alone doesn't count as a move, so that
  // check is skipped.
  test('while days are prepared, a character can still be hidden', () => {
    expect(placeOf(move(pending, 'ana', { visible: false }), 'ana').visible).toBe(false)
  })
})
