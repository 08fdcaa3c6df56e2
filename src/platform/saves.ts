/** What is being saved at this moment, in the campaign or with the account. */
const saves = new Set<Promise<unknown>>()

export const isSaving = () => saves.size > 0

export function noteSave<Result>(save: Promise<Result>): Promise<Result> {
  saves.add(save)
  const forget = () => void saves.delete(save)
  save.then(forget, forget)
  return save
}

/** Does what is lost with the page: whoever closes it meanwhile is asked first. */
export async function askingToStay(work: () => Promise<void>): Promise<void> {
  const stay = (event: Event) => event.preventDefault()
  window.addEventListener('beforeunload', stay)
  try {
    await work()
  } finally {
    window.removeEventListener('beforeunload', stay)
  }
}
