import { useLocation, useRouter } from '@tanstack/react-router'
import { useEffect, useRef, useState } from 'react'
import { toast } from '#platform/toasts.ts'
import { useRoomLink, useSeat, useTable } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { countOf, cutText } from '#model/base/text.ts'
import { isToldAfter } from '#model/rules/answers/answer.ts'
import { withReturnParam } from '#shell/links/app-paths.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { rememberTold, type ToldNews } from '#storage/device/told-news.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isPreviewing } from '#storage/state/preview.ts'
import { isTalkingWith } from '#world/talk/talking-with.ts'
import { awayScope, noteCall } from './away-news.ts'
import { type PlayerNews, playerNews, poolNews } from './player-news.ts'

/** The map turns to where the DM calls, and shows the way and its days, and the outcome of a vote. A message would lie over that. */
const isToldByMap = ({ kind, status }: PlayerNews) =>
  kind === 'scene' || kind === 'days' || kind === 'zone' || (kind === 'journey' && status !== 'denied')

/** More messages don't show beside each other, and Home lists all of it. */
const mostApart = 3

const roomForLines = 140

const cutLines = (lines: readonly string[]) => {
  const text = lines.join(' · ')
  return text.length > roomForLines ? `${cutText(text, roomForLines)}…` : text
}

/** What a message has room for: of news, the latest that nobody has read, since it joins at the end what was told minutes ago. */
function linesInSight({ kind, lines = [] }: PlayerNews, read: number): string {
  const isLate = (index: number) => index >= read && lines.slice(index).join(' · ').length <= roomForLines
  return cutLines(lines.slice(kind === 'news' ? lines.findIndex((_, index) => isLate(index)) : 0))
}

/** Tells a player on whatever screen what the DM answered, that days passed, and of new treasure. Home has a list of it. */
export function NewsNotifier() {
  const { purseIds } = useSeat()
  const { joined, code } = useRoomLink()
  const router = useRouter()
  const here = useLocation({ select: ({ href }) => href })
  const isOnMap = useLocation({ select: ({ pathname }) => pathname === '/maps' })
  const isHome = useLocation({
    select: ({ pathname, search }) => pathname === '/' && ((search as { view?: string }).view ?? 'home') === 'home',
  })
  const table = useTable()
  const scope = JSON.stringify([joined ? code : getActiveCampaignId(), purseIds])
  const memory = useRef<ToldNews<string>>(undefined)
  const shown = useRef<readonly string[]>([])
  /** How much of each news that goes on was read before its message opened. */
  const read = useRef(new Map<string, number>())
  /** The map shows them to the eye alone. */
  const [daysOnMap, hearDays] = useState('')

  useEffect(() => {
    if (!table) return
    const news = [...playerNews(table, purseIds), ...poolNews(table)]
    const keyOf = ({ kind, id }: { kind: string; id: string }) => `${kind}:${id}`
    const toldNews = (memory.current ??= rememberTold('news'))
    const told = toldNews.recall(scope)
    // What a character loses sight of while it is away from the party is no news afterwards.
    toldNews.note(scope, new Map([...(told ?? []), ...news.map((entry) => [keyOf(entry), entry.status] as const)]))
    // An offer that was answered, or taken back, is one no more, and a new map may be where everybody is called by now. And
    // what came while Home was opening is listed there.
    const isToTell = (key: string) => !isHome && news.some((entry) => keyOf(entry) === key && !entry.toldByOther)
    for (const key of shown.current) if (!isToTell(key)) toast.dismiss(key)
    shown.current = shown.current.filter(isToTell)
    if (!told || isHome) return
    const view = (href: string) => ({
      label: 'View',
      onClick: () => {
        const { pathname, search, hash } = withReturnParam(href, here)
        navigateTo(router, pathname + search + hash)
      },
    })
    const unknown = news.filter((entry) => {
      const known = told.get(keyOf(entry))
      return !entry.toldByOther && (known === undefined || isToldAfter(known, entry.status))
    })
    const days = isOnMap && unknown.find(({ kind }) => kind === 'days')
    if (days) hearDays([days.text, ...(days.lines ?? [])].join(' · '))
    const fresh = unknown.filter(
      (entry) => !(entry.npcId && isTalkingWith(entry.npcId)) && !(isOnMap && isToldByMap(entry)),
    )
    if (fresh.length > mostApart) {
      const description = cutLines(fresh.map(({ text }) => text))
      toast(countOf(fresh.length, 'thing is new', 'things are new'), {
        description,
        duration: 20_000,
        action: view('/'),
      })
      return
    }
    shown.current = [...shown.current, ...fresh.map(keyOf)]
    const open = new Set(toast.getToasts().map(({ id }) => id))
    for (const entry of fresh) {
      const key = keyOf(entry)
      if (!open.has(key)) read.current.set(key, Number(told.get(key)) || 0)
      // Whoever is where it leads sees it there, and goes on pressing what it lies over.
      const isThere = !isOnMap && here.startsWith(entry.href)
      toast(entry.text, {
        id: key,
        ...(entry.lines && { description: linesInSight(entry, read.current.get(key) ?? 0) }),
        // Whether the party let somebody go is there to be read.
        ...(!isThere && { duration: entry.kind === 'zone' ? Infinity : 20_000, action: view(entry.href) }),
      })
    }
  }, [table, purseIds, scope, isHome, isOnMap, here, router])
  const { campaign, seatId } = awayScope(useRoomState(), purseIds)
  useEffect(() => {
    if (table && isOnMap && !isPreviewing()) noteCall(table, purseIds, { campaign, seatId })
  }, [table, purseIds, campaign, seatId, isOnMap])
  if (!isOnMap || !daysOnMap) return null
  return (
    <p role="status" className="read-aloud">
      {daysOnMap}
    </p>
  )
}
