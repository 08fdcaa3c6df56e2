import { useCallback, useMemo } from 'react'
import type { SheetCampaign } from '#contract/accounts/sheets.ts'
import type { DeviceSheetCampaign } from '#ledger/sheets/assign-sheet.ts'
import { partySheetId } from '#ledger/sheets/sheet-requests.ts'
import { tellApart } from '#model/base/tell-apart.ts'
import { useAccountSheets } from '#ledger/sheets/use-account-sheets.ts'
import { useLedgerValue, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { canViewSheet } from '#model/rules/party/can-view-sheet.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { getActiveCampaign } from '#storage/state/active-campaign.ts'

/** The place of an account's character that plays nowhere. */
export const withoutCampaign = 'my account'

export interface CharacterChoice {
  /** The sheet's. */
  id: string
  name: string
  /** The account's character that a campaign's plays. */
  profileId?: string | undefined
  /** Where it plays: "this campaign", another one's name, or "my account". */
  place: string
}

export interface SheetLibrary {
  /** Undefined while the campaign is being read. */
  characters: readonly CharacterChoice[] | undefined
  campaigns: readonly SheetCampaign[]
  /** This device's campaign, where account characters can play in it. */
  device: DeviceSheetCampaign | undefined
  hasAccount: boolean
  /** Whether the account may have more characters than are here yet. */
  isLoading: boolean
  error: string
  reload: () => void
}

/** All characters whose sheets can be opened here: those of the campaign that this seat may see, and the account's. */
export function useSheetLibrary(): SheetLibrary {
  const seat = useSeat()
  const { joined, code = '' } = useRoomLink()
  const { list, ...account } = useAccountSheets()
  const inCampaign = useLedgerValue(
    useCallback(
      (table: CampaignTable) =>
        pursesToChoose(table)
          .filter((purse) => purse.kind === 'character' && canViewSheet(table, purse, seat))
          .map(({ id, name, profileId }) => ({ id, name, profileId })),
      [seat],
    ),
  )
  const characters = useMemo(() => {
    if (!inCampaign) return undefined
    const sheets = list?.characters ?? []
    /** The account's character that plays as this one: a room knows that better than what was copied into it. */
    const profileOf = (purse: (typeof inCampaign)[number]) =>
      joined ? sheets.find((sheet) => sheet.campaign_code === code && sheet.purse_id === purse.id)?.id : purse.profileId
    const here = inCampaign.map((purse) => ({
      id: partySheetId(purse.id),
      name: purse.name,
      profileId: profileOf(purse),
      place: 'this campaign',
    }))
    const elsewhere = sheets.filter(({ id }) => !here.some(({ profileId }) => profileId === id))
    const placeOf = (code: string) =>
      list?.campaigns.find((campaign) => campaign.code === code)?.name ?? withoutCampaign
    return tellApart([
      ...here,
      ...elsewhere.map(({ id, body, campaign_code }) => ({ id, name: body.name, place: placeOf(campaign_code) })),
    ])
  }, [inCampaign, list, joined, code])
  const { id: campaignId, name } = getActiveCampaign()
  const device =
    list && inCampaign && !joined
      ? {
          campaignId,
          name,
          ownerId: list.userId,
          purses: inCampaign,
        }
      : undefined
  return { ...account, characters, campaigns: list?.campaigns ?? [], device }
}
