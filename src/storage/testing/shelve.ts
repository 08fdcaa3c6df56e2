import { writeFile } from 'node:fs/promises'
import { exportDeviceCampaign } from '../backup/export-campaign.ts'

/** Writes the open campaign to the shelf in `src/model/testing/shelf/`, whose README tells how. Never over another one. */
export async function shelve(name: string): Promise<void> {
  const { catalog: _c, lexicon: _l, ...campaign } = await exportDeviceCampaign()
  const file = new URL(`../../model/testing/shelf/${name}.json`, import.meta.url)
  await writeFile(file, JSON.stringify(campaign), { flag: 'wx' })
}
