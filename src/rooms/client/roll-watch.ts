import { rollsProtocol, type RollNews, type SeatCredential } from '#contract/rooms/room-answers.ts'
import { readPreferences } from '#platform/preferences/preferences-store.ts'
import { hasTableScreen, publishRoll } from '#platform/roll-bus.ts'
import { askForNewRolls, sectionedRoomPoll } from './ask-room.ts'

/*
 * What others roll at the table shows here as dice. The poll tells the number of the newest roll; only when that has grown
 * is there anything to fetch.
 */

/** A roll this old is still news to somebody who has just come. */
const rollGraceMs = 5000
const rollFetchTimeoutMs = 10_000
/** How far back the first look goes. */
const firstLook = 10

/** The seat whose table's dice this window follows. */
interface Watch {
  token: string
  since: number
  /** The newest roll that is known. */
  baseline?: number
  /** Nothing was fetched yet: what comes first may be older than this window's place at the table. */
  isFirst: boolean
  /** When the fetch began that is under way; 0 when none is. */
  fetchingSince: number
}

let watch: Watch | undefined

function watchOf({ token }: SeatCredential, now: number): Watch {
  if (watch?.token !== token) watch = { token, since: now, isFirst: true, fetchingSince: 0 }
  return watch
}

/** Asks the room for news, and for the dice of the others where they are shown: here, or on the screen at the table. */
export const pollWithRollWatch: typeof sectionedRoomPoll = async (question) => {
  if (!readPreferences().diceAnimation && !hasTableScreen()) return sectionedRoomPoll(question)
  watchOf(question, Date.now())
  const answer = await sectionedRoomPoll({ ...question, watchRolls: true })
  void watchTableRolls(question, answer.rollSeq)
  return answer
}

/** Shows the newest roll of the table if this window hasn't seen it. What fails is tried again with the next poll. */
export async function watchTableRolls(
  seat: SeatCredential,
  newest: number | undefined,
  now = Date.now(),
  read: typeof askForNewRolls = askForNewRolls,
): Promise<void> {
  if (newest === undefined || !Number.isSafeInteger(newest) || newest < 0) return
  const own = watchOf(seat, now)
  const after = (own.baseline ??= Math.max(0, newest - firstLook))
  // In a room without rolls, the first one can't be old.
  if (newest === 0) own.isFirst = false
  if (newest <= after || (own.fetchingSince > 0 && now - own.fetchingSince < rollFetchTimeoutMs)) return
  own.fetchingSince = now
  try {
    const news = await inTime(read({ code: seat.code, token: seat.token, tabletopProtocol: rollsProtocol, after }))
    if (own !== watch) return
    own.baseline = Math.max(own.baseline, news.rollSeq)
    const roll = news.rolls.at(-1)?.roll
    const isOld = own.isFirst && roll && roll.at < (news.now ?? now) - (now - own.since) - rollGraceMs
    own.isFirst = false
    if (roll && !isOld) publishRoll(roll, 'table')
  } catch {
    // The next poll asks again.
  } finally {
    if (own.fetchingSince === now) own.fetchingSince = 0
  }
}

async function inTime(answer: Promise<RollNews>): Promise<RollNews> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const tooLate = new Promise<never>((_done, fail) => {
    timer = setTimeout(() => fail(new Error('timed out')), rollFetchTimeoutMs)
  })
  return Promise.race([answer, tooLate]).finally(() => clearTimeout(timer))
}
