/*
 * Random fleets are put through hours and days by real commands, and what their ships are charged
 * is checked against a second, simpler reckoning kept here. The first test plays sixteen rounds on
 * one campaign and balances each ship after each round, so arrears and fractions of a copper carry
 * over from round to round. The second takes one fleet through the same twenty days twice, in one
 * downtime and in single ones, and expects both to end alike.
 */
import { describe, expect, test } from 'vitest'
import { coinsToCopper } from '../../base/money/coins.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import { dm } from '../../testing/campaign.ts'
import { Chance } from '../../testing/random/chance.ts'
import { randomFleet } from '../../testing/random/random-fleet.ts'
import { economyFingerprint } from '../finance/economy-fingerprint.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'

const minutesOfDay = 1440

function passDays(table: CampaignTable, days: number): CampaignTable {
  const id = `days-${table.journal.finance?.downtime.length}`
  const planned = applyCommand(table, dm, { id, kind: 'downtime-plan', name: 'Some days', days })
  return applyCommand(planned, dm, { id: `${id}-go`, kind: 'downtime-apply', downtimeId: id, endSession: false })
}

function passHours(table: CampaignTable, hours: number): CampaignTable {
  const sessions = [{ id: 's', name: 'Evening', startedAt: 1, startLedgerIds: [] }]
  const evening = { ...table, journal: { ...table.journal, sessions } }
  // Taken once the session is in place, so that it describes the very table the command is applied
  // to.
  const before = economyFingerprint(evening)
  const id = `hours-${table.journal.world?.timeHistory.length}`
  const command = {
    id,
    kind: 'session-time',
    before,
    hours,
    rest: 'none',
    purseIds: [],
    allowDowntime: true,
    note: '',
  } satisfies CommandInput
  return applyCommand(evening, dm, command)
}

const fleetOf = ({ journal }: CampaignTable) => readFleet(journal.fleet)
const vesselOf = (table: CampaignTable, id: string) =>
  fleetOf(table).vessels.find(({ propertyId }) => propertyId === id) ?? expect.fail(`${id} is missing.`)
const ownerOf = ({ holdings }: CampaignTable, id: string | null) => holdings.find((each) => each.id === id)?.purseId

/** What a ship costs as it lies, in a day. */
function rateOf(table: CampaignTable, { propertyId, mode, facilityId, ...rates }: Vessel): number {
  if (mode === 'sailing') return rates.sailingCopper
  const berth = fleetOf(table).facilities.find(({ id }) => id === facilityId)
  // Without a berth this is undefined and no fee is added, so a ship at anchor pays its own rate
  // alone.
  const isForeign = berth && ownerOf(table, berth.propertyId) !== ownerOf(table, propertyId)
  const fee = { docked: berth?.dockCopper, 'dry-storage': berth?.dryCopper, shipyard: berth?.yardCopper }[mode]
  return (mode === 'docked' ? rates.dockedCopper : rates.storedCopper) + (isForeign ? (fee ?? 0) : 0)
}

/** What some minutes should have cost a ship, in 1,440ths of a copper, by where it was meanwhile. */
function costOf(before: CampaignTable, after: CampaignTable, id: string, minutes: number): number {
  const [then, now] = [vesselOf(before, id), vesselOf(after, id)]
  const crossing = (table: CampaignTable) => fleetOf(table).voyages.find(({ propertyId }) => propertyId === id)
  const sailed = (crossing(after)?.elapsedMinutes ?? 0) - (crossing(before)?.elapsedMinutes ?? 0)
  // A day may be split: with 560 minutes sailed, the other 880 are charged at the rate of the
  // place where the ship ended up.
  if (sailed > 0) return then.sailingCopper * sailed + rateOf(after, now) * (minutes - sailed)
  // A ship stopped for want of funds pays its docked rate for that day, without a berth fee. One
  // stopped for another reason keeps the rate it had, which at sea is the sailing rate.
  const isHalted = minutes === minutesOfDay && crossing(after)?.message.startsWith('Insufficient')
  return (isHalted ? then.dockedCopper : rateOf(before, then)) * minutes
}

describe.each([1, 2, 3, 4, 5, 6, 7, 8])('ships of all kinds (seed %i)', (seed) => {
  test('cost exactly what their minutes come to: paid, owed or carried on', () => {
    const chance = new Chance(seed * 7919)
    let table = randomFleet(chance)
    for (let round = 0; round < 16; round += 1) {
      const hours = chance.below(2) * (1 + chance.below(23))
      const after = hours > 0 ? passHours(table, hours) : passDays(table, 1)
      // Compares by identity, so old ledger lines must be carried over as the same objects; copies
      // would count as booked again.
      const booked = after.ledger.filter((line) => !table.ledger.includes(line))
      for (const { propertyId } of fleetOf(table).vessels) {
        const name = table.holdings.find(({ id }) => id === propertyId)?.name
        // Payments stand in the ledger as negative copper, hence the subtraction.
        const paid = booked.reduce((sum, line) => sum - (line.summary.includes(`${name}:`) ? line.copper : 0), 0)
        const [then, now] = [vesselOf(table, propertyId), vesselOf(after, propertyId)]
        const owed = paid + now.arrearsCopper - then.arrearsCopper
        // For example, 7 hours at 10 cp a day are 4,200 parts: 2 cp paid or owed, and 1,320 more
        // in the remainder.
        expect(owed * minutesOfDay + now.expenseRemainder - then.expenseRemainder).toBe(
          costOf(table, after, propertyId, hours > 0 ? hours * 60 : minutesOfDay),
        )
      }
      table = after
    }
  })

  test('come as far in 20 days at once as in 20 single ones', () => {
    const start = randomFleet(new Chance(seed * 104_729))
    let daily = start
    for (let day = 0; day < 20; day += 1) daily = passDays(daily, 1)
    const atOnce = passDays(start, 20)
    expect(atOnce.journal.fleet).toEqual(daily.journal.fleet)
    // Purses are compared by worth, as equal sums may lie in different coins.
    const copper = ({ purses }: CampaignTable) => purses.map(({ id, coins }) => [id, coinsToCopper(coins)])
    expect(copper(atOnce)).toEqual(copper(daily))
    // A long downtime must sum up its bookings: no purse may have two lines with the same summary.
    const told = atOnce.ledger.map(({ purseId, summary }) => `${purseId} ${summary}`)
    expect(told).toEqual([...new Set(told)])
    expect(atOnce.holdings).toEqual(daily.holdings)
    expect(atOnce.journal.propertyOperations).toEqual(daily.journal.propertyOperations)
  })
})
