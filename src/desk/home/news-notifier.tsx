import { useLocation, useRouter } from '@tanstack/react-router'
import { useEffect, useRef } from 'react'
import { toast } from 'sonner'
import { useLedgerValue, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { withReturnParam } from '#shell/links/app-paths.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isTalkingWith } from '#world/talk/talking-with.ts'
import { isToldAfter, type PlayerNews, playerNews } from './player-news.ts'

const wholeTable = (table: CampaignTable) => table

/** The map shows the way and its days, and the outcome of a vote. A message would lie over that. */
const isToldByMap = ({ kind, status }: PlayerNews) =>
  kind === 'days' || kind === 'zone' || (kind === 'journey' && status !== 'denied')

/** Tells a player on whatever screen what the DM answered, and that days passed. Home has a list of it. */
export function NewsNotifier() {
  const { purseIds } = useSeat()
  const { joined, code } = useRoomLink()
  const router = useRouter()
  const here = useLocation({ select: ({ href }) => href })
  const isOnMap = useLocation({ select: ({ pathname }) => pathname === '/maps' })
  const isHome = useLocation({
    select: ({ pathname, search }) => pathname === '/' && ((search as { view?: string }).view ?? 'home') === 'home',
  })
  const table = useLedgerValue(wholeTable)
  const scope = JSON.stringify([joined ? code : getActiveCampaignId(), purseIds])
  const last = useRef<{ scope: string; told: ReadonlyMap<string, string> }>(undefined)

  useEffect(() => {
    if (!table) return
    const news = playerNews(table, purseIds)
    const keyOf = ({ kind, id }: { kind: string; id: string }) => `${kind}:${id}`
    const told = last.current?.scope === scope ? last.current.told : undefined
    // What a character loses sight of while it is away from the party is no news afterwards.
    last.current = {
      scope,
      told: new Map([...(told ?? []), ...news.map((entry) => [keyOf(entry), entry.status] as const)]),
    }
    if (!told || isHome) return
    for (const entry of news) {
      const { text, href, npcId, status } = entry
      const known = told.get(keyOf(entry))
      if ((known !== undefined && !isToldAfter(known, status)) || (npcId && isTalkingWith(npcId))) continue
      if (isOnMap && isToldByMap(entry)) continue
      toast(text, {
        id: keyOf(entry),
        // Whether the party let somebody go is there to be read.
        duration: entry.kind === 'zone' ? Infinity : 20_000,
        action: {
          label: 'View',
          onClick: () => {
            const { pathname, search, hash } = withReturnParam(href, here)
            navigateTo(router, pathname + search + hash)
          },
        },
      })
    }
  }, [table, purseIds, scope, isHome, isOnMap, here, router])
  return null
}
