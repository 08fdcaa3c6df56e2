import { keepValue, readValue } from '#platform/device-values.ts'
import { accountTokenKey, tokenInstallKey } from './account-markers.ts'
import { accountServicePorts } from './service-ports.ts'

const patience = 2000

let check: Promise<void> | undefined
let done = false

/**
 * Drops a token that an earlier installation of the phone app left behind: a restored backup of the phone must not sign
 * anybody in. Runs once per window; whoever sends the token waits for it.
 */
export function ensureInstallCheck(): Promise<void> {
  check ??= runInstallCheck().finally(() => {
    done = true
  })
  return check
}

export function installCheckDone(): boolean {
  return done
}

async function runInstallCheck(): Promise<void> {
  if (globalThis.window === undefined) return
  const tooLate = new Promise<string>((resolve) => setTimeout(resolve, patience, ''))
  const installId = await Promise.race([accountServicePorts.readInstallId().catch(() => ''), tooLate])
  const known = readValue(tokenInstallKey)
  if (!installId || installId === known) return
  keepValue(tokenInstallKey, installId)
  if (known) keepValue(accountTokenKey, null)
}
