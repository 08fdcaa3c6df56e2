import { createListeners } from './listeners.ts'

/** What is being saved at this moment, in the campaign or with the account. */
const saves = new Set<Promise<unknown>>()

const { subscribe, notify } = createListeners()

/** Hears of each save that begins. */
export const subscribeSaves = subscribe

export const isSaving = () => saves.size > 0

/** As long as a screen may take to notice what came of its save, in milliseconds. */
export const noticing = 150

/** Ends once all that is on its way was saved or refused, and whoever began it has noticed. */
export async function settledSaves(): Promise<void> {
  await Promise.allSettled(saves)
  await new Promise((done) => setTimeout(done, noticing))
}

export function noteSave<Result>(save: Promise<Result>): Promise<Result> {
  saves.add(save)
  notify()
  const forget = () => void saves.delete(save)
  save.then(forget, forget)
  return save
}

/** Does what is lost with the page: whoever closes it meanwhile is asked first. */
export async function askingToStay(work: () => Promise<void>): Promise<void> {
  const stay = (event: Event) => event.preventDefault()
  globalThis.window?.addEventListener('beforeunload', stay)
  try {
    await work()
  } finally {
    globalThis.window?.removeEventListener('beforeunload', stay)
  }
}
