import { must } from '#model/base/refusal.ts'
import { z } from '#model/base/schema.ts'

/** Where the service's script for pages lives, too. */
export const humanCheckOrigin = 'https://challenges.cloudflare.com'
const verifyAddress = `${humanCheckOrigin}/turnstile/v0/siteverify`
const patience = 10_000
const verdict = z.object({ success: z.boolean() })

/** Asks the human-check service whether a person solved the check that this token stands for. */
export async function assertHuman(
  secret: string,
  token: string | undefined,
  send: typeof fetch = fetch,
): Promise<void> {
  must(token, 'Complete the human check, then try again.')
  const answer = await send(verifyAddress, {
    method: 'POST',
    body: new URLSearchParams({ secret, response: token }),
    signal: AbortSignal.timeout(patience),
    redirect: 'error',
  })
  const { success } = verdict.parse(await answer.json())
  must(success, 'The human check has expired. Complete it again, then try again.')
}
