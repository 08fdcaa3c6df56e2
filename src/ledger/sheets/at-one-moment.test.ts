/*
 * Plays ten rounds in which three windows change the same character at once, over lines that fail
 * at random, and checks that nothing is lost or counted twice. `openTable` starts a server and
 * seats the windows; `playAna` wraps each in a sheet keeper and gives it actions that return only
 * what got through. The test adds those returns to a running sum and, after a poll, compares each
 * window with it. Each person has a `shown` sheet of their own, which must be read again before it
 * is counted.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { coinsToCopper, copperToCoins } from '#model/base/money/coins.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { characterSheetView } from '#model/rules/characters/character-sheet-view.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { openWindow, type TestWindow } from '#rooms/testing/open-window.ts'
import { shareCampaign, takeUpRoom } from '#rooms/testing/share-campaign.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { signUp } from '../../../server/testing/play.ts'
import { startTestServer } from '../../../server/testing/test-server.ts'
import { keepSheet } from './sheet-keeper.ts'

/**
 * Starting far from 0 and from the maximum keeps both limits out of the sums: ten rounds of three
 * people with at most five presses each move the hit points by no more than 150.
 */
const sheet = { ...blankCharacterSheet(), name: 'Ana', hp: 1000, maxHp: 2000 }
const start = campaign({
  purses: [purse({ sheet }), purse({ id: 'ben', name: 'Ben' })],
  holdings: [holding({ id: 'arrows', name: 'Arrow', quantity: 1000 })],
})

/** What is counted of the one character. */
interface Counts {
  hp: number
  copper: number
  arrows: number
}

const countsOf = ({ hp, coins, equipment }: CharacterSheet): Counts => ({
  hp,
  copper: coinsToCopper(coins),
  arrows: equipment.reduce((sum, { quantity }) => sum + quantity, 0),
})

const add = (a: Counts, b: Partial<Counts>): Counts => ({
  hp: a.hp + (b.hp ?? 0),
  copper: a.copper + (b.copper ?? 0),
  arrows: a.arrows + (b.arrows ?? 0),
})

const sheetIn = ({ purses, holdings }: CampaignTable): CharacterSheet => {
  const ana = purses.find(({ id }) => id === 'ana')
  return ana ? characterSheetView(ana, holdings, undefined) : sheet
}

/** Somebody who plays Ana on a device of their own, over a line that breaks now and then. */
async function playAna(window: TestWindow, chance: Chance) {
  let shown = sheet
  const read = async () => {
    shown = sheetIn(await window.run(({ readCampaign }) => readCampaign()))
  }

  /** Does something in the room, and sends it again while its answer is missing. Throws when it isn't done. */
  async function send(command: DeviceCommand): Promise<void> {
    // Chance is asked at each call: a draw of 0 cuts the line, 1 or 2 lose the answer, and from 3
    // on the index finds nothing and the line is up.
    window.line = () => (['cut', 'answer lost', 'answer lost'] as const)[chance.below(15)] ?? 'up'
    try {
      const { status } = await window.run(({ queueRoomCommand }) => queueRoomCommand(command))
      // What is still pending is sent again below, and that has to get through.
      window.line = 'up'
      if (status === 'pending')
        await window.run(async ({ submitPending }) => {
          // Refusals come back as a list here; throwing the first one makes the keeper, or `give`,
          // see a failure.
          const [refused] = await submitPending()
          if (refused) throw refused.reason
        })
    } finally {
      window.line = 'up'
      // Also after a failure, so that the next change counts from the table as this window has it
      // by now.
      await read()
    }
  }

  const kept = keepSheet({
    id: 'party:ana',
    read: () => shown,
    refresh: read,
    // Whoever gets past `send` is done, as it throws otherwise.
    save: async ({ before, sheet: next }) => {
      await send({ kind: 'character', purseId: 'ana', before, sheet: next })
      return { status: 'committed' }
    },
    savedText: 'Saved.',
    isOfCampaign: true,
  })

  /** Saves the sheet, once more if need be. What isn't saved then is given up. */
  async function save(): Promise<{ taps: readonly number[] } | undefined> {
    await kept.save()
    // The second try starts from the sheet as it was read after the first failure.
    if (kept.current().error) await kept.save()
    // Taken before `discard`, which empties both.
    const { error, draft } = kept.current()
    kept.discard()
    return error ? draft : undefined
  }

  async function press(): Promise<Partial<Counts>> {
    const by = chance.below(3) ? -1 : 1
    const presses = 1 + chance.below(5)
    for (let count = 0; count < presses; count += 1) {
      kept.changeHitPoints(by)
      // Short pauses, so that later presses can come while an earlier one is still being saved.
      await new Promise((done) => setTimeout(done, chance.below(20)))
    }
    const left = await save()
    // Presses are saved in batches, so some may be through while others are left: four hits with
    // one left give -1 * (4 - 1), which is -3.
    return { hp: by * (presses - (left?.taps.length ?? 0)) }
  }

  async function type(): Promise<Partial<Counts>> {
    const before = countsOf(shown)
    // Few amounts, so that two people often type the same.
    const by = 1 + chance.below(2)
    const field = chance.pick(['hp', 'copper', 'arrows'])
    if (field === 'hp') kept.changeHitPoints(-by)
    if (field === 'copper') kept.change({ coins: copperToCoins(before.copper + by) })
    if (field === 'arrows')
      kept.change({
        equipment: shown.equipment.map((line) =>
          line.id === 'arrows' ? { ...line, quantity: line.quantity - by } : line,
        ),
      })
    // One field goes in one save, all or nothing: 2 more copper give `copper: 2`, 2 arrows fewer
    // give `arrows: -2`.
    return (await save()) ? {} : { [field]: field === 'copper' ? by : -by }
  }

  // Goes to the room without the keeper. A refused gift moves neither coins nor arrows, so it
  // counts as no change.
  async function give(): Promise<Partial<Counts>> {
    const [copper, quantity] = [1 + chance.below(3), 1 + chance.below(3)]
    const gift = { kind: 'give', fromId: 'ana', toId: 'ben', copper, holdingId: 'arrows', quantity } as const
    return send(gift).then(
      () => ({ copper: -copper, arrows: -quantity }),
      () => ({}),
    )
  }

  await read()
  return { press, type, give, counts: () => countsOf(shown), read }
}

