import { useEffect, useSyncExternalStore } from 'react'
import { must } from '#model/base/refusal.ts'
import { createListeners } from '#platform/listeners.ts'
import { whileFollowed } from '#platform/while-followed.ts'
import { readAllArticles, setArticleFavorite } from '#storage/db/library.ts'
import { broadcastWorkspaceEvent, subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { inPageOrder, type SearchedArticle, searchedArticle } from '#storage/rules/book.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { useLibrary } from './use-library.ts'

/*
 * What a search reads, and the list of saved entries: the whole library. Reading 20,000 entries takes a second, so they
 * stay for whoever opens one of those that were found, and comes back.
 */

const keptFor = 120_000
const { subscribe, notify } = createListeners()
let known: { campaign: string; texts: readonly SearchedArticle[] } | undefined
/** The campaign and the books whose entries were last asked for. */
let asked: string | undefined
let forgetting: ReturnType<typeof setTimeout>

let leaveWindows = () => {}

const followTexts = whileFollowed(subscribe, () => {
  clearTimeout(forgetting)
  leaveWindows()
  leaveWindows = subscribeWorkspaceEvents(({ kind }) => {
    // Whoever looks at them next reads them again.
    if (kind === 'favorites' && known) asked = undefined
  })
  return () => {
    forgetting = setTimeout(() => {
      leaveWindows()
      known = undefined
      asked = undefined
    }, keptFor)
  }
})

async function readTexts(campaign: string, shelf: string): Promise<void> {
  if (asked === shelf) return
  asked = shelf
  const texts = await readAllArticles(searchedArticle).catch(() => undefined)
  if (asked !== shelf) return
  // What failed is tried again by whoever searches next.
  if (!texts) asked = undefined
  known = { campaign, texts: inPageOrder(texts ?? []) }
  notify()
}

/** The library's entries for a search; undefined until they are read. */
export function useLibraryTexts(): readonly SearchedArticle[] | undefined {
  const campaign = getActiveCampaignId()
  const shelf = useLibrary()
    ?.map(({ id }) => id)
    .join()
  useEffect(() => {
    if (shelf !== undefined) void readTexts(campaign, `${campaign} ${shelf}`)
  }, [campaign, shelf])
  const read = useSyncExternalStore(followTexts, () => known)
  return shelf !== undefined && read?.campaign === campaign ? read.texts : undefined
}

/** Marks an entry as saved, or no longer. */
export async function saveFavorite(id: string, favorite: boolean): Promise<void> {
  must(await setArticleFavorite(id, favorite), 'That entry is gone.')
  broadcastWorkspaceEvent('favorites')
  const texts = known?.texts.map((entry) =>
    entry.article.id === id ? { ...entry, article: { ...entry.article, favorite } } : entry,
  )
  if (known && texts) known = { ...known, texts }
  notify()
}
