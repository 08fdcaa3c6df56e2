import { must } from '#model/base/refusal.ts'
import { getSeat } from '#storage/device/seat.ts'
import { roomLink, subscribeRoomLink } from '#storage/state/room-link.ts'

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

/** Whether a room takes changes from this seat now: it may be somebody else's turn, or between sessions. */
function mayActNow(): boolean {
  const { joined, mine, viewOnly } = roomLink()
  return !joined || (mine && (!viewOnly || getSeat().role === 'dm'))
}

/** Tells each time that a seat which had to wait may act: what was refused until then no longer is. Gives the way to stop. */
export function onWaitingOver(tell: () => void): () => void {
  let mayAct = mayActNow()
  return subscribeRoomLink(() => {
    const isOver = !mayAct && mayActNow()
    mayAct = mayActNow()
    if (isOver) tell()
  })
}
