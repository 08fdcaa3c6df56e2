import { must, refuse } from '#model/base/refusal.ts'
import { downloadJson } from '#platform/save-file.ts'
import { deviceBackupFileName } from '#storage/backup/backup-names.ts'
import { backupSummary, type BackupSummary } from '#storage/backup/backup-summary.ts'
import type { CampaignBackup } from '#storage/backup/campaign-backup.ts'
import { type DeviceBackup, listDeviceBackups, saveDeviceBackup } from '#storage/backup/device-backups.ts'
import { isLockedFile, unpackedFile } from '#storage/backup/packed-file.ts'
import { parseCampaignBackup } from '#storage/backup/parse-backup.ts'
import { backupCampaignKey, markCampaignDownloaded } from '#storage/device/backup-keys.ts'
import { isLockedSave, unlockSave } from '#storage/lock/locked-save.ts'
import { mayUseSaves, savesAskPassword } from '#storage/lock/seat-lock.ts'
import { assertSameBackupContext, type BackupContext, readBackupContext } from './backup-context.ts'
import { exportOpenCampaign } from './download-campaign.ts'
import { lockedAsNeeded, replaceCampaign } from './restore-file.ts'

interface SaveAction {
  kind: 'save'
  name: string
  download: boolean
}

interface ImportAction {
  kind: 'import'
  name: string
  value: unknown
}

interface CopyAction<Kind extends 'load' | 'preview' | 'export'> {
  kind: Kind
  save: DeviceBackup
}

/** What is looked through before it is done. */
type ReviewedAction = ImportAction | CopyAction<'load'> | CopyAction<'preview'>

/** What can be done with copies of a campaign. */
export type BackupAction = SaveAction | ReviewedAction | CopyAction<'export'>

export interface BackupPasswords {
  campaign?: string
  /** Where the file was locked with another one. */
  file?: string
}

/** A file that was looked through, before anything is done with it. */
export interface BackupReview {
  operation: ReviewedAction['kind']
  name: string
  encrypted: boolean
  summary: BackupSummary
  /** Does it, unless the campaign changed meanwhile. */
  commit: () => Promise<void>
}

const fileOf = (action: BackupAction) =>
  action.kind === 'save' ? undefined : action.kind === 'import' ? action.value : action.save.file

export async function needsPassword(action: BackupAction): Promise<boolean> {
  const { lock } = await readBackupContext()
  return savesAskPassword(lock) || isLockedFile(fileOf(action))
}

export function isLockedAction(action: BackupAction): boolean {
  return isLockedFile(fileOf(action))
}

/** The copy as it is now: another window may have removed it. */
export async function findAgain<Action extends BackupAction>(action: Action): Promise<Action> {
  if (!('save' in action)) return action
  const save = (await listDeviceBackups()).find(({ id }) => id === action.save.id)
  return save ? { ...action, save } : refuse('This backup was removed. Refresh the backup list.')
}

/** Looks a file through, and gives what would come of using it. */
export async function reviewBackup(action: ReviewedAction, passwords: BackupPasswords = {}): Promise<BackupReview> {
  const context = await openContext(passwords)
  const { name } = action.kind === 'import' ? action : action.save
  const source = await unpackedFile(fileOf(action))
  const backup = await openBackupFile(source, passwords)
  const summary = await backupSummary(backup)
  const copy = action.kind === 'import' ? await lockedAsNeeded(backup, context, passwords.campaign) : backup
  await assertSameBackupContext(context)
  return {
    operation: action.kind,
    name,
    encrypted: isLockedSave(source),
    summary,
    async commit() {
      await assertSameBackupContext(context)
      const { campaignId } = context
      if (action.kind === 'import')
        await saveDeviceBackup({ name, capturedAt: summary.capturedAt, campaignId, file: copy })
      if (action.kind === 'load') await replaceCampaign(backup, passwords.campaign)
    },
  }
}

export type SavedHow = 'on-device' | 'as-file' | 'not-shared'

/** Keeps the open campaign as it is now, and hands it out as a file when asked to. */
export async function saveBackup({ name, download }: SaveAction, passwords: BackupPasswords = {}): Promise<SavedHow> {
  const context = await openContext(passwords)
  const campaignKey = backupCampaignKey()
  const file = await lockedAsNeeded(await exportOpenCampaign(), context, passwords.campaign)
  const save = await saveDeviceBackup({ name, campaignId: context.campaignId, file })
  if (!download) return 'on-device'
  const isSaved = await downloadJson(deviceBackupFileName(save.name, save.savedAt), file)
  if (isSaved) markCampaignDownloaded(campaignKey)
  return isSaved ? 'as-file' : 'not-shared'
}

/** Hands a copy out as a file; false when the user thought better of it. */
export async function exportBackup({ save }: CopyAction<'export'>, passwords: BackupPasswords = {}): Promise<boolean> {
  const context = await openContext(passwords)
  const file = await lockedAsNeeded(
    await openBackupFile(await unpackedFile(save.file), passwords),
    context,
    passwords.campaign,
  )
  return downloadJson(deviceBackupFileName(save.name, save.capturedAt ?? save.savedAt), file)
}

async function openContext({ campaign }: BackupPasswords): Promise<BackupContext> {
  const context = await readBackupContext()
  must(await mayUseSaves(context.lock, campaign), 'That password does not match this save.')
  return context
}

/** Looks through a file, which is locked perhaps. Nothing that is stored changes. */
export async function openBackupFile(
  file: unknown,
  { campaign, file: own }: BackupPasswords = {},
): Promise<CampaignBackup> {
  if (!isLockedSave(file)) return parseCampaignBackup(file)
  const password = own || campaign || refuse('Enter the password for this campaign.')
  return parseCampaignBackup(await unlockSave(file, password))
}
