/*
 * Importing this module registers a reader that checks loaded reports and pages before the history
 * loader receives them, and a listener that rewrites the device's copy after loads. The two meet
 * only through the loader, and the rewrite runs under the room's write lock.
 */
import type { HistoryAnswer } from '#contract/rooms/room-answers.ts'
import { findById } from '#model/base/index-of-id.ts'
import { refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { validateRoomTable } from '#model/view/room-table.ts'
import { incompleteRoomResponseMessage } from '#storage/device/room/answer-checks.ts'
import { accountChangedEvent } from '../account-service/account-request.ts'
import { clearHistory } from '../history/held-history.ts'
import { type HistoryReader, installHistoryReader, subscribeHistoryLoaded } from '../history/load-history.ts'
import { rewriteDeviceCopy } from './apply-answer.ts'
import { guardedHistoryRead } from './ask-room.ts'
import { emptyRoomTable } from './return-to-local.ts'
import { withRoomWriteLock } from './write-lock.ts'

/* Brings what is loaded of a room's earlier history into the device's copy of the campaign. */

/** One fault refuses all of an answer: it becomes a part of the campaign. */
const readSoundHistory: HistoryReader = async (question) => {
  const answer: HistoryAnswer = await guardedHistoryRead(question)
  // The validator takes a whole table, so the part under check is laid over an empty one.
  const sound = (part: Partial<CampaignTable>) =>
    validateRoomTable({ ...emptyRoomTable(), ...part }) ?? refuse(incompleteRoomResponseMessage)
  if ('value' in answer) {
    const sent = [answer.value, ...(answer.next ?? [])]
    const { reports = [] } = sound({ journal: { sessions: [], requests: [], events: [], reports: sent } }).journal
    // Taken from the validated reports, not from the raw answer; an answer without the report it
    // names is refused.
    const value = findById(reports, answer.report) ?? refuse(incompleteRoomResponseMessage)
    // Compares by identity, as `value` comes from this same array: with b named among b, c and d,
    // `next` is c and d.
    return { ...answer, value, next: reports.filter((report) => report !== value) }
  }
  if (!('pages' in answer) || !('list' in question)) return answer
  const { list } = question
  const pages = answer.pages.map((page) =>
    page.items ? { ...page, items: sound({ [list]: page.items })[list] } : page,
  )
  return { pages }
}

let isWaiting = false

/** Several loads that end one after the other are written at once. */
function rewriteSoon(): void {
  if (isWaiting) return
  isWaiting = true
  const rewrite = () => {
    // Lowered before the rewrite starts, so a load that ends during it queues another.
    isWaiting = false
    return rewriteDeviceCopy()
  }
  void withRoomWriteLock(rewrite).catch(() => undefined)
}

installHistoryReader(readSoundHistory)
subscribeHistoryLoaded(rewriteSoon)
globalThis.window?.addEventListener(accountChangedEvent, clearHistory)
