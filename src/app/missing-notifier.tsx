import { useLocation } from '@tanstack/react-router'
import { useEffect } from 'react'
import { isPartySheet, partySheetId } from '#ledger/sheets/sheet-requests.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { campaignQuests } from '#model/rules/quests/quest-lists.ts'
import { toast } from '#platform/toasts.ts'
import { readAppUrl } from '#shell/links/app-paths.ts'

/** What has just been made may still be on its way to this device. */
const patience = 3000

/** Says so where a link leads to something that isn't there: its screen shows a list, or something else of the kind. */
export function MissingNotifier() {
  const address = useLocation({ select: ({ href }) => href })
  useEffect(() => {
    const timer = setTimeout(() => {
      const { table } = getSnapshot()
      if (table && isMissing(table, address))
        toast('What this link leads to isn’t here. It may be gone, hidden, or part of another campaign.', {
          duration: 20_000,
        })
    }, patience)
    return () => clearTimeout(timer)
  }, [address])
  return null
}

/** Whether an address names a record that the campaign doesn't have. Shops, people and encounters have their own words for it. */
export function isMissing(table: CampaignTable, address: string): boolean {
  const { pathname, searchParams } = readAppUrl(address)
  const { world, factions = [] } = table.journal
  const isNoneOf = (records: readonly { id: string }[], id: string | null) =>
    id !== null && id !== 'new' && findById(records, id) === undefined
  switch (pathname) {
    case '/maps':
      return isNoneOf(world?.maps ?? [], searchParams.get('map'))
    case '/features/quests':
      return isNoneOf(campaignQuests(table), searchParams.get('quest'))
    case '/features/factions':
      return isNoneOf(
        factions.filter(({ deleted }) => !deleted),
        searchParams.get('faction'),
      )
    case '/characters': {
      const sheetId = searchParams.get('id') ?? ''
      return isPartySheet(sheetId) && table.purses.every(({ id }) => partySheetId(id) !== sheetId)
    }
    default:
      return false
  }
}
