import { expect, onTestFinished, test, vi } from 'vitest'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { validateTable } from '#model/checks/validate-table.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { isForAnyTurn } from '#model/commands/define-command.ts'
import { type Command, commandDefinition } from '#model/engine/vocabulary.ts'
import { fieldsKnown } from '#model/records/later-field.ts'
import { purse } from '#model/testing/campaign.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { randomMoneyCommands } from '#model/testing/random/money-commands.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { randomCommands } from '#model/testing/random/random-commands.ts'
import { signUp } from '../../../server/testing/play.ts'
import { startTestServer, testDatabases } from '../../../server/testing/test-server.ts'
import { openWindow, type TestWindow } from '../testing/open-window.ts'
import { takeUpRoom } from '../testing/share-campaign.ts'
import { commandAlreadyApplied } from './queue-command.ts'

const players = ['ana', 'ben', 'cleo', 'dan', 'eve']

function table(): CampaignTable {
  const { purses, ...rest } = randomCampaign()
  return { ...rest, purses: [...purses, purse({ id: 'dan', name: 'Dan' }), purse({ id: 'eve', name: 'Eve' })] }
}

const allMoney = ({ purses }: CampaignTable) => purses.reduce((sum, { coins }) => sum + coinsToCopper(coins), 0)

/**
 * What became of an action when its line was cut, or the answer lost: `told` if the user has to do it again, since it can't
 * wait for a line, and `unheard` if any other was neither kept nor refused.
 */
type Outcome = 'committed' | 'pending' | 'refused' | 'told' | 'unheard'

/** Six people at a table, who do whatever they please over lines that break now and then. The DM has two devices. */
async function openTable(database: string, mode: 'live' | 'turns') {
  const server = await startTestServer(database)
  onTestFinished(() => server.close())
  const chance = new Chance(20_260_101)
  const account = await signUp(server)
  const dm = await openWindow(server.app, account)
  await dm.run(async ({ changeCampaign, setRoomMode }) => {
    await changeCampaign(table)
    await setRoomMode(mode)
  })
  const { code, inviteSession } = dm.run(({ getRoomState }) => getRoomState())
  const seats = new Map<TestWindow, string>([[dm, '']])
  for (const purseId of players) {
    const window = await openWindow(server.app)
    await window.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId, name: purseId }))
    seats.set(window, purseId)
  }
  const windows = Array.from(seats.keys())
  const tablet = await openWindow(server.app, account)
  // It loads the page anew.
  vi.stubGlobal('window', Object.assign(new EventTarget(), { location: { assign: () => {} } }))
  await takeUpRoom(tablet, code)
  vi.unstubAllGlobals()
  seats.set(tablet, '')

  let acts = 0
  const outcomes = new Map<string, Outcome>()
  const idsOf = (outcome: Outcome) => Array.from(outcomes.keys()).filter((id) => outcomes.get(id) === outcome)

  async function act(window: TestWindow): Promise<void> {
    const own = seats.get(window) ?? ''
    const id = `${own}${(acts += 1)}`
    const current = await window.run(({ readCampaign }) => readCampaign())
    const purses = current.purses.filter((one) => !own || one.id === own || !chance.below(8))
    const maker = chance.pick(own ? randomMoneyCommands : randomCommands)
    window.line = () => (['cut', 'answer lost'] as const)[chance.below(16)] ?? 'up'
    outcomes.set(id, 'unheard')
    try {
      const command = { ...maker?.({ ...current, purses }, chance), id } as Command
      const definition = commandDefinition(command)
      const isAnyTurn = isForAnyTurn(definition, { role: own ? 'player' : 'dm' })
      if (isAnyTurn || definition?.goesAlone || definition?.needsConnection) outcomes.set(id, 'told')
      outcomes.set(id, (await window.run(({ queueRoomCommand }) => queueRoomCommand(command))).status)
    } catch (error) {
      if (error instanceof Error && error.name === 'Refusal') outcomes.set(id, 'refused')
    }
    window.line = 'up'
  }

  /** What a device shows, and what the room has for its seat. */
  async function compare(window: TestWindow) {
    const [shown, seat] = await window.run(async ({ pollRoom, readCampaign, roomCredentials }) => {
      await pollRoom()
      return [await readCampaign(), roomCredentials()] as const
    })
    const room = await server.call('readCloudRoom', { ...seat, tabletopProtocol: 34, fieldsKnown, unsectioned: true })
    return [shown, validateTable(room.table)] as const
  }

  /** Whatever waits on a device, it shows what others have done meanwhile. */
  async function expectUpToDate(): Promise<void> {
    for (const window of seats.keys()) {
      const [shown, room] = await compare(window)
      expect(shown.ledger.map(({ id }) => id)).toEqual(expect.arrayContaining(room?.ledger.map(({ id }) => id) ?? []))
    }
  }

  /** Every device shows what the room has for its seat, no money came from nowhere, and no refused action counted. */
  async function expectOneCampaign(): Promise<void> {
    for (const window of seats.keys()) {
      const [shown, room] = await compare(window)
      expect(shown).toEqual(room)
    }
    const played = await dm.run(({ readCampaign }) => readCampaign())
    const booked = played.ledger.reduce((sum, { copper }) => sum + copper, 0)
    expect(allMoney(played) - allMoney(table())).toBe(booked)
    expect(idsOf('refused').filter((id) => commandAlreadyApplied(played, id))).toEqual([])
    for (const outcome of ['pending', 'refused'] as const) expect(idsOf(outcome).length, outcome).toBeGreaterThan(3)
  }
  return { windows, tablet, act, idsOf, expectUpToDate, expectOneCampaign }
}

