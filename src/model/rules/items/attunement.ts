import { cutText } from '../../base/text.ts'

/** The attunement that an item's notes ask for: their first line that begins "Requires attunement". */
export function attunementFromNotes(notes: string): { requiresAttunement?: string } {
  const line = notes.split(/\r?\n/).find((text) => /^requires attunement\b/i.test(text.trim()))
  return line ? { requiresAttunement: cutText(line.trim(), 200) } : {}
}
