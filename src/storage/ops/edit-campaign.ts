import { applyEdit, type CampaignEdit, type Edited } from '../rules/apply-edit.ts'
import { changeOnce } from './change-once.ts'

/** Changes the open campaign by hand, and gives it as it then is with what the edit has to tell. */
export async function editCampaign<Result>(edit: CampaignEdit<Result>, check?: () => void): Promise<Edited<Result>> {
  const results: Result[] = []
  const table = await changeOnce({ check }, (before, actor) => {
    const edited = applyEdit(before, actor, edit)
    results.push(edited.result)
    return edited.table
  })
  return { table, result: results[0] as Result }
}
