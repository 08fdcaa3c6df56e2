/** Where the journal shows an entry. */
export const journalEntryHref = (id: string) => `/features/journal#journal-entry-${encodeURIComponent(id)}`

/** Where the journal shows an evening of play. */
export const journalSessionHref = (id: string) => `/features/journal#journal-session-${encodeURIComponent(id)}`

interface JournalAnchor {
  kind: 'entry' | 'session'
  id: string
}

/** What an address of the journal points to, if anything. */
export function parseJournalAnchor(hash: string): JournalAnchor | undefined {
  const [, kind, encoded] = /^#?journal-(entry|session)-(.+)$/s.exec(hash) ?? []
  if (!kind || !encoded) return undefined
  try {
    const id = decodeURIComponent(encoded)
    return id.length > 150 ? undefined : { kind: kind === 'entry' ? 'entry' : 'session', id }
  } catch {
    return undefined
  }
}
