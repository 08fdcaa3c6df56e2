import { useEffect, useSyncExternalStore } from 'react'
import { useTable } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { whileSeen } from '#platform/while-seen.ts'
import { handBack, newText } from '#rooms/hand-back.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import {
  campaignDraftPlace,
  isOthersDraft,
  subscribeVerifiedAccount,
  windowDraftPlace,
  windowUser,
} from '#storage/device/whose.ts'
import { claimDraft, keptTopics } from '#storage/device/kept-drafts.ts'

/** A form whose record goes takes a moment to close, and may hand back its text itself, in milliseconds. */
const closing = 1000

/**
 * Hands back what was written about a record that is removed before its form is opened again, and what an earlier page
 * handed back to nobody: nothing else would show it. Of several windows, one that can be seen does so.
 */
export function RemovedDrafts() {
  const table = useTable()
  const { joined, lastSync } = useRoomState()
  const isCurrent = !joined || lastSync > 0
  const user = useSyncExternalStore(subscribeVerifiedAccount, windowUser)
  const isHidden = useSyncExternalStore(whileSeen, () => document.hidden)
  useEffect(() => {
    if (!isCurrent || isHidden) return undefined
    const timer = setTimeout(() => void handBackRemoved(), closing)
    return () => clearTimeout(timer)
  }, [table, isCurrent, user, isHidden])
  return null
}

export async function handBackRemoved(): Promise<void> {
  for (const place of [campaignDraftPlace(), windowDraftPlace()]) if (place !== undefined) await handBackFrom(place)
}

async function handBackFrom(place: string): Promise<void> {
  const topics = keptTopics(place)
  if (topics.length === 0) return
  // What this window shows may be older than the room's.
  const table = await readCampaign()
  for (const { key, id, subject, why } of topics) {
    if (isOthersDraft(place)) return
    const draft = holds(table, id) ? undefined : await claimDraft(key)
    if (!draft) continue
    const { was, is } = draft.fields
    const text = why ? String(is['text']) : newText(was, is)
    if (text) handBack(why ?? removedText(subject), text, { id: key, place, end: draft.end })
    else draft.end(false)
  }
}

export const removedText = (subject: string): string =>
  `What you were writing about (${subject}) was removed elsewhere. Copy your text to keep it.`

/** Whether the campaign has a record with this id. */
export function holds(table: object | undefined, id: string): boolean {
  const isIn = (value: unknown): boolean =>
    typeof value === 'object' &&
    value !== null &&
    (('id' in value && value.id === id) || ('key' in value && value.key === id) || Object.values(value).some(isIn))
  return isIn(table)
}
