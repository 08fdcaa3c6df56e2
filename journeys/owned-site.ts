import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { onTestFinished } from 'vitest'
import { createDmAccount, type DmAccount } from './dm-account.ts'
import { startServer } from './start-server.ts'

/** A site of its own, with its owner. */
export async function openOwnedSite(): Promise<{ site: string; owner: DmAccount }> {
  const data = await mkdtemp(join(tmpdir(), 'coinreckoner-owned-'))
  const { site, stop } = await startServer(data)
  onTestFinished(async () => {
    await stop()
    await rm(data, { recursive: true })
  })
  const owner = await createDmAccount(site, 'olga@example.org')
  const env = { ...process.env, DATA_DIR: data, DATABASE_URL: '' }
  // Meanwhile the server closes its idle connections, which has to be heard here.
  await promisify(execFile)(process.execPath, ['server/commands/name-owner.ts', 'olga@example.org'], { env })
  return { site, owner }
}
