import { useLocation } from '@tanstack/react-router'
import { partySheetId } from '#ledger/sheets/sheet-requests.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { keepValue, readValue } from '#platform/device-values.ts'
import { useChangeSearch } from '#shell/links/use-change-search.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { verifiedAccountId } from '#storage/state/verified-account.ts'

export interface CharacterChoice {
  id: string
  name: string
}

/**
 * The character whose sheet is open: the address names it; else it is the last one that this window had open in the same
 * campaign and seat, or the first.
 */
export function useChosenCharacter(characters: readonly CharacterChoice[]) {
  const { role, purseIds } = useSeat()
  const { code } = useRoomLink()
  const changeSearch = useChangeSearch()
  const asked = useLocation({ select: ({ search }) => (search as { id?: string }).id })
  const scope = [getActiveCampaignId(), code ?? '', '', role, purseIds.join(',')].join(':')
  const key = `velto.character.selection:${verifiedAccountId() || 'guest'}:${scope}`
  const known = (id: string | null | undefined) => characters.find((character) => partySheetId(character.id) === id)
  const chosen = known(asked) ?? known(readValue(key, 'sessionStorage')) ?? characters[0]
  const choose = (purseId: string) => {
    const id = partySheetId(purseId)
    keepValue(key, id, 'sessionStorage')
    changeSearch({ id })
  }
  return { chosen, choose }
}
