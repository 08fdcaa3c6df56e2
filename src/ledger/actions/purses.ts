import type { Purse } from '#model/records/characters/purse.ts'
import { loadEngine } from '../engine.ts'
import { reportEdit } from '../run.ts'

export const purseActions = {
  createPurse: async (kind: Purse['kind']): Promise<string | undefined> => {
    const { newPurseTemplate, storeNewPurse } = await loadEngine()
    const purse = newPurseTemplate(kind)
    return (await reportEdit(storeNewPurse(purse), 'Account created.')) ? purse.id : undefined
  },

  /** Changes who a purse is: its name, portrait and controller. */
  updatePurse: async (purse: Purse): Promise<boolean> => {
    const { savePurse } = await loadEngine()
    return reportEdit(savePurse(purse))
  },

  deletePurse: async (purseId: string): Promise<boolean> => {
    const { removePurse } = await loadEngine()
    return reportEdit(removePurse(purseId), 'Account removed.')
  },
}
