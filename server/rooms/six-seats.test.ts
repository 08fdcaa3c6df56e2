/*
 * Lets six loops play one campaign at once against two server processes with the same settings,
 * while requests are cut and the processes are killed in turn. Each command is kept under its id
 * before it goes out, and the ids answered as done are collected. Afterwards the receipts in the
 * database must name exactly those ids, and replaying them by revision on the starting campaign
 * must give the stored one. At last, views assembled from the servers' answers are compared with
 * playerView.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { callServer } from '#contract/call-server.ts'
import type { AnswerOf, InputOf } from '#contract/operation.ts'
import type { RoomResponse } from '#contract/rooms/room-answers.ts'
import type { ServerFunctions } from '#contract/server-functions.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { Refusal } from '#model/base/refusal.ts'
import { inIdOrder } from '#model/checks/in-id-order.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { fieldsKnown } from '#model/records/later-field.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import type { CommandMaker } from '#model/testing/random/command-maker.ts'
import { randomCharacterCommands } from '#model/testing/random/character-commands.ts'
import { randomItemCommands } from '#model/testing/random/item-commands.ts'
import { randomMoneyCommands } from '#model/testing/random/money-commands.ts'
import { randomCommands } from '#model/testing/random/random-commands.ts'
import { playerView } from '#model/view/player-view.ts'
import { connectDatabase } from '../database/connect.ts'
import { HeldSections, host, join, type TestSeat } from '../testing/play.ts'
import { ServerProcess } from '../testing/server-process.ts'
import { readSettings } from '../settings.ts'
import { startTestServer, testDatabases, type TestServer } from '../testing/test-server.ts'
import { actorOf } from './seats.ts'
import { OpenRooms } from './store/open-rooms.ts'
import { unchecked } from '#model/testing/unchecked.ts'

const forPlayers: readonly CommandMaker[] = [...randomMoneyCommands, ...randomCharacterCommands, ...randomItemCommands]

const rounds = 60

/** No answer came: the server may have done everything or nothing. */
class LineCut extends Error {}

/** Asks one of the servers over a line that is cut now and then, again and again until an answer comes through. */
async function ask<Name extends keyof ServerFunctions>(
  servers: readonly ServerProcess[],
  chance: Chance,
  name: Name,
  data: InputOf<ServerFunctions[Name]>,
): Promise<AnswerOf<ServerFunctions[Name]>> {
  for (;;) {
    // Picked anew for each attempt, so a retry may reach the other process than the one that
    // already did the work.
    const server = chance.pick(servers)
    const send: typeof fetch = async (path, init) => {
      // One request in six gets a time limit, of 1 to 60 ms.
      const signal = chance.below(6) ? null : AbortSignal.timeout(1 + chance.below(60))
      // The body is read to its end in here, so that a line cut halfway through it also counts as
      // no answer.
      const answer = await fetch(`${server?.origin}${path as string}`, { ...init, signal })
        .then(async ({ status, headers, body }) => new Response(await new Response(body).text(), { status, headers }))
        .catch(() => undefined)
      // The last condition throws away an answer that did arrive, one in six: the server has done
      // the work, but the caller can't know and asks again.
      if (!answer || answer.status === 429 || answer.status >= 500 || chance.below(6) === 0) throw new LineCut()
      return answer
    }
    try {
      return await callServer(name, data, send)
    } catch (error) {
      // A refusal is an answer and ends the loop. Only a cut line or a busy campaign leads to
      // another attempt, with the very same data.
      const isOver = !(error instanceof LineCut || (error as Error).message.startsWith('The campaign is busy.'))
      if (isOver) throw error
      await setTimeout(10)
    }
  }
}

/** They name times, as of a line or in goods that were offered, which are others when all is done again. */
const namesTimes = /^(?:ledger-void|trade-offer|npc-barter-offer|npc-remove-item)$|^party-(?:split|merge|group)/

/** What somebody at this seat might do next; players mostly ask for what is theirs. */
function nextCommand({ table, purseIds }: Pick<RoomResponse, 'table' | 'purseIds'>, chance: Chance): object {
  const { purses = [] } = table
  // A seat without purses, such as the DM's, chooses among all of them. Others keep their own and
  // each foreign one with a chance of one in four, so that some commands reach for what isn't
  // theirs.
  const own = purses.filter(({ id }) => purseIds.length === 0 || purseIds.includes(id) || chance.below(4) === 0)
  const makers = purseIds.length > 0 ? forPlayers : randomCommands
  try {
    const command = chance.pick(makers)?.({ ...(table as CampaignTable), purses: own }, chance)
    // An empty object is still sent, as a command with an id but no kind.
    return command && !namesTimes.test(command.kind) ? command : {}
  } catch (error) {
    // What can't even be planned is asked for all the same.
    if (error instanceof Refusal) return { kind: 'buy' as const }
    throw error
  }
}

/**
 * Both sums are in copper, so that their differences can be compared at the end.
 */
const money = ({ purses }: CampaignTable) => purses.reduce((sum, { coins }) => sum + coinsToCopper(coins), 0)
const booked = ({ ledger }: CampaignTable) => ledger.reduce((sum, { copper }) => sum + copper, 0)

