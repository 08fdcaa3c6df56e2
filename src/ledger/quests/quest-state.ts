import { useSyncExternalStore } from 'react'
import { isRecord } from '#model/base/is-record.ts'
import type { Quest } from '#model/records/quests/quest.ts'
import { keepValue, type KeptKey, ownersKey, parseValue, readValue } from '#platform/device-values.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { useSeat } from '../use-ledger.ts'
import type { Rights } from '#model/records/actor.ts'

/** What a seat remembers of its quests, on this device alone. */
interface QuestState {
  /** The quest that it follows. */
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

function subscribe(listener: () => void): () => void {
  window.addEventListener(changed, listener)
  window.addEventListener('storage', listener)
  return () => {
    window.removeEventListener(changed, listener)
    window.removeEventListener('storage', listener)
  }
}

export function useQuestState() {
  const key = questStateKey(useSeat())
  const state = useSyncExternalStore(subscribe, () => readQuestState(key))
  return {
    state,
    /** Follows a quest, or none. */
    follow: (questId?: string): void => {
      writeQuestState(key, { seen: readQuestState(key).seen, ...(questId && { follow: questId }) })
    },
    markSeen: ({ id, updatedAt }: Pick<Quest, 'id' | 'updatedAt'>): void => {
      const now = readQuestState(key)
      // Another window may have shown something newer.
      if (isQuestUnseen(now, { id, updatedAt }))
        writeQuestState(key, { ...now, seen: { ...now.seen, [id]: updatedAt } })
    },
  }
}
