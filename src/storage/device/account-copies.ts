import { sameParts } from '#model/base/same-parts.ts'
import { askShowing, isGoneFault } from '#platform/poller.ts'
import { idbRequest } from '../db/idb.ts'
import { sideStore } from '../db/side-store.ts'
import { verifiedAccountId } from './whose.ts'

/*
 * What an account has outside of campaigns, as the service last told it: without a connection, its characters would be gone.
 * Each account reads its own, until somebody signs out.
 */

const withCopies = sideStore('coinreckon.account-copies.v1', 'copies')

/** Asks for it, and shows the last answer where the line says nothing or breaks. */
export async function askWithCopy<Answer>(
  name: string,
  ask: () => Promise<Answer>,
  showCopy: (last: Answer) => void,
): Promise<Answer> {
  const id = verifiedAccountId()
  // Somebody else may be here by then.
  const isHere = () => id !== null && id === verifiedAccountId()
  const show = () =>
    withCopies('readonly', async (copies) => {
      const last = await idbRequest<Answer | undefined>(copies.get([id ?? '', name]))
      if (last !== undefined && isHere()) showCopy(last)
    })
  const keep = (answer: Answer | undefined) =>
    withCopies('readwrite', async (copies) => {
      const key = [id ?? '', name]
      const last = await idbRequest<Answer | undefined>(copies.get(key))
      if (isHere() && !sameParts(answer, last)) copies.put(answer, key)
    })
  try {
    const answer = await askShowing(ask, show)
    void keep(answer)
    return answer
  } catch (error) {
    await (isGoneFault(error) ? keep(undefined) : show())
    throw error
  }
}

export function forgetAccountCopies(): Promise<void> {
  return withCopies('readwrite', async (copies) => void copies.clear())
}