/** A campaign without its times of day, nor the sums over them. */
const timeless = (table: CampaignTable) =>
  canonicalJson(
    JSON.parse(JSON.stringify(table), (name, value: unknown) => (/^at$|At$|^journeyHash$/.test(name) ? 0 : value)),
  )

test.each(testDatabases)('nothing is lost or done twice when lines are cut and servers die (%s)', async (database) => {
  const first = await startTestServer(database)
  const campaign = inIdOrder(randomCampaign())
  const dm = await host(first, campaign)
  const players = []
  for (const purseId of ['ana', 'ben', 'cleo']) players.push(await join(first, dm, purseId))
  // The DM and the first player each appear twice, like two devices at one seat: six loops share
  // four seats.
  const seats: TestSeat[] = [dm, dm, ...players, players[0] ?? dm]
  let isPlaying = true
  let killing = Promise.resolve()
  const servers = [new ServerProcess(first.settings), new ServerProcess(first.settings)]
  // Registered before the servers start, so that a failed start is cleaned up too. The killing
  // loop has to end first, or it could start a process again after the last kill.
  onTestFinished(async () => {
    isPlaying = false
    await killing
    await Promise.all(servers.map((server) => server.kill()))
    await first.close()
  })
  await Promise.all(servers.map((server) => server.start()))

  const sent = new Map<string, object>()
  const accepted = new Set<string>()

  const play = async (seat: TestSeat, number: number) => {
    // Every loop draws from a seed of its own, from 0 for the first to 5 × 7919 = 39595 for the
    // sixth.
    const chance = new Chance(number * 7919)
    let answer = await ask(servers, chance, 'readCloudRoom', { ...seat, unsectioned: true })
    for (let round = 0; round < rounds; round += 1) {
      const id = randomUUID()
      const command = { ...nextCommand(answer, chance), id }
      sent.set(id, command)
      // Made once a round, outside the retries: all attempts carry the same batch id and command
      // id, by which a repetition can be told from a new command.
      const batch = { ...seat, batchId: randomUUID(), commands: [command] }
      // An error that ends the retries becomes its message; the round is then skipped and its id
      // stays out of the accepted ones.
      const done = await ask(servers, chance, 'submitCloudBatch', batch).catch((error: Error) => error.message)
      if (typeof done === 'string') continue
      accepted.add(id)
      expect(done.acknowledged).toContain(id)
      answer = await ask(servers, chance, 'readCloudRoom', { ...seat, unsectioned: true })
    }
  }
  const killServers = async () => {
    for (let turn = 0; isPlaying; turn += 1) {
      await setTimeout(700)
      // Turns 0, 2, 4 take the first process and 1, 3, 5 the second, so this loop never has both
      // down at once.
      const server = servers[turn % 2]
      await server?.kill()
      await server?.start()
    }
  }
  killing = killServers()
  await Promise.all(seats.map(play))
  isPlaying = false
  // The loop looks at the flag only between turns. Waiting for it means that a process just killed
  // is up again before the views are read.
  await killing

  // What the room did, in its order, is what it answered as done; done once each, it makes the very same campaign.
  const { db } = await connectDatabase(readSettings(first.settings).databaseUrl)
  const receipts = await db.selectFrom('commandReceipt').selectAll().orderBy('revision').execute()
  // Equality works both ways: an answered command without a receipt was lost, and a receipt
  // without an answer was done unnoticed.
  expect(new Set(receipts.map(({ commandId }) => commandId))).toEqual(accepted)
  // Of at most 6 × 60 = 360 commands, enough must succeed for the comparison to mean something.
  expect(accepted.size).toBeGreaterThan(50)
  const room = await new OpenRooms(db).read(dm.code, 0)
  const replayed = receipts.reduce((table, { commandId, seatId }) => {
    const seat = room.seats.find(({ id }) => id === seatId)
    return seat ? applyCommand(table, actorOf(room, seat), unchecked(sent.get(commandId)), { source: 'server' }) : table
  }, campaign)
  expect(timeless(room.table)).toBe(timeless(replayed))
  // If purses go from 500 to 530 copper, the ledger's sum must also rise by 30, say from 200 to
  // 230.
  expect(money(room.table) - money(campaign)).toBe(booked(room.table) - booked(campaign))

  // Whichever server a seat asks, it gets its view of that campaign.
  const server: Pick<TestServer, 'call'> = { call: (name, data) => ask(servers, new Chance(2), name, data) }
  for (const page of [dm, ...players]) {
    const device = { ...page, fieldsKnown }
    const seat = room.seats.find(({ id }) => id === device.seatId)
    const view = seat && playerView(room.table, actorOf(room, seat), { directory: true })
    // Each starts with nothing held, so the whole view has to come together from what the servers
    // give.
    for (const held of [new HeldSections(), new HeldSections()]) {
      const answer = await server.call('readCloudRoom', device)
      expect(await held.assemble(server, device, answer)).toEqual(JSON.parse(JSON.stringify(view)))
    }
  }
  await db.destroy()
})
