import type { ServerFunctions } from '#contract/server-functions.ts'
import { refuse } from '#model/base/refusal.ts'
import type { Answers } from '../answer-operations.ts'

const notYet = () => refuse("This server can't do that in a shared room yet.")

/** What the server answers to each question about a shared room. */
export const roomOperations: Answers<ServerFunctions> = {
  createCloudRoom: async () => notYet(),
  lookupCloudRoom: async () => notYet(),
  joinCloudRoom: async () => notYet(),
  readCloudRoom: async () => notYet(),
  pollCloudRoom: async () => notYet(),
  readCloudRoomSections: async () => notYet(),
  submitCloudBatch: async () => notYet(),
  setCloudRoomMode: async () => notYet(),
  renameCloudRoom: async () => notYet(),
  skipCloudTurn: async () => notYet(),
  actOnCloudSeat: async () => notYet(),
  closeCloudRoom: async () => notYet(),
}
