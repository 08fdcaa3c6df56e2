import { must } from '#model/base/refusal.ts'
import { getSeat } from '#storage/device/seat.ts'
import { roomLink } from '#storage/state/room-link.ts'

export function assertDmSeat(): void {
  must(getSeat().role === 'dm', 'Only the DM can change this setting.')
}

/** What the DM changes by hand waits for the DM's turn. */
export function assertDmTurn(): void {
  assertTurn()
  assertDmSeat()
}

export function assertOwnPurse(purseId: string): void {
  const seat = getSeat()
  must(seat.role === 'dm' || seat.purseIds.includes(purseId), 'That character is not yours at this table.')
}

export function assertOpenShop(shopId: string): void {
  const seat = getSeat()
  must(seat.role === 'dm' || seat.shopIds.includes(shopId), 'That shop was not included in your link.')
}

export function assertTurn(): void {
  const { joined, mine, who } = roomLink()
  must(!joined || mine, `It is ${who}'s turn.`)
}
