import { findById } from '#model/base/index-of-id.ts'
import { onCharacterSheetChange } from '#rooms/account-service/character-sheet-change.ts'
import { getSeat } from '#storage/device/seat.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isPreviewing } from '#storage/state/preview.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { verifiedAccountId } from '#storage/device/whose.ts'
import { runEdit } from '../run.ts'
import { getSnapshot, subscribeSnapshot } from '../snapshot.ts'
import { readSheetLinks, type SheetLink } from './sheet-links.ts'
import { SheetRouter } from './sheet-router.ts'

/** The links of this campaign's characters that have no sheet yet; only the DM of this device's campaign fills them. */
function emptyLinks(): SheetLink[] {
  const { table } = getSnapshot()
  if (!table || roomLink().joined || getSeat().role !== 'dm' || isPreviewing()) return []
  return readSheetLinks(verifiedAccountId(), getActiveCampaignId()).filter(({ purseId }) => {
    const purse = findById(table.purses, purseId)
    return purse?.kind === 'character' && !purse.nonParty && !purse.sheet
  })
}

async function fill(links: readonly SheetLink[]): Promise<void> {
  const campaignId = getActiveCampaignId()
  const { characters } = await SheetRouter('sheets', {})
  for (const { sheetId, purseId } of links) {
    if (findById(characters, sheetId)?.campaign_code !== '') continue
    const { body } = await SheetRouter('sheets/detail', { id: sheetId })
    const isWanted = getActiveCampaignId() === campaignId && emptyLinks().some((link) => link.purseId === purseId)
    if (isWanted) await runEdit(({ importCharacterProfile }) => importCharacterProfile(purseId, sheetId, body, true))
  }
}

/** Gives characters without a sheet the one of the account that is linked to them, whenever there are such. */
export function fillLinkedCharacters(): () => void {
  let tried = ''
  const look = () => {
    const links = emptyLinks()
    const wanted = JSON.stringify([verifiedAccountId(), getActiveCampaignId(), links])
    if (links.length === 0 || wanted === tried) return
    tried = wanted
    // Without a network, the characters stay as they are until the next time.
    void fill(links).catch(() => {})
  }
  const leaveSnapshot = subscribeSnapshot(look)
  const leaveSheets = onCharacterSheetChange(() => {
    tried = ''
    look()
  })
  look()
  return () => {
    leaveSnapshot()
    leaveSheets()
  }
}
