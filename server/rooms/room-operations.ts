/*
 * Maps each operation on a shared room to the function that answers it. Creating, looking up and
 * joining a room need the request's context, for the account or the network; the others hand on
 * just the service and the input. The `db` and `hash` given at the start serve to count tries,
 * while the rooms are reached through the service that comes with each call.
 */
import type { Context } from 'hono'
import type { ServerFunctions } from '#contract/server-functions.ts'
import { countRequest } from '../accounts/limits.ts'
import { type AccountReader, assertSignedIn } from '../accounts/read-account.ts'
import type { Answers } from '../answer-operations.ts'
import { networkAt } from '../client-address.ts'
import type { RulesOperations } from '../open-rules/rules-operations.ts'
import type { Settings } from '../settings.ts'
import { actOnSeat } from './act-on-seat.ts'
import { admitSeat } from './admit-seat.ts'
import { rollCampaignCharacter } from './character-rolls.ts'
import { createRoom } from './create-room.ts'
import { endPlay } from './end-play.ts'
import { joinRoom, lookUpRoom } from './join-room.ts'
import { readRoomEncounters } from './kept-encounters.ts'
import { renameRoom, setRoomMode, skipTurn } from './manage-room.ts'
import { answerMapAssets } from './map-assets.ts'
import { readMapCombatOrder, readMapCombatPresentation } from './map-combat.ts'
import { answerMapSignals } from './map-signals.ts'
import { quoteOffer } from './quote-offer.ts'
import { readHistory } from './read-history.ts'
import { pollRoom, readRoom, readRoomSections } from './read-room.ts'
import { giveUpSessions, receiveSession } from './receive-session.ts'
import { shareReadMarks } from './read-marks.ts'
import { readNewRolls } from './roll-log.ts'
import { readRoomSize } from './room-size.ts'
import type { RoomService } from './room-service.ts'
import { submitBatch } from './submit-batch.ts'

/**
 * Tries of one network in half an hour to find a room or to join it. A whole club may sit behind one address, and each phone
 * looks again and again. Nobody guesses an invitation within so many.
 */
const mostTries = 3000

/** What the server answers to each question about a shared room. */
export function roomOperations(
  { db, hash }: Pick<RoomService, 'db' | 'hash'>,
  readAccount: AccountReader,
  { trustedProxies }: Settings,
): Omit<Answers<ServerFunctions>, keyof RulesOperations> {
  // Reads the account anew for each request that needs it, so nothing about a sign-in is kept
  // between calls.
  const account = (context: Context) => readAccount(context.req.header('authorization'))
  // Looking up and joining share one count, as both use the same key: 2,000 look-ups and 1,000
  // joins from one network make 3,000 tries. `trustedProxies` has a say in which network a request
  // counts for.
  const countTry = (context: Context) => countRequest(db, hash('room', networkAt(context, trustedProxies)), mostTries)
  return {
    createCloudRoom: async (input, context, service) => {
      const host = await account(context)
      // Must come before `createRoom`: a room needs a signed-in host, whereas the two operations
      // below pass on whatever account was read.
      assertSignedIn(host)
      return createRoom(service, host, input)
    },
    lookupCloudRoom: async (input, context, service) => {
      // Counted and awaited first, so a network over its limit is turned away before its account
      // or the room is read.
      await countTry(context)
      return lookUpRoom(service, await account(context), input)
    },
    joinCloudRoom: async (input, context, service) => {
      await countTry(context)
      return joinRoom(service, await account(context), input)
    },
    // From here on the context is left aside: the functions see neither headers nor network, so
    // who is asking has to follow from the input.
    readCloudRoom: (input, _, service) => readRoom(service, input),
    pollCloudRoom: (input, _, service) => pollRoom(service, input),
    readCloudRoomSections: (input, _, service) => readRoomSections(service, input),
    // Answers only the DM. Archived sessions are missing from the list of stores, so the stores
    // needn't add up to the total.
    readCloudRoomSize: (input, _, service) => readRoomSize(service, input),
    readCloudRoomHistory: (input, _, service) => readHistory(service, input),
    readCloudEncounters: (input, _, service) => readRoomEncounters(service, input),
    // May answer late on purpose: an archive that takes two seconds to take in holds its turn for
    // two more. One whose text isn't lacking is answered at once.
    sendCloudSession: (input, _, service) => receiveSession(service, input),
    // Also for the DM alone, which is checked inside the change to the room itself.
    giveUpCloudSessions: (input, _, service) => giveUpSessions(service, input),
    submitCloudBatch: (input, _, service) => submitBatch(service, input),
    setCloudRoomMode: (input, _, service) => setRoomMode(service, input),
    renameCloudRoom: (input, _, service) => renameRoom(service, input),
    skipCloudTurn: (input, _, service) => skipTurn(service, input),
    actOnCloudSeat: (input, _, service) => actOnSeat(service, input),
    closeCloudRoom: (input, _, service) => endPlay(service, input),
    // Gives at most one page of rolls after the number in the input, the newest ones but in the
    // order they were rolled. If more have come since, the older of them are left out.
    readCloudRolls: (input, _, service) => readNewRolls(service, input),
    // Nothing is pushed to closed pages, so no address of theirs is kept either.
    async readCloudPushConfig(input, _, service) {
      // The seat itself isn't used, but whoever can't be admitted gets a refusal here instead of
      // an answer.
      await admitSeat(service, input)
      return { available: false, publicKey: '' }
    },
    async setCloudPushSubscription(input, _, service) {
      // Awaited for its refusal alone, as above; the rest of the input is dropped, and `null`
      // tells the device no more than that its seat was admitted.
      await admitSeat(service, input)
      return null
    },
    rollCampaignCharacter: (input, _, service) => rollCampaignCharacter(service, input),
    requestCloudMapAssets: (input, _, service) => answerMapAssets(service, input),
    quoteCloudNpcBarter: (input, _, service) => quoteOffer(service, input),
    readMapCombatOrder: (input, _, service) => readMapCombatOrder(service, input),
    readMapCombatPresentation: (input, _, service) => readMapCombatPresentation(service, input),
    requestCloudMapSignals: (input, _, service) => answerMapSignals(service, input),
    shareCloudReadMarks: (input, _, service) => shareReadMarks(service, input),
  }
}
