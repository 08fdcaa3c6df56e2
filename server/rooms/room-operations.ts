import type { Context } from 'hono'
import type { ServerFunctions } from '#contract/server-functions.ts'
import { refuse } from '#model/base/refusal.ts'
import { assertSignedIn } from '../accounts/read-account.ts'
import type { Answers } from '../answer-operations.ts'
import { createRoom } from './create-room.ts'
import { pollRoom, readRoom, readRoomSections } from './read-room.ts'
import type { RoomService } from './room-service.ts'

const notYet = () => refuse("This server can't do that in a shared room yet.")

/** What the server answers to each question about a shared room. */
export function roomOperations(service: RoomService): Answers<ServerFunctions> {
  const account = (context: Context) => service.readAccount(context.req.header('authorization'))
  return {
    createCloudRoom: async (input, context) => {
      const host = await account(context)
      assertSignedIn(host)
      return createRoom(service, host, input)
    },
    lookupCloudRoom: async () => notYet(),
    joinCloudRoom: async () => notYet(),
    readCloudRoom: (input) => readRoom(service, input),
    pollCloudRoom: (input) => pollRoom(service, input),
    readCloudRoomSections: (input) => readRoomSections(service, input),
    submitCloudBatch: async () => notYet(),
    setCloudRoomMode: async () => notYet(),
    renameCloudRoom: async () => notYet(),
    skipCloudTurn: async () => notYet(),
    actOnCloudSeat: async () => notYet(),
    closeCloudRoom: async () => notYet(),
  }
}
