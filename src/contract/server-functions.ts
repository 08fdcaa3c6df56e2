import type { Operations } from './operation.ts'

/**
 * What a page asks of a shared room, each in one line: `readCloudRoom: takes(seat).answers<RoomResponse>()`. The server's
 * answers, in server/app.ts, have the same names.
 */
export const serverFunctions = {} satisfies Operations

export type ServerFunctions = typeof serverFunctions
