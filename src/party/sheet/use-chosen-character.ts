import { useLocation } from '@tanstack/react-router'
import { useState } from 'react'
import { isPartySheet, partySheetId } from '#ledger/sheets/sheet-requests.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { keepValue, ownersKey, readValue } from '#platform/device-values.ts'
import { useChangeSearch } from '#shell/links/use-change-search.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { verifiedAccountId } from '#storage/device/whose.ts'
import { type CharacterChoice, type SheetLibrary, withoutCampaign } from './use-sheet-library.ts'

/**
 * The sheet that is open, by its id: the address names it; else it is the last one of the campaign that this window had open
 * in the same seat, the player's own, or the first. Whatever others do to the characters, it stays open until somebody
 * chooses another one.
 */
export function useChosenCharacter({ characters: all, isLoading, hasAccount, error }: SheetLibrary) {
  const characters = all ?? []
  const { role, purseIds } = useSeat()
  const { code = '', joined } = useRoomLink()
  const changeSearch = useChangeSearch()
  const asked = useLocation({ select: ({ search }) => (search as { id?: string }).id })
  const campaign = `${getActiveCampaignId()}:${code}`
  const scope = [campaign, '', role, purseIds.join(',')].join(':')
  const key = ownersKey`velto.character.selection:${verifiedAccountId() || 'guest'}:${scope}`
  const listed = (id: string) => characters.find((character) => character.id === id || character.profileId === id)
  const known = (id: string | null | undefined) => {
    if (!id || id.length > 256) return undefined
    const choice = listed(id)
    if (choice) return choice.id
    // What isn't of this campaign, the account knows: until its list is here, nobody else's sheet takes the place.
    const isAwaited = isLoading || error !== '' || id.startsWith('campaign:')
    return hasAccount && !isPartySheet(id) && isAwaited ? id : undefined
  }

  const place = `${campaign}:${asked}`
  const [shown, show] = useState<{ place: string; choice: CharacterChoice; isStandIn: boolean }>()
  const open = shown?.place === place ? shown.choice : undefined
  const isOwn = (id: string) => purseIds.some((purseId) => id === partySheetId(purseId))
  const own = characters.find(({ id }) => isOwn(id))
  /** The room has nobody for this player any more, whomever the account may still have. */
  const isUnseated = joined && role === 'player' && all !== undefined && !own
  // Whoever opens another window or device looks for the character they play, not for one that was only made last.
  const playing = characters.find(({ place }) => place !== withoutCampaign)
  const first = isUnseated ? undefined : (own ?? playing ?? characters[0])
  const last = known(readValue(key, 'sessionStorage'))
  // Whoever plays here and looked at another sheet, such as their familiar's, means their own by "your sheet".
  const wished = known(asked) ?? (own && last && !isOwn(last) ? undefined : last)
  // Without a connection, it takes a while until the account is known, and with it whom the address means.
  const isOpen = open !== undefined && !(shown?.isStandIn && wished)
  const chosen = isOpen ? (known(open.id) ?? open.id) : (wished ?? first?.id)
  const choice = chosen === undefined ? undefined : listed(chosen)
  if (choice && choice !== open) show({ place, choice, isStandIn: wished === undefined })

  const keep = (id: string) => keepValue(key, id, 'sessionStorage')
  const choose = (id: string) => {
    keep(id)
    changeSearch({ id })
  }
  /** The name of whoever was open and isn't among the characters any more. */
  const gone = isOpen && !choice && characters.length > 0 && !isUnseated ? open.name : undefined
  return { chosen, choose, keep, isOpen, gone, isUnseated }
}
