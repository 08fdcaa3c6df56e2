import { setTimeout } from 'node:timers/promises'
import { parentPort, workerData } from 'node:worker_threads'
import { tabletopProtocol } from '#contract/rooms/room-answers.ts'
import { read, send, type TestSeat } from '../play.ts'
import { askAt } from '../test-server.ts'

/*
 * A table that plays until it is told to stop, and tells the longest time that anybody waited there. It has a thread of
 * its own: whoever attacks keeps theirs busy.
 */

export interface PlayingTable {
  origin: string
  seats: readonly { seat: TestSeat; purseId: string }[]
}

const { origin, seats } = workerData as PlayingTable
const server = askAt(() => origin)
let isOver = false
let longest = 0
parentPort?.once('message', () => {
  isOver = true
})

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

async function play({ seat, purseId, revision, seatId }: Awaited<ReturnType<typeof sitDown>>): Promise<void> {
  // One network may ask a hundred times a second, and the attack may come from here, too.
  for (let isLast = false; !isLast; await setTimeout(500)) {
    isLast = isOver
    const poll = { ...seat, tabletopProtocol, knownRevision: revision, knownSeatId: seatId }
    ;({ revision, seatId } = await inTime(server.call('pollCloudRoom', poll)))
    const note = { kind: 'message', to: 'party', purseId, text: 'My turn!' }
    ;({ revision } = await inTime(send(server, seat, [note])))
  }
}

const players = await Promise.all(seats.map(sitDown))
parentPort?.postMessage('plays')
await Promise.all(players.map(play))
parentPort?.postMessage(longest)
