/*
 * Turns names of server functions into typed functions that the rest of the client calls. Each
 * sends its question through `callServer` with a fetch whose transport failures become one of two
 * fixed sentences, which callers later recognise by their text. Reads and writes of the campaign
 * view also pass through one shared section client, so a write and a poll work on the same cache.
 * The preview guard goes outermost, so that a refused question sends nothing.
 */
import { callServer } from '#contract/call-server.ts'
import type { InputOf } from '#contract/operation.ts'
import {
  historyProtocol,
  type RoomResponse,
  type SeatCredential,
  tabletopProtocol,
} from '#contract/rooms/room-answers.ts'
import { sendInTime, sendWithin } from '#contract/send-in-time.ts'
import type { ServerFunctions } from '#contract/server-functions.ts'
import { fieldsKnown } from '#model/records/later-field.ts'
import { noAnswer } from '#platform/failure-text.ts'
import { assertNotPreviewing } from '#storage/state/preview.ts'
import { accountChangedEvent } from '../account-service/account-request.ts'
import type { HistoryReader } from '../history/load-history.ts'
import { fromOwnServer } from './own-server.ts'
import { createViewSectionClient } from './view-sections.ts'

/*
 * The questions that this client asks of a room. Those that change it are refused while the DM looks at the campaign as
 * a player.
 */

type Name = keyof ServerFunctions
type Question<Asked extends Name> = InputOf<ServerFunctions[Asked]>

/**
 * Rewords only what `send` throws. A response that did arrive is returned as it is, whatever its
 * status, and the first error stays available as `cause`.
 */
function tellingWhy(send: typeof fetch): typeof fetch {
  return async (address, init) => {
    try {
      return await send(address, init)
    } catch (cause) {
      // Fetch rejects with a `TimeoutError` when a timeout signal ends it. Everything else thrown
      // here, an abort included, reads as unreachable.
      const isSilence = cause instanceof DOMException && cause.name === 'TimeoutError'
      throw new Error(isSilence ? noAnswer : unreachable, { cause })
    }
  }
}

/**
 * Compared as a whole string by `tellsOfLine`, so an error that wraps this sentence in other words
 * no longer counts as one of the line, and `syncStatus` would keep showing it.
 */
export const unreachable = 'The server can’t be reached. Check the connection and try again.'

/** Whether this tells of a question that failed on its way, and not at the room. */
export const tellsOfLine = (message: string) => message === unreachable || message === noAnswer

export const isUnreached = (error: unknown): error is Error => error instanceof Error && tellsOfLine(error.message)

export const sendToRoom = fromOwnServer(tellingWhy(sendInTime))
/** Before an evening all come at once, and nobody has anything else to do yet. */
const sendAtTheDoor = tellingWhy(sendWithin(30_000))

function ask<Asked extends Name>(name: Asked, send = sendToRoom) {
  return (question: Question<Asked>) => callServer(name, question, send)
}

/**
 * Protocol and known fields come after the spread, so they win over whatever a caller passes. The
 * cast is needed because TypeScript can't work out that the omitted field has been put back while
 * `Asked` is still generic.
 */
function askSectioned<Asked extends Name>(name: Asked) {
  const operation = ask(name)
  return (question: Omit<Question<Asked>, 'tabletopProtocol'>) =>
    operation({ ...question, tabletopProtocol, fieldsKnown } as Question<Asked>)
}

/**
 * Being async, it turns the guard's throw into a rejected promise, so callers handle a refusal
 * like any other failed question.
 */
function withPreviewGuard<Given, Answer>(operation: (question: Given) => Promise<Answer>) {
  return async (question: Given): Promise<Answer> => {
    assertNotPreviewing()
    return operation(question)
  }
}

const readRoom = askSectioned('readCloudRoom')

/** The room in one piece with its map pictures, for a device that can't get them by themselves. */
export function readRoomWithImages({ code, token }: SeatCredential): Promise<RoomResponse> {
  // Uses `ask` directly, because `askSectioned` would overwrite the protocol number given here.
  return ask('readCloudRoom')({ code, token, tabletopProtocol: 3, fieldsKnown })
}

const { roomRead, roomWrite, clearViewSectionCache } = createViewSectionClient({
  readSections: askSectioned('readCloudRoomSections'),
  // Passes on only code and token; anything else in the question is dropped.
  fullRead: ({ code, token }) => readRoom({ code, token, unsectioned: true }),
})
// Sections cached under one account must not serve the next. Without a window, as in Node, the
// optional chain skips this and the module still loads.
globalThis.window?.addEventListener(accountChangedEvent, clearViewSectionCache)

export const sectionedRoomRead = roomRead(readRoom)
export const sectionedRoomPoll = roomRead(askSectioned('pollCloudRoom'))
export const sectionedBatchSubmit = withPreviewGuard(roomWrite(askSectioned('submitCloudBatch')))
export const sectionedModeChange = withPreviewGuard(roomWrite(askSectioned('setCloudRoomMode')))
export const sectionedTurnSkip = withPreviewGuard(roomWrite(askSectioned('skipCloudTurn')))
export const sectionedRoomRename = withPreviewGuard(roomWrite(askSectioned('renameCloudRoom')))
export const sectionedSeatAction = withPreviewGuard(roomWrite(askSectioned('actOnCloudSeat')))

const readHistory = ask('readCloudRoomHistory')
/**
 * Sends its own protocol number, set last so that the caller's question can't replace it.
 */
export const guardedHistoryRead = withPreviewGuard((question: Parameters<HistoryReader>[0]) =>
  readHistory({ ...question, tabletopProtocol: historyProtocol }),
)

/**
 * From here down nothing is filled in: a caller supplies every field that the input type asks for.
 */
export const askForEncounters = ask('readCloudEncounters')
export const askForSize = ask('readCloudRoomSize')
export const findCharacters = ask('lookupCloudRoom', sendAtTheDoor)
export const askForRolls = ask('rollCampaignCharacter')
/** These go on while the DM looks at the campaign as a player. */
export const sendSession = ask('sendCloudSession')
export const guardedSessionsGiveUp = withPreviewGuard(ask('giveUpCloudSessions'))
export const askForNewRolls = ask('readCloudRolls')
export const askForMapAssets = ask('requestCloudMapAssets')
export const guardedOfferQuote = withPreviewGuard(ask('quoteCloudNpcBarter'))
export const guardedSignalsRead = withPreviewGuard(ask('requestCloudMapSignals'))
export const guardedMarksShare = withPreviewGuard(ask('shareCloudReadMarks'))
export const guardedCombatRead = withPreviewGuard(ask('readMapCombatOrder'))
export const guardedRoomCreate = withPreviewGuard(ask('createCloudRoom'))
export const guardedRoomJoin = withPreviewGuard(ask('joinCloudRoom', sendAtTheDoor))
export const guardedRoomClose = withPreviewGuard(ask('closeCloudRoom'))
