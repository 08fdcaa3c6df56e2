import { randomId } from '#contract/cryptography.ts'
import { shownDatabaseName } from '#storage/state/active-campaign.ts'

/*
 * Each draft holds a lock of the browser: other windows find it by its name, and it ends with the page, however that ends.
 */

const prefix = 'coinreckon.unsaved.'
const ownPrefix = `${prefix}${randomId()}.`

/** Ends the name of a draft that can wait until the same person is back. */
const waits = '.waits'

/** Lets other windows know of a draft; gives the way to say that it is saved, or gone. */
export function showDraftElsewhere(subject: string, canWait = false): () => void {
  let end = () => {}
  const ended = new Promise<void>((done) => {
    end = done
  })
  const name = `${ownPrefix}${shownDatabaseName()}.${subject}${canWait ? waits : ''}`
  globalThis.navigator?.locks?.request(name, { mode: 'shared' }, () => ended).catch(() => {})
  return end
}

/** What other windows of this device haven't saved yet, of one campaign's database or of all; perhaps only what can't wait. */
export async function draftSubjectsElsewhere(database?: string, isWaitingEnough = false): Promise<string[]> {
  const { held = [] } = (await globalThis.navigator?.locks?.query()) ?? {}
  const names = held.flatMap(({ name = '' }) => (name.startsWith(prefix) && !name.startsWith(ownPrefix) ? name : []))
  const endangered = isWaitingEnough ? names.filter((name) => !name.endsWith(waits)) : names
  const drafts = endangered.map((name) => {
    const [db = '', ...subject] = name.slice(ownPrefix.length).replace(waits, '').split('.')
    return { db, subject: subject.join('.') }
  })
  return [...new Set(drafts.flatMap(({ db, subject }) => (database === undefined || db === database ? subject : [])))]
}
