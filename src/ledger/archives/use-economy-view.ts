import { useDeferredValue, useMemo } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { areBooksRead, rememberBooks } from '#model/rules/finance/health/archived-books.ts'
import { type EconomyView, economyView } from '#model/rules/finance/health/economy-view.ts'
import { type Learned, useUnreadArchives } from './use-archives.ts'

const books: Learned<'books'> = { name: 'books', isKnown: areBooksRead, remember: rememberBooks }

/** Where the party's money came from and went; until every ended session is read, how many aren't. */
export function useEconomyView(table: CampaignTable): EconomyView | { unread: number } {
  const unread = useUnreadArchives(books)
  // Years of lines are gone through after the screen has shown, and apart from drawing it.
  const isReady = useDeferredValue(unread === 0, false) && unread === 0
  return useMemo(() => (isReady ? economyView(table) : { unread }), [isReady, unread, table])
}
