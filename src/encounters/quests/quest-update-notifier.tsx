import { useLocation, useRouter } from '@tanstack/react-router'
import { useEffect, useRef } from 'react'
import { toast } from 'sonner'
import { questStateKey } from '#ledger/quests/quest-state.ts'
import { useLedgerValue, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { cutText } from '#model/base/text.ts'
import { campaignQuests, diffQuestUpdates, latestSharedNote } from '#model/rules/quests/quest-lists.ts'
import { withReturnParam } from '#shell/links/app-paths.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { questLogPath } from './quest-views.tsx'

/** Tells a player what changed in the quests while the application is open. */
export function QuestUpdateNotifier() {
  const seat = useSeat()
  const { joined, code } = useRoomLink()
  const router = useRouter()
  const here = useLocation({ select: ({ href }) => href })
  const quests = useLedgerValue(campaignQuests)
  const scope = `${questStateKey(seat)}:${joined ? code : 'device'}`
  const last = useRef<{ scope: string; known: ReadonlyMap<string, number> }>(undefined)

  useEffect(() => {
    if (!quests || seat.role === 'dm') return
    const { next, changed } = diffQuestUpdates(last.current?.scope === scope ? last.current.known : undefined, quests)
    last.current = { scope, known: next }
    for (const { quest, isNew } of changed)
      toast(`${isNew ? 'New quest' : 'Quest updated'} · ${quest.title}`, {
        id: `quest-${quest.id}-${quest.updatedAt}`,
        description: cutText(latestSharedNote(quest), 140),
        action: {
          label: 'View',
          onClick: () => {
            const { pathname, search } = withReturnParam(questLogPath(quest.id), here, true)
            navigateTo(router, pathname + search)
          },
        },
      })
  }, [quests, scope, seat.role, router, here])
  return null
}
