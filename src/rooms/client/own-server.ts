import { seatHeader, serverHeader } from '#contract/call-server.ts'
import { seatOfOtherServer } from '#contract/rooms/room-answers.ts'
import { keepValue, ownersKey, readValue } from '#platform/device-values.ts'
import { heedServerDate } from '#platform/server-clock.ts'
import { readRoomSeat } from '#storage/device/room/room-seat.ts'

/*
 * A room is on one server. Another one may answer at its address, such as one that was started with other data: it knows
 * no seat, and that ends none.
 */

const serverKey = (code: string) => ownersKey`coinreckon.room-server.v1.${code}`

/** Whether this device has heard from the server of a room, and would know another one. */
export const knowsServerOf = (code: string) => readValue(serverKey(code)) !== null

export const forgetServerOf = (code: string) => keepValue(serverKey(code), null)

/** Lets only a room's own server say that a seat is gone. */
export function fromOwnServer(send: typeof fetch): typeof fetch {
  return async (address, init) => {
    const askedAt = Date.now()
    const response = await send(address, init)
    heedServerDate(response.headers.get('date'), askedAt)
    const [code = '', token] = new Headers(init?.headers).get(seatHeader)?.split(' ') ?? []
    const server = response.headers.get(serverHeader)
    if (token === undefined || server === null) return response
    const own = readValue(serverKey(code))
    // A seat that is only being taken may yet find no room on this device.
    if (response.ok && own !== server && readRoomSeat()?.token === token) keepValue(serverKey(code), server)
    if (response.status === 403 && own !== null && own !== server) throw new Error(seatOfOtherServer)
    return response
  }
}
