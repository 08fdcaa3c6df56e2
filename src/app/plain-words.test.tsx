/*
 * Plays a long run of random commands into one campaign, stores it on an emptied device and reads
 * the texts of its pages, once as the DM and once as a player. Each text goes through `wordFault`,
 * and the test passes when no fault was collected.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { Refusal } from '#model/base/refusal.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { dm, player } from '#model/testing/campaign.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { wordFault } from '#model/testing/random/plain-words.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { randomCommands } from '#model/testing/random/random-commands.ts'
import { unchecked } from '#model/testing/unchecked.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, type Seat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { readEveryAddress } from './testing/read-every-address.tsx'

afterEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})

/** A campaign in which a little of everything happened, and last of all a purchase was taken back. */
function playedCampaign(): CampaignTable {
  const chance = new Chance(7919)
  const actors = [dm, player('ana', 'fund')]
  let table = randomCampaign()
  const attempt = (make: () => object, actor: Actor = dm) => {
    try {
      table = applyCommand(table, actor, unchecked(make()), { source: 'local', random: () => 50 })
    } catch (error) {
      // Random commands may well be refused. The table then stays as it was, since the assignment
      // never happens; any other error fails the test.
      if (!(error instanceof Refusal)) throw error
    }
  }
  // Each maker gets eight turns, spread over the run so that later turns meet a fuller table. With
  // 10 makers, round 23 would be the third turn of the one at index 3.
  for (let round = 0; round < 8 * randomCommands.length; round += 1) {
    const maker = randomCommands[round % randomCommands.length]
    attempt(() => ({ ...maker?.(table, chance), id: `r${round}` }), actors[maker?.isPlayersAlone ? chance.below(2) : 0])
  }
  const bought = table.ledger.findLast(({ purchase }) => purchase)
  const target = { kind: 'ledger', id: bought?.id }
  attempt(() => ({ id: 'r0-void', kind: 'ledger-void', target, before: canonicalJson(bought), reason: 'A slip' }))
  return table
}

/** Whatever the page says in one piece, also to those who only hear it. */
function* texts(): Generator<string> {
  for (const element of document.body.querySelectorAll('*:not(style, script, textarea)')) {
    // Type 3 is a text node. An element with words of its own gives its whole text, children
    // included, so a number and a noun in a nested tag are judged together.
    const hasWords = Array.from(element.childNodes).some(({ nodeType, textContent }) => nodeType === 3 && textContent)
    if (hasWords) yield element.textContent
    for (const name of ['aria-label', 'title', 'placeholder', 'alt']) yield element.getAttribute(name) ?? ''
  }
}

test.each(['dm', 'player'] as const)('no screen shows the %s an id, or counts one as many', async (role) => {
  await emptyDevice()
  localStorage.setItem('velto.owner.main', 'dana')
  localStorage.setItem('coinreckon.offline-owner', 'dana')
  vi.stubGlobal('fetch', async () => {
    throw new TypeError('Failed to fetch')
  })
  // Rows without a height would all be in sight.
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(50)
  await ensureDeviceCampaignReady()
  const table = playedCampaign()
  await changeCampaign(() => table)
  // The player holds the purse of `ana`, the same id that acts in the played campaign.
  const seat: Seat = { ...defaultSeat, role, purseIds: role === 'dm' ? [] : ['ana'], handedOver: role === 'player' }
  setSeat(seat)
  // Keeps the first address for each fault, so a failure lists every fault once with a place to
  // find it.
  const faults = new Map<string, string>()
  await readEveryAddress(table, (address) => {
    for (const text of texts()) {
      const fault = wordFault(text)
      if (fault && !faults.has(fault)) faults.set(fault, address)
    }
  })
  expect([...faults]).toEqual([])
})
