import type { MapPing } from '#contract/maps/map-ping.ts'

const mostOfSeat = 20

/** The pings of the last seconds, by room. They are gone before a restart could lose them. */
export class RecentPings {
  readonly #rooms = new Map<string, readonly MapPing[]>()

  add(code: string, ping: MapPing): void {
    for (const [room, pings] of this.#rooms)
      if (pings.every(({ expiresAt }) => expiresAt <= ping.createdAt)) this.#rooms.delete(room)
    const others = this.of(code).filter(({ id }) => id !== ping.id)
    const ofSeat = others.filter(({ seatId }) => seatId === ping.seatId)
    const oldest = ofSeat.length >= mostOfSeat ? ofSeat[0] : undefined
    this.#rooms.set(code, [...others.filter((other) => other !== oldest), ping])
  }

  of(code: string): MapPing[] {
    const now = Date.now()
    return (this.#rooms.get(code) ?? []).filter(({ expiresAt }) => expiresAt > now)
  }
}
