/*
 * Holds the longer conversations with the member around a shared campaign: resuming, exporting,
 * renaming and deleting. They ask first, then send the request, then refresh the library or report
 * a status; a refused `must` or a cancelled question stops them before the next step. Deletion
 * reuses the export, so both ways to a copy behave alike.
 */
import type { LibraryMember } from '#contract/accounts/account-operations.ts'
import { must } from '#model/base/refusal.ts'
import { cutText } from '#model/base/text.ts'
import { askConfirm, askPrompt } from '#platform/dialogs.ts'
import { fileNameText, isoDay } from '#platform/file-names.ts'
import { formatDay } from '#platform/format-moment.ts'
import { downloadJson } from '#platform/save-file.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { libraryCampaignName } from '#rooms/campaign-names.ts'
import { resumeMember } from '#rooms/resume-member.ts'
import { loadRoomTools } from '#rooms/resume-room.ts'
import { getRoomState, hasPendingCommands } from '#rooms/room-state-store.ts'
import { confirmContextChange } from '#shell/drafts/context-guard.ts'
import { backupToReplace, markCampaignDownloaded, roomSeatId } from '#storage/device/backup-keys.ts'
import { showChange } from '../lost-answer.ts'
import type { Account } from '../use-account.ts'
import { namesakesOf } from './campaign-filters.ts'

/*
 * What is done with a shared campaign of the library, each as one action of the account page.
 */

/** Goes on with a campaign on this device, as it is in the library by now. */
export async function resumeLibraryCampaign(code: string, account: Account): Promise<void> {
  // Comes before the refresh, so a member who stays with the present work causes no request.
  if (!(await confirmContextChange())) return
  // The row may have been drawn some time ago; seat, name and times are taken from the fresh list.
  const { members } = await account.refresh()
  const member = members.find((one) => one.code === code)
  must(member, 'This saved campaign is no longer available. Refresh My campaigns.')
  // The first namesake that has a seat and a later time, not necessarily the latest. Rooms without
  // a seat are passed over, since they can't be resumed.
  const newer = namesakesOf(member, members).find(({ role, updated_at }) => role && updated_at > member.updated_at)
  const name = libraryCampaignName(member)
  // Without a newer namesake this is true at once and no question appears.
  const isMeant =
    !newer ||
    (await askConfirm({
      title: `Open the older “${name}” (${code})?`,
      body: `Another campaign named “${name}” was opened or saved more recently (${newer.code}). These are separate rooms; portraits, loot and progress do not sync between them.`,
      confirmLabel: 'Open older entry',
    }))
  if (isMeant) await resumeMember(member)
}

export async function exportOnlineCampaign({ code, name }: LibraryMember, { showStatus }: Account): Promise<void> {
  showStatus('Preparing the download…')
  const { payload } = await accountRequest('campaign', { action: 'export', code })
  // The name is cut to 40 characters; if nothing usable is left of it, the code takes its place.
  const slug = cutText(fileNameText(name, '-'), 40) || code
  const isSaved = await downloadJson(`Coinreckoner-${slug}-${isoDay()}.json`, payload)
  must(isSaved, 'Share was dismissed. The campaign file was not saved.')
  // Noted after the check above, so a dismissed share doesn't count as a downloaded copy.
  markCampaignDownloaded(roomSeatId(code))
  showStatus('')
}

const longestName = 60

export async function renameCampaign({ code, name }: LibraryMember, account: Account): Promise<void> {
  const wanted = await askPrompt({
    title: 'Rename campaign',
    label: 'Campaign name in your library',
    defaultValue: name,
    confirmLabel: 'Rename',
    validate: (text) => (text.trim().length > longestName ? `Use at most ${longestName} characters.` : undefined),
  })
  // A cancelled or blank prompt changes nothing.
  if (!wanted?.trim()) return
  await accountRequest('campaign', { action: 'rename', code, name: wanted })
  await showChange(account.refresh())
}

