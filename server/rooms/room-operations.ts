import type { Context } from 'hono'
import type { ServerFunctions } from '#contract/server-functions.ts'
import { assertSignedIn } from '../accounts/read-account.ts'
import type { Answers } from '../answer-operations.ts'
import { actOnSeat } from './act-on-seat.ts'
import { createRoom } from './create-room.ts'
import { endPlay } from './end-play.ts'
import { joinRoom, lookUpRoom } from './join-room.ts'
import { renameRoom, setRoomMode, skipTurn } from './manage-room.ts'
import { pollRoom, readRoom, readRoomSections } from './read-room.ts'
import type { RoomService } from './room-service.ts'
import { submitBatch } from './submit-batch.ts'

/** What the server answers to each question about a shared room. */
export function roomOperations(service: RoomService): Answers<ServerFunctions> {
  const account = (context: Context) => service.readAccount(context.req.header('authorization'))
  return {
    createCloudRoom: async (input, context) => {
      const host = await account(context)
      assertSignedIn(host)
      return createRoom(service, host, input)
    },
    lookupCloudRoom: async (input, context) => lookUpRoom(service, await account(context), input),
    joinCloudRoom: async (input, context) => joinRoom(service, await account(context), input),
    readCloudRoom: (input) => readRoom(service, input),
    pollCloudRoom: (input) => pollRoom(service, input),
    readCloudRoomSections: (input) => readRoomSections(service, input),
    submitCloudBatch: (input) => submitBatch(service, input),
    setCloudRoomMode: (input) => setRoomMode(service, input),
    renameCloudRoom: (input) => renameRoom(service, input),
    skipCloudTurn: (input) => skipTurn(service, input),
    actOnCloudSeat: (input) => actOnSeat(service, input),
    closeCloudRoom: (input) => endPlay(service, input),
  }
}
