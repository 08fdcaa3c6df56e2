import { useEffect, useSyncExternalStore } from 'react'
import { createListeners } from '#platform/listeners.ts'
import { whileFollowed } from '#platform/while-followed.ts'
import { readAllArticles } from '#storage/db/library.ts'
import { inPageOrder, type SearchedArticle, searchedArticle } from '#storage/rules/book.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { useLibrary } from './use-library.ts'

/*
 * What a search reads: every entry of the library. Reading 20,000 of them takes a second, so they stay for whoever opens
 * one of those that were found, and comes back.
 */

const keptFor = 120_000
const { subscribe, notify } = createListeners()
let known: { campaign: string; texts: readonly SearchedArticle[] } | undefined
/** The campaign and the books whose entries were last asked for. */
let asked: string | undefined
let forgetting: ReturnType<typeof setTimeout>

const followTexts = whileFollowed(subscribe, () => {
  clearTimeout(forgetting)
  return () => {
    forgetting = setTimeout(() => {
      known = undefined
      asked = undefined
    }, keptFor)
  }
})

async function readTexts(campaign: string, shelf: string): Promise<void> {
  if (asked === shelf) return
  asked = shelf
  const texts = await readAllArticles(searchedArticle).catch(() => [])
  if (asked !== shelf) return
  known = { campaign, texts: inPageOrder(texts) }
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
