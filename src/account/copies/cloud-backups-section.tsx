/*
 * Lets an account save the open campaign as a private cloud copy, and download, restore, preview
 * or delete the copies it has. The list comes from the library, and from it and the campaign's key
 * follows which copy the next save would replace; the notice, the question, the badge and the save
 * all use that same result. Work goes through the account's run, which receives the errors. The
 * code that moves whole campaigns is loaded only when one of these actions needs it.
 */
import { Download, Plus, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import type { AccountLibrary, LibraryBackup } from '#contract/accounts/account-operations.ts'
import { useCampaignName } from '#ledger/use-campaign-name.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerState, useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { countOf } from '#model/base/text.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { reloadHomeWithResume } from '#platform/navigation-resume.ts'
import { isAnswered } from '#rooms/account-service/is-answered.ts'
import { formatDay, formatMoment } from '#platform/format-moment.ts'
import { hostingLimitAdvice } from '#rooms/account-service/hosting-limit.ts'
import { confirmContextChange } from '#shell/drafts/context-guard.ts'
import { copyTellsAll } from '#storage/backup/backup-names.ts'
import { backupCampaignKey, backupToReplace, lastDownloadedAt } from '#storage/device/backup-keys.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { useHasNoCampaign } from '../campaigns/campaigns-panel.tsx'
import { showChange } from '../lost-answer.ts'
import type { Account } from '../use-account.ts'
import { BackupContentsPreview } from './backup-contents-preview.tsx'
import './cloud-backups.css'

interface CloudBackupsSectionProps {
  account: Account
  library: AccountLibrary
}

/** What reads and writes whole campaigns loads when somebody uses it. */
const loadTransfers = () => import('./transfers.ts')

/** The private copies of campaigns that the account keeps. */
export function CloudBackupsSection({ account, library }: CloudBackupsSectionProps) {
  const { busy, run, refresh, showStatus } = account
  const { backups, hosting } = library
  // A library that names no limits is treated as allowing 3 copies per campaign.
  const limit = library.backupLimits?.perCampaign ?? 3
  const { download } = useLedgerActions()
  const campaign = useOpenCampaign()
  // Tests for undefined and not for any empty value, because a key of null still belongs to a
  // campaign that can be saved.
  const isReady = campaign.key !== undefined
  // Other campaigns' copies don't count. With a limit of 3, three copies under this key yield the
  // oldest of them, while two yield none and the save replaces nothing.
  const replaced = backupToReplace(backups, campaign.key ?? null, limit)
  // Has no full stop, since the notice and the question each continue the sentence in their own
  // way.
  const replacement =
    replaced &&
    `This replaces your oldest online backup of ${campaign.name} from ${formatDay(replaced.created_at)} (“${replaced.name}”)`
  /** The backups before a save that got no answer: it may have arrived, and must not push out another one twice. */
  const unanswered = useRef<ReadonlySet<string>>(undefined)
  // Serves both the list and the "Download it first" button. The transfer returns its own closing
  // message, which replaces the one about preparing.
  const keep = (backup: LibraryBackup) =>
    run(async () => {
      showStatus('Preparing the download…')
      showStatus(await (await loadTransfers()).downloadCloudBackup(backup))
    })

  // Takes the campaign from the ledger on this device, not from a cloud copy, so it needs no
  // earlier save.
  async function downloadOpen() {
    showStatus('Preparing the download…')
    await download()
    showStatus(
      'A copy of the open campaign is downloaded. Keep it somewhere safe; Settings → Device backups → Import reads it.',
    )
  }

  // Goes in a fixed order: settle whether an earlier save arrived, ask about replacing, save,
  // reread the list, report. Each step can end the save before a copy is given up.
  async function save() {
    if (unanswered.current) {
      const known = unanswered.current
      // If this refresh fails, the error leaves save with the remembered ids still in place, so
      // the next press checks again rather than saving blindly.
      const { backups: latest } = await refresh()
      unanswered.current = undefined
      // Looks for a copy of this campaign that was not there before. If a was known and the list
      // now has a and b under the same key, then b is the save whose answer got lost.
      if (latest.some(({ id, campaign_key }) => campaign_key === campaign.key && !known.has(id))) {
        showStatus('Your last save had arrived, so the backup is there already. Save again to add a newer one.')
        // Stops rather than going on, because the copy to replace was worked out from the list
        // before the refresh. The next press starts from the list as it is then.
        return
      }
    }
    // Below the limit nothing is given up, so nothing is asked.
    const mayReplace =
      !replaced ||
      (await askConfirm({
        title: 'Replace your oldest online backup?',
        body: `${replacement}. Online backups are limited to ${limit} per campaign. Use Download it first to keep a copy on your device.`,
        confirmLabel: 'Save and replace',
      }))
    if (!mayReplace) return
    showStatus('Saving a private cloud backup…')
    try {
      // Sends the id of the copy to replace, or undefined when all are to stay.
      await (await loadTransfers()).saveCloudBackup(replaced?.id)
    } catch (fault) {
      // Only a fault without an answer leaves it open whether the copy was made. The ids come from
      // the list as it stood before this save, so a copy that did arrive will stand out as new.
      if (!isAnswered(fault)) unanswered.current = new Set(backups.map(({ id }) => id))
      // Run must still learn of the failure; remembering the ids only prepares the next press.
      throw fault
    }
    await showChange(refresh())
    // Still refers to the copy found before the save, even though the list has been reread since.
    const rest = replaced
      ? `It replaced “${replaced.name}” from ${formatDay(replaced.created_at)}.`
      : 'Earlier backups were kept.'
    showStatus(`A new private cloud backup is saved. ${rest}`)
  }

  return (
    <section id="account-backups" className="account-shelf">
      <header className="account-shelf-head">
        <p className="caps hint">PRIVATE TO YOUR ACCOUNT</p>
        <h2 className="heading">Cloud backups</h2>
      </header>
      <div data-tone="paper" className="sheet account-slip">
        <Button variant="primary" className="account-great" disabled={busy || !isReady} onClick={() => void run(save)}>
          <Plus className="ico" aria-hidden />
          Save current campaign
        </Button>
        <Button variant="secondary" disabled={busy || !isReady} onClick={() => void run(downloadOpen)}>
          <Download className="ico" aria-hidden />
          Download a copy
        </Button>
        {replaced && (
          <div role="status" data-testid="backup-rotation-notice" className="copies-next">
            <p>{replacement} when you save again.</p>
            <Button variant="secondary" disabled={busy} onClick={() => void keep(replaced)}>
              Download it first
            </Button>
          </div>
        )}
      </div>
      <div className="account-shelf-list copies">
        {backups.length === 0 && <p>No cloud backups yet. Local saves are still available in the app’s settings.</p>}
        <ul>
          {backups.map((backup) => (
            <Copy
              key={backup.id}
              backup={backup}
              isNext={backup === replaced}
              account={account}
              hosting={hosting}
              onDownload={() => void keep(backup)}
            />
          ))}
        </ul>
      </div>
      <div className="small account-shelf-notes copies-notes">
        <div data-testid="backup-limit-note">
          <p className="hint">
            Online backups are limited to {limit} per campaign. A downloaded file is the safest long-term copy: keep one
            on your device or another drive. Settings <span className="arrow">→</span> Device backups{' '}
            <span className="arrow">→</span> Import reads it. {copyTellsAll}
          </p>
          {campaign.key !== undefined && <LastDownload campaignKey={campaign.key} name={campaign.name} />}
        </div>
        <p className="hint">
          Cloud backups are recovery copies you make by hand, apart from live campaigns. Each save keeps a new version,
          and restoring one makes a new device campaign. PDFs and extracted reference content stay on the device;
          password-protected campaigns use the encrypted device tools. Copies made when a shared campaign is deleted
          also offer shared recovery, with encounter and roll history: such a room starts with only the DM and stays
          view-only until play resumes. Earlier import proposals and account links are kept in recovery records, and
          players must be invited again.
        </p>
      </div>
    </section>
  )
}

/** The campaign of which the next copy is made; it has a key only where its DM can make one now. */
function useOpenCampaign(): { name: string; key?: string | null } {
  // All hooks are called whatever the role, and the name is chosen afterwards: that of a joined
  // room first, then the device's own name for the campaign, then a general phrase.
  const ownName = useCampaignName()
  const { joined, campaignName } = useRoomState()
  const { ready } = useLedgerState()
  const isDm = useSeat().role === 'dm'
  const name = (joined && campaignName) || ownName || 'this campaign'
  // The key is left out, not set to null, for players and while the ledger isn't ready. That
  // absence is what disables saving and hides the line about the last download.
  return { name, ...(ready && isDm && { key: backupCampaignKey() }) }
}

/**
 * Thirty days in milliseconds: 30 × 86,400,000 = 2,592,000,000.
 */
const longAgo = 30 * 86_400_000

/**
 * Advises a fresh copy when this device has no download on record or the last one is more than
 * thirty days old. At exactly thirty days it doesn't yet.
 */
function LastDownload({ campaignKey, name }: { campaignKey: string | null; name: string }) {
  // Date.now is passed as an initializer and runs once at mounting, so the advice doesn't change
  // between renders.
  const [now] = useState(Date.now)
  const at = lastDownloadedAt(campaignKey)
  return (
    <p>
      {at === null
        ? `This device has not downloaded ${name} yet.`
        : `This device last downloaded ${name} on ${formatDay(at)}.`}
      {(at === null || now - at > longAgo) && ' Consider downloading a fresh copy.'}
    </p>
  )
}

/**
 * Takes hosting from the library because a shared restore needs room for another online campaign;
 * at the limit that button gives the reason why it is off.
 */
interface CopyProps extends Pick<AccountLibrary, 'hosting'> {
  backup: LibraryBackup
  /** The next save takes its place. */
  isNext: boolean
  account: Account
  /**
   * Given by the section, so that a download from the list and one from the replacement notice run
   * the same code.
   */
  onDownload: () => void
}

/**
 * One copy with its actions. Deleting hands removeFromLibrary a function that downloads this copy,
 * and the transfer code for it loads only if that function is called.
 */
function Copy({
  backup,
  isNext,
  account: { busy, run, showStatus, removeFromLibrary },
  hosting,
  onDownload,
}: CopyProps) {
  const { id, name, created_at, shared_recovery } = backup
  const hasNoCampaign = useHasNoCampaign()

  // Restores in one of two ways: the shared records into a room, or the copy as a separate device
  // campaign. Without a campaign on this device it does neither and reloads the home page instead.
  async function restore(isShared: boolean) {
    // The gate before the device's own campaign has the same list.
    if (hasNoCampaign) return reloadHomeWithResume()
    // Loaded before any question, so a failed import ends the restore before the user has agreed
    // to anything.
    const { assertMayRestore, confirmRestore, restoreBackupAsNew, restoreSharedRecords } = await loadTransfers()
    // Its result isn't used, so it can stop the restore only by throwing. It stands first to spare
    // the user questions about a restore that can't happen.
    assertMayRestore(isShared)
    // Asked before the copy is read, so a refusal here costs no download and leaves the status
    // untouched.
    if (!(await confirmContextChange())) return
    showStatus('Reading the backup…')
    // Gets the id and the kind of restore, and the user's answer decides whether anything is
    // restored at all.
    const isSure = await confirmRestore(id, isShared)
    showStatus(isSure ? 'Restoring the backup…' : '')
    if (!isSure) return
    // Only the restore as a device campaign is given the copy's name; the shared one works from
    // the id alone.
    await (isShared ? restoreSharedRecords(id) : restoreBackupAsNew(id, name))
  }

  return (
    <li className="copies-copy">
      <div className="min-w-0">
        <h3 className="copies-name">{name}</h3>
        <p className="small hint">
          <time dateTime={new Date(created_at).toISOString()}>{formatMoment(created_at)}</time>{' '}
          {isNext && <Badge tone="strong">Replaced by your next save of this campaign</Badge>}
        </p>
      </div>
      <div className="copies-acts">
        {shared_recovery && (
          <Button
            variant="secondary"
            disabled={busy}
            offBecause={
              hosting.atLimit
                ? `You can host up to ${countOf(hosting.limit, 'online campaign')}. ${hostingLimitAdvice}`
                : undefined
            }
            onClick={() => void run(() => restore(true))}
          >
            Restore shared records
          </Button>
        )}
        <Button variant="secondary" disabled={busy} onClick={() => void run(() => restore(false))}>
          Restore as new
        </Button>
        <Button variant="ghost" aria-label={`Download ${name}`} disabled={busy} onClick={onDownload}>
          <Download className="ico" aria-hidden />
          Download
        </Button>
        <IconButton
          label={`Delete backup ${name}`}
          disabled={busy}
          onClick={() =>
            void run(() =>
              removeFromLibrary('backup', id, async () => (await loadTransfers()).downloadCloudBackup({ id })),
            )
          }
        >
          <Trash2 className="ico" aria-hidden />
        </IconButton>
      </div>
      <BackupContentsPreview id={id} shared={shared_recovery} />
    </li>
  )
}