export const copyLacksLibrary = 'Your own catalog and books aren’t in it: they stay on your device.'

/** Deletes a shared campaign for everybody, after its DM had every chance to keep a copy. */
export async function confirmCampaignDelete(member: LibraryMember, account: Account): Promise<void> {
  const { code, room_revision: revision } = member
  const name = libraryCampaignName(member)
  const { joined, role, code: openCode } = getRoomState()
  const isOpenHere = joined && openCode === code
  // Checked before the first question: deleting the room that is open here would lose commands not
  // yet submitted.
  must(!isOpenHere || !hasPendingCommands(), 'Submit or export pending changes before deleting this campaign.')

  // If the library isn't loaded, the list of backups is empty and the limit falls back to 3.
  const { backups = [], backupLimits } = account.library ?? {}
  const limit = backupLimits?.perCampaign ?? 3
  const replaced = backupToReplace(backups, roomSeatId(code), limit)
  const from = replaced && formatDay(replaced.created_at)
  const note = replaced
    ? ` Its recovery copy replaces your oldest online backup of ${name} from ${from} (“${replaced.name}”); online backups are limited to ${limit} per campaign.`
    : ''
  // Declining leads on to the prompt below; it doesn't cancel the deletion.
  const wantsCopy = await askConfirm({
    title: `Download ${name} before deleting it?`,
    body: `A downloaded file is the safest long-term copy. ${copyLacksLibrary}${note}`,
    confirmLabel: 'Download a copy',
    cancelLabel: 'Continue without downloading',
  })
  if (wantsCopy) {
    // A dismissed download throws here, so the deletion ends before its confirmation.
    await exportOnlineCampaign(member, account)
    const wantsReplaced =
      replaced &&
      (await askConfirm({
        title: 'Download the backup it replaces too?',
        body: `“${replaced.name}” from ${from} is removed when this campaign is deleted.`,
        confirmLabel: 'Download it first',
        cancelLabel: 'Continue',
      }))
    if (wantsReplaced) await (await import('../copies/transfers.ts')).downloadCloudBackup(replaced)
  }

  const confirm = await askPrompt({
    title: `Delete shared campaign ${name} for everyone?`,
    body: `A private cloud backup of its saved state will be kept. Device copies remain. Players lose the reports of its sessions, and their private journal notes.${note}`,
    label: `Type ${code} to confirm`,
    tone: 'danger',
    // A further chance to take a copy, for whoever declined the first one.
    copy: () => exportOnlineCampaign(member, account),
    confirmLabel: 'Delete campaign',
    validate: (text) => (text === code ? undefined : `Type ${code} exactly to delete.`),
  })
  // A second guard behind the prompt's validation, which also catches a cancelled prompt.
  if (confirm !== code) return

  account.showStatus('Saving a private cloud backup, then deleting the campaign…')
  // Room tools are loaded just for the room open on this device. For another one `room` is
  // undefined and the history step is skipped, whatever the role in the open room.
  const room = isOpenHere ? await loadRoomTools() : undefined
  if (role === 'dm') await room?.ensureHistoryForChange()
  let isDeleted = false
  // Sets the flag after the request has succeeded, so `finally` can tell a refused deletion from
  // trouble that came later.
  const deleteRoom = async () => {
    const order = { action: 'delete', code, confirm, revision, ...(replaced && { replace: replaced.id }) } as const
    await accountRequest('campaign', order)
    isDeleted = true
  }
  try {
    // An open room gets the deletion as a step of its disconnecting. If that throws after the
    // deletion, the library is refreshed, but the error goes on and the success message is
    // skipped.
    await (room ? room.disconnectRoom(true, deleteRoom) : deleteRoom())
  } finally {
    // The room is gone, whatever failed after that.
    if (isDeleted) await showChange(account.refresh())
  }
  account.showStatus('Shared campaign deleted. Its saved state is in Cloud backups.')
  account.selectTab('backups')
}
