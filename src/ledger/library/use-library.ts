import { useSyncExternalStore } from 'react'
import { toast } from '#platform/toasts.ts'
import { createListeners } from '#platform/listeners.ts'
import { whileFollowed } from '#platform/while-followed.ts'
import { listBooks, removeBook, renameBook } from '#storage/db/library.ts'
import { subscribeCampaignRegistry } from '#storage/device/campaign-registry.ts'
import { broadcastWorkspaceEvent, subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import type { Book } from '#storage/rules/book.ts'

/*
 * The books that the DM brought to this device, newest first. They belong to the open campaign and never leave the
 * device but in its backups.
 */

const { subscribe, notify } = createListeners()
let books: readonly Book[] | undefined
let isFollowed = false
let lastReading = 0

/** The library's books; undefined until they are read. */
export function useLibrary(): readonly Book[] | undefined {
  return useSyncExternalStore(followBooks, () => books)
}

const followBooks = whileFollowed(subscribe, () => {
  isFollowed = true
  let campaign = getActiveCampaignId()
  const leaveCampaigns = subscribeCampaignRegistry(() => {
    if (campaign === getActiveCampaignId()) return
    campaign = getActiveCampaignId()
    show(undefined)
    void reloadBooks()
  })
  const leaveWindows = subscribeWorkspaceEvents(() => void reloadBooks())
  void reloadBooks()
  return () => {
    leaveCampaigns()
    leaveWindows()
    lastReading += 1
    books = undefined
    isFollowed = false
  }
})

function show(next: readonly Book[] | undefined): void {
  books = next
  notify()
}

/** Reads the list while somebody looks at it. Where that fails, the last one stays. */
export async function reloadBooks(): Promise<void> {
  if (!isFollowed) return
  lastReading += 1
  const reading = lastReading
  const read = await listBooks().catch(() => books)
  if (reading !== lastReading) return
  if (!read) toast.error('The library on this device could not be opened.')
  show(read ?? [])
}

/** An empty title leaves the book its own. */
export async function renameLibraryBook(id: string, title: string): Promise<void> {
  if (!title.trim()) return
  await renameBook(id, title)
  publishBooks()
}

export async function removeLibraryBook(id: string): Promise<void> {
  await removeBook(id)
  publishBooks()
}

/** Shows what this window did to them, and lets the other windows know. */
function publishBooks(): void {
  broadcastWorkspaceEvent()
  void reloadBooks()
}
