import { randomId } from '#contract/cryptography.ts'

/*
 * Each draft holds a lock of the browser: other windows find it by its name, and it ends with the page, however that ends.
 */

const prefix = 'coinreckon.draft.'
const ownPrefix = `${prefix}${randomId()}.`

/** Lets other windows know of a draft; gives the way to say that it is saved, or gone. */
export function showDraftElsewhere(subject: string): () => void {
  let end = () => {}
  const ended = new Promise<void>((done) => {
    end = done
  })
  globalThis.navigator?.locks?.request(`${ownPrefix}${subject}`, { mode: 'shared' }, () => ended).catch(() => {})
  return end
}

/** What other windows of this device haven't saved yet. */
export async function draftSubjectsElsewhere(): Promise<string[]> {
  const { held = [] } = (await globalThis.navigator?.locks?.query()) ?? {}
  const names = held.flatMap(({ name = '' }) => (name.startsWith(prefix) && !name.startsWith(ownPrefix) ? name : []))
  return [...new Set(names.map((name) => name.slice(ownPrefix.length)))]
}
