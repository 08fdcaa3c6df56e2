/*
 * Plays random commands on a campaign and checks that what the DM does unseen changes nothing in
 * Ana's copy, neither at once nor through what follows. `table` takes every command that succeeds,
 * while `quiet` goes without the recent unseen ones. Each other command is applied to both, and
 * Ana's two views are compared. isUnseen sorts the DM's commands by her view, the events added and
 * the maps as drawn.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { canonicalJson } from '../base/canonical-json.ts'
import { listChange } from '../base/list-change.ts'
import { Refusal } from '../base/refusal.ts'
import { inIdOrder } from '../checks/in-id-order.ts'
import { applyCommand } from '../engine/apply-command.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { MapRecord } from '../records/world/map-record.ts'
import { mapTabletopSettings } from '../records/world/tabletop-settings.ts'
import { readWorld } from '../records/world/world-state.ts'
import { isPartyNews } from '../rules/journal/party-news.ts'
import { characterEyes, isPointVisible } from '../rules/maps/sight.ts'
import { dm, player } from '../testing/campaign.ts'
import { Chance } from '../testing/random/chance.ts'
import { drawnOf } from '../testing/random/drawn-of.ts'
import { randomCampaign } from '../testing/random/random-campaign.ts'
import { randomCommands } from '../testing/random/random-commands.ts'
import { sameSubstance } from '../testing/random/same-substance.ts'
import { unchecked } from '../testing/unchecked.ts'
import { playerView } from './player-view.ts'

// The clock moves only by the second that each round adds, so a command meets the same time on
// both tables.
beforeEach(() => void vi.useFakeTimers({ now: 1_700_000_000_000 }))
afterEach(() => void vi.useRealTimers())

const ana = player('ana', 'fund')
const viewOf = (table: CampaignTable) => playerView(table, ana, { directory: true })

/** So many points of a picture are looked at, across and down. */
const pixels = 100
/**
 * Testing 10,000 points for each viewer is slow, so maps with equal inputs share one picture.
 */
const pictures = new Map<string, string>()

/** What players' pictures of a map show, however the DM came to it: their copies don't say it. */
function pictureOf(table: CampaignTable, map: MapRecord): string {
  const inputs = drawnOf(table, map)
  const known = pictures.get(inputs)
  if (known !== undefined) return known
  const settings = mapTabletopSettings(map)
  const eyes = characterEyes(table, map)
  // With individual vision each eye makes a picture of its own; otherwise all eyes look together.
  const viewers = settings.vision === 'individual' ? eyes.map((eye) => [eye]) : [eyes]
  // Points lie in the middle of their cells: place 0 is at (0.005, 0.005), place 101 at (0.015,
  // 0.015).
  const places = Array.from({ length: pixels ** 2 }, (_, place) => ({
    x: ((place % pixels) + 0.5) / pixels,
    y: (Math.floor(place / pixels) + 0.5) / pixels,
  }))
  const seen = viewers.map((each) =>
    places.map((point) => (isPointVisible(point, settings, map.grid, each) ? 1 : 0)).join(''),
  )
  // The image counts only if some point is visible, so a new image for a wholly dark map is no
  // change.
  const picture = `${settings.vision} ${seen.join()} ${seen.join().includes('1') ? map.image : ''}`
  pictures.set(inputs, picture)
  return picture
}

const drawn = (table: CampaignTable) =>
  readWorld(table.journal.world)
    .maps.map((map) => pictureOf(table, map))
    .join()

/** Whether the DM did something that players neither see nor are meant to hear of. */
function isUnseen(before: CampaignTable, after: CampaignTable): boolean {
  const view = viewOf(after)
  const { added } = listChange(before.journal.events, after.journal.events)
  const known = new Set(view.purses.map(({ id }) => id))
  const isTold = added.some((event) => (event.purseId ? known.has(event.purseId) : !event.dmOnly && isPartyNews(event)))
  // The drawing comes last, so pictures are worked out only when the views already agree.
  return !isTold && sameSubstance(viewOf(before), view) && drawn(before) === drawn(after)
}

function outcome(table: CampaignTable, actor: Actor, command: unknown): CampaignTable | undefined {
  try {
    // The rolls are fixed, so the same command has the same luck on both tables.
    return applyCommand(table, actor, unchecked(command), { source: 'server', random: () => 50 })
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return undefined
  }
}

test.each([1, 2])('what the DM does unseen leaves no trace in players’ copies, then or later (seed %i)', (seed) => {
  const chance = new Chance(seed * 7919)
  let table = inIdOrder(randomCampaign())
  /** The same campaign, in which the DM did nothing unseen lately. */
  let quiet = table
  const unseen = new Set<string>()
  let later = 0
  for (let round = 0; round < 2500; round += 1) {
    vi.advanceTimersByTime(1000)
    // Both tables start over together; a `quiet` left from the old campaign would have nothing in
    // common with the new one.
    if (round % 90 === 89) table = quiet = inIdOrder(randomCampaign())
    const maker = randomCommands[round % randomCommands.length]
    // Commands that only players give are always Ana's. Of the others she gets those for which the
    // draw is zero.
    const actor = !maker?.isPlayersAlone && chance.below(4) ? dm : ana
    let command: { kind: string; id: string }
    try {
      command = { kind: '', ...maker?.(table, chance), id: `r${round}` }
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      continue
    }
    const after = outcome(table, actor, command)
    if (!after || after === table) continue
    const doing = `${actor.role} ${canonicalJson(command)}`
    if (actor === dm && isUnseen(table, after)) {
      unseen.add(command.kind)
      // isUnseen asked only for the same substance; here the copies have to be equal in full.
      expect(viewOf(after), doing).toEqual(viewOf(table))
    } else {
      const other = outcome(quiet, actor, command)
      // What was done unseen may show by now, such as in a price.
      const isSame = other && sameSubstance(viewOf(after), viewOf(other))
      if (isSame) expect(viewOf(after), doing).toEqual(viewOf(other))
      if (isSame && table !== quiet) later += 1
      // If `quiet` refuses the command or comes to something else, the unseen has come to light,
      // and `quiet` catches up with the table.
      quiet = isSame ? other : after
    }
    table = after
  }
  // Without this floor on the kinds of unseen commands, a run in which isUnseen hardly ever held
  // would pass.
  expect(unseen.size).toBeGreaterThan(50)
  expect(later).toBeGreaterThan(200)
})
