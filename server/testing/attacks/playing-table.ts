import { setTimeout } from 'node:timers/promises'
import { parentPort, workerData } from 'node:worker_threads'
import { tabletopProtocol } from '#contract/rooms/room-answers.ts'
import { read, send, type TestSeat } from '../play.ts'
import { askAt } from '../test-server.ts'

/*
 * A table that plays from time to time, and tells each time for how long anybody waited there at most. It has a thread of
 * its own: whoever attacks keeps theirs busy.
 */

export interface PlayingTable {
  origin: string
  seats: readonly { seat: TestSeat; purseId: string }[]
}

let { origin } = workerData as PlayingTable
const { seats } = workerData as PlayingTable
const server = askAt(() => origin)
let isOver = false
let longest = 0

async function inTime<T>(asked: Promise<T>): Promise<T> {
  const start = performance.now()
  const answer = await asked
  longest = Math.max(longest, performance.now() - start)
  return answer
}

async function sitDown(player: PlayingTable['seats'][number]) {
  const { revision, seatId } = await read(server, player.seat)
  return { ...player, revision, seatId }
}

async function play(player: Awaited<ReturnType<typeof sitDown>>): Promise<void> {
  const { seat, purseId } = player
  // One network may ask a hundred times a second, and the attack may come from here, too.
  for (let turn = 0, isLast = false; !isLast; turn++, await setTimeout(500)) {
    isLast = isOver
    const poll = { ...seat, tabletopProtocol, knownRevision: player.revision, knownSeatId: player.seatId }
    const { revision, seatId } = await inTime(server.call('pollCloudRoom', poll))
    Object.assign(player, { revision, seatId })
    // As often as people do: an hour of attacks would fill the campaign with what the table itself says.
    if (turn % 4 > 0) continue
    const note = { kind: 'message', to: 'party', purseId, text: 'My turn!' }
    player.revision = (await inTime(send(server, seat, [note]))).revision
  }
}

const players = await Promise.all(seats.map(sitDown))
parentPort?.on('message', (message: { playAt: string } | 'stop') => {
  isOver = message === 'stop'
  if (message === 'stop') return
  origin = message.playAt
  longest = 0
  void Promise.all(players.map(play)).then(() => parentPort?.postMessage(longest))
})
parentPort?.postMessage('ready')