/** Ana's player and the DM, who has a tablet beside the computer: more seats are more windows here. */
async function openTable(): Promise<TestWindow[]> {
  vi.stubGlobal('window', Object.assign(new EventTarget(), { location: { assign: () => {} } }))
  const server = await startTestServer()
  onTestFinished(() => server.close())
  // The order matters: the code is read once the campaign is shared, and both other windows need
  // it to get in. The tablet uses the DM's account, the player an invitation.
  const dm = await openWindow(server.app, await signUp(server))
  await shareCampaign(dm, start)
  const { code, inviteSession } = dm.run(({ getRoomState }) => getRoomState())
  const tablet = await openWindow(server.app, dm.account)
  await takeUpRoom(tablet, code)
  const player = await openWindow(server.app)
  await player.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name: 'Kim' }))
  const windows = [dm, tablet, player]
  // Polls would send what waits before the test hears what becomes of it.
  for (const window of windows) window.run(({ stopRoomPolling }) => stopRoomPolling())
  return windows
}

test.each([1, 2])('what three people do to one character at once all counts (seed %i)', async (seed) => {
  const windows = await openTable()
  // Each person draws from a generator of their own, with seed 1 from 7919, 7920 and 7921, so that
  // the way their waits interleave can't shift anybody else's draws.
  const people = await Promise.all(windows.map((window, index) => playAna(window, new Chance(seed * 7919 + index))))
  const chance = new Chance(seed)
  let expected = countsOf(sheetIn(start))
  let done = 0
  for (let round = 0; round < 10; round += 1) {
    // Mostly all do the same: that is where something used to get lost.
    const common = chance.pick(['press', 'type', 'give', undefined])
    const changes = await Promise.all(
      people.map((person) => person[common ?? chance.pick(['press', 'type', 'give'])]()),
    )
    expected = changes.reduce(add, expected)
    // Presses that all failed give a zero, which doesn't count as done.
    done += changes.filter((change) => Object.values(change).some(Boolean)).length
    for (const [index, window] of windows.entries()) {
      // Polling was stopped, so each window has to fetch what the others did before it is
      // compared.
      await window.run(({ pollRoom }) => pollRoom())
      await people[index]?.read()
      expect(people[index]?.counts(), `round ${round}: ${JSON.stringify(changes)}`).toEqual(expected)
    }
  }
  // More than half of the 30 turns must have got through: if all were refused, the sums would
  // agree without showing anything.
  expect(done).toBeGreaterThan(15)
})
