/** What is being saved at this moment, in the campaign or with the account. */
const saves = new Set<Promise<unknown>>()

export const isSaving = () => saves.size > 0

export function noteSave<Result>(save: Promise<Result>): Promise<Result> {
  saves.add(save)
  const forget = () => void saves.delete(save)
  save.then(forget, forget)
  return save
}
