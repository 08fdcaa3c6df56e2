import { startTransition, useEffect, useMemo, useState } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { countPast, type EconomyView, economyView } from '#model/rules/finance/health/economy-view.ts'
import { sessionBooks } from '#model/rules/finance/health/money-books.ts'
import { useUnreadArchives } from './use-archives.ts'

/** Where the party's money came from and went; until every ended session is read, how many aren't. */
export function useEconomyView(table: CampaignTable): EconomyView | { unread: number } {
  const unread = useUnreadArchives('books', sessionBooks)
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