test.each(testDatabases)('six people play at once over bad lines (%s)', async (database) => {
  const { windows, tablet, act, idsOf, expectOneCampaign } = await openTable(database, 'live')
  await Promise.all(
    [...windows, tablet].map(async (window) => {
      for (let round = 0; round < 60; round += 1) await act(window)
    }),
  )
  // What still waits is sent, or given up where it no longer fits.
  for (const window of [...windows, tablet])
    await window.run(({ submitPending, discardPendingOnServer }) => submitPending().catch(discardPendingOnServer))
  await expectOneCampaign()
  expect(idsOf('committed').length).toBeGreaterThan(10)
  // Whatever a broken line held up has waited. How much that is depends on who is faster than whom.
  expect(idsOf('unheard')).toEqual([])
})

test.each(testDatabases)('six people take turns over bad lines (%s)', async (database) => {
  const { windows, tablet, act, expectUpToDate, expectOneCampaign } = await openTable(database, 'turns')
  const [dm] = windows
  for (const [turn, window] of [...windows, ...windows, ...windows].entries()) {
    await window.run(({ pollRoom }) => pollRoom())
    expect(window.run(({ getRoomState }) => getRoomState().mine)).toBe(true)
    for (let round = 0; round < 12; round += 1) {
      // The DM goes on with the turn on the other device, and back.
      const inHand = window === dm && round % 4 > 1 ? tablet : window
      if (window === dm) await inHand.run(({ pollRoom }) => pollRoom())
      await act(inHand)
    }
    await window.run(({ pollRoom }) => pollRoom())
    // The DM goes on without half of them, whose actions wait for their next turn.
    if (turn % 6 > 2 && turn < 2 * windows.length) {
      await dm?.run(({ pollRoom, skipTurn }) => pollRoom().then(skipTurn))
      continue
    }
    await expectUpToDate()
    // A merchant who can't pay is found out at the end of the turn.
    await window.run(({ endTurn, discardPendingOnServer }) =>
      endTurn().catch(async () => {
        await discardPendingOnServer()
        await endTurn()
      }),
    )
  }
  await expectOneCampaign()
})
