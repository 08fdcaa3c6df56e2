/** How far somebody has read a conversation: the last message's time, and which ones of that very time. */
interface ReadMark {
  readonly at: number
  readonly ids: readonly string[]
}

/** By conversation; and by quest, how far somebody has followed it. */
export type ReadMarks = Readonly<Record<string, ReadMark>>

/** The mark once some messages are read as well; it never goes back. */
export function advanceReadMark(
  notes: readonly { readonly id: string; readonly at: number }[],
  before: ReadMark = { at: 0, ids: [] },
): ReadMark {
  const at = notes.reduce((latest, note) => Math.max(latest, note.at), before.at)
  const known = at === before.at ? before.ids : []
  const added = notes.filter((note) => note.at === at && !known.includes(note.id)).map(({ id: noteId }) => noteId)
  return at === before.at && added.length === 0 ? before : { at, ids: [...known, ...added] }
}

/** What was read on either of two devices. */
export function joinReadMarks(here: ReadMarks, there: ReadMarks): ReadMarks {
  const joined = Object.entries(there).map(([thread, { at, ids }]) => {
    const read = ids.map((noteId) => ({ id: noteId, at }))
    return [thread, advanceReadMark(read, here[thread])] as const
  })
  return { ...here, ...Object.fromEntries(joined) }
}
