import { countOf } from '#model/base/text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { PurseIdentity } from '#storage/ops/purse-edits.ts'
import { reportEdit, reportFailure, runEdit, tellSaved } from '../run.ts'
import { getWholeTable } from '../snapshot.ts'

export const purseActions = {
  /** Gives the new purse's id. */
  createPurse: async (kind: Purse['kind'], name?: string): Promise<string | undefined> => {
    let id: string | undefined
    await reportFailure(async () => {
      id = await runEdit(({ newPurseTemplate, storeNewPurse }) =>
        storeNewPurse({ ...newPurseTemplate(kind), ...(name && { name }) }),
      )
      tellSaved(kind === 'party' ? 'Party fund added.' : 'Character added.')
    })
    return id
  },

  /** Everybody on a list, or nobody. */
  createCharacters: (names: readonly string[]): Promise<boolean> =>
    reportEdit(
      ({ newPurseTemplate, storeNewPurse }) =>
        (context) => {
          for (const name of names) storeNewPurse({ ...newPurseTemplate('character'), name })(context)
        },
      `${countOf(names.length, 'character')} added.`,
    ),

  /** Changes who a purse is: its name, portrait and controller. */
  updatePurse: (purseId: string, changes: Partial<PurseIdentity>): Promise<boolean> =>
    reportEdit(({ savePurse }) => savePurse(purseId, changes)),

  deletePurse: (purseId: string): Promise<boolean> => {
    const seen = getWholeTable()
    return reportEdit(({ removePurse }) => removePurse(purseId, seen), 'Removed from the campaign.')
  },

  /** Lets some of the sample's people go, and keeps the others for good. */
  settleSample: (leavingIds: readonly string[]): Promise<boolean> =>
    reportEdit(({ settleSample }) => settleSample(leavingIds)),
}
