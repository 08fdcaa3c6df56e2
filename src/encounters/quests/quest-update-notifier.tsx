/*
 * Draws nothing and raises a single toast when the quests differ from what this reader was last
 * told. The effect compares the remembered account with the current quests, notes the new account,
 * and lets `toldAlone` word one change or `toldTogether` several.
 */
import { useLocation, useRouter } from '@tanstack/react-router'
import { useEffect, useRef } from 'react'
import { toast } from '#platform/toasts.ts'
import { questStateKey } from '#ledger/quests/quest-state.ts'
import { useLedgerValue, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { countOf, cutText, joinNames } from '#model/base/text.ts'
import {
  campaignQuests,
  diffQuestUpdates,
  latestSharedNote,
  type QuestUpdate,
} from '#model/rules/quests/quest-lists.ts'
import { withReturnParam } from '#shell/links/app-paths.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { rememberTold, type ToldNews } from '#storage/device/told-news.ts'
import { questLogPath } from './quest-views.tsx'

/** Tells a player what changed in the quests while the application is open. */
export function QuestUpdateNotifier() {
  const seat = useSeat()
  const { joined, code } = useRoomLink()
  const router = useRouter()
  const here = useLocation({ select: ({ href }) => href })
  const quests = useLedgerValue(campaignQuests)
  // What was told is remembered per seat and per room, or under `device` outside a room, so the
  // account of one isn't compared with the quests of another.
  const scope = `${questStateKey(seat)}:${joined ? code : 'device'}`
  const memory = useRef<ToldNews<number>>(undefined)

  useEffect(() => {
    if (!quests || seat.role === 'dm') return
    const toldNews = (memory.current ??= rememberTold('quests'))
    const { next, changed } = diffQuestUpdates(toldNews.recall(scope), quests)
    // Noted before the return below, so a look without changes is remembered too. The effect also
    // runs again when `here` changes, and then finds nothing left to tell.
    toldNews.note(scope, next)
    const [first, ...others] = changed
    if (!first) return
    const { title, text, path } = others.length > 0 ? toldTogether(changed) : toldAlone(first)
    // The id is made of the changed quests and their update times, so the same set of changes
    // replaces its toast instead of adding a second one.
    toast(title, {
      id: changed.map(({ quest }) => `quest-${quest.id}-${quest.updatedAt}`).join(),
      description: cutText(text, 140) || undefined,
      action: {
        label: 'View',
        onClick: () => {
          const { pathname, search } = withReturnParam(path, here, true)
          navigateTo(router, pathname + search)
        },
      },
    })
  }, [quests, scope, seat.role, router, here])
  return null
}

function toldAlone({ quest, isNew }: QuestUpdate) {
  const title = `${isNew ? 'New quest' : 'Quest updated'} · ${quest.title}`
  const note = latestSharedNote(quest)
  // A note that only repeats the title is dropped: "New quest · Rats" becomes "New quest: Rats"
  // for the comparison. Only the first separator is replaced, so one inside the quest's own title
  // stays.
  return { title, text: title.replace(' · ', ': ') === note ? '' : note, path: questLogPath(quest.id) }
}

function toldTogether(changed: readonly QuestUpdate[]) {
  const title = changed.every(({ isNew }) => isNew)
    ? countOf(changed.length, 'new quest')
    : countOf(changed.length, 'quest updated', 'quests updated')
  return { title, text: joinNames(changed.map(({ quest }) => quest.title)), path: questLogPath() }
}
