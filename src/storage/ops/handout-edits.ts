import { refuse } from '#model/base/refusal.ts'
import { type Handout, normalizeHandouts } from '#model/records/notes/handout.ts'
import { getArticle } from '../db/library.ts'
import type { CampaignEdit } from '../rules/apply-edit.ts'
import { assertActionContext, captureActionContext } from '../state/action-context.ts'

/** What players have of an article. The same PDF on another device, or added anew, has other ids and the same words. */
export function handoutOf(stored: readonly object[], { id, title, text }: Omit<Handout, 'at'>): Handout | undefined {
  return normalizeHandouts(stored).find(
    (shared) => shared.id === id || (shared.title === title && shared.text === text),
  )
}

/** Hands an article of the library to the players; whoever presses twice, or in two windows, shares it once. */
export async function shareHandout(articleId: string): Promise<CampaignEdit<void>> {
  const begun = captureActionContext()
  const { id, title, text } = (await getArticle(articleId)) ?? refuse('That entry is gone.')
  return ({ before, draft, now }) => {
    // Another campaign may have been opened while the article was read.
    assertActionContext(begun)
    const handout: Handout = { id, title, text, at: now }
    if (!handoutOf(before.handouts, handout)) draft.handouts.push(handout)
  }
}

/** Takes a handout back, wherever its article is: the PDF may be gone, or on the DM's other device. */
export function withdrawHandout(id: string): CampaignEdit<void> {
  return ({ before, draft }) => {
    draft.handouts = before.handouts.filter((shared) => shared.id !== id)
  }
}
