import { startTransition, useEffect, useMemo, useState } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { areBooksRead, rememberBooks } from '#model/rules/finance/health/archived-books.ts'
import { countPast, type EconomyView, economyView } from '#model/rules/finance/health/economy-view.ts'
import { type Learned, useUnreadArchives } from './use-archives.ts'

const books: Learned<'books'> = { name: 'books', isKnown: areBooksRead, remember: rememberBooks }

/** Where the party's money came from and went; until every ended session is read, how many aren't. */
export function useEconomyView(table: CampaignTable): EconomyView | { unread: number } {
  const unread = useUnreadArchives(books)
  const isReady = usePastCounted(table, unread === 0) && unread === 0
  return useMemo(() => (isReady ? economyView(table) : { unread }), [isReady, unread, table])
}

/** Years of lines are gone through after the screen has shown: first the ended sessions, then apart from them the rest. */
function usePastCounted(table: CampaignTable, isRead: boolean): boolean {
  const [isCounted, setCounted] = useState(false)
  const isLeft = isRead && !isCounted
  useEffect(() => {
    if (!isLeft) return undefined
    const wait = setTimeout(() => {
      countPast(table)
      startTransition(() => setCounted(true))
    })
    return () => clearTimeout(wait)
  }, [isLeft, table])
  return isCounted
}
