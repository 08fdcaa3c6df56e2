import { must } from '#model/base/refusal.ts'
import { isResting } from '#model/rules/finance/pending-downtime.ts'
import { getSeat } from '#storage/device/seat.ts'
import { roomLink, subscribeRoomLink } from '#storage/state/room-link.ts'
import { getSnapshot, subscribeSnapshot } from './snapshot.ts'

export function assertDmSeat(): void {
  must(getSeat().role === 'dm', 'Only the DM can change this setting.')
}

/** What the DM changes by hand waits for the DM's turn. */
export function assertDmTurn(): void {
  assertTurn()
  assertDmSeat()
}

/** On a player's own device only what came with the link can be used; a room knows better itself. */
function isUsable(id: string, list: 'purseIds' | 'shopIds'): boolean {
  const seat = getSeat()
  return seat.role === 'dm' || roomLink().joined || seat[list].includes(id)
}

export function assertOwnPurse(purseId: string): void {
  must(isUsable(purseId, 'purseIds'), 'That character is not yours at this table.')
}

export function assertOpenShop(shopId: string): void {
  must(isUsable(shopId, 'shopIds'), 'That shop was not included in your link.')
}

export function assertTurn(): void {
  const { joined, mine, who } = roomLink()
  must(!joined || mine, `It is ${who}'s turn.`)
}

/** Whom this seat waits for, if it has to wait: somebody else's turn, the next session, or days that the DM prepares. */
function whomItAwaits(): string | undefined {
  const { joined, mine, viewOnly, who } = roomLink()
  const { role } = getSeat()
  const { table } = getSnapshot()
  const waits = (joined && (!mine || viewOnly)) || (table !== undefined && isResting(table, role))
  return waits ? who : undefined
}

/**
 * Tells each time that a seat which had to wait may act, or waits for somebody else: what was refused until then is no
 * longer true. Gives the way to stop.
 */
export function onWaitingOver(tell: () => void): () => void {
  let awaited = whomItAwaits()
  const look = () => {
    const [before, now] = [awaited, whomItAwaits()]
    awaited = now
    if (before !== undefined && before !== now) tell()
  }
  const stops = [subscribeRoomLink(look), subscribeSnapshot(look)]
  return () => stops.forEach((stop) => stop())
}
