import type { Page } from 'playwright-core'
import type { CampaignTable } from '#model/records/campaign-table.ts'

/** Loads a campaign that comes as a file, as from another device. It begins at the settings. */
export async function openCampaign(page: Page, { realm, ...stores }: CampaignTable & { mapAssets?: unknown }) {
  const file = { kind: 'velto', version: 2, exportedAt: 1, books: [], articles: [], settings: realm, ...stores }
  const buffer = Buffer.from(JSON.stringify(file))
  const backups = page.getByRole('button', { name: /^Account & backups/ })
  // A phone has them folded.
  if ((await backups.getAttribute('aria-expanded')) === 'false') await backups.click()
  await page.getByLabel('Backup file').setInputFiles({ name: 'found.json', mimeType: 'application/json', buffer })
  await page.getByRole('button', { name: 'Import backup' }).click()
  await page.getByText('Backup imported.').waitFor()
  // By its name: the device may have made a copy of its own since.
  const row = page.getByRole('listitem').filter({ hasText: 'found' }).first()
  await row.getByRole('button', { name: 'Load', exact: true }).click()
  await page.getByRole('button', { name: 'Load backup', exact: true }).click()
  await page.getByText('Copy restored on this device.').waitFor()
}
