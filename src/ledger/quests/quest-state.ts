import { useEffect, useSyncExternalStore } from 'react'
import { isRecord } from '#model/base/is-record.ts'
import type { Quest } from '#model/records/quests/quest.ts'
import { campaignQuests } from '#model/rules/quests/quest-lists.ts'
import { keepValue, type KeptKey, ownersKey, parseValue, readValue } from '#platform/device-values.ts'
import { createSharedPoller } from '#platform/poller.ts'
import { loadMapNews } from '#rooms/resume-room.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { useLedgerValue, useSeat } from '../use-ledger.ts'
import { useRoomState } from '../use-room-state.ts'
import type { Rights } from '#model/records/actor.ts'

/** What a seat remembers of its quests. */
interface QuestState {
  /** The quest that it follows on this device. */
  follow?: string
  /** By quest: its last update when it was opened last. */
  seen: Readonly<Partial<Record<string, number>>>
}

const changed = 'velto-quest-state'
const nothing: QuestState = Object.freeze({ seen: {} })

/** By key, what was read or written last: it answers where the browser keeps nothing. */
const known = new Map<string, { text: string | null; state: QuestState; unsaved?: boolean }>()

export function questStateKey({ role, purseIds }: Rights, campaignId = getActiveCampaignId()) {
  return ownersKey`velto.quests.v1.${campaignId}.${role}.${purseIds.toSorted().join(',')}`
}

export function readQuestState(key: KeptKey): QuestState {
  const text = readValue(key)
  const last = known.get(key)
  if (last && (last.unsaved || text === null || text === last.text)) return last.state
  const stored = parseValue(text)
  const { follow, seen } = isRecord(stored) ? stored : {}
  const times = Object.entries(isRecord(seen) ? seen : {}).filter(([, at]) => typeof at === 'number')
  const isEmpty = times.length === 0 && typeof follow !== 'string'
  const state = isEmpty ? nothing : { ...(typeof follow === 'string' && { follow }), seen: Object.fromEntries(times) }
  known.set(key, { text, state: state as QuestState })
  return state as QuestState
}

export function writeQuestState(key: KeptKey, state: QuestState): void {
  const text = JSON.stringify(state)
  known.set(key, { text, state, unsaved: !keepValue(key, text) })
  window.dispatchEvent(new Event(changed))
}

/** Whether something happened in a quest since this seat opened it. */
export function isQuestUnseen({ seen }: QuestState, { id, updatedAt }: Pick<Quest, 'id' | 'updatedAt'>): boolean {
  return updatedAt > (seen[id] ?? Number.NEGATIVE_INFINITY)
}

/** The room keeps what was opened beside what was read of the chat. */
const place = 'quest/'

/** Tells the seat's other devices what was opened here, and hears what was opened there. */
async function shareSeen(key: KeptKey): Promise<void> {
  const { shareReadMarks } = await loadMapNews()
  const opened = Object.entries(readQuestState(key).seen).map(([id, at = 0]) => [place + id, { at, ids: ['seen'] }])
  const marks = Object.entries(await shareReadMarks(Object.fromEntries(opened)))
  const now = readQuestState(key)
  const elsewhere = marks
    .filter(([mark]) => mark.startsWith(place))
    .map(([mark, { at }]) => ({ id: mark.slice(place.length), updatedAt: at }))
    .filter((quest) => isQuestUnseen(now, quest))
    .map(({ id, updatedAt }) => [id, updatedAt])
  if (elsewhere.length > 0) writeQuestState(key, { ...now, seen: { ...now.seen, ...Object.fromEntries(elsewhere) } })
}

const otherDevices = createSharedPoller((key) => shareSeen(key as KeptKey))

function subscribe(listener: () => void): () => void {
  window.addEventListener(changed, listener)
  window.addEventListener('storage', listener)
  return () => {
    window.removeEventListener(changed, listener)
    window.removeEventListener('storage', listener)
  }
}

export function useQuestState() {
  const seat = useSeat()
  const key = questStateKey(seat)
  const state = useSyncExternalStore(subscribe, () => readQuestState(key))
  const { joined, seatId } = useRoomState()
  // A DM who tries to be a player has no seat of that player.
  const isShared = joined && seatId !== '' && seat.role === 'player'
  const isAnyUnseen = useLedgerValue((table) =>
    campaignQuests(table).some((quest) => !quest.archived && isQuestUnseen(state, quest)),
  )
  useEffect(() => {
    if (!isShared || !isAnyUnseen) return undefined
    return otherDevices.subscribe(key, { intervalMs: 10_000, onResult() {}, onError() {} })
  }, [isShared, isAnyUnseen, key])
  return {
    state,
    /** Follows a quest, or none. */
    follow: (questId?: string): void => {
      writeQuestState(key, { seen: readQuestState(key).seen, ...(questId && { follow: questId }) })
    },
    markSeen: ({ id, updatedAt }: Pick<Quest, 'id' | 'updatedAt'>): void => {
      const now = readQuestState(key)
      // Another window may have shown something newer.
      if (!isQuestUnseen(now, { id, updatedAt })) return
      writeQuestState(key, { ...now, seen: { ...now.seen, [id]: updatedAt } })
      if (isShared) void shareSeen(key).catch(() => undefined)
    },
  }
}
