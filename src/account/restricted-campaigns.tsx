/*
 * Offers a backup file of each campaign on this device that belongs to the given account. It picks
 * them from the device's registry by owner and shows nothing if there are none. Each button
 * exports one database, saves the file and then reports success, all inside the account's run,
 * which also receives any failure.
 */
import { useState } from 'react'
import { saveTextFile } from '#platform/save-file.ts'
import { deviceBackupFileName } from '#storage/backup/backup-names.ts'
import { getCampaignRegistry } from '#storage/device/campaign-registry.ts'
import type { CampaignEntry } from '#storage/state/campaign-entries.ts'
import { ownerOf } from '#storage/device/whose.ts'
import { Button } from '#ui/controls/button.tsx'
import { askCopy } from './copies/ask-copy.ts'
import type { Account } from './use-account.ts'

interface RestrictedCampaignsProps {
  account: Account
  /** Its owner has just given the right password. */
  accountId: string
}

/** What is on this device stays its owner's, whatever the staff of this site decided. */
export function RestrictedCampaigns({ account: { busy, run, showStatus }, accountId }: RestrictedCampaignsProps) {
  // Lasts only as long as this component is mounted. It merely makes the button plainer: a
  // campaign can be saved again.
  const [saved, setSaved] = useState<readonly string[]>([])
  const own = getCampaignRegistry().campaigns.filter(({ id }) => ownerOf(id) === accountId)
  // Has to stay below useState, since hooks must run in the same order on every render.
  if (own.length === 0) return null
  const save = async ({ id, name, db }: CampaignEntry) => {
    const file = await askCopy('exportFile', { database: db, campaignName: name })
    // Unless the save reports success, the campaign is not marked and no message claims that a
    // file exists.
    if (!(await saveTextFile(deviceBackupFileName(name, Date.now()), file))) return
    setSaved((before) => [...before, id])
    showStatus(`“${name}” is saved as a backup file. Every device can open it.`)
  }
  return (
    <section aria-labelledby="restricted-campaigns" className="grid gap-2">
      <h3 id="restricted-campaigns" className="font-semibold">
        Your campaigns on this device
      </h3>
      <p className="small hint">They are still yours. Save each as a backup file, and open it wherever you play on.</p>
      {own.map((campaign) => (
        <Button
          key={campaign.id}
          variant={saved.includes(campaign.id) ? 'ghost' : 'secondary'}
          disabled={busy}
          onClick={() => void run(() => save(campaign))}
        >
          Save {campaign.name}
        </Button>
      ))}
    </section>
  )
}
