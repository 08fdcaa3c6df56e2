import { useLocation } from '@tanstack/react-router'
import { isPartySheet } from '#ledger/sheets/sheet-requests.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { keepValue, readValue } from '#platform/device-values.ts'
import { useChangeSearch } from '#shell/links/use-change-search.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { verifiedAccountId } from '#storage/state/verified-account.ts'
import type { SheetLibrary } from './use-sheet-library.ts'

/**
 * The sheet that is open, by its id: the address names it; else it is the last one that this window had open in the same
 * campaign and seat, or the first.
 */
export function useChosenCharacter({ characters = [], isLoading, hasAccount }: SheetLibrary) {
  const { role, purseIds } = useSeat()
  const { code } = useRoomLink()
  const changeSearch = useChangeSearch()
  const asked = useLocation({ select: ({ search }) => (search as { id?: string }).id })
  const scope = [getActiveCampaignId(), code ?? '', '', role, purseIds.join(',')].join(':')
  const key = `velto.character.selection:${verifiedAccountId() || 'guest'}:${scope}`
  const known = (id: string | null | undefined) => {
    if (!id || id.length > 256) return undefined
    const listed = characters.find((character) => character.id === id || character.profileId === id)
    if (listed) return listed.id
    // What isn't of this campaign, the account knows: while its list is on its way, the sheet may open already.
    return hasAccount && !isPartySheet(id) && (isLoading || id.startsWith('campaign:')) ? id : undefined
  }
  const chosen = known(asked) ?? known(readValue(key, 'sessionStorage')) ?? characters[0]?.id
  const keep = (id: string) => keepValue(key, id, 'sessionStorage')
  const choose = (id: string) => {
    keep(id)
    changeSearch({ id })
  }
  return { chosen, choose, keep }
}
