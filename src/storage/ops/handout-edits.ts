import { refuse } from '#model/base/refusal.ts'
import type { Handout } from '#model/records/notes/handout.ts'
import { getArticle } from '../db/library.ts'
import type { CampaignEdit } from '../rules/apply-edit.ts'
import { assertActionContext, captureActionContext } from '../state/action-context.ts'

/** Hands an article of the library to the players, or takes it back; the edit says whether they have it now. */
export async function toggleHandout(articleId: string): Promise<CampaignEdit<boolean>> {
  const begun = captureActionContext()
  const { id, title, text } = (await getArticle(articleId)) ?? refuse('That entry is gone.')
  const handout: Handout = { id, title, text }
  return ({ before, draft }) => {
    // Another campaign may have been opened while the article was read.
    assertActionContext(begun)
    const isShared = before.handouts.some((shared) => shared.id === id)
    if (isShared) draft.handouts = before.handouts.filter((shared) => shared.id !== id)
    else draft.handouts.push(handout)
    return !isShared
  }
}

/** Takes a handout back, wherever its article is: the PDF may be gone, or on the DM's other device. */
export function withdrawHandout(id: string): CampaignEdit<void> {
  return ({ before, draft }) => {
    draft.handouts = before.handouts.filter((shared) => shared.id !== id)
  }
}
